// How layers are drawn. What was uncovered is handed from the topmost layer down, and each one
// marks what is seen of it there; "check-refresh" then draws what is marked.
#include <initializer_list>

#include "kernel/objects/class.hh"
#include "manager/control/buffers.hh"
#include "manager/control/pixel_grid.hh"
#include "manager/items/members.hh"
#include "manager/layers/clipping.hh"
#include "manager/layers/layer_parts.hh"
#include "manager/layers/layer_stack.hh"
#include "manager/standard.hh"
#include "zolpa/devices/graphicdev.h"

using namespace zl;

namespace
{

GRECT rectangle(double x, double y, double width, double height)
{
    return {x, y - height, x + width, y};
}

GRECT rectangle_of(const LAYER *layer)
{
    const double *place = layer->constr_pos, *size = layer->constr_size;
    return rectangle(place[0], place[1], size[0], size[1]);
}

// Areas are a pixel larger than what was drawn there, since pixels on an edge belong to both sides.
void mark_areas(const LAYER *layer, std::initializer_list<GRECT> drawn)
{
    const MANAGER *manager = standard_manager;
    if (!manager) error("mark_movement: no mgr");
    if (!manager || !manager->menu) return;
    const PixelGrid grid(manager->control);
    GRECT_LIST *area = nullptr;
    for (const GRECT &rect : drawn) area = add_rect(area, grid.around(rect, 1));
    if (layer->above) area = send(layer->above, "cut-from-list", area);
    if (area) grect_list_free(send(manager->menu, "mark-refresh-region", area));
}

} // namespace

void mark_refresh(LAYER *layer)
{
    mark_areas(layer, {rectangle_of(layer)});
}

void mark_move_refresh(LAYER *layer, double old_x, double old_y, double old_width,
                       double old_height)
{
    mark_areas(layer, {rectangle(old_x, old_y, old_width, old_height), rectangle_of(layer)});
}

void zl::mark_layers_above(LAYER *layer)
{
    if (!layer->above) return;
    GRECT_LIST *area = add_rect(nullptr, rectangle_of(layer));
    grect_list_free(send(layer->above, "mark-refresh-region", area));
}

// ---- marking

// The title bar is marked with its layer.
extern "C" void *layer_set_refresh(int flag)
{
    ZL_RECEIVER(LAYER);
    send(self, "^set-refresh", flag);
    if (has_title(self) && (flag || self->head->refresh))
        send(self->head, "set-refresh", flag ? 2 : 0);
    return self.done();
}
ZL_METHOD(Layer, "set-refresh", layer_set_refresh, 0);

// The title bar is drawn with the frame, for which the layer has to be marked itself.
extern "C" void *layer_mark_dirty_item(ITEM *item)
{
    ZL_RECEIVER(LAYER);
    if (item && item == as_item(self->head))
        send(self, "@Item:set-refresh", 1);
    else
        send(self, "^mark-dirty-item", item);
    return self.done();
}
ZL_METHOD(Layer, "mark-dirty-item", layer_mark_dirty_item, 0);

// Answers the part of the area that no layer from this one upwards covers.
extern "C" void *layer_mark_refresh_region(GRECT_LIST *area)
{
    ZL_RECEIVER(LAYER);
    if (area && self->above) area = send(self->above, "mark-refresh-region", area);
    if (!area || !g_layer_is_visible(self)) return self.done(area);
    GRECT_LIST *covered;
    if (g_layer_is_shaped(self)) {
        covered = send(self, "make-self-list", &area);
    } else {
        const GRECT own = rectangle_of(self);
        covered = grect_cut_list(&area, nullptr, &own);
    }
    if (covered) send(self, "^mark-refresh-region", covered);
    return self.done(area);
}
ZL_METHOD(Layer, "mark-refresh-region", layer_mark_refresh_region, 0);

// Takes out of an area what this layer and those above it cover.
extern "C" void *layer_cut_from_list(GRECT_LIST *area)
{
    ZL_RECEIVER(LAYER);
    for (LAYER *layer : layers_from(self)) {
        if (!area) break;
        if (!g_layer_is_visible(layer)) continue;
        if (g_layer_is_shaped(layer)) {
            area = send(layer, "cut-shape-from-list", area);
        } else {
            const GRECT own = rectangle_of(layer);
            area = grect_list_del_intersects(area, &own);
        }
    }
    return self.done(area);
}
ZL_METHOD(Layer, "cut-from-list", layer_cut_from_list, 0);

