// The project "uif-gm": the panel in which the user chooses a slot of the displayed mesh, its
// function and its modifier.
#include <cstring>
#include <string>
#include <utility>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "mesh/functions/panel.hh"
#include "mesh/functions/selector.hh"
#include "projects/project.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

GENMESH *g_pj_genmesh_current_object;

namespace
{

constexpr double collapsed_height = 1e-12;

// All NULL in batch mode. A manager takes the group with all its members with it when it is freed.
struct {
    GROUP *group;
    GROUP *buttons; // holds the modifier's item, too
    ITEM *slot, *name, *modifier;
    ITEM *modifier_item;
    double height = 2.75; // while it is shown
} panel;

bool is_shown(const GENMESH *mesh)
{
    return panel.group && mesh && mesh == g_pj_genmesh_current_object;
}

bool is_collapsed(const GROUP *group)
{
    return group->pref_size[1] < 100 * collapsed_height;
}

void set_height(GROUP *group, double height)
{
    send(group, "set-pref-size", group->pref_size[0], height);
}

void lay_out_around(GROUP *group)
{
    if (!group->group) return;
    send(group->group, "calc-inter");
    send(group->group, "set-refresh", 1);
}

// Puts an item, or none, below the buttons. The panel grows and shrinks with it.
void set_modifier_item(ITEM *item)
{
    if (item == panel.modifier_item) return;
    double growth = item ? item->pref_size[1] : 0;
    ITEM *old = panel.modifier_item;
    watch(panel.modifier_item, item);
    if (old) {
        growth -= old->pref_size[1];
        send(panel.buttons, "remove-inter", old);
    }
    set_height(panel.buttons, panel.buttons->pref_size[1] + growth);
    panel.height += growth;
    if (item) send(panel.buttons, "add-inter", item);
    if (is_collapsed(panel.group)) return;
    set_height(panel.group, panel.height);
    lay_out_around(panel.group);
}

void add_label(ITEM *button, int value, const char *text)
{
    BUTTON_LABEL label = {value, text};
    send(button, "add-label", &label);
}

void select_by_position(GENMESH *mesh, int position)
{
    FSEL_SLOT *slot = current_slot(mesh);
    if (!slot) return;
    const char *name = "none";
    for (const FUNCTION_ENTRY *entry : function_list(mesh))
        if (position >= 0 && position-- == 0) name = entry->fdata->name;
    g_strfree(std::exchange(slot->function_name, new_text(name)));
    bind_threshold_rulers(mesh);
}

void show_mesh(GENMESH *mesh);

void mesh_is_freed(INSTANCE *, void *)
{
    g_pj_genmesh_current_object = nullptr;
    show_mesh(nullptr);
}

void show_mesh(GENMESH *mesh)
{
    if (mesh != g_pj_genmesh_current_object) {
        forget(g_pj_genmesh_current_object, mesh_is_freed, nullptr);
        g_pj_genmesh_current_object = mesh;
        when_freed(mesh, mesh_is_freed, nullptr);
    }
    if (!panel.group) return;
    show_panel_for(panel.group, panel.height, GenMesh, mesh);
    send(panel.buttons, "set", mesh ? ACTIVE : INACTIVE);
    for (ITEM *button : {panel.slot, panel.name, panel.modifier})
        send(button, "set-instance", mesh);
    if (mesh) {
        if (!mesh->slots->head) send(mesh, "get-function", "default", nullptr);
        show_slots(mesh);
        show_functions(mesh);
        show_modifier(mesh);
    } else {
        send(panel.slot, "free-label-list");
        send(panel.name, "free-label-list");
        send(panel.modifier, "set-value", FSEL_NONE);
        set_modifier_item(nullptr);
    }
}

ITEM *new_choice(const char *method, const char *label, const BUTTON_LABEL *labels, double width,
                 const char *help)
{
    ITEM *button = send(ComboButton, "new-instance", method, nullptr, label, labels);
    send(button, "set-rel-size-mode", 1, 0);
    send(button, "set-pref-size", width, 1.0);
    send(button, "set-help-text", help);
    return button;
}

GROUP *make_panel()
{
    static const BUTTON_LABEL modifier_labels[] = {
        {FSEL_NONE, "none"}, {FSEL_LOG, "Log"}, {FSEL_FUNCTION, "Function"}, {0, nullptr}};
    panel.slot = new_choice("set-fsel-slot", "slot", nullptr, 0.37,
                            "Function Slot\nMethods query first their special slots (e. g. "
                            "\"scalar\", \"vector\"), then the \"default\" slot, until they find a "
                            "function. As a result, normally you only have to select a function "
                            "for the default slot.");
    send(panel.slot, "set-redraw-flag", 0);
    panel.name = new_choice("set-fsel-name", "name", nullptr, 0.4,
                            "Selected Function\nThe function selected for this slot. Choose "
                            "\"none\" to inactivate the slot.");
    constexpr int right_button = 1024;
    send(panel.name, "set-nstd-method", right_button, 0, "show-function");
    send(panel.name, "set-nstd-rflag", right_button, 0, 0);
    panel.modifier = new_choice("set-fsel-modifier", "modifier", modifier_labels, 0.23,
                                "Function Modifier\nModify the function selected for this slot.");
    panel.buttons = new_item(Group, I_Name, "function", I_Border, bfBorder, I_Size, -100.0, 1.5,
                             I_Item, panel.slot, I_Item, panel.name, I_Item, panel.modifier, I_End);
    watch(panel.group,
          new_item(Group, I_Name, "genmesh-interface", I_Border, bfBorder | bfTitle, I_Size, 12.0,
                   panel.height, I_Item, panel.buttons, I_Inactive, I_End));
    return panel.group;
}

std::string description(GENMESH_FDATA *function, FSEL_MODIFIER *modifier)
{
    std::string text =
        format("dimension of value: %d\ncontinuous data: %s", function->dimension_of_value,
               function->continuous_data ? "TRUE" : "FALSE");
    if (modifier->modifier_type != FSEL_NONE)
        text += format("\n%s:\n%s", modifier->modified_name, modifier->mod_info(modifier));
    return text;
}

} // namespace

