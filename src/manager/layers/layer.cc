// Layer, a window inside the control window: a group of items with a frame and a title bar. This
// file holds its settings and how it comes and goes; layer_moving.cc has what the user does with
// the frame, layer_refresh.cc how it is drawn.
#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "kernel/resources/rcdev.hh"
#include "manager/items/members.hh"
#include "manager/layers/layer_parts.hh"
#include "manager/layers/layer_stack.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/icon_button.h"

using namespace zl;

/// A window inside the control window: a group of items with a frame and a title bar. The user
/// drags it by its frame with the first mouse button, and changes its size with the third one.
ZL_CLASS(Layer, Group, LAYER);

namespace
{

int layer_settings; // "hide_button": whether layers can be put out of sight

void read_settings_once()
{
    static bool settings_read;
    if (settings_read) return;
    settings_read = true;
    g_resourcedev_parse(Layer, "/Layer");
}

void add_title_button(LAYER *layer, ITEM *button)
{
    if (!button) return;
    send(button, "set-label", "");
    send(button, "set-pref-size", 1.0, 1.0);
    send(button, "set-fill-mode", mfEastSouth);
    send(layer->head, "add-inter", button);
}

void add_title_bar(LAYER *layer)
{
    layer->head = send(Layer_Head, "new-instance", "head");
    if (!layer->head) return;
    layer->head->group = as_group(layer);
    layer->head->item_flags |= ITEM_PLACED;
    ITEM *minimize = send(Iconize_Button, "new-instance", "minimize-here", layer, "minimize");
    if (minimize) send(minimize, "set-nstd-method", EV_BUTTON1, EV_SHIFT, "minimize-down");
    add_title_button(layer, minimize);
    if (!layer_settings) return;
    ITEM *hide = send(IconButton, "new-instance", "make-invisible-send", layer, "hide");
    if (hide)
        send(hide, "set-icon", "C(U)M(0,0)L(1,1)M(0,1)L(1,0)C(L)L(-1)L(0,1)L(+1)L(1,0)"); // a cross
    add_title_button(layer, hide);
}

} // namespace

int g_layer_is_visible(LAYER *layer)
{
    return layer->manager && !(layer->layer_flags & LAYER_OUT_OF_SIGHT) &&
           g_user_level_match(as_item(layer), layer->manager);
}

int g_layer_is_shaped(const LAYER *layer)
{
    return (layer->layer_flags & LAYER_SHAPED) != 0;
}

/// Returns a new layer with a frame and a title bar, which shows the name. "show" brings it into
/// the window.
extern "C" void *layer_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    LAYER *layer = send(self, "^new-instance", name);
    if (!layer) return self.fail("layer_new_instance: got NULL");
    read_settings_once();
    layer->item_flags |= ITEM_PLACED;
    layer->border = bfBorder | bfTitle;
    layer->user_placement = 0;
    add_title_bar(layer);
    return self.done(layer);
}
ZL_METHOD(Layer, "new-instance", layer_new_instance, 0);

extern "C" void *layer_free()
{
    ZL_RECEIVER(LAYER);
    forget_layer(self);
    if (GROUP *head = self->head) {
        self->head = nullptr;
        head->group = nullptr;
        send(head, "delete");
    }
    return self.done(send(self, "^free"));
}
ZL_METHOD(Layer, "free", layer_free, 0);

// ---- the section "/Layer" of the resource files

extern "C" void *layer_get_rclist()
{
    ZL_RECEIVER(CLASS, on_both);
    return self.done(g_rclist_add(inherited_settings(), "hide_button", &layer_settings, RC_INT));
}
ZL_METHOD(Layer, "get-rclist", layer_get_rclist, 0);

extern "C" void *layer_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(CLASS, on_both);
    return self.done_if(take_setting("/Layer", item, list));
}
ZL_METHOD(Layer, "resource", layer_resource, 0);

// ---- coming and going

