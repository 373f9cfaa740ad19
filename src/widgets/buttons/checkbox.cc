// Checkbox, a button that shows and switches a flag: an int of the client, or bits of the word that
// belongs to its field.
#include "zolpa/widgets/checkbox.h"

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "widgets/buttons/checkbox.hh"
#include "widgets/buttons/press.hh"

using namespace zl;

ZL_CLASS(Checkbox, Button, CHECKBOX);

namespace
{

int *bits_of(const CHECKBOX *box)
{
    return box->owner ? box->owner->bit_field : nullptr;
}

// Clients of check boxes look at their variable, and get no arguments.
void tell_target(CHECKBOX *box)
{
    INSTANCE *receiver = receiver_of(as_button(box));
    if (receiver && names_method(box->method)) send_stored(receiver, box->method);
}

} // namespace

bool zl::is_on(const CHECKBOX *box)
{
    const int *bits = bits_of(box);
    return (box->variable && *box->variable) || (bits && *bits & box->mask);
}

/// Makes a box that switches an int of the client between 0 and 1. The variable may be NULL: then
/// the box uses the bits of its field, see "insert-checkbox" of CheckField.
extern "C" void *checkbox_new_instance(const char *label, int *variable)
{
    ZL_RECEIVER(CLASS, on_class);
    CHECKBOX *box = send(self, "^new-instance", nullptr, nullptr, label);
    if (!box) return self.fail("Can't create checkbox instance");
    box->variable = variable;
    return self.done(box);
}
ZL_METHOD(Checkbox, "new-instance", checkbox_new_instance, 0);

extern "C" void *checkbox_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, nullptr));
}
ZL_METHOD(Checkbox, "new-item", checkbox_new_item, 0);

extern "C" void *checkbox_free()
{
    ZL_RECEIVER(CHECKBOX);
    watch(self->owner, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Checkbox, "free", checkbox_free, 0);

// ---- the flag

/// Stores 1 when the box is on, else 0.
extern "C" void *checkbox_get_flag(int *flag)
{
    ZL_RECEIVER(CHECKBOX);
    if (!flag) return self.fail("checkbox_get_flag: invalid NULL argument");
    *flag = is_on(self);
    return self.done();
}
ZL_METHOD(Checkbox, "get-flag", checkbox_get_flag, 0);

/// Switches the box on with 1 and off with 0.
extern "C" void *checkbox_set_flag(int flag)
{
    ZL_RECEIVER(CHECKBOX);
    if (int *bits = bits_of(self))
        *bits = flag == 1 ? *bits | self->mask : *bits & ~self->mask;
    else if (self->variable)
        *self->variable = flag != 0;
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Checkbox, "set-flag", checkbox_set_flag, 0);

/// Switches the box the other way round. NULL when it has no flag.
extern "C" void *checkbox_switch_flag()
{
    ZL_RECEIVER(CHECKBOX);
    if (!bits_of(self) && !self->variable) return self.fail("checkbox_set_flag: the_flag == NULL");
    send(self, "set-flag", !is_on(self));
    return self.done();
}
ZL_METHOD(Checkbox, "switch-flag", checkbox_switch_flag, 0);

/// Switches the box on.
extern "C" void *checkbox_switch_on()
{
    ZL_RECEIVER(CHECKBOX);
    send(self, "set-flag", 1);
    return self.done();
}
ZL_METHOD(Checkbox, "switch-on", checkbox_switch_on, 0);

/// Switches the box off.
extern "C" void *checkbox_switch_off()
{
    ZL_RECEIVER(CHECKBOX);
    send(self, "set-flag", 0);
    return self.done();
}
ZL_METHOD(Checkbox, "switch-off", checkbox_switch_off, 0);

/// Binds the box to another int, or to none. Boxes that use the bits of their field refuse it.
extern "C" void *checkbox_set_variable(int *variable)
{
    ZL_RECEIVER(CHECKBOX);
    if (self->owner) return self.fail("Can't set variable");
    self->variable = variable;
    send(self, "update");
    return self.done();
}
ZL_METHOD(Checkbox, "set-variable", checkbox_set_variable, 0);

// ---- in a field

extern "C" void *checkbox_set_mask(int mask)
{
    ZL_RECEIVER(CHECKBOX);
    self->mask = mask;
    return self.done();
}
ZL_METHOD(Checkbox, "set-mask", checkbox_set_mask, 0);

/// What a click on this box does to the others of its field: see CHECK_MASKS.
extern "C" void *checkbox_set_dependency_masks(int on_1, int on_2, int off_1, int off_2)
{
    ZL_RECEIVER(CHECKBOX);
    set_masks(self->dependencies, on_1, on_2, off_1, off_2);
    return self.done();
}
ZL_METHOD(Checkbox, "set-dependency-masks", checkbox_set_dependency_masks, 0);

/// Says how this box acts on another one of its field: bit i of `bits` tells whether dependency
/// mask i of this box holds the other one.
extern "C" void *checkbox_set_checkfield_bits(CHECKBOX *other, int bits)
{
    ZL_RECEIVER(CHECKBOX);
    if (!g_has_superclass(self->group, CheckField))
        return self.fail("checkbox_set_bit: not member of a checkfield");
    if (!other || other->group != self->group || !other->mask || !self->mask)
        return self.fail("checkbox_set_bit: not member of the same checkfield");
    for (int i = 0; i < 4; i++) {
        int &mask = self->dependencies[i];
        mask = bits & 1 << i ? mask | other->mask : mask & ~other->mask;
    }
    return self.done();
}
ZL_METHOD(Checkbox, "set-checkfield-bits", checkbox_set_checkfield_bits, 0);

// ---- drawing and clicks

// What is on looks pressed in and has a light at its left edge; what has no flag is flat.
extern "C" void *checkbox_default_draw()
{
    ZL_RECEIVER(CHECKBOX);
    Face face(as_item(self));
    if (!face) return self.done();
    face.draw(bevel_of(as_button(self), face));
    Face inner = face.inset(5);
    inner.print(self->label);
    bool has_flag = self->variable || bits_of(self), on = is_on(self);
    int upper = face.active && has_flag && on ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    int lower = face.active && has_flag && !on ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    g_3d_rect_single_line(face.device, upper, lower, inner.left, inner.bottom, inner.right,
                          inner.top);
    const double u = face.u;
    if (on) // on the frame, since the label may fill all that is inside
        g_filled_rect(face.device, LIGHT_ON_COLOR, inner.left - u, inner.bottom - 2 * u,
                      inner.left + u, inner.top + 2 * u);
    return self.done();
}
ZL_METHOD(Checkbox, "default-draw", checkbox_default_draw, 0);

extern "C" void *checkbox_default_action(const CTL_EVENT *)
{
    ZL_RECEIVER(CHECKBOX);
    Held held(self);
    send(self, "switch-state");
    send(self, "switch-flag");
    tell_target(self);
    send(self, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Checkbox, "default-action", checkbox_default_action, 0);

// The action of boxes in a field.
extern "C" void *checkbox_checkfield_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(CHECKBOX);
    if (!g_has_superclass(self->group, CheckField))
        return self.fail("checkbox_checkfield_action: Illegal use!!");
    Held held(self);
    send(self, "switch-state");
    send(self, "switch-flag");
    const int *masks = is_on(self) ? self->dependencies : self->dependencies + 2;
    send(self->group, "check-boxes", masks[0], masks[1], event);
    tell_target(self);
    send(self, "use-redraw-flag", event);
    return self.done();
}
ZL_METHOD(Checkbox, "checkfield-action", checkbox_checkfield_action, 0);