void g_hide_group(GROUP *group, int hide, double height)
{
    if (!group || !group->group || is_collapsed(group) == bool(hide)) return;
    send(group, "change-border", hide ? bfNoBorder : bfBorder | bfTitle);
    set_height(group, hide ? collapsed_height : height);
    lay_out_around(group);
}

void zl::show_panel_for(GROUP *group, double height, const CLASS *isa, const GENMESH *mesh)
{
    g_hide_group(group, !mesh, height);
    send(group, "set", mesh ? ACTIVE : INACTIVE);
    const std::string label = mesh ? format("%s: \"%s\"", mesh->isa->name, mesh->name)
                                   : format("%s: no object", isa->name);
    send(group, "set-label", label.c_str());
}

void zl::show_slots(GENMESH *mesh)
{
    if (!is_shown(mesh)) return;
    send(panel.slot, "free-label-list");
    int position = 0;
    for (FSEL_SLOT *slot : entries<FSEL_SLOT>(mesh->slots)) {
        add_label(panel.slot, position, slot->slot_name);
        if (slot == current_slot(mesh)) send(panel.slot, "set-value", position);
        position++;
    }
    if (!current_slot(mesh) && g_list_first(mesh->slots)) {
        show_functions(mesh);
        show_modifier(mesh);
    }
}

// A slot whose function is not in the list is given one, so that the button tells the truth.
void zl::show_functions(GENMESH *mesh)
{
    if (!is_shown(mesh)) return;
    const FSEL_SLOT *slot = current_slot(mesh);
    const auto is_selected = [&](const char *name) {
        return slot && slot->function_name && strcmp(slot->function_name, name) == 0;
    };
    send(panel.name, "free-label-list");
    int count = 0, selected = -1;
    for (const FUNCTION_ENTRY *entry : function_list(mesh)) {
        if (is_selected(entry->fdata->name)) selected = count;
        add_label(panel.name, count++, entry->fdata->name);
    }
    add_label(panel.name, count, "none");
    if (is_selected("none") || !slot) selected = count;
    if (selected >= 0) {
        send(panel.name, "set-value", selected);
    } else if (count > 0) {
        selected = strcmp(slot->slot_name, "default") == 0 ? 0 : count;
        send(panel.name, "set-value", selected);
        select_by_position(mesh, selected);
    }
}

