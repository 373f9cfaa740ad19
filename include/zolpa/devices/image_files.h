/* Image files. Their classes and methods exist while the project "images" is in use.
 *
 *     g_project_use ("images", 0);
 *     IMGFILE *writer = ZOLPA (ZOLPA (Imgfile, "get-std-class") (), "new-instance") ("Imgfile");
 *     ZOLPA (writer, "open") ("film", 1, width, height);
 *     ZOLPA (writer, "start-image") ();                  -- film.rgb, then film.0001.rgb, ...
 *     ZOLPA (writer, "put-data") (pixels, width * height);
 *     ZOLPA (writer, "end-image") ();
 *     ZOLPA (writer, "close") ();
 *
 * A pixel is red, green, blue and alpha: four bytes (type 1) or four unsigned shorts (type 2).
 * Every method answers NULL on failure. A file that is there already is never overwritten. */
#ifndef ZOLPA_IMAGE_FILES_H
#define ZOLPA_IMAGE_FILES_H

#include <stdio.h>

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

/* The bits of "get-direction". Without them the bottom row comes first, from left to right. */
enum { IMGFILE_RIGHT_TO_LEFT = 1, IMGFILE_TOP_FIRST = 2 };

#define IMGFILE_FIELDS                                                                             \
    INSTANCE_FIELDS                                                                                \
    char *prefix;                                                                                  \
    const char *extension;                                                                         \
    int file_per_image; /* 0: all images go into one file */                                       \
    int counter;        /* the number in the last file name */                                     \
    FILE *file;                                                                                    \
    char *file_name;                                                                               \
    int width, height;                                                                             \
    int pixel_type;                                                                                \
    int bytes_per_pixel, bytes_per_channel;

typedef struct IMGFILE {
    IMGFILE_FIELDS
} IMGFILE;

ZL_DECLARE_CLASS(Imgfile) /* writes the bare pixels; its subclasses are the formats */
ZL_VARIABLE(CLASS *, Imgfile_rgb);
ZL_VARIABLE(CLASS *, Imgfile_tga);
ZL_VARIABLE(CLASS *, Imgfile_ppm);

typedef struct IMGFILE_STATE {
    struct GROUP *panel;           /* NULL in batch mode, */
    struct CYCLE_BUTTON *selector; /* like the choice of the format in it */
    int pixel_type;                /* what the user wants: 1, 2, or -1 for "auto" */
} IMGFILE_STATE;
ZL_VARIABLE(IMGFILE_STATE, g_imgfile_state);

/* ---- SGI RGB files with run-length coding, row by row and channel by channel. Row 0 is the
 * lowest; its values are bytes or unsigned shorts. Functions answer NULL or 0 on failure. */

typedef struct IRGB_FILE {
    FILE *file;
    unsigned short bytes_per_channel, dimension, xsize, ysize, zsize;
    int min, max;
    char name[80];
    struct IRGB_ROWS *rows; /* private */
} IRGB_FILE;

IRGB_FILE *irgb_open_write(const char *path, int bytes_per_channel, int dimension, int xsize,
                           int ysize, int zsize, const char *name);
int irgb_write(IRGB_FILE *image, int row, int channel, const void *values);
int irgb_close_write(IRGB_FILE *image);

IRGB_FILE *irgb_open_read(const char *path);
int irgb_read(IRGB_FILE *image, int row, int channel, void *values);
int irgb_close_read(IRGB_FILE *image);

ZL_END_C
#endif
