/* Foreign file formats. Each instance of Import_Export appears under "I/O" in the manager's menu:
 *
 *     IMPORT_EXPORT *format = ZOLPA (Import_Export, "new-instance") ("Grid");
 *     ZOLPA (format, "set-export") (NULL, "export-grid");
 *     ZOLPA (format, "set-extension") ("grid");
 *     ZOLPA (format, "change-flag") (0, IMPORT_EXPORT_FILE);
 *
 * "export-grid" is then sent with the format as its argument, and asks it for the path with
 * "get-filename". */
#ifndef ZOLPA_KERNEL_IMPORT_EXPORT_H
#define ZOLPA_KERNEL_IMPORT_EXPORT_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

enum {
    IMPORT_EXPORT_FILE = 1,  /* the user chooses a file first, */
    IMPORT_EXPORT_PACKED = 2 /* which may be packed */
};

/* The format holds a reference to both objects. NULL stands for the manager's current object. */
#define IMPORT_EXPORT_FIELDS                                                                       \
    INSTANCE_FIELDS                                                                                \
    INSTANCE *import_object;                                                                       \
    char *import_method;                                                                           \
    INSTANCE *export_object;                                                                       \
    char *export_method;                                                                           \
    int flags;                                                                                     \
    char *extension; /* without the dot */                                                         \
    char *filename;  /* the one chosen last */

typedef struct IMPORT_EXPORT {
    IMPORT_EXPORT_FIELDS
} IMPORT_EXPORT;

ZL_DECLARE_CLASS(Import_Export)

ZL_END_C
#endif
