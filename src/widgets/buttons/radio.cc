// Radio, a group of buttons that exclude each other. The current one is inactive: it looks
// different and can't be clicked again.
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

ZL_CLASS(Radio, Group, RADIO);

/// Makes a group of buttons that exclude each other: the chosen one is inactive until another one
/// is clicked.
extern "C" void *radio_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    RADIO *radio = send(self, "^new-instance", name);
    if (!radio) return self.fail("Can't create RADIO instance");
    send(radio, "set-redraw-flag", 0);
    return self.done(radio);
}
ZL_METHOD(Radio, "new-instance", radio_new_instance, 0);

extern "C" void *radio_free()
{
    ZL_RECEIVER(RADIO);
    watch(self->current, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Radio, "free", radio_free, 0);

/// Adds a button. Other items are refused.
extern "C" void *radio_add_inter(ITEM *item)
{
    ZL_RECEIVER(RADIO);
    if (!g_has_superclass(item, Button))
        return self.fail("tried to enter no kind of Button into Radiofield");
    void *added = send(self, "^add-inter", item);
    send(item, "set-action", "radio-action");
    return self.done(added);
}
ZL_METHOD(Radio, "add-inter", radio_add_inter, 0);

/// Marks a button as the chosen one, without sending its method. The one before stays inactive.
extern "C" void *radio_active_this(BUTTON *button)
{
    ZL_RECEIVER(RADIO);
    if (!button) return self.done(nullptr);
    send(button, "set", INACTIVE);
    watch(self->current, button);
    return self.done();
}
ZL_METHOD(Radio, "active-this", radio_active_this, 0);

/// Leaves no button chosen.
extern "C" void *radio_set_all_active()
{
    ZL_RECEIVER(RADIO);
    if (!self->current) return self.fail("");
    send(self->current, "set", ACTIVE);
    watch(self->current, nullptr);
    return self.done();
}
ZL_METHOD(Radio, "set-all-active", radio_set_all_active, 0);

// The action of the members.
extern "C" void *button_radio_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    if (!self->group) return self.fail("");
    Held held(self);
    bool in_radio = g_has_superclass(self->group, Radio);
    if (in_radio) {
        auto *radio = reinterpret_cast<RADIO *>(self->group);
        if (radio->current) send(radio->current, "set", ACTIVE);
        send(self, "set", INACTIVE);
        watch(radio->current, self);
    }
    send(self, "default-action", event);
    return self.done_if(in_radio);
}
ZL_METHOD(Button, "radio-action", button_radio_action, 0);
