// What the user does with a layer's frame: the first mouse button moves the layer, the third one
// resizes it by the edge it holds, a click brings it to the front. And how a layer is minimized to
// its title bar.
#include <algorithm>
#include <cmath>

#include "kernel/objects/class.hh"
#include "manager/layers/layer_parts.hh"
#include "manager/layers/layer_stack.hh"
#include "manager/standard.hh"

using namespace zl;

namespace
{

constexpr double frame_width = 0.3;

enum Zone { inside, left_edge, right_edge, top_edge, bottom_edge };

// These belong to the layer that the user is holding.
Zone was_on_border;
struct Rectangle {
    double x, y, width, height; // x and y as in an item's position
};
Rectangle saved;

Rectangle rectangle_of(const LAYER *layer)
{
    return {layer->constr_pos[0], layer->constr_pos[1], layer->constr_size[0],
            layer->constr_size[1]};
}

void mark_moved(LAYER *layer, const Rectangle &old)
{
    mark_move_refresh(layer, old.x, old.y, old.width, old.height);
}

double pixel_size()
{
    CONTROLDEVICE *device = control_device();
    double size = device ? device->get_unit_per_pixel() : 0;
    return size > 0 ? size : 0.05;
}

// The title bar fills the upper edge, inside the frame.
void place_title_bar(LAYER *layer)
{
    if (!has_title(layer)) return;
    double u = pixel_size();
    send(layer->head, "set-constr-pos", 4 * u, 1 - 3 * u);
    send(layer->head, "set-constr-size", layer->constr_size[0] - 8 * u, 1 - 7 * u);
}

} // namespace

extern "C" void *layer_set_constr_size(double width, double height)
{
    ZL_RECEIVER(LAYER);
    const Rectangle old = rectangle_of(self);
    if (!send(self, "^set-constr-size", width, height)) return self.done(nullptr);
    place_title_bar(self);
    if (send(self, "is-visible")) mark_moved(self, old);
    return self.done();
}
ZL_METHOD(Layer, "set-constr-size", layer_set_constr_size, 0);

/// Moves the layer: x is its left edge in the window and y its lower one.
extern "C" void *layer_set_pref_pos(double x, double y)
{
    ZL_RECEIVER(LAYER);
    const Rectangle old = rectangle_of(self);
    for (double *place : {self->pref_pos, self->constr_pos}) {
        place[0] = x;
        place[1] = y;
    }
    if (send(self, "is-visible")) mark_moved(self, old);
    return self.done();
}
ZL_METHOD(Layer, "set-pref-pos", layer_set_pref_pos, 0);

// ---- dragging

extern "C" void *layer_save_status()
{
    ZL_RECEIVER(LAYER);
    saved = rectangle_of(self);
    return self.done();
}
ZL_METHOD(Layer, "save-status", layer_save_status, 0);

extern "C" void *layer_cancel_action()
{
    ZL_RECEIVER(LAYER);
    if (!standard_manager) return self.done(nullptr);
    send(self, "set-pref-pos", saved.x, saved.y);
    send(self, "set-constr-size", saved.width, saved.height);
    return self.done();
}
ZL_METHOD(Layer, "cancel-action", layer_cancel_action, 0);

namespace
{

Zone zone_at(const LAYER *layer, double x, double y)
{
    if (!layer->border) return inside;
    const Rectangle at = rectangle_of(layer);
    const double top = at.y - at.height, top_height = has_title(layer) ? 1 : frame_width;
    if (at.x <= x && x <= at.x + frame_width) return left_edge;
    if (at.x + at.width - frame_width <= x && x <= at.x + at.width) return right_edge;
    if (at.y - frame_width <= y && y <= at.y) return bottom_edge;
    if (top <= y && y <= top + top_height) return top_edge;
    return inside;
}

// The edge that the user holds follows the pointer, the opposite one stays.
Rectangle resized(const LAYER *layer, const CTL_EVENT *event, double window_width,
                  double window_height)
{
    Rectangle at = rectangle_of(layer);
    const double right = at.x + at.width, top = at.y - at.height;
    if (!(layer->layer_flags & LAYER_FIXED_WIDTH)) {
        if (was_on_border == left_edge) at.width -= event->dx;
        if (was_on_border == right_edge) at.width += event->dx;
    }
    if (!(layer->layer_flags & LAYER_FIXED_HEIGHT)) {
        if (was_on_border == top_edge) at.height -= event->dy;
        if (was_on_border == bottom_edge) at.height += event->dy;
    }
    at.width = std::clamp(at.width, 1.0, std::max(1.0, 4 * window_width));
    at.height = std::clamp(at.height, 1.0, std::max(1.0, 4 * window_height));
    if (was_on_border == left_edge) at.x = right - at.width;
    if (was_on_border == bottom_edge) at.y = top + at.height;
    return at;
}

void move_to(LAYER *layer, const Rectangle &place, double window_width, double window_height)
{
    const Rectangle old = rectangle_of(layer);
    if (place.width != old.width || place.height != old.height) {
        if (!send(layer, "set-constr-size", place.width, place.height)) return;
    }
    layer->constr_pos[0] = place.x;
    layer->constr_pos[1] = place.y;
    keep_within_reach(layer, window_width, window_height, layer->constr_pos);
    mark_moved(layer, old);
}

void drag(LAYER *layer, const CTL_EVENT *event, CONTROLDEVICE *device)
{
    if (layer->layer_flags & LAYER_FIXED_POSITION) return;
    const int held = event->state & (EV_BUTTON1 | EV_BUTTON3);
    double width, height;
    device->get_control_size(&width, &height);
    Rectangle place = rectangle_of(layer);
    if (held == EV_BUTTON1) {
        place.x += event->dx;
        place.y += event->dy;
    } else if (held == EV_BUTTON3) {
        place = resized(layer, event, width, height);
    } else {
        return;
    }
    move_to(layer, place, width, height);
}

void press(LAYER *layer, const CTL_EVENT *event)
{
    // Shift, Control, Alt and the first button, then the third one: the layer goes away.
    constexpr int chord = EV_SHIFT | EV_CONTROL | EV_ALT | EV_BUTTON1;
    if (event->code == EV_BUTTON3 && (event->state & chord) == chord && layer->below) {
        send(layer, "hide");
        send(standard_manager, "set-mouseactive", nullptr);
        return;
    }
    if (!(event->state & (EV_BUTTON1 | EV_BUTTON3)))
        was_on_border = zone_at(layer, event->x, event->y);
    bool both_buttons = event->state & EV_BUTTON3 && event->code == EV_BUTTON1;
    if (was_on_border == top_edge && has_title(layer) && both_buttons)
        send(layer, "switch-icon", event->state & EV_SHIFT);
}

void release(LAYER *layer, const CTL_EVENT *event, CONTROLDEVICE *device)
{
    const double *place = layer->constr_pos;
    double way = std::abs(saved.x - place[0]) + std::abs(saved.y - place[1]);
    if (way < frame_width)
        send(standard_manager, "pop-layer", layer);
    else
        drag(layer, event, device);
}

} // namespace

