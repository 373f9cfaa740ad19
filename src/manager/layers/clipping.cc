// What is seen of an item, and drawing it without touching the layers that cover it.
#include "manager/layers/clipping.hh"

#include <utility>

#include "manager/control/pixel_grid.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"

using namespace zl;

GRECT_LIST no_clipping_needed;

namespace
{

bool in_refresh;

// The item's rectangle in the window.
GRECT place_of(ITEM *item, LAYER **layer = nullptr)
{
    GRECT place;
    int state;
    LAYER *outermost = g_get_abs_pos(item, &place.x0, &place.y1, &place.x1, &place.y0, &state);
    if (layer) *layer = outermost;
    return place;
}

// Answers the rest of the list.
GRECT_LIST *split_behind(GRECT_LIST *list, int count)
{
    while (--count > 0 && list->next) list = list->next;
    return std::exchange(list->next, nullptr);
}

// The layers above are drawn again when the device can't clip.
void draw_over(ITEM *item, const char *method)
{
    send(item, method);
    LAYER *layer;
    GRECT place = place_of(item, &layer);
    if (!layer || !layer->above) return;
    grect_list_free(send(layer->above, "mark-refresh-region", add_rect(nullptr, place)));
}

void draw_parts(CONTROLDEVICE *device, ITEM *item, const char *method, GRECT_LIST *parts, int most)
{
    if (!parts) return;
    while (parts) {
        GRECT_LIST *rest = split_behind(parts, most);
        device->set_clip_rects(parts);
        grect_list_free(parts);
        send(item, method);
        parts = rest;
    }
    device->set_clip_rects(nullptr);
}

} // namespace

bool zl::has_place(const ITEM *item)
{
    LAYER *layer = layer_around(item);
    for (const ITEM *at = item; layer && at->group; at = as_item(at->group))
        if (!g_has_to_be_drawn(at)) return false;
    return !layer || g_layer_is_visible(layer);
}

bool zl::is_covered(ITEM *item)
{
    const LAYER *layer = layer_around(item);
    if (!layer || !layer->manager) return false;
    GRECT seen;
    if (!g_get_items_intersect(item, as_item(layer->manager->menu), &seen.x0, &seen.y1, &seen.x1,
                               &seen.y0))
        return true;
    if (!layer->above) return false;
    GRECT_LIST *rest = send(layer->above, "cut-from-list", add_rect(nullptr, seen));
    grect_list_free(rest);
    return !rest;
}

bool zl::is_refreshing()
{
    return in_refresh;
}

void g_item_clip_draw(ITEM *item, const char *method)
{
    CONTROLDEVICE *device = control_device();
    if (!device) return;
    bool outer_refresh = std::exchange(in_refresh, true);
    const int *clipping = device->kind_of_clipping(); // the kind, and how many rectangles
    if (!clipping || !clipping[0] || clipping[1] <= 0) {
        draw_over(item, method);
    } else {
        GRECT_LIST *parts = g_get_clip_rects(device, item, clipping[0], nullptr);
        if (parts == &no_clipping_needed)
            send(item, method);
        else
            draw_parts(device, item, method, parts, clipping[1]);
    }
    in_refresh = outer_refresh;
}

// Kind 1 wants the visible parts of the item, kind 2 what covers it.
GRECT_LIST *g_get_clip_rects(CONTROLDEVICE *device, ITEM *item, int kind, GRECT_LIST *list)
{
    if (kind != 1 && kind != 2) return list;
    LAYER *layer;
    // With these margins every edge of what is left lies within a pixel that can be seen.
    constexpr double own_pixels = 0.25, next_pixels = 0.75;
    const PixelGrid grid(device);
    const GRECT place = grid.around(place_of(item, &layer), own_pixels);
    if (kind == 1) list = add_rect(list, place);
    for (LAYER *above = layer ? layer->above : nullptr; above; above = above->above) {
        if (!g_layer_is_visible(above)) continue;
        if (g_layer_is_shaped(above)) {
            list = send(above, kind == 1 ? "cut-shape-from-list" : "add-shape-to-list", list);
            continue;
        }
        GRECT cover = place_of(as_item(above));
        if (kind == 2) {
            list = add_rect(list, cover);
            continue;
        }
        cover = grid.around(cover, next_pixels);
        list = grect_list_del_intersects(list, &cover);
    }
    bool whole = kind == 1 && list && !list->next &&
                 grect_equal(list->rect, place.x0, place.y0, place.x1, place.y1);
    if (!whole) return list;
    grect_list_free(list);
    return &no_clipping_needed;
}
