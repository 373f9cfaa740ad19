// The layers that belong to an interactive item: the windows that it opened.
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/chain.hh"
#include "manager/layers/owned_layers.hh"
#include "manager/standard.hh"

using namespace zl;

namespace
{

bool drop_layer(INTERACTIVE *item, const LAYER *layer)
{
    return drop_first(item->layers,
                      [layer](const LAYER_LIST &entry) { return entry.layer == layer; });
}

// A layer keeps its creator when it leaves the list: it returns to it with "show". Each is told
// when the other one is freed.
void layer_freed(INSTANCE *layer, void *creator);

void creator_freed(INSTANCE *creator, void *data)
{
    auto *layer = static_cast<LAYER *>(data);
    layer->creator = nullptr;
    forget(layer, layer_freed, creator);
}

void layer_freed(INSTANCE *layer, void *data)
{
    auto *creator = static_cast<INTERACTIVE *>(data);
    forget(creator, creator_freed, layer);
    while (drop_layer(creator, reinterpret_cast<LAYER *>(layer))) {
    }
}

void set_creator(LAYER *layer, INTERACTIVE *creator)
{
    layer->creator = creator;
    when_freed(creator, creator_freed, layer);
    when_freed(layer, layer_freed, creator);
}

} // namespace

void zl::release_layers(INTERACTIVE *item)
{
    while (item->layers) {
        LAYER *layer = item->layers->layer;
        drop_layer(item, layer);
        send(layer, "delete");
    }
}

/// Makes a layer belong to the item: it ends with the item. The item holds a reference.
extern "C" void *interactive_layer_list_add(LAYER *layer)
{
    ZL_RECEIVER(INTERACTIVE);
    if (!layer) return self.fail("interactive_layer_list_add: no layer");
    if (layer->creator && layer->creator != self)
        return self.fail("layer can only belong to one interactive");
    if (!add_last(self->layers, {layer, nullptr})) return self.fail("Not enough memory.");
    layer->refcount++;
    if (!layer->creator) set_creator(layer, self);
    return self.done();
}
ZL_METHOD(Interactive, "layer-list-add", interactive_layer_list_add, 0);

/// Gives a layer up that belongs to the item.
extern "C" void *interactive_layer_list_remove(LAYER *layer)
{
    ZL_RECEIVER(INTERACTIVE);
    if (!drop_layer(self, layer))
        return self.fail("error in interactive_layer_list_remove: delete layer is not a member of "
                         "the list");
    send(layer, "delete");
    return self.done();
}
ZL_METHOD(Interactive, "layer-list-remove", interactive_layer_list_remove, 0);

/// Returns the layer if it belongs to the item, or else NULL.
extern "C" void *interactive_layer_list_contains(LAYER *layer)
{
    ZL_RECEIVER(INTERACTIVE);
    const LAYER_LIST *node = self->layers;
    while (node && node->layer != layer) node = node->next;
    return self.done(node ? layer : nullptr);
}
ZL_METHOD(Interactive, "layer-list-contains", interactive_layer_list_contains, 0);

/// Shows all layers that belong to the item.
extern "C" void *interactive_add_layers()
{
    ZL_RECEIVER(INTERACTIVE);
    MANAGER *manager = self->layers ? send(Manager, "get-stdmgr") : nullptr;
    for (LAYER_LIST *node = self->layers; node && manager; node = node->next)
        send(manager, "add-layer", node->layer);
    return self.done();
}
ZL_METHOD(Interactive, "add-layers", interactive_add_layers, 0);

/// Takes the layers that belong to the item out of the window.
extern "C" void *interactive_remove_layers()
{
    ZL_RECEIVER(INTERACTIVE);
    for (LAYER_LIST *node = self->layers; node && standard_manager; node = node->next)
        if (send(node->layer, "is-visible")) send(standard_manager, "remove-layer", node->layer);
    return self.done();
}
ZL_METHOD(Interactive, "remove-layers", interactive_remove_layers, 0);

/// Removes and deletes the layers that belong to the item.
extern "C" void *interactive_remove_layer_action()
{
    ZL_RECEIVER(INTERACTIVE);
    while (self->layers) {
        LAYER_LIST *first = self->layers;
        send(first->layer, "remove"); // takes itself out of the list
        if (self->layers == first) return self.fail("a layer did not leave its owner's list");
    }
    return self.done();
}
ZL_METHOD(Interactive, "remove-layer-action", interactive_remove_layer_action, 0);

/// Sends a method without arguments to the layers that belong to the item.
extern "C" void *interactive_send_to_layers(const char *method)
{
    ZL_RECEIVER(INTERACTIVE);
    for (LAYER_LIST *node = self->layers, *next; node; node = next) {
        next = node->next;
        send_stored(node->layer, method);
    }
    return self.done();
}
ZL_METHOD(Interactive, "send-to-layers", interactive_send_to_layers, 0);