extern "C" void *layer_cause_action(CTL_EVENT *event)
{
    ZL_RECEIVER(LAYER);
    if (!event) return self.fail("layer_cause_action: no event");
    CONTROLDEVICE *device = control_device();
    if (!standard_manager || !device) return self.done(nullptr);
    if (event->type == EV_PRESS)
        press(self, event);
    else if (event->type == EV_RELEASE && was_on_border)
        release(self, event, device);
    else if (event->type == EV_MOTION && was_on_border)
        drag(self, event, device);
    return self.done();
}
ZL_METHOD(Layer, "cause-action", layer_cause_action, 0);

// ---- minimizing

/// Returns NULL unless the layer shows its title bar only.
extern "C" void *layer_is_minimized()
{
    ZL_RECEIVER(LAYER);
    return self.done_if(is_minimized(self));
}
ZL_METHOD(Layer, "is-minimized", layer_is_minimized, 0);

namespace
{

void minimize(LAYER *layer)
{
    std::copy_n(layer->constr_size, 2, layer->saved_size);
    send(layer, "set-constr-size", std::min(layer->constr_size[0], 6.0), 1.1);
}

void restore(LAYER *layer)
{
    const double *size = layer->saved_size;
    if (size[0] == 0 || size[1] == 0) size = layer->pref_size;
    send(layer, "set-constr-size", size[0], size[1]);
    layer->saved_size[0] = layer->saved_size[1] = 0;
}

} // namespace

/// Reduces the layer to its title bar, or restores it. `down` also moves it out of the way of the
/// standard panels.
extern "C" void *layer_switch_icon(int down)
{
    ZL_RECEIVER(LAYER);
    CONTROLDEVICE *device = control_device();
    if (!device) return self.done(nullptr);
    const Rectangle old = rectangle_of(self);
    const bool was_minimized = is_minimized(self);
    was_minimized ? restore(self) : minimize(self);
    double width, height;
    device->get_control_size(&width, &height);
    double &x = self->constr_pos[0], &y = self->constr_pos[1];
    y += self->constr_size[1] - old.height; // the upper edge stays
    if (down && width > 12) x = std::max(x, 12.0);
    if (down && width <= 12 && (y < height - 5 || was_minimized)) y = height;
    keep_within_reach(self, width, height, self->constr_pos);
    if (send(self, "is-visible")) mark_moved(self, old);
    return self.done();
}
ZL_METHOD(Layer, "switch-icon", layer_switch_icon, 0);

/// Reduces the layer to its title bar. `down` also moves it out of the way of the standard panels.
extern "C" void *layer_minimize(int down)
{
    ZL_RECEIVER(LAYER);
    if (!is_minimized(self)) send(self, "switch-icon", down);
    return self.done();
}
ZL_METHOD(Layer, "minimize", layer_minimize, 0);

/// "switch-icon" with 0.
extern "C" void *layer_minimize_here()
{
    ZL_RECEIVER(LAYER);
    send(self, "switch-icon", 0);
    return self.done();
}
ZL_METHOD(Layer, "minimize-here", layer_minimize_here, 0);

/// "switch-icon" with 1.
extern "C" void *layer_minimize_down()
{
    ZL_RECEIVER(LAYER);
    send(self, "switch-icon", 1);
    return self.done();
}
ZL_METHOD(Layer, "minimize-down", layer_minimize_down, 0);

/// Gives a minimized layer its size back.
extern "C" void *layer_restore()
{
    ZL_RECEIVER(LAYER);
    if (is_minimized(self)) send(self, "switch-icon", 0);
    return self.done();
}
ZL_METHOD(Layer, "restore", layer_restore, 0);
