/* G_List: the list that passes a set of objects, or of any other pointers. It has a current
 * position and a stack of saved ones, so that nested loops can walk the same list. It never owns
 * what it holds. */
#ifndef ZOLPA_LIST_H
#define ZOLPA_LIST_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

typedef struct G_LIST_NODE G_LIST_NODE;
struct G_LIST_NODE {
    G_LIST_NODE *next;
    G_LIST_NODE *previous;
    void *data;
};

#define G_LIST_FIELDS                                                                              \
    INSTANCE_FIELDS                                                                                \
    char *type; /* name of the element type in object files, or NULL */                            \
    G_LIST_NODE *head;                                                                             \
    G_LIST_NODE *tail;                                                                             \
    G_LIST_NODE *current;                                                                          \
    G_LIST_NODE **saved; /* positions, the oldest first */                                         \
    int depth;           /* number of saved positions */                                           \
    int capacity;

typedef struct G_LIST {
    G_LIST_FIELDS
} G_LIST;

ZL_DECLARE_CLASS(G_List)

/* Adding answers 1, or 0 after a report. The new entry becomes the current one. */
int g_list_add_head(G_LIST *list, const void *data);
int g_list_add_tail(G_LIST *list, const void *data);
int g_list_add_pre(G_LIST *list, const void *data);
int g_list_add_post(G_LIST *list, const void *data);
int g_list_insert(G_LIST *list, const void *data, const void *previous);

/* Removing answers the entry, or NULL. */
void *g_list_rem_curr(G_LIST *list);
void *g_list_remove(G_LIST *list, const void *data);
void *g_list_rem_head(G_LIST *list);
void *g_list_rem_tail(G_LIST *list);

/* Moving the current position answers the entry that it reaches, or NULL. */
void *g_list_first(G_LIST *list);
void *g_list_last(G_LIST *list);
void *g_list_next(G_LIST *list);
void *g_list_previous(G_LIST *list);
void *g_list_current(G_LIST *list);
int g_list_set_current(G_LIST *list, const void *data);
int g_list_count_entries(G_LIST *list);

/* Saved positions. An index from 0 names a saved position, the oldest first, and then the current
 * one; -1 is the current one, -2 the newest saved one. */
int g_list_push_iter(G_LIST *list);
int g_list_dup_iter(G_LIST *list, int index);
int g_list_xchg_iter(G_LIST *list, int index);
int g_list_pop_iter(G_LIST *list, int index);
int g_list_get_curr_iter(G_LIST *list);
void *g_list_first_for(G_LIST *list, int index);
void *g_list_last_for(G_LIST *list, int index);
void *g_list_current_for(G_LIST *list, int index);
void *g_list_next_for(G_LIST *list, int index);
void *g_list_previous_for(G_LIST *list, int index);

ZL_END_C
#endif
