// The page "opts": six pages for what clients, projects and display methods add to the manager.
// Each begins with a button "disp", after which a click makes a button's method the display method.
#include <algorithm>
#include <cstdio>
#include <thread>

#include "kernel/objects/exported.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/main_loop/panels.hh"
#include "menus/pages/pages.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;

namespace
{

constexpr int page_count = 6;
GROUP *options_menu[page_count];
BUTTON *switch_buttons[page_count];

// What finds no room on a page goes to the next one that has some.
void add_replacements(int number)
{
    for (int step = 1; step < page_count; step++) {
        const int other = (number + step) % page_count;
        if (!send(options_menu[number], "add-replacement", options_menu[other]))
            fprintf(stderr, "Add-replacement not OK. opt %d mit replace-group opt %d\n", number,
                    other);
    }
}

// NULL for anything but a bar.
const void *variable_of(const ITEM *item)
{
    if (!g_has_superclass(item, Bar1d)) return nullptr;
    const VHDL *handler = reinterpret_cast<const BAR1D *>(item)->vhdl;
    return handler ? handler->value : nullptr;
}

bool repeats_a_bar(const ITEM *item)
{
    const void *variable = variable_of(item);
    if (!variable) return false;
    for (const GROUP *page : options_menu)
        if (page)
            for (const ITEM *member : members(page))
                if (member != item && variable_of(member) == variable) return true;
    return false;
}

bool add_to_page(ITEM *item, int number)
{
    GROUP *page = options_menu[(number % page_count + page_count) % page_count];
    if (page && send(page, "add-inter", item)) return true;
    if (item->group) send(page, "remove-inter", item);
    return false;
}

void set_switch_mode(MANAGER *manager, bool on)
{
    manager->display_switch_mode = on;
    for (BUTTON *button : switch_buttons)
        if (button) send(button, "set-label", on ? "disp ->" : "disp");
}

void come_up(BUTTON *button)
{
    send(button, "set-state", 1);
    send(button, "set-refresh", 1);
}

} // namespace

void enter_opts_buttons(GROUP *page)
try {
    SELECTOR *row = new_item(Selector, I_Name, "opt-row", I_Size, MENU_MAX_SIZE, 1, I_End);
    for (int i = 0; i < page_count; i++) {
        watch(switch_buttons[i],
              new_item(Button, I_Label, "disp", I_Method, "disp-switch", I_Instance, Button,
                       I_Action, "disp-switch", I_Size, 6, 1, I_Expert, I_End));
        watch(options_menu[i],
              new_item(Group, I_Name, format("opt-%d", i).c_str(), I_Size, MENU_MAX_SIZE,
                       MENU_MAX_SIZE, I_Item, switch_buttons[i], I_End));
    }
    send(page, "add-inter", row);
    for (int i = 0; i < page_count; i++) {
        BUTTON *button = send(row, "add-group", options_menu[i], 2.0, 1.0);
        send(button, "set-label", format("opt %d", i).c_str());
        if (i == 0) send(row, "active-this", button);
        add_replacements(i);
    }
} catch (...) {
    without_memory(__func__);
}

// ---- items of clients and of display methods

/// Shows an item on the option page `number` (modulo 6), or on another one when that is full; a
/// layer is shown as a layer. Returns NULL when there is no room, or when the item is a bar whose
/// variable another bar on these pages has.
extern "C" void *manager_add_inter_for_opt(ITEM *item, int number)
{
    ZL_RECEIVER(MANAGER);
    if (!item) return self.fail("no ITEM to add into manager");
    if (repeats_a_bar(item)) {
        shorten_panel(self);
        return self.done(nullptr);
    }
    if (g_has_superclass(item, Layer)) {
        if (!send(item, "is-visible")) send(self, "add-layer", item);
    } else if (!item->group && !add_to_page(item, number)) {
        return self.done(nullptr);
    }
    add_to_panel(self, item);
    return self.done();
}
ZL_METHOD(Manager, "add-inter-for-opt", manager_add_inter_for_opt, 0);

/// Shows an item on the first option page, as "add-inter-for-opt" does.
extern "C" void *manager_add_inter(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    return self.done(send(self, "add-inter-for-opt", item, 0));
}
ZL_METHOD(Manager, "add-inter", manager_add_inter, 0);

/// Takes an item off the option pages, or a layer out of the window. It still belongs to whoever
/// made it. A function bar stops following its curve.
extern "C" void *manager_remove_inter(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    if (!item) return self.fail("no item to remove from manager");
    Held held(item);
    if (g_has_superclass(item, Layer)) {
        if (send(item, "is-visible")) send(self, "remove-layer", item);
    } else if (item->group && std::ranges::count(options_menu, item->group)) {
        send(item->group, "remove-inter", item);
        self->menu_changed = 1;
    }
    if (g_has_superclass(item, Function_Bar1d)) send(item, "set-effect", 0);
    return self.done();
}
ZL_METHOD(Manager, "remove-inter", manager_remove_inter, 0);

/// Fits the receiver, which holds the option pages, and these pages to the size of the menu.
extern "C" void *group_recalc_opts_size()
{
    ZL_RECEIVER(GROUP);
    LAYER *layer = standard_manager ? standard_manager->menu : nullptr;
    if (!layer) return self.fail("group_recalc_opts_size: no manager");
    const double width = layer->constr_size[0], height = layer->constr_size[1];
    send(self, "set-pref-size", width, height - 4);
    for (GROUP *page : options_menu)
        if (page) send(page, "set-pref-size", width, height - 5);
    send(self, "calc-inter");
    send(layer, "calc-inter");
    return self.done();
}
ZL_METHOD(Group, "recalc-opts-size", group_recalc_opts_size, 0);

// ---- choosing the display method by a click

extern "C" void *button_disp_switch()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = standard_manager;
    if (!manager) return self.fail("button_disp_switch: no manager");
    set_switch_mode(manager, !manager->display_switch_mode);
    if (!manager->display_switch_mode) {
        send(manager, "set-display-method", "display");
        send(manager, "set-graphic-redraw", 1);
    }
    while (manager->control && manager->control->menu_button())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    come_up(self);
    return self.done();
}
ZL_METHOD(Button, "disp-switch", button_disp_switch, 0);

// The button that was clicked does not act.
extern "C" void *manager_update_disp_butt(BUTTON *button)
{
    ZL_RECEIVER(MANAGER);
    if (!button) return self.fail("manager_update_disp_butt: no button");
    set_switch_mode(self, false);
    if (std::ranges::count(switch_buttons, button)) {
        send(self, "set-display-method", "display");
        send(self, "new-handle", nullptr, 0);
        come_up(button);
    } else {
        if (names_method(button->method))
            send(self, "set-display-method", g_strip_method(button->method));
        send(button, "update");
        send(button, "switch-state");
    }
    send(self, "set-graphic-redraw", 1);
    return self.done();
}
ZL_METHOD(Manager, "update-disp-butt", manager_update_disp_butt, 0);
