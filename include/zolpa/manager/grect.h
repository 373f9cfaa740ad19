/* Rectangles of the control window and lists of them: free places, regions to redraw, clipping.
 * x grows to the right and y downwards, so that y0 is the upper edge. */
#ifndef ZOLPA_GRECT_H
#define ZOLPA_GRECT_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

typedef struct GRECT {
    double x0, y0, x1, y1;
} GRECT;

/* A list is known by its first node, NULL is the empty one. Operations that answer a list replace
 * the one that they were given. */
typedef struct GRECT_LIST GRECT_LIST;
struct GRECT_LIST {
    GRECT *rect; /* owned */
    GRECT_LIST *next;
    int mark; /* scratch of the operations, 0 outside them */
};

struct ITEM;
struct GROUP;

#define MAXPOS  10000.0 /* a coordinate that the search for a place may choose */
#define MAXSIZE (-1.0)  /* a size that may be as large as the place allows */

GRECT *grect_alloc(double x0, double y0, double x1, double y1);
GRECT_LIST *grect_list_append(GRECT_LIST *list, GRECT *rect);
GRECT_LIST *grect_list_free(GRECT_LIST *list);
GRECT_LIST *grect_list_free_member(GRECT_LIST *list, GRECT_LIST *node);

GRECT *grect_translate(GRECT *rect, double dx, double dy);
int grect_equal(const GRECT *rect, double x0, double y0, double x1, double y1);
void grect_assign_with_item(GRECT *out, const struct ITEM *item);
int grect_intersect(GRECT *out, const GRECT *a, const GRECT *b);
GRECT *grect_combine(const GRECT *a, const GRECT *b);

GRECT_LIST *grect_pack(GRECT_LIST *list);
GRECT_LIST *grect_unpack(GRECT_LIST *list, const GRECT *rect);
GRECT_LIST *grect_cut(GRECT_LIST *list, const GRECT *rect); /* leaves maximal pieces */
GRECT_LIST *grect_list_del_intersects(GRECT_LIST *list, const GRECT *rect); /* disjoint ones */
GRECT_LIST *grect_cut_list(GRECT_LIST **list, GRECT_LIST *inside, const GRECT *rect);

int g_pref_place_free(struct GROUP *group, struct ITEM *item, double x_offset, double y_offset);
int g_find_free_place(struct GROUP *group, struct ITEM *item);
GRECT *grect_find_place(GRECT_LIST *list, double width, double height, int first, int second);
GRECT *grect_fits_in(GRECT_LIST *list, const GRECT *rect);
GRECT *grect_fill_into_rect(GRECT *out, const GRECT *in, double width, double height, int first,
                            int second);
int grect_count_members(GRECT_LIST *list);

ZL_END_C
#endif
