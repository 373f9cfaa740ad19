// The restore bar: a small layer that exists while others are out of sight. Its only item, a
// Layer_Finder, lists them and brings the chosen one back. The bar is a Foreground_Layer, which
// keeps its place in front of the others.
#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "manager/layers/layer_parts.hh"
#include "manager/layers/layer_stack.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/choices.h"

using namespace zl;

namespace
{

struct FOREGROUND_LAYER {
    LAYER_FIELDS
    VEC2 fixed_pos;
};

LAYER *restore_layer;

void build_restore_bar(MANAGER *manager)
{
    ITEM *finder = send(Layer_Finder, "new-instance", "open-layer", nullptr, "restore", nullptr);
    watch(restore_layer, send(Foreground_Layer, "new-instance", "restore-layers"));
    if (!restore_layer) return;
    send(restore_layer, "change-border", bfBorder);
    send(restore_layer, "set-pref-size", 6.0, 1.5);
    send(restore_layer, "set-pref-pos", 0.0, 100.0);
    send(restore_layer, "set-fill-mode", mfNorthWest); // wholly inside the window
    if (finder) {
        send(finder, "set-instance", finder);
        send(finder, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
        send(finder, "set-label", "restore layer");
        send(finder, "set-redraw-flag", 0);
        send(restore_layer, "add-inter", finder);
    }
    send(manager, "add-layer", restore_layer);
}

} // namespace

/// The small layer that exists while others are out of sight.
ZL_CLASS(Foreground_Layer, Layer, FOREGROUND_LAYER);
/// Lists the layers that are out of sight, and brings the chosen one back.
ZL_CLASS(Layer_Finder, ComboButton, CYCLE_BUTTON);

void update_restore_layer(MANAGER *manager, int change)
try {
    if (!manager) manager = standard_manager;
    if (!manager) {
        error("no mgr");
        return;
    }
    manager->hidden_layers += change;
    if (manager->hidden_layers > 0 && !restore_layer) {
        build_restore_bar(manager);
    } else if (manager->hidden_layers <= 0 && restore_layer) {
        LAYER *bar = restore_layer;
        watch(restore_layer, nullptr);
        send(bar, "remove");
    }
} catch (...) {
    without_memory(__func__);
}

extern "C" void *foreground_layer_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    LAYER *layer = send(self, "^new-instance", name);
    if (!layer) return self.fail("");
    send(layer, "set-to-top", 1);
    send(layer, "set-fix-pos", 1);
    send(layer, "set-fixed-pos", 0.0, 1000.0); // the lower left corner
    return self.done(layer);
}
ZL_METHOD(Foreground_Layer, "new-instance", foreground_layer_new_instance, 0);

/// The place that the layer goes to whenever the window changes its size, as near as that allows.
extern "C" void *foreground_layer_set_fixed_pos(double x, double y)
{
    ZL_RECEIVER(FOREGROUND_LAYER);
    self->fixed_pos[0] = x;
    self->fixed_pos[1] = y;
    return self.done();
}
ZL_METHOD(Foreground_Layer, "set-fixed-pos", foreground_layer_set_fixed_pos, 0);

// The layer goes to its place again, as near as the window allows.
extern "C" void *foreground_layer_mgr_resized()
{
    ZL_RECEIVER(FOREGROUND_LAYER);
    MANAGER *manager = send(self, "get-manager");
    if (!manager) return self.fail("foreground_layer_mgr_resized: no manager");
    send(self, "set-pref-pos", self->fixed_pos[0], self->fixed_pos[1]);
    self->user_placement = 1;
    place_layer(manager, reinterpret_cast<LAYER *>(static_cast<FOREGROUND_LAYER *>(self)));
    send(self, "^mgr-resized");
    return self.done();
}
ZL_METHOD(Foreground_Layer, "mgr-resized", foreground_layer_mgr_resized, 0);

// It can't be made inactive: layers are found again also while the others wait.
extern "C" void *foreground_layer_set(int)
{
    ZL_RECEIVER(FOREGROUND_LAYER);
    send(self, "^set", ACTIVE);
    return self.done();
}
ZL_METHOD(Foreground_Layer, "set", foreground_layer_set, 0);

// ---- the list. Its values count the layers that can't be seen, from the lowest one.

namespace
{

constexpr char title[] = "restore layer"; // stays on the button's face

void add_label(CYCLE_BUTTON *finder, int value, const char *text)
{
    BUTTON_LABEL label = {value, text};
    send(finder, "add-label", &label);
}

} // namespace

extern "C" void *layer_finder_get_list()
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!standard_manager) return self.fail("no mgr");
    send(self, "free-label-list");
    int number = 0;
    for (LAYER *layer : layers_from(standard_manager->menu))
        if (!g_layer_is_visible(layer)) add_label(self, number++, layer->name);
    send(self, "set-label", title);
    return self.done();
}
ZL_METHOD(Layer_Finder, "get-list", layer_finder_get_list, 0);

extern "C" void *layer_finder_open_layer(int value, void *)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!standard_manager) return self.fail("no mgr");
    Held held(self); // it may have found the last one
    send(self, "free-label-list");
    int number = 0;
    for (LAYER *layer : layers_from(standard_manager->menu)) {
        if (g_layer_is_visible(layer) || number++ != value) continue;
        send(layer, "make-visible-send");
        break;
    }
    add_label(self, 0, title);
    return self.done();
}
ZL_METHOD(Layer_Finder, "open-layer", layer_finder_open_layer, 0);

extern "C" void *layer_finder_get_value(int *value)
{
    ZL_RECEIVER(CYCLE_BUTTON);
    if (!value) return self.fail("layer_finder_get_value: no place for the value");
    *value = -1; // none is selected
    return self.done();
}
ZL_METHOD(Layer_Finder, "get-value", layer_finder_get_value, 0);

extern "C" void *layer_finder_set_selected_label()
{
    Self<CYCLE_BUTTON> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Layer_Finder, "set-selected-label", layer_finder_set_selected_label, 0);
