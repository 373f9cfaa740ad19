// The stack of layers in the control window: which come in, where they are placed, and which are in
// front.
#include "manager/layers/layer_stack.hh"

#include <algorithm>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/dialogs/wait_states.hh"
#include "manager/items/members.hh"

using namespace zl;

namespace
{

// This much of a layer always stays inside the window, so that the user can get hold of it.
constexpr double grip = 0.3;

double last_x, last_y; // of the layers that were placed automatically

// ---- links

void link_above(MANAGER *manager, LAYER *layer, LAYER *below)
{
    layer->below = below;
    layer->above = below ? below->above : manager->menu;
    if (layer->above) layer->above->below = layer;
    (below ? below->above : manager->menu) = layer;
}

void unlink(MANAGER *manager, LAYER *layer)
{
    if (layer->above) layer->above->below = layer->below;
    (layer->below ? layer->below->above : manager->menu) = layer->above;
    layer->above = layer->below = nullptr;
}

bool is_in_stack(const MANAGER *manager, const LAYER *layer)
{
    LAYER *at = manager->menu;
    while (at && at != layer) at = at->above;
    return at;
}

// ---- which layer is in front of which

LAYER *workplace; // NULL while the user does nothing

// The layer that the user opens others from now. A list in which he has chosen something may have
// left the window already: it stands for the layer that it was opened from.
const LAYER *opener(const MANAGER *manager)
{
    const LAYER *layer = workplace;
    for (int steps = 0; layer && !is_in_stack(manager, layer) && steps < 100; steps++)
        layer = layer->creator ? layer_around(as_item(layer->creator)) : nullptr;
    return layer;
}

// While the program waits for the user, what he can't use must not hide what he can.
bool is_idle(const LAYER *layer)
{
    return is_waiting() && layer->active != ACTIVE;
}

bool is_on_top(const LAYER *layer)
{
    return layer->layer_flags & LAYER_ON_TOP;
}

// A layer always comes in front of the one that it was opened from and, while the program waits, of
// all that can't be used. Otherwise it stays behind those that are kept on top. One that is kept
// there itself comes in front of these when it is new or asks something, but not when it is raised.
void link_in_front(MANAGER *manager, LAYER *layer, const LAYER *opened_from, bool is_new)
{
    const bool comes_first = is_on_top(layer) && (is_new || is_wait_layer(layer));
    LAYER *below = manager->menu;
    for (LAYER *at : layers_from(below))
        if (!is_idle(layer) && (at == opened_from || is_idle(at))) below = at;
    auto stays_below = [&](const LAYER *at) {
        return is_idle(at) >= is_idle(layer) && (comes_first || !is_on_top(at));
    };
    while (below && below->above && stays_below(below->above)) below = below->above;
    link_above(manager, layer, below);
}

// ---- places

struct Size {
    double width, height;
};

Size window_size(const MANAGER *manager)
{
    Size size = {12, 24};
    if (manager->menu)
        size = {manager->menu->constr_size[0], manager->menu->constr_size[1]};
    else if (manager->control)
        manager->control->get_control_size(&size.width, &size.height);
    return size;
}

// The preferred position is the point of the layer that comes under the pointer.
void place_at_pointer(const MANAGER *manager, LAYER *layer, Size window, VEC2 place)
{
    double x = window.width / 2, y = window.height / 2;
    if (manager->control) manager->control->get_mouse(&x, &y);
    place[0] = x - layer->pref_pos[0];
    place[1] = y - layer->pref_pos[1] + layer->constr_size[1];
}

// Below the item that opened the layer.
void place_at_creator(LAYER *layer, VEC2 place)
{
    auto *creator = as_item(layer->creator);
    double left, bottom, right, top, x, y;
    int state;
    if (!creator || !g_get_offset(as_item(creator->group), &x, &y, &state)) return;
    g_get_abs_pos(creator, &left, &bottom, &right, &top, &state);
    place[0] = left - layer->pref_pos[0];
    place[1] = bottom - layer->pref_pos[1] + layer->constr_size[1];
}

// Each layer stands a bit higher and further to the right than the one before.
void place_in_cascade(LAYER *layer, Size window, VEC2 place)
{
    if (layer->pref_pos[0] == MENU_AUTO_POSITION) {
        if (last_x + layer->constr_size[0] > window.width) last_x = 0;
        place[0] = last_x++;
    }
    if (layer->pref_pos[1] == MENU_AUTO_POSITION) {
        const bool is_inside = last_y - layer->constr_size[1] >= 0 && last_y <= window.height;
        if (!is_inside) last_y = window.height; // also when the window has shrunk
        place[1] = last_y--;
    }
}

// What is too large for the window shows its left and upper edge.
void keep_inside(const LAYER *layer, Size window, VEC2 place)
{
    const double *size = layer->constr_size;
    place[0] = std::max(0.0, std::min(place[0], window.width - size[0]));
    place[1] = std::max(size[1], std::min(place[1], window.height));
}

} // namespace

