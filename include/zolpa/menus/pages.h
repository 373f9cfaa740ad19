/* The pages of the standard menu, and the files that are chosen in its lists. */
#ifndef ZOLPA_MENUS_PAGES_H
#define ZOLPA_MENUS_PAGES_H

#include "zolpa/widgets/file_list.h"

ZL_BEGIN_C

/* Fill the pages "trans", "manag" and "opts". */
void enter_trans_buttons(GROUP *page);
void enter_manag_buttons(GROUP *page);
void enter_opts_buttons(GROUP *page);

/* The page "trans" takes over the view matrix of the standard graphic device. */
void g_ctl_set_trans(void);

/* Opens the file that is chosen in the list as the standard text device. Answers 1, or 0. */
int g_open_file_stddev(FILELIST *list);
/* Answers 1 when that file holds binary records. Otherwise it is closed, to be opened as an object
 * file. */
int g_no_xdr_file(void);
/* Closes that file, and hides the layer that the item stands in. */
void g_close_and_remove(ITEM *item);

/* A choice list of the methods of a class, with entries that lead to the classes above and below.
 */
#define METHLIST_FIELDS                                                                            \
    XLIST_FIELDS                                                                                   \
    CLASS *listed_class;                                                                           \
    CLASS *object_class; /* of the object that the list was opened for */                          \
    const char *suffix;  /* only names that end with it are listed, without it; not owned */       \
    int extra_count;                                                                               \
    const char *const *extras; /* entries of every level, taken as they are; not owned */

typedef struct METHLIST {
    METHLIST_FIELDS
} METHLIST;

ZL_DECLARE_CLASS(MethList)

ZL_END_C
#endif
