/* Lists of texts that the user chooses from. */
#ifndef ZOLPA_LISTS_H
#define ZOLPA_LISTS_H

#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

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

/* The first and the last entry that begin with a prefix, or NULL, and how many letters all such
 * entries have in common. */
void g_string_list_find_match(const STRING_LIST *first, const char *prefix, char **first_match,
                              char **last_match, int *common);

/* The texts stand in rows of equal cells. */
#define PURELIST_FIELDS                                                                            \
    INTERACTIVE_FIELDS                                                                             \
    int count;                                                                                     \
    STRING_LIST *first;                                                                            \
    int start;         /* the first visible row */                                                 \
    int chosen;        /* the index of the marked entry, or -1 */                                  \
    double col_width;  /* of the widest */                                                         \
    double row_height; /* and of the highest text so far */                                        \
    struct STRING_INDEX *index;

typedef struct PURELIST {
    PURELIST_FIELDS
} PURELIST;

/* A panel to choose an entry by clicking or typing. A second click on an entry confirms it, as "Ok"
 * does; then the list sends its method. */
#define XLIST_FIELDS                                                                               \
    GROUP_FIELDS                                                                                   \
    PURELIST *list;                                                                                \
    SCROLLBAR *scroll;                                                                             \
    char *result;     /* what was confirmed, or NULL; it lies in `choice` */                       \
    char choice[256]; /* what is chosen or typed now */                                            \
    int name_key;     /* of the entry chosen now */                                                \
    int result_key;   /* of the confirmed one */                                                   \
    int sorting_mode; /* for the entries that are added from now on */

typedef struct XLIST {
    XLIST_FIELDS
} XLIST;

ZL_DECLARE_CLASS(PureList)
ZL_DECLARE_CLASS(XList)

/* The index of the entry at a point, measured from 4 pixels inside the upper left corner. -1 behind
 * the last one. */
int g_get_element_at(const PURELIST *list, double u, double x, double y);

/* Puts the list into a window that the button opens. The button sends the method to the list; NULL
 * stands for the list's own one. */
void g_xlist_connect_button(XLIST *list, BUTTON *button, const char *method);

ZL_END_C
#endif