// ---- drawing what is marked

extern "C" void *layer_check_refresh(int keep)
{
    ZL_RECEIVER(LAYER);
    send(self, "^check-refresh", keep);
    if (keep || !self->head) return self.done();
    if (self->head->refresh) send(self->head, "set-refresh", 0);
    self->head->dirty = nullptr;
    return self.done();
}
ZL_METHOD(Layer, "check-refresh", layer_check_refresh, 0);

namespace
{

void check_layers(MANAGER *manager, int keep)
{
    for (LAYER *layer : layers_from(manager->menu))
        if (g_layer_is_visible(layer)) send(layer, "check-refresh", keep);
}

} // namespace

/// Draws all items of the control window that are marked by "set-refresh". The main loop does this
/// after each event.
extern "C" void *manager_check_refresh()
{
    ZL_RECEIVER(MANAGER);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.done();
    const bool two_buffers = has_two_buffers(device);
    if (two_buffers) {
        check_layers(self, 1);
        device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    }
    check_layers(self, 0);
    if (!two_buffers) device->update();
    return self.done();
}
ZL_METHOD(Manager, "check-refresh", manager_check_refresh, 0);

extern "C" void *layer_draw_region(double left, double bottom, double right, double top)
{
    ZL_RECEIVER(LAYER);
    if (g_layer_is_visible(self)) send(self, "^draw-region", left, bottom, right, top);
    if (self->above) send(self->above, "draw-region", left, bottom, right, top);
    return self.done();
}
ZL_METHOD(Layer, "draw-region", layer_draw_region, 0);

// ---- the frame

namespace
{

// Fills everything around the content, up to the pixel before it.
void fill_frame(CONTROLDEVICE *device, LAYER *layer, double u, double title)
{
    const double x0 = layer->constr_pos[0], x1 = x0 + layer->constr_size[0];
    const double bottom = layer->constr_pos[1], top = bottom - layer->constr_size[1];
    device->set_color(g_item_realize_color(as_item(layer)));
    const bool has_content = top + title + u < bottom - 0.25;
    if (!has_content) return device->rectangle(x0, bottom, x1, top);
    device->rectangle(x0, bottom, x0 + 0.25 - u, top);
    device->rectangle(x1 - 0.25 + u, bottom, x1, top);
    device->rectangle(x0, bottom, x1, bottom - 0.25 + u);
    device->rectangle(x0, top + title - u, x1, top);
}

// Two raised frames, and a sunken one around the content.
void draw_frame(CONTROLDEVICE *device, LAYER *layer, double u)
{
    const double x0 = layer->constr_pos[0], x1 = x0 + layer->constr_size[0];
    const double bottom = layer->constr_pos[1], top = bottom - layer->constr_size[1];
    const double title = has_title(layer) ? 1 : 0.25;
    fill_frame(device, layer, u, title);
    for (double inset : {0.0, 2 * u})
        g_3d_rect_single_line(device, PRESSED_UPPER_COLOR, PRESSED_LOWER_COLOR, x0 + inset,
                              bottom - inset, x1 - inset, top + inset);
    g_3d_rect_single_line(device, PRESSED_LOWER_COLOR, PRESSED_UPPER_COLOR, x0 + 0.25 - 2 * u,
                          bottom - 0.25 + 2 * u, x1 - 0.25 + 2 * u, top + title - 2 * u);
}

} // namespace

extern "C" void *layer_border_draw()
{
    ZL_RECEIVER(LAYER);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.done(nullptr);
    if (!g_has_to_be_drawn(as_item(self)) || !self->border) return self.done();
    draw_frame(device, self, device->get_unit_per_pixel());
    if (!has_title(self)) return self.done();
    if (self->head->refresh != self->refresh) send(self->head, "set-refresh", 2);
    send(self->head, "draw");
    return self.done();
}
ZL_METHOD(Layer, "border-draw", layer_border_draw, 0);
