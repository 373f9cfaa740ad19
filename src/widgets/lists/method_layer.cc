// MethLayer, a layer of buttons that choose display methods or send actions. It is as large as its
// buttons need.
#include "zolpa/widgets/method_layer.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "kernel/objects/held.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

ZL_CLASS(MethLayer, Layer, METHLAYER);

namespace
{

// mltDisplay, mltSend, or 0.
int kind_of(std::string_view method)
{
    return method.ends_with("-disp") ? mltDisplay : method.ends_with("-send") ? mltSend : 0;
}

ITEM *find_button(METHLAYER *layer, const char *method, const char *label)
{
    for (ITEM *member : members(as_group(layer))) {
        if (member->isa != Button || strcmp(member->name, label) != 0) continue;
        const char *own = g_strip_method(reinterpret_cast<BUTTON *>(member)->method);
        if (own && strcmp(own, method) == 0) return member;
    }
    return nullptr;
}

void fit_size(METHLAYER *layer)
{
    CONTROLDEVICE *device = control_device();
    if (!device && !g_batch_mode) error("methlayer_add_button: can't get controldevice");
    if (!device) return;
    double width = 0, count = 0;
    for (ITEM *member : members(as_group(layer))) {
        width = std::max(width, device->stringwidth(member->name) + 1);
        count++;
    }
    send(layer, "set-pref-size", width + 0.5, count + 1.75);
    send(layer, "calc-inter");
}

} // namespace

/// Returns a new layer with a button "close". `type` is mltAny, or made of mltDisplay and mltSend.
extern "C" void *methlayer_new_instance(const char *name, int type)
{
    ZL_RECEIVER(CLASS, on_class);
    if (type != mltAny && !(type & (mltDisplay | mltSend)))
        return self.fail("methlayer_new_inst: only type mltAny or mltDisplay/Send allowed");
    METHLAYER *layer = send(self, "^new-instance", name);
    if (!layer) return self.fail("methlayer_new_instance: can't create layer");
    layer->type = type;
    ITEM *close = new_item(Button, I_Label, "close", I_Method, "hide", I_Instance, layer, I_SizeX,
                           MENU_MAX_SIZE, I_FillMode, mfSouthEast, I_End);
    if (!close) {
        send(layer, "delete");
        return self.fail("methlayer_new_instance: can't create close button");
    }
    send(layer, "add-inter", close);
    send(layer, "change-border", bfBorder | bfTitle);
    fit_size(layer);
    return self.done(layer);
}
ZL_METHOD(MethLayer, "new-instance", methlayer_new_instance, 0);

extern "C" void *methlayer_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, mltAny));
}
ZL_METHOD(MethLayer, "new-item", methlayer_new_item, 0);

/// Adds a button for a method and returns it, or NULL. The layer owns it. Actions go to the
/// manager's current object until the button is sent "set-instance".
extern "C" void *methlayer_add_button(const char *method, const char *label)
{
    ZL_RECEIVER(METHLAYER);
    if (!method || !label) return self.fail("methlayer_add_button: method and/or label missing");
    if (find_button(self, method, label))
        return self.fail("methlayer_add_button: button already exists");
    const int kind = kind_of(method);
    if (self->type != mltAny && !(self->type & kind))
        return self.fail("methlayer_add_button: methlayer and method type don't match");
    ITEM *button = new_item(Button, I_Label, label, I_Method, method, I_Action,
                            kind == mltDisplay ? "display-action" : "send-action", I_SizeX,
                            MENU_MAX_SIZE, I_FillMode, mfNorthWest, I_End);
    if (!button) return self.fail("methlayer_add_button: can't create button");
    send(self, "add-inter", button);
    fit_size(self);
    return self.done(button);
}
ZL_METHOD(MethLayer, "add-button", methlayer_add_button, 0);

/// Removes the button with this method and label, and deletes it.
extern "C" void *methlayer_remove_button(const char *method, const char *label)
{
    ZL_RECEIVER(METHLAYER);
    ITEM *button = method && label ? find_button(self, method, label) : nullptr;
    if (!button) return self.fail("methlayer_remove_button: button not found");
    send(self, "remove-inter", button);
    send(button, "delete");
    fit_size(self);
    return self.done();
}
ZL_METHOD(MethLayer, "remove-button", methlayer_remove_button, 0);

// ---- the actions of the buttons

extern "C" void *button_display_action()
{
    ZL_RECEIVER(BUTTON);
    if (!standard_manager) return self.fail("button_change_display: no manager");
    send(standard_manager, "set-display-method", g_strip_method(self->method));
    send(standard_manager, "set-graphic-redraw", 1);
    send(self, "switch-state");
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_METHOD(Button, "display-action", button_display_action, 0);

extern "C" void *button_send_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    Held held(self);
    send(self, "default-action", event);
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_METHOD(Button, "send-action", button_send_action, 0);