/// Returns NULL when the layer is not in the window.
extern "C" void *layer_is_visible()
{
    ZL_RECEIVER(LAYER);
    bool shown = self->manager && self->manager == standard_manager;
    return self.done_if(shown);
}
ZL_METHOD(Layer, "is-visible", layer_is_visible, 0);

/// Brings the layer into the window, or to the front when it is there, and gives it its size back
/// when it was minimized.
extern "C" void *layer_show()
{
    ZL_RECEIVER(LAYER);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.done(nullptr);
    send(self, "make-visible-send");
    send(self, "restore");
    if (send(self, "is-visible")) {
        send(manager, "pop-layer", self);
        return self.done();
    }
    send(manager, "add-layer", self);
    if (self->creator && !send(self->creator, "layer-list-contains", self))
        send(self->creator, "layer-list-add", self);
    return self.done();
}
ZL_METHOD(Layer, "show", layer_show, 0);

/// Takes the layer out of the window. The layer is freed when nobody else holds a reference.
extern "C" void *layer_hide()
{
    ZL_RECEIVER(LAYER);
    LAYER *layer = self;
    Held held(layer);
    if (layer->creator && send(layer->creator, "layer-list-contains", layer))
        send(layer->creator, "layer-list-remove", layer);
    if (send(layer, "is-visible")) send(layer->manager, "remove-layer", layer);
    return self.done();
}
ZL_METHOD(Layer, "hide", layer_hide, 0);

/// Takes the layer out of the window and deletes it after the present event.
extern "C" void *layer_remove()
{
    ZL_RECEIVER(LAYER);
    LAYER *layer = self;
    Held held(layer);
    send(layer, "hide");
    if (standard_manager)
        send(standard_manager, "delete-item", layer);
    else
        send(layer, "delete");
    return self.done();
}
ZL_METHOD(Layer, "remove", layer_remove, 0);

// ---- settings

namespace
{

void set_flag(LAYER *layer, int flag, int on)
{
    layer->layer_flags = on ? layer->layer_flags | flag : layer->layer_flags & ~flag;
}

} // namespace

/// mfMouseRelative opens the layer at the pointer, mfCreatorRelative below the item that it belongs
/// to; its preferred position is then the point of the layer that comes there. Every mode keeps the
/// layer wholly inside the window when it is shown next.
extern "C" void *layer_set_fill_mode(int mode)
{
    ZL_RECEIVER(LAYER);
    self->user_placement = 1;
    send(self, "^set-fill-mode", mode);
    return self.done();
}
ZL_METHOD(Layer, "set-fill-mode", layer_set_fill_mode, 0);

/// Whether the user may not change the width, and the height.
extern "C" void *layer_fix_size(int width, int height)
{
    ZL_RECEIVER(LAYER);
    set_flag(self, LAYER_FIXED_WIDTH, width);
    set_flag(self, LAYER_FIXED_HEIGHT, height);
    return self.done();
}
ZL_METHOD(Layer, "fix-size", layer_fix_size, 0);

/// Whether the user may not move the layer.
extern "C" void *layer_set_fix_pos(int on)
{
    ZL_RECEIVER(LAYER);
    set_flag(self, LAYER_FIXED_POSITION, on);
    return self.done();
}
ZL_METHOD(Layer, "set-fix-pos", layer_set_fix_pos, 0);

/// Whether the layer is kept in front of the others.
extern "C" void *layer_set_to_top(int on)
{
    ZL_RECEIVER(LAYER);
    int flags = self->layer_flags;
    set_flag(self, LAYER_ON_TOP, on);
    if (flags != self->layer_flags && self->manager) send(self->manager, "pop-layer", self);
    return self.done();
}
ZL_METHOD(Layer, "set-to-top", layer_set_to_top, 0);

/// Whether "make-invisible-send" does nothing.
extern "C" void *layer_set_always_visible(int on)
{
    ZL_RECEIVER(LAYER);
    set_flag(self, LAYER_ALWAYS_VISIBLE, on);
    return self.done();
}
ZL_METHOD(Layer, "set-always-visible", layer_set_always_visible, 0);

// ---- out of sight: still in the stack, and listed by the restore bar

