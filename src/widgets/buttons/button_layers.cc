// The actions of buttons that open layers: panels and lists that appear below the button.
#include <vector>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "widgets/buttons/press.hh"
#include "zolpa/widgets/lists.h"

using namespace zl;

namespace
{

void open_below(BUTTON *button, LAYER *layer)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(button), &left, &bottom, &right, &top, &state);
    send(layer, "set-pref-pos", left, bottom + (bottom - top) + layer->constr_size[1]);
    send(layer, "set-fill-mode", mfNorthWest);
    if (standard_manager) send(standard_manager, "add-layer", layer);
    send(button, "layer-list-add", layer);
}

// A list that is opened again begins empty, and gets the keyboard as at the first time.
void raise(LAYER *layer, INSTANCE *target)
{
    send(layer, "show");
    if (!g_has_superclass(target, XList)) return;
    send(target, "remove-list");
    send(target, "activate-input");
}

} // namespace

/// An action for "set-action": shows the layer that the target lies in, below the button, and sends
/// the target the method.
extern "C" void *button_pop_items_layer()
{
    ZL_RECEIVER(BUTTON);
    Held held(self);
    send(self, "switch-state");
    if (g_has_superclass(self->target, Item)) {
        LAYER *layer = layer_around(reinterpret_cast<ITEM *>(self->target));
        if (!layer) return self.done(nullptr);
        if (send(self, "layer-list-contains", layer))
            raise(layer, self->target);
        else
            open_below(self, layer);
    }
    INSTANCE *receiver = receiver_of(self);
    if (receiver && self->method) send_stored(receiver, self->method);
    if (!self->target) send(self, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Button, "pop-items-layer", button_pop_items_layer, 0);

/// An action for "set-action": raises the layers that the button has opened. Without any, it acts
/// like any other button.
extern "C" void *button_pop_layer_action()
{
    ZL_RECEIVER(BUTTON);
    Held held(self);
    send(self, "switch-state");
    std::vector<LAYER *> layers;
    for (LAYER_LIST *node = self->layers; node; node = node->next) layers.push_back(node->layer);
    for (LAYER *layer : layers) send(layer, "show");
    if (!layers.empty()) return self.done();
    INSTANCE *receiver = receiver_of(self);
    if (receiver && self->method) send_stored(receiver, self->method, self);
    if (!self->target) send(self, "use-redraw-flag", nullptr);
    return self.done();
}
ZL_METHOD(Button, "pop-layer-action", button_pop_layer_action, 0);
