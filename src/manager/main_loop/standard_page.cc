// STAND-IN. The content of the control window while the standard menus are missing: the message
// line, the exit button, and one page for everything that clients and display methods add.
#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "manager/main_loop/panels.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/button.h"

using namespace zl;

namespace
{

GROUP *page;

GROUP *new_group(const char *name, double height, int fill_mode)
{
    GROUP *group = send(Group, "new-instance", name);
    if (!group) return nullptr;
    send(group, "set-pref-size", MENU_MAX_SIZE, height);
    send(group, "set-fill-mode", fill_mode);
    return group;
}

void add_message_line(MANAGER *manager, LAYER *layer)
{
    ITEM *message = send(manager, "set-standard-message");
    if (!message || message->group) return;
    send(message, "set-pref-size", MENU_MAX_SIZE, 2.0);
    send(message, "set-fill-mode", mfNorthWest);
    send(layer, "add-inter", message);
}

void add_exit_button(LAYER *layer)
{
    GROUP *row = new_group("top-row", 1, mfNorthWest);
    ITEM *button = send(Button, "new-instance", "exit", Button, "exit");
    if (!row || !button) return;
    send(button, "set-pref-size", 2.0, 1.0);
    send(button, "set-fill-mode", mfEastNorth);
    send(button, "set-redraw-flag", 0);
    send(row, "add-inter", button);
    send(layer, "add-inter", row);
}

// The layer ends with the manager. Before, another one may take its place for a while.
void manager_freed(INSTANCE *manager, void *layer);

void layer_freed(INSTANCE *layer, void *manager)
{
    forget(manager, manager_freed, layer);
}

void manager_freed(INSTANCE *manager, void *layer)
{
    forget(layer, layer_freed, manager);
    send(layer, "delete");
}

} // namespace

extern "C" void *manager_set_stdmenu()
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    LAYER *layer = send(Layer, "new-instance", "main");
    if (!layer) return self.done(nullptr);
    send(layer, "change-border", bfNoBorder);
    send(layer, "set-pref-size", 12.0, 27.0);
    add_message_line(self, layer);
    add_exit_button(layer);
    if (!gd_sphere) gd_sphere = send(Group, "new-instance", "Gd_Sphere"); // ignores what it gets
    watch(page, new_group("opts", MENU_MAX_SIZE, mfNorthWest));
    if (page) send(layer, "add-inter", page);
    send(self, "add-layer", layer);
    when_freed(self, manager_freed, layer);
    when_freed(layer, layer_freed, static_cast<MANAGER *>(self));
    return self.done();
}
ZL_METHOD(Manager, "set-stdmenu", manager_set_stdmenu, 0);

// Answered by the class, which is the target of the exit button.
extern "C" void *button_exit(void *)
{
    Self<INSTANCE> self(on_both);
    if (!self) return self.refuse();
    MANAGER *manager = standard_manager;
    if (manager) send(manager, "set-graphic-redraw", 0);
    bool sure = !manager || !manager->ask_on_exit ||
                g_msgbox(nullptr, "Really quit?", mbfYes | mbfNo) == mbfYes;
    if (sure) g_ctl_handle_finish_button = 0;
    return self.done(nullptr);
}
ZL_METHOD(Button, "exit", button_exit, 0);

// ---- items of clients and of display methods

extern "C" void *manager_add_inter_for_opt(ITEM *item, int)
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    if (!item) return self.fail("no ITEM to add into manager");
    if (g_has_superclass(item, Layer)) {
        if (!send(item, "is-visible")) send(self, "add-layer", item);
    } else if (!item->group) {
        if (!page || !send(page, "add-inter", item)) {
            if (item->group) send(page, "remove-inter", item);
            return self.done(nullptr);
        }
    }
    add_to_panel(self, item);
    return self.done();
}
ZL_METHOD(Manager, "add-inter-for-opt", manager_add_inter_for_opt, 0);

extern "C" void *manager_add_inter(ITEM *item)
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    return self.done(send(self, "add-inter-for-opt", item, 0));
}
ZL_METHOD(Manager, "add-inter", manager_add_inter, 0);

extern "C" void *manager_remove_inter(ITEM *item)
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    if (!item) return self.fail("no item to remove from manager");
    if (g_has_superclass(item, Layer)) {
        if (send(item, "is-visible")) send(self, "remove-layer", item);
    } else if (page && is_member(page, item)) {
        send(page, "remove-inter", item);
        self->menu_changed = 1;
    }
    return self.done();
}
ZL_METHOD(Manager, "remove-inter", manager_remove_inter, 0);

// ---- what the other pages will add to

extern "C" void *manager_recalc_cross()
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    tell_cross_dependencies(self);
    return self.done();
}
ZL_METHOD(Manager, "recalc-cross", manager_recalc_cross, 0);

extern "C" void *manager_get_mark_instance()
{
    Self<MANAGER> self(on_instance);
    return self ? self.done(nullptr) : self.refuse();
}
ZL_METHOD(Manager, "get-mark-instance", manager_get_mark_instance, 0);

extern "C" void *manager_set_display_quality(double quality)
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    if (quality >= 0 && quality <= 1) self->display_quality = quality;
    return self.done();
}
ZL_METHOD(Manager, "set-display-quality", manager_set_display_quality, 0);

extern "C" void *manager_calc_spaceball()
{
    Self<MANAGER> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Manager, "calc-spaceball", manager_calc_spaceball, 0);
