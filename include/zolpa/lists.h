/* Lists of texts that the user chooses from. */
#ifndef ZOLPA_LISTS_H
#define ZOLPA_LISTS_H

#include "zolpa/item.h"

ZL_BEGIN_C

typedef struct STRING_LIST STRING_LIST;
struct STRING_LIST {
    STRING_LIST *next;
    char *string; /* owned */
    int key;
};

/* How a text is added. With the last two, those that end with a slash (folders) or a parenthesis
 * stand before the others. */
enum { LIST_APPEND, LIST_SORTED, LIST_SLASH_FIRST, LIST_PARENTHESIS_FIRST };

/* Answers the copy that stands in the list. */
char *g_string_list_add_in(STRING_LIST **list, const char *string, int key, int mode);
int g_string_list_delete_one(STRING_LIST **list, const char *string);
void g_string_list_delete_all(STRING_LIST **list);

/* The texts stand in rows of equal cells. */
#define PURELIST_FIELDS                                                                            \
    INTERACTIVE_FIELDS                                                                             \
    int count;                                                                                     \
    STRING_LIST *first;                                                                            \
    int start;         /* the first visible row */                                                 \
    int chosen;        /* the index of the marked entry, or -1 */                                  \
    double col_width;  /* of the widest */                                                         \
    double row_height; /* and of the highest text so far */

typedef struct PURELIST {
    PURELIST_FIELDS
} PURELIST;

ZL_DECLARE_CLASS(PureList)

/* The index of the entry at a point, measured from 4 pixels inside the upper left corner. -1 behind
 * the last one. */
int g_get_element_at(const PURELIST *list, double u, double x, double y);

ZL_END_C
#endif
