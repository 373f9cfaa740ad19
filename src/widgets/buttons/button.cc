// Button, the push button and the base of all widgets that are clicked. A press changes its state,
// the release inside sends its action, and the action changes the state back. Big buttons stand in
// the cross of the object tree. What other actions buttons have stands in button_layers.cc.
#include "zolpa/widgets/button.h"

#include <algorithm>
#include <cstring>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "widgets/buttons/press.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

/// The push button, and the base of all widgets that are clicked. The release inside sends its
/// method to its target.
ZL_CLASS(Button, Interactive, BUTTON);
/// A button that disappears while it is inactive.
ZL_CLASS(Bigbutton, Button, BUTTON);

namespace
{

int saved_button_status = 1; // of the button that is held
CTL_EVENT last_event;        // the press, which tells the action what was clicked
int refused;                 // mouse buttons whose press was not for a button

// Wide enough for the label, but not wider than the window.
double width_for(const char *label, CONTROLDEVICE *device)
{
    const LAYER *menu = standard_manager ? standard_manager->menu : nullptr;
    return std::min(device->stringwidth(label) + 0.5, menu ? menu->constr_size[0] : 12.0);
}

void change_state(BUTTON *button, int state)
{
    button->state = state;
    if (button->refresh != 1) send(button, "set-refresh", 1);
}

void press(BUTTON *button, const CTL_EVENT *event)
{
    int pressed = event->code & EV_BUTTONS;
    refused |= pressed;
    if (!send(button, "is-valid-event", event)) return;
    refused &= ~pressed;
    last_event = *event;
    send(button, "switch-state");
}

// A modifier key that came or went while the button was held makes no difference to its state: what
// was pressed comes out again.
void release(BUTTON *button, const CTL_EVENT *event)
{
    int released = event->code & EV_BUTTONS;
    bool was_refused = refused & released;
    refused &= ~released;
    if (was_refused) return;
    if (send(button, "is-valid-event", event) && g_is_inside_event(as_item(button), event))
        zl::act(button, last_event);
    else
        send(button, "cancel-action");
}

struct Point {
    double x, y;
};

// An arrow in a rectangle of size 1 that it points upwards in. `along` counts from the tip's edge,
// `across` from the middle line.
struct Arrow {
    double tip, neck, end; // along
    double head, shaft;    // across, half the width
    double thickness;      // the second line lies inside (-1) or outside (1) of the first one
};
constexpr Arrow flat_arrow = {0.2, 0.6, 0.8, 0.3, 0.1, 1};
constexpr Arrow upright_arrow = {0.1, 0.7, 0.9, 0.4, 0.2, -1};

// `place` turns a position along and across the arrow into a point of the window.
template <class Place>
void draw_outline(CONTROLDEVICE *device, const Arrow &arrow, double length, double width,
                  double grown, Place place)
{
    double tip = arrow.tip * length - grown, neck = arrow.neck * length;
    double end = arrow.end * length + grown;
    double head = arrow.head * width + grown, shaft = arrow.shaft * width + grown;
    const Point outline[] = {place(tip, 0),      place(neck, head),  place(neck, shaft),
                             place(end, shaft),  place(end, -shaft), place(neck, -shaft),
                             place(neck, -head), place(tip, 0)};
    device->moveto(outline[0].x, outline[0].y);
    for (const Point &point : outline)
        if (&point != outline) device->drawto(point.x, point.y);
}

void draw_arrow(const Face &face, char direction)
{
    double width = face.right - face.left, height = face.bottom - face.top;
    double x = (face.left + face.right) / 2, y = (face.top + face.bottom) / 2;
    auto place = [&](double along, double across) -> Point {
        switch (direction) {
        case '<':
            return {face.left + along, y + across};
        case '>':
            return {face.right - along, y + across};
        case '^':
            return {x + across, face.top + along};
        default:
            return {x + across, face.bottom - along};
        }
    };
    face.device->set_color(PRESSED_UPPER_COLOR);
    bool flat = direction == '<' || direction == '>';
    const Arrow &arrow = flat ? flat_arrow : upright_arrow;
    for (double grown : {0.0, arrow.thickness * face.u}) // a line of two pixels
        draw_outline(face.device, arrow, flat ? width : height, flat ? height : width, grown,
                     place);
}

} // namespace

INSTANCE *zl::receiver_of(const BUTTON *button)
{
    if (button->target) return button->target;
    return standard_manager ? send(standard_manager, "get-current-object") : nullptr;
}

Bevel zl::bevel_of(const BUTTON *button, const Face &face)
{
    if (!face.active) return Bevel::flat;
    return button->state ? Bevel::raised : Bevel::sunken;
}

void zl::act(BUTTON *button, const CTL_EVENT &event)
{
    Held held(button);
    const CTL_EVENT press = event; // a dialog in the action has presses of its own
    // Whoever turns a page is still on his way to the display method.
    const bool turns_page = g_has_superclass(button->group, Selector);
    if (standard_manager && standard_manager->display_switch_mode && !turns_page)
        send(standard_manager, "update-disp-butt", button);
    else
        send_stored(button, button->action,
                    &press); // "default-action", unless somebody set another
    send(button, "mark-side-effect");
}

// ---- made and freed

