// PureRuler, the bar inside a ruler: a face with a triangular mark that the user drags. It knows
// where the mark stands, but not what value that is: its owner does, and may move the mark on.
#include "widgets/bars/pureruler.hh"

#include <algorithm>
#include <cmath>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"

using namespace zl;

ZL_CLASS(PureRuler, Interactive, PURERULER);

namespace
{

constexpr double mark_size = 0.25; // half its width

// State of the press that is going on.
CTL_EVENT last_event;
double old_pos;
bool has_owner;

bool is_in_bar(const PURERULER *bar)
{
    return g_has_superclass(bar->group, Bar1d);
}

// Where the mark can stand.
Span way_of_mark(PURERULER *bar, CONTROLDEVICE *device)
{
    double left, bottom, right, top, margin = mark_size + 2 * device->get_unit_per_pixel();
    int state;
    g_get_abs_pos(as_item(bar), &left, &bottom, &right, &top, &state);
    return {left + margin, right - margin};
}

// An upright triangle, two pixels thick.
void draw_mark(const Face &face, double x)
{
    const int shade = face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    const double tip = (face.bottom + 3 * face.top) / 4;
    for (int line = 0; line < 2; line++) {
        double y = tip + line * face.u, half = mark_size + line * face.u;
        double base = face.bottom - (3 + line) * face.u;
        face.device->set_color(shade);
        face.device->moveto(x, y);
        face.device->drawto(x + half, base);
        face.device->drawto(x - half, base);
        face.device->set_color(PRESSED_UPPER_COLOR);
        face.device->drawto(x, y);
    }
}

} // namespace

int zl::bar_color_of(PURERULER *bar)
{
    return g_item_realize_color_from_vec(bar->bar_color_index, &bar->bar_color, as_item(bar));
}

void zl::move_mark(PURERULER *bar, double position, const CTL_EVENT &press)
{
    constexpr double rounding = 1e-9;
    if (!std::isfinite(position) || std::fabs(position - bar->position) < rounding) return;
    Held held(bar);
    const CTL_EVENT event = press; // a dialog in the action has presses of its own
    bar->position = position;
    send(bar, "set-refresh", 1);
    send_stored(bar, bar->action, &event);
    send(bar, "mark-side-effect");
}

bool zl::asks_for_settings(PURERULER *bar, const CTL_EVENT *event)
{
    bool button = event->type == EV_PRESS || event->type == EV_RELEASE;
    if (!button || !(event->code & EV_BUTTON3)) return false;
    if (event->type == EV_RELEASE && is_in_bar(bar)) send(bar->group, "open-config");
    return true;
}

// ---- made and freed

extern "C" void *pureruler_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PURERULER *bar = send(self, "^new-instance", name);
    if (!bar) return self.fail("pureruler_new_instance: out of memory");
    send(bar, "set-redraw-flag", 0);
    send(bar, "set-pref-size", 4.0, 1.0);
    bar->position = 0.5;
    std::copy_n(bar->color, 3, bar->bar_color);
    bar->bar_color_index = bar->color_index;
    return self.done(bar);
}
ZL_METHOD(PureRuler, "new-instance", pureruler_new_instance, 0);

extern "C" void *pureruler_free()
{
    ZL_RECEIVER(PURERULER);
    g_item_free_color(&self->bar_color);
    return self.done(send(self, "^free"));
}
ZL_METHOD(PureRuler, "free", pureruler_free, 0);

extern "C" void *pureruler_set_constr_size(double width, double height)
{
    ZL_RECEIVER(PURERULER);
    if (!(width >= 3 && height > 0)) return self.done(nullptr);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(PureRuler, "set-constr-size", pureruler_set_constr_size, 0);

extern "C" void *pureruler_draw()
{
    ZL_RECEIVER(PURERULER);
    Face face(as_item(self));
    if (!face) return self.done();
    face.draw(face.active ? Bevel::sunken : Bevel::flat);
    if (has_mark(self)) draw_mark(face, way_of_mark(self, face.device).at(self->position));
    face.inset(4).print(self->label); // over the mark, where they meet
    return self.done();
}
ZL_METHOD(PureRuler, "draw", pureruler_draw, 0);

// ---- the mouse

// The owner moves its window when the mark leaves the bar, so that the position isn't cut off here.
extern "C" void *pureruler_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PURERULER);
    CONTROLDEVICE *device = control_device();
    if (!device || is_wheel(event)) return self.done();
    if (event->type == EV_PRESS) last_event = *event;
    if (event->type == EV_PRESS || event->type == EV_RELEASE) {
        if (!g_is_inside_event(as_item(self), event)) return self.done();
        if (asks_for_settings(self, event)) return self.done();
    } else if (event->type != EV_MOTION) {
        return self.done();
    }
    if ((event->state & EV_BUTTON3) || self->position < -0.5) return self.done();
    const Span way = way_of_mark(self, device);
    if (way.length() > 0) move_mark(self, (event->x - way.start) / way.length(), last_event);
    return self.done();
}
ZL_METHOD(PureRuler, "cause-action", pureruler_cause_action, 0);

extern "C" void *pureruler_default_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PURERULER);
    if (self->target && names_method(self->method)) send_stored(self->target, self->method, event);
    return self.done();
}
ZL_METHOD(PureRuler, "default-action", pureruler_default_action, 0);

// Puts the pointer on the mark while the user drags it.
extern "C" void *pureruler_set_mouse()
{
    ZL_RECEIVER(PURERULER);
    CONTROLDEVICE *device = control_device();
    if (!device || !standard_manager || standard_manager->mouse_active != as_item(self))
        return self.done();
    double x, y;
    device->get_mouse(&x, &y);
    device->set_mouse(way_of_mark(self, device).at(self->position), y);
    return self.done();
}
ZL_METHOD(PureRuler, "set-mouse", pureruler_set_mouse, 0);

extern "C" void *pureruler_save_status()
{
    ZL_RECEIVER(PURERULER);
    old_pos = self->position;
    has_owner = is_in_bar(self);
    if (has_owner) send(self->group, "save-status");
    return self.done();
}
ZL_METHOD(PureRuler, "save-status", pureruler_save_status, 0);

extern "C" void *pureruler_cancel_action()
{
    ZL_RECEIVER(PURERULER);
    self->position = old_pos;
    send(self, "set-refresh", 1);
    if (!has_owner) return self.done();
    if (!is_in_bar(self))
        return self.fail("Owner of (Subclass of) PureRuler removed while in use.");
    send(self->group, "cancel-action");
    return self.done();
}
ZL_METHOD(PureRuler, "cancel-action", pureruler_cancel_action, 0);
