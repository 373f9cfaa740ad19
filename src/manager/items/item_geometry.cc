// Where items are in the control window, and what this decides: what a click hits, what is drawn,
// what is usable.
#include <algorithm>
#include <cstring>
#include <vector>

#include "kernel/objects/exported.hh"
#include "kernel/objects/upcast.hh"
#include "manager/items/members.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

bool is_inactive(const ITEM *item)
{
    return g_has_superclass(item, Interactive) &&
           reinterpret_cast<const INTERACTIVE *>(item)->active == INACTIVE;
}

} // namespace

LAYER *g_get_offset(ITEM *item, double *x, double *y, int *state)
{
    *x = *y = 0;
    *state = item ? ACTIVE : INACTIVE;
    ITEM *outermost = item;
    for (ITEM *at = item; at; at = as_item(at->group)) {
        *x += at->constr_pos[0];
        *y += at->constr_pos[1] - at->constr_size[1];
        if (is_inactive(at)) *state = INACTIVE;
        outermost = at;
    }
    return g_has_superclass(outermost, Layer) ? reinterpret_cast<LAYER *>(outermost) : nullptr;
}

LAYER *g_get_abs_pos(ITEM *item, double *left, double *bottom, double *right, double *top,
                     int *state)
{
    LAYER *layer = g_get_offset(item, left, top, state);
    *right = *left + (item ? item->constr_size[0] : 0);
    *bottom = *top + (item ? item->constr_size[1] : 0);
    return layer;
}

int g_is_inside_event(ITEM *item, const CTL_EVENT *event)
{
    if (!item || !event) return 0;
    double left, bottom, right, top;
    int state;
    LAYER *layer = g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    return event->layer == layer && left <= event->x && event->x <= right && top <= event->y &&
           event->y <= bottom;
}

// ---- intersections

int g_get_rects_intersect(double l1, double b1, double r1, double t1, double l2, double b2,
                          double r2, double t2, double *l, double *b, double *r, double *t)
{
    *l = std::max(l1, l2);
    *b = std::min(b1, b2);
    *r = std::min(r1, r2);
    *t = std::max(t1, t2);
    if (*l <= *r && *t <= *b) return 1;
    *l = *b = *r = *t = 0;
    return 0;
}

int g_get_intersect_of_item_with_rect(ITEM *item, double left, double bottom, double right,
                                      double top, double *l, double *b, double *r, double *t)
{
    double item_left, item_bottom, item_right, item_top;
    int state;
    g_get_abs_pos(item, &item_left, &item_bottom, &item_right, &item_top, &state);
    return g_get_rects_intersect(item_left, item_bottom, item_right, item_top, left, bottom, right,
                                 top, l, b, r, t);
}

int g_get_items_intersect(ITEM *a, ITEM *b, double *l, double *bottom, double *r, double *t)
{
    double a_left, a_bottom, a_right, a_top;
    int state;
    g_get_abs_pos(a, &a_left, &a_bottom, &a_right, &a_top, &state);
    return g_get_intersect_of_item_with_rect(b, a_left, a_bottom, a_right, a_top, l, bottom, r, t);
}

// ---- what is drawn and usable

int g_has_to_be_drawn(const ITEM *item)
{
    return item->item_flags & ITEM_PLACED && item->constr_pos[0] != MENU_AUTO_POSITION;
}

int g_user_level_match(ITEM *item, MANAGER *manager)
{
    if (!manager) manager = send(item, "get-manager");
    return manager && manager->user_level >= item->user_level;
}

int g_item_get_background_color_index(const ITEM *item)
{
    return item->group ? item->group->bg_color_index : BACKGROUND_COLOR;
}

// ---- the layer around an item

INSTANCE *g_get_creator(ITEM *item)
{
    LAYER *layer = layer_around(item);
    return layer ? as_instance(layer->creator) : nullptr;
}

void g_hide_layer(ITEM *item)
{
    if (GROUP *outermost = outermost_group(item)) send(outermost, "hide");
}

// ---- names with wildcards

// Whether some text fits both patterns. A '*' stands for any text.
int g_strcmpr(const char *a, const char *b)
try {
    if (!a || !b) return a == b;
    size_t length_a = strlen(a), length_b = strlen(b);
    // fits[j]: whether what follows in a fits what follows b[j]; from the end of a to its start.
    std::vector<char> fits(length_b + 1), behind(length_b + 1);
    for (size_t i = length_a + 1; i-- > 0;) {
        std::swap(fits, behind);
        for (size_t j = length_b + 1; j-- > 0;) {
            bool any_a = i < length_a && a[i] == '*', any_b = j < length_b && b[j] == '*';
            bool both_end = i == length_a && j == length_b;
            if (any_a || any_b)
                fits[j] = (i < length_a && behind[j]) || (j < length_b && fits[j + 1]);
            else
                fits[j] =
                    both_end || (i < length_a && j < length_b && a[i] == b[j] && behind[j + 1]);
        }
    }
    return fits[0];
} catch (...) {
    return without_memory(__func__);
}
