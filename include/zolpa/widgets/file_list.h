/* Choosing files, and buttons that open a list in a layer of its own.
 *
 *     BUTTON *load = ZOLPA (XList_Button, "new-for-filelist")
 *                        ("load", model, "load", "get-files", "*.dat", FILELIST_READ);
 *
 * "load" is sent to the model with the list as its argument. It finds the path in `result`, or NULL
 * when the user cancelled, and closes the list with g_hide_layer. */
#ifndef ZOLPA_WIDGETS_FILE_LIST_H
#define ZOLPA_WIDGETS_FILE_LIST_H

#include "zolpa/widgets/lists.h"

ZL_BEGIN_C

/* What a file is chosen for. FILELIST_PACKED gives the list a check box "gz". */
enum { FILELIST_READ = 1, FILELIST_WRITE = 2, FILELIST_MODIFY = 3, FILELIST_PACKED = 4 };

/* Directories end with a slash. They are found when the list is first used. */
#define FILELIST_FIELDS                                                                            \
    XLIST_FIELDS                                                                                   \
    char *start_dir; /* the working directory at that time */                                      \
    char **path_ref; /* the current directory: `path` of this list or of another one */            \
    char *path;                                                                                    \
    char *pattern;               /* wildcard patterns, separated by semicolons */                  \
    char *shown_path;            /* the directory that filter_text was made for */                 \
    char filter_text[256];       /* directory and pattern, as the user edits them */               \
    int open_mode;               /* has FILELIST_PACKED while the method runs, if "gz" is on */    \
    int gz;                      /* packed files are listed, too */                                \
    struct FILELIST *path_owner; /* whose directory is shared, or NULL */

typedef struct FILELIST {
    FILELIST_FIELDS
} FILELIST;

ZL_DECLARE_CLASS(FileList)
ZL_DECLARE_CLASS(XList_Button) /* a BUTTON whose target is its list */

/* The entry that leads back to start_dir. */
ZL_VARIABLE(const char *const, g_list_homedir_label);

/* Moves the current directory along the directory part of a text, and removes that part from it. */
void g_filelist_change_dir(FILELIST *list, char *text);

ZL_END_C
#endif