Workplace::Workplace(ITEM *item)
{
    const bool is_layer = g_has_superclass(item, Layer);
    watch(before, workplace);
    watch(workplace, is_layer ? reinterpret_cast<LAYER *>(item) : layer_around(item));
}

Workplace::~Workplace()
{
    watch(workplace, before);
    watch(before, nullptr);
}

void zl::keep_within_reach(const LAYER *layer, double window_width, double window_height,
                           VEC2 place)
{
    const double *size = layer->constr_size;
    place[0] = std::max(grip - size[0], std::min(place[0], window_width - grip));
    place[1] = std::max(grip, std::min(place[1], window_height - grip + size[1]));
}

void zl::place_layer(MANAGER *manager, LAYER *layer)
{
    const Size window = window_size(manager);
    const double *wish = layer->pref_size;
    if (wish[0] == MENU_MAX_SIZE || wish[1] == MENU_MAX_SIZE)
        send(layer, "set-constr-size", wish[0] == MENU_MAX_SIZE ? window.width : wish[0],
             wish[1] == MENU_MAX_SIZE ? window.height : wish[1]);

    VEC2 place = {layer->constr_pos[0], layer->constr_pos[1]};
    if (layer->user_placement && layer->fill_mode == mfMouseRelative)
        place_at_pointer(manager, layer, window, place);
    if (layer->user_placement && layer->fill_mode == mfCreatorRelative)
        place_at_creator(layer, place);
    place_in_cascade(layer, window, place);
    if (layer->user_placement)
        keep_inside(layer, window, place);
    else
        keep_within_reach(layer, window.width, window.height, place);
    layer->user_placement = 0;
    send(layer, "set-pref-pos", place[0], place[1]);
}

void zl::bring_back(LAYER *layer)
{
    const Size window = window_size(layer->manager);
    VEC2 place = {layer->constr_pos[0], layer->constr_pos[1]};
    if (is_wait_layer(layer))
        keep_inside(layer, window, place);
    else
        keep_within_reach(layer, window.width, window.height, place);
    if (!std::ranges::equal(place, layer->constr_pos))
        send(layer, "set-pref-pos", place[0], place[1]);
}

LAYER *zl::topmost_layer(const MANAGER *manager)
{
    LAYER *layer = manager->menu;
    while (layer && layer->above) layer = layer->above;
    return layer;
}

void zl::forget_layer(LAYER *layer)
{
    MANAGER *manager = layer->manager;
    if (!manager || !is_in_stack(manager, layer)) return;
    unlink(manager, layer);
    layer->manager = nullptr;
    mark_refresh(layer);
    if (layer->layer_flags & LAYER_OUT_OF_SIGHT) update_restore_layer(manager, -1);
}

// ---- methods

/// Shows a layer in front of the others. Its preferred position counts, or its fill mode. The
/// manager holds a reference; the caller keeps his.
extern "C" void *manager_add_layer(LAYER *layer)
{
    ZL_RECEIVER(MANAGER);
    if (!layer) return self.fail("");
    if (is_in_stack(self, layer)) return self.done();
    place_layer(self, layer);
    link_in_front(self, layer, opener(self), true);
    layer->refcount++;
    layer->manager = self;
    if (layer->add_action) send_stored(layer, layer->add_action);
    if (layer == self->menu) return self.done();
    for (LAYER *at : layers_from(layer)) send(at, "set-refresh", 1);
    if (layer->layer_flags & LAYER_OUT_OF_SIGHT) update_restore_layer(self, 1);
    return self.done();
}
ZL_METHOD(Manager, "add-layer", manager_add_layer, 0);