/// Puts the layer out of sight. A bar in the window lists such layers and brings them back.
extern "C" void *layer_make_invisible_send()
{
    ZL_RECEIVER(LAYER);
    if (self->layer_flags & (LAYER_OUT_OF_SIGHT | LAYER_ALWAYS_VISIBLE)) return self.done();
    set_flag(self, LAYER_OUT_OF_SIGHT, 1);
    if (!self->manager) return self.done(); // "add-layer" counts it
    mark_refresh(self);
    update_restore_layer(nullptr, 1);
    return self.done();
}
ZL_METHOD(Layer, "make-invisible-send", layer_make_invisible_send, 0);

/// Brings the layer back into sight.
extern "C" void *layer_make_visible_send()
{
    ZL_RECEIVER(LAYER);
    if (!(self->layer_flags & LAYER_OUT_OF_SIGHT)) return self.done();
    set_flag(self, LAYER_OUT_OF_SIGHT, 0);
    send(self, "set-refresh", 1);
    if (self->manager) update_restore_layer(nullptr, -1);
    return self.done();
}
ZL_METHOD(Layer, "make-visible-send", layer_make_visible_send, 0);

/// Brings all layers back into sight.
extern "C" void *layer_show_all_layers_send()
{
    ZL_RECEIVER(LAYER);
    LAYER *lowest = self;
    while (lowest->below) lowest = lowest->below;
    for (LAYER *layer : layers_from(lowest)) send(layer, "make-visible-send");
    return self.done();
}
ZL_METHOD(Layer, "show-all-layers-send", layer_show_all_layers_send, 0);

// The message climbs the whole stack.
extern "C" void *layer_mgr_resized()
{
    ZL_RECEIVER(LAYER);
    if (self->below) bring_back(self); // the lowest one fills the window
    if (self->above) send(self->above, "mgr-resized");
    return self.done();
}
ZL_METHOD(Layer, "mgr-resized", layer_mgr_resized, 0);

// ---- items of the title bar, and items by their paths

/// Puts an item into the title bar. Its preferred size is counted in heights of the bar.
extern "C" void *layer_add_head_inter(ITEM *item)
{
    ZL_RECEIVER(LAYER);
    if (self->head) send(self->head, "add-inter", item);
    return self.done();
}
ZL_METHOD(Layer, "add-head-inter", layer_add_head_inter, 0);

/// Takes an item out of the title bar.
extern "C" void *layer_remove_head_inter(ITEM *item)
{
    ZL_RECEIVER(LAYER);
    if (self->head) send(self->head, "remove-inter", item);
    return self.done();
}
ZL_METHOD(Layer, "remove-head-inter", layer_remove_head_inter, 0);

extern "C" void *layer_get_item(double x, double y)
{
    ZL_RECEIVER(LAYER);
    const double left = self->constr_pos[0], top = self->constr_pos[1] - self->constr_size[1];
    bool in_title = has_title(self) && top <= y && y <= top + 1 && left <= x &&
                    x <= left + self->constr_size[0];
    if (in_title) {
        ITEM *item = send(self->head, "get-item", x, y);
        if (item && item != as_item(self->head)) return self.done(item);
    }
    return self.done(send(self, "^get-item", x, y));
}
ZL_METHOD(Layer, "get-item", layer_get_item, 0);

extern "C" void *layer_get_item_path()
{
    ZL_RECEIVER(LAYER);
    return self.done(g_strcat(new_text("/"), self->name));
}
ZL_METHOD(Layer, "get-item-path", layer_get_item_path, 0);

// What isn't found here may be in a layer below.
extern "C" void *layer_path_to_item(const char *path)
{
    ZL_RECEIVER(LAYER);
    if (g_strempty(path) || path[0] != '/' || !path[1]) return self.done(nullptr);
    if (ITEM *item = send(self, "^path-to-item", path + 1)) return self.done(item);
    return self.done(self->below ? send(self->below, "path-to-item", path) : nullptr);
}
ZL_METHOD(Layer, "path-to-item", layer_path_to_item, 0);
