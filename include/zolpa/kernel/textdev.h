/* Text devices, through which "read" and "write" methods move raw numbers and strings from and to a
 * file, and the frame of the binary records that these methods use.
 *
 * One text device is the standard one. The operations of every device work on the file of the
 * standard device: make a device standard ("set-stddev") before you call its operations. */
#ifndef ZOLPA_TEXTDEV_H
#define ZOLPA_TEXTDEV_H

#include <stdio.h>

#include "zolpa/kernel/device.h"

ZL_BEGIN_C

enum { TEXTDEVICE_READABLE = 1, TEXTDEVICE_WRITABLE = 2 }; /* mode flags of text devices */

/* The room that read_string needs: a longer string is a failed read. */
enum { TEXTDEVICE_STRING_SIZE = 256 };

/* Every operation answers 1 for success and 0 for failure. Numbers have the machine's own byte
 * order; a long has 4 bytes in the file. A string ends with a NUL byte. */
#define TEXTDEVICE_FIELDS                                                                          \
    DEVICE_FIELDS                                                                                  \
    FILE *file; /* NULL when none is open */                                                       \
    int (*seek)(long offset, int whence);                                                          \
    int (*tell)(int *position);                                                                    \
    int (*write_char)(int character);                                                              \
    int (*write_bytes)(long length, const void *data);                                             \
    int (*write_string)(const char *text);                                                         \
    int (*write_short)(int value);                                                                 \
    int (*write_int)(int value);                                                                   \
    int (*write_long)(long value);                                                                 \
    int (*write_float)(double value);                                                              \
    int (*write_double)(double value);                                                             \
    int (*read_char)(char *character);                                                             \
    int (*read_bytes)(long length, void *buffer);                                                  \
    int (*read_string)(char *buffer);                                                              \
    int (*read_short)(short *value);                                                               \
    int (*read_int)(int *value);                                                                   \
    int (*read_long)(long *value);                                                                 \
    int (*read_float)(float *value);                                                               \
    int (*read_double)(double *value);

typedef struct TEXTDEVICE {
    TEXTDEVICE_FIELDS
} TEXTDEVICE;

ZL_DECLARE_CLASS(TextDevice)
ZL_DECLARE_CLASS(InputFile)
ZL_DECLARE_CLASS(OutputFile)
ZL_DECLARE_CLASS(InOutFile)

/* The devices in use, NULL until they are needed. the_standard and the_error_standard answer the
 * terminal's devices, the_standard_fp the file of the standard device. */
ZL_VARIABLE(TEXTDEVICE *, standard_text_device);
ZL_VARIABLE(TEXTDEVICE *, standard_error_device);
TEXTDEVICE *the_standard(void);
TEXTDEVICE *the_error_standard(void);
FILE *the_standard_fp(void);

/* Fill the slots of a device with the standard operations. Each answers the device. */
TEXTDEVICE *textdevice_set_seek(TEXTDEVICE *device);
TEXTDEVICE *textdevice_set_out(TEXTDEVICE *device);
TEXTDEVICE *textdevice_set_in(TEXTDEVICE *device);

/* The standard operations, and the one of a slot that a device does not support. */
int return_error(void);
int txt_seek(long offset, int whence);
int txt_tell(int *position);
int txt_write_char(int character);
int txt_write_bytes(long length, const void *data);
int txt_write_string(const char *text);
int txt_write_short(int value);
int txt_write_int(int value);
int txt_write_long(long value);
int txt_write_float(double value);
int txt_write_double(double value);
int txt_read_char(char *character);
int txt_read_bytes(long length, void *buffer);
int txt_read_string(char *buffer);
int txt_read_short(short *value);
int txt_read_int(int *value);
int txt_read_long(long *value);
int txt_read_float(float *value);
int txt_read_double(double *value);

/* A binary record: version, record name, offset of its end, name of the object, and then the
 * object's fields and nested records. "write" methods call g_make_header first and g_make_bottom
 * last. g_position finds the next record of that name and answers its version, 1 to 3, or 0; the
 * name of the object follows. */
ZL_VARIABLE(const char *, rev_control);
void g_make_header(const void *object, const char *record_name, TEXTDEVICE *device, int *position);
void g_make_bottom(TEXTDEVICE *device, int position);
int g_position(const char *record_name, TEXTDEVICE *device);

ZL_END_C
#endif