/// Takes a layer out of the window and gives up the reference on it.
extern "C" void *manager_remove_layer(LAYER *layer)
{
    ZL_RECEIVER(MANAGER);
    if (!layer) return self.fail("");
    if (!is_in_stack(self, layer))
        return self.fail("Layer which should be removed not found in manager");
    const bool counted = layer->layer_flags & LAYER_OUT_OF_SIGHT && layer != self->menu;
    unlink(self, layer);
    layer->manager = nullptr;
    if (layer->remove_action) send_stored(layer, layer->remove_action);
    mark_refresh(layer);
    if (counted) update_restore_layer(self, -1);
    send(layer, "delete");
    return self.done();
}
ZL_METHOD(Manager, "remove-layer", manager_remove_layer, 0);

/// Brings a layer to the front, but not in front of those that are kept on top.
extern "C" void *manager_pop_layer(LAYER *layer)
{
    ZL_RECEIVER(MANAGER);
    if (!layer || !is_in_stack(self, layer))
        return self.fail("manager_pop_layer: layer not in list");
    const LAYER *opened_from = opener(self);
    if (opened_from == layer && !is_on_top(layer)) opened_from = layer->below; // or it might sink
    unlink(self, layer);
    link_in_front(self, layer, opened_from, false);
    send(layer, "set-refresh", 1);
    mark_layers_above(layer); // it may have been above them
    return self.done();
}
ZL_METHOD(Manager, "pop-layer", manager_pop_layer, 0);

/// Returns the layer that the user sees at a point of the control window, or NULL.
extern "C" void *manager_get_layer(double x, double y)
{
    ZL_RECEIVER(MANAGER);
    for (LAYER *layer = topmost_layer(self); layer; layer = layer->below) {
        if (!g_layer_is_visible(layer)) continue;
        if (g_layer_is_shaped(layer)) {
            if (send(layer, "is-inside", x, y)) return self.done(layer);
            continue;
        }
        const double *place = layer->constr_pos, *size = layer->constr_size;
        bool inside =
            place[0] <= x && x <= place[0] + size[0] && place[1] - size[1] <= y && y <= place[1];
        if (inside) return self.done(layer);
    }
    return self.done(nullptr);
}
ZL_METHOD(Manager, "get-layer", manager_get_layer, 0);

/// Puts another layer in the place of the lowest one, which fills the window.
extern "C" void *manager_handle_menu(LAYER *layer)
{
    ZL_RECEIVER(MANAGER);
    if (!g_has_superclass(layer, Layer)) return self.fail("manager_handle_menu: no layer");
    LAYER *previous = self->menu;
    if (previous == layer) return self.done();
    if (is_in_stack(self, layer)) return self.fail("manager_handle_menu: layer is in use");
    link_above(self, layer, nullptr);
    layer->refcount++;
    layer->manager = self;
    if (previous) send(self, "remove-layer", previous);
    send(layer, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Manager, "handle-menu", manager_handle_menu, 0);

/// Sends a method without arguments to every layer in the window.
extern "C" void *manager_send_to_layers(const char *method)
{
    ZL_RECEIVER(MANAGER);
    for (LAYER *layer : layers_from(self->menu)) send_stored(layer, method);
    return self.done();
}
ZL_METHOD(Manager, "send-to-layers", manager_send_to_layers, 0);

// ---- items by their paths

/// Returns the item with a path such as "/main/top-row/exit", or NULL. Shift-Control-P prints the
/// path of the item under the pointer.
extern "C" void *manager_path_to_item(const char *path)
{
    ZL_RECEIVER(MANAGER);
    LAYER *top = topmost_layer(self);
    return self.done(top ? send(top, "path-to-item", path) : nullptr);
}
ZL_METHOD(Manager, "path-to-item", manager_path_to_item, 0);

/// Returns a copy of the item with this path, which acts through its source. The project
/// "item-clone" must be in use.
extern "C" void *manager_clone_item(const char *path)
{
    ZL_RECEIVER(MANAGER);
    ITEM *item = send(self, "path-to-item", path);
    if (!item) return self.fail("manager_clone_item: item not found");
    ITEM *clone = send(item, "softcopy", nullptr);
    if (!clone) return self.fail("manager_clone_item: clone failed");
    return self.done(clone);
}
ZL_METHOD(Manager, "clone-item", manager_clone_item, 0);

/// Returns NULL when no layer in the window has an item with this path.
extern "C" void *manager_item_is_active(const char *path)
{
    ZL_RECEIVER(MANAGER);
    double left, bottom, right, top;
    int state;
    ITEM *item = send(self, "path-to-item", path);
    bool found = item && g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    return self.done_if(found);
}
ZL_METHOD(Manager, "item-is-active", manager_item_is_active, 0);