/// Makes a button as wide as its label. A click sends the method to the target, with the button as
/// its argument; for a NULL target it goes to the manager's current object.
extern "C" void *button_new_instance(const char *method, INSTANCE *target, const char *label)
{
    ZL_RECEIVER(CLASS, on_class);
    BUTTON *button = send(self, "^new-instance", label);
    if (!button) return self.fail("Can't create button instance");
    send(button, "set-method", method);
    send(button, "set-instance", target);
    button->state = 1;
    button->draw_method = g_convert_method("default-draw");
    double width = 1;
    if (!g_batch_mode) {
        CONTROLDEVICE *device = control_device();
        if (!device) {
            send(button, "delete");
            return self.fail("Can not get control device for button, bye");
        }
        width = width_for(button->label, device);
    }
    send(button, "set-pref-size", width, 1.0);
    return self.done(button);
}
ZL_METHOD(Button, "new-instance", button_new_instance, 0);

extern "C" void *button_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name));
}
ZL_METHOD(Button, "new-item", button_new_item, 0);

extern "C" void *button_free()
{
    ZL_RECEIVER(BUTTON);
    g_strfree(self->draw_method);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Button, "free", button_free, 0);

// ---- state: 1 at rest, 0 while held

/// 0 lets the button look held down, 1 at rest.
extern "C" void *button_set_state(int state)
{
    ZL_RECEIVER(BUTTON);
    if (self->state != state) change_state(self, state);
    return self.done();
}
ZL_METHOD(Button, "set-state", button_set_state, 0);

/// Changes between held down and at rest.
extern "C" void *button_switch_state()
{
    ZL_RECEIVER(BUTTON);
    change_state(self, self->state != 1);
    return self.done();
}
ZL_METHOD(Button, "switch-state", button_switch_state, 0);

extern "C" void *button_save_status()
{
    ZL_RECEIVER(BUTTON);
    saved_button_status = self->state;
    return self.done();
}
ZL_METHOD(Button, "save-status", button_save_status, 0);

extern "C" void *button_cancel_action()
{
    ZL_RECEIVER(BUTTON);
    send(self, "set-state", saved_button_status);
    return self.done();
}
ZL_METHOD(Button, "cancel-action", button_cancel_action, 0);

// ---- drawing

/// The method that the button sends itself to draw: "default-draw", or "draw-arrow" for an arrow
/// instead of the label.
extern "C" void *button_set_draw_method(const char *method)
{
    ZL_RECEIVER(BUTTON);
    store_method(self->draw_method, method);
    return self.done();
}
ZL_METHOD(Button, "set-draw-method", button_set_draw_method, 0);

extern "C" void *button_draw()
{
    ZL_RECEIVER(BUTTON);
    if (self->draw_method && g_has_to_be_drawn(as_item(self))) send_stored(self, self->draw_method);
    return self.done();
}
ZL_METHOD(Button, "draw", button_draw, 0);

/// Draws the button with its label in the middle.
extern "C" void *button_default_draw()
{
    ZL_RECEIVER(BUTTON);
    Face face(as_item(self));
    if (face) face.draw(bevel_of(self, face), self->label);
    return self.done();
}
ZL_METHOD(Button, "default-draw", button_default_draw, 0);

/// Draws the button with an arrow, to where the label says: <, >, ^ or v.
extern "C" void *button_draw_arrow()
{
    ZL_RECEIVER(BUTTON);
    Face face(as_item(self));
    if (!face) return self.done();
    face.draw(bevel_of(self, face));
    char direction = self->label ? *self->label : 0;
    if (direction && strchr("<>^v", direction)) draw_arrow(face.inset(4), direction);
    return self.done();
}
ZL_METHOD(Button, "draw-arrow", button_draw_arrow, 0);

// ---- clicks

extern "C" void *button_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    if (event->type == EV_PRESS) press(self, event);
    if (event->type == EV_RELEASE) release(self, event);
    return self.done();
}
ZL_METHOD(Button, "cause-action", button_cause_action, 0);

extern "C" void *button_default_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    Held held(self);
    if (!self->method) {
        send(self, "switch-state");
        return self.fail("No method for button_default_action");
    }
    const char *method = send(self, "select-method", event);
    INSTANCE *receiver = receiver_of(self);
    if (receiver && names_method(method)) send_stored(receiver, method, self);
    send(self, "use-redraw-flag", event);
    send(self, "switch-state");
    return self.done();
}
ZL_METHOD(Button, "default-action", button_default_action, 0);

// ---- big buttons, which disappear while they are switched off

extern "C" void *bigbutton_draw()
{
    ZL_RECEIVER(BUTTON);
    if (self->active == ACTIVE) return self.done(send(self, "^draw"));
    return self.done(send(self, "draw-background"));
}
ZL_METHOD(Bigbutton, "draw", bigbutton_draw, 0);

extern "C" void *bigbutton_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    if (self->active != ACTIVE) return self.done();
    Held held(self);
    send(self, "^cause-action", event);
    if (event->type == EV_RELEASE) {
        send(self, "mark-side-effect");
        send(self, "cancel-action");
    }
    return self.done();
}
ZL_METHOD(Bigbutton, "cause-action", bigbutton_cause_action, 0);