void zl::show_modifier(GENMESH *mesh)
{
    if (!is_shown(mesh)) return;
    const FSEL_SLOT *slot = current_slot(mesh);
    send(panel.modifier, "set-value", slot ? slot->modifier.modifier_type : int(FSEL_NONE));
    set_modifier_item(slot ? slot->modifier.extra_item : nullptr);
}

void zl::withdraw_modifier_item(ITEM *item)
{
    if (item && item == panel.modifier_item) set_modifier_item(nullptr);
}

void g_genmesh_reread_functions(GENMESH *mesh)
try {
    show_functions(mesh);
    bind_threshold_rulers(mesh);
} catch (...) {
    without_memory(__func__);
}

/// Makes the slot at a position, from 0, the current one.
extern "C" void *genmesh_set_fsel_slot(int position)
{
    ZL_RECEIVER(GENMESH);
    for (void *slot = g_list_first(self->slots); slot && position > 0; position--)
        slot = g_list_next(self->slots);
    show_functions(self);
    show_modifier(self);
    return self.done();
}
ZL_PROJECT_METHOD("uif-gm", GenMesh, "set-fsel-slot", genmesh_set_fsel_slot, 0);

/// Gives the current slot the function at a position of the function list; "none" beyond its end.
extern "C" void *genmesh_set_fsel_name(int position)
{
    ZL_RECEIVER(GENMESH);
    select_by_position(self, position);
    if (!g_batch_mode) {
        MANAGER *manager = send(Manager, "get-stdmgr");
        if (!manager) return self.fail("");
        send(manager, "recalc-cross");
    }
    show_modifier(self);
    return self.done();
}
ZL_PROJECT_METHOD("uif-gm", GenMesh, "set-fsel-name", genmesh_set_fsel_name, changes);

/// Gives the current slot a modifier: FSEL_NONE, FSEL_LOG or FSEL_FUNCTION.
extern "C" void *genmesh_set_fsel_modifier(int type)
{
    ZL_RECEIVER(GENMESH);
    if (FSEL_SLOT *slot = current_slot(self)) {
        set_slot_type(self, &slot->modifier, type);
        show_modifier(self);
    } else {
        g_infobox(self->name, "no function selected");
    }
    return self.done();
}
ZL_PROJECT_METHOD("uif-gm", GenMesh, "set-fsel-modifier", genmesh_set_fsel_modifier, changes);

/// Describes the function of the current slot in a box.
extern "C" void *genmesh_show_function()
{
    ZL_RECEIVER(GENMESH);
    FSEL_SLOT *slot = current_slot(self);
    GENMESH_FDATA *function = nullptr;
    if (slot) function = send(self, "get-function", nullptr, slot->slot_name, nullptr);
    if (function)
        g_infobox(format("%s - %s", self->name, function->name).c_str(),
                  description(function, &slot->modifier).c_str());
    else
        g_infobox(self->name, "no function selected");
    return self.done();
}
ZL_PROJECT_METHOD("uif-gm", GenMesh, "show-function", genmesh_show_function, METHOD_UPDATES);

extern "C" void *project_update_genmesh_interface(INSTANCE *object)
{
    ZL_RECEIVER(PROJECT);
    if (panel.group) show_mesh(find_in<GENMESH>(object, GenMesh));
    return self.done();
}

ZL_PROJECT("uif-gm", project_uif_gm_setup, offered)
{
    project.on_update("update-genmesh-interface", project_update_genmesh_interface);
    project.item(make_panel);
}
