// The project "item-edit": a layer that changes the marked item of the control window while the
// program runs.
#include "projects/tools/items/item_edit.hh"

#include <utility>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "widgets/composite.hh"
#include "zolpa/menus/pages.h"
#include "zolpa/scene.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::item_edit;

ITEM *item_edit::marked_item;
LAYER *item_edit::edit_layer;
int item_edit::editor_active, item_edit::key_ps_interface;

namespace
{

char item_name[256] = "---", item_label[256] = "---", item_method[256] = "---";
double sizex, sizey, posx, posy;
int item_editor;     // whether the item's own editor is shown,
LAYER *editor_layer; // in this

template <class Record> Record *marked(CLASS *isa)
{
    return g_has_superclass(marked_item, isa) ? reinterpret_cast<Record *>(marked_item) : nullptr;
}

// The first letter tells the target: the item itself, its class, or the manager's current object.
std::string target_and_method(const INTERACTIVE *item)
{
    const void *target = item->target;
    return format("%s%s",
                  target == item        ? "S"
                  : target == item->isa ? "C"
                  : target              ? ""
                                        : "M",
                  item->method ? g_strip_method(item->method) : "NULL");
}

void load_fields()
{
    const auto *active = marked<INTERACTIVE>(Interactive);
    const auto *text = marked<TEXTMESSAGE>(Textmessage);
    const char *label = active ? active->label : text ? text->text : "---";
    snprintf(item_name, sizeof item_name, "%s", marked_item->name);
    snprintf(item_label, sizeof item_label, "%s", label ? label : "");
    snprintf(item_method, sizeof item_method, "%s",
             active ? target_and_method(active).c_str() : "---");
    sizex = marked_item->pref_size[0];
    sizey = marked_item->pref_size[1];
    posx = marked_item->pref_pos[0];
    posy = marked_item->pref_pos[1];
    if (edit_layer) send(edit_layer, "update");
}

void show_own_editor()
{
    if (!item_editor) return close_layer(editor_layer);
    if (!editor_layer)
        watch(editor_layer, new_item(Layer, I_Name, "item-editor", I_Label, "Item Editor", I_Size,
                                     10, 1.25, I_Redraw, 0, I_End));
    if (edit_layer && !editor_layer->creator) send(edit_layer, "layer-list-add", editor_layer);
    while (ITEM *old = editor_layer->first_item) {
        send(editor_layer, "remove-inter", old);
        send(standard_manager, "delete-item", old);
    }
    ITEM *editor = marked_item ? send(marked_item, "get-editor") : nullptr;
    send(editor_layer, "set-pref-size", editor_layer->pref_size[0],
         1.25 + (editor ? editor->pref_size[1] : 0));
    if (editor) send(editor_layer, "add-inter", editor);
    send(editor_layer, "show");
}

void mark_item(ITEM *item)
{
    if (marked_item) send(marked_item, "set-refresh", 1); // without its frame
    watch(marked_item, item);
    if (item) load_fields();
    if (standard_manager && (item_editor || !item)) send(standard_manager, "update-item-editor");
}

// The link that leads to a member, or the NULL one at the end of the list.
ITEM **link_to(GROUP *group, const ITEM *member)
{
    ITEM **link = &group->first_item;
    while (*link && *link != member) link = &(*link)->next_item;
    return link;
}

ITEM *member_before(const ITEM *item)
{
    ITEM *member = item->group ? item->group->first_item : nullptr;
    while (member && member->next_item != item) member = member->next_item;
    return member;
}

void swap_with_next(ITEM *item)
{
    ITEM *next = item && item->group ? item->next_item : nullptr;
    if (!next) return;
    *link_to(item->group, item) = next;
    item->next_item = std::exchange(next->next_item, item);
    lay_out_again(item->group);
}

void mark_or_tell(ITEM *item, const char *note)
{
    if (item)
        send(standard_manager, "mark-item", item);
    else
        g_msgbox(nullptr, note, 0);
}

void take_out(ITEM *item, bool for_good)
{
    if (item == as_item(standard_manager->menu)) return; // all others lie on it
    if (g_has_superclass(item, Layer)) return void(send(item, for_good ? "remove" : "hide"));
    GROUP *group = item->group;
    if (!group || !send(group, "remove-inter", item)) return;
    send(group, "calc-inter");
    if (for_good) send(standard_manager, "delete-item", item);
}

// The body of a command that buttons send to the class Manager.
template <class Command> void *with_marked(Command command)
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (marked_item && standard_manager) command(marked_item);
    return self.done();
}

// ---- the layer

ITEM *sending(const char *method, double share, ITEM *item)
{
    send(item, "set-rel-size-mode", 1, 0);
    send(item, "set-pref-size", share, 1.0);
    send(item, "set-fill-mode", mfNorthWest);
    if (!method) return item;
    send(item, "set-instance", Manager);
    send(item, "set-method", method);
    return item;
}

LAYER *new_edit_layer()
{
    auto button = [](const char *name, double share, const char *method,
                     const char *label = nullptr) {
        return sending(
            method, share,
            new_item(Button, I_Name, name, I_Label, label ? label : name, I_Method, method, I_End));
    };
    auto box = [](const char *name, const char *label, int *flag, const char *help) -> ITEM * {
        return new_item(Checkbox, I_Name, name, I_Label, label, I_Var, flag,
                        help ? I_HelpText : I_End, help, I_End);
    };
    auto input = [](const char *name, const char *pattern, char *text, const char *method) {
        return sending(method, 0.5,
                       new_item(Input, I_Name, name, I_Var, text, dfString, sizeof item_name,
                                I_PrintFormat, pattern, I_End));
    };
    auto ruler = [](const char *name, double *value, const char *method) {
        return sending(method, 1, new_item(Ruler, I_Name, name, I_Var, value, dfDouble, I_End));
    };
    ITEM *const members[] = {
        sending(nullptr, 0.5,
                box("choose-item", "choose item", &editor_active,
                    "left  : mark\nmiddle: unmark\nright : mark group")),
        sending("update-item-editor", 0.5,
                box("item-editor", "item editor", &item_editor, nullptr)),
        button("delete", 0.5, "delete-this-item"),
        sending(nullptr, 0.5,
                send(XList_Button, "new-for-methlist", "send-item-method", nullptr, "send-method",
                     "get-item-methods", "-send", 0, nullptr)),
        button("prev", 0.25, "prev-inter"),
        button("next", 0.25, "next-inter"),
        input("name", "N: %s", item_name, "set-item-name"),
        input("label", "L: %s", item_label, "set-item-label"),
        input("method", "M: %s", item_method, "set-item-method"),
        ruler("size x", &sizex, "set-item-size"),
        ruler("size y", &sizey, "set-item-size"),
        ruler("pos x", &posx, "set-item-pos"),
        ruler("pos y", &posy, "set-item-pos"),
        button("-", 0.25, "dec-inter"),
        button("+", 0.25, "inc-inter"),
        button("c-show", 0.5, "c-show-item"),
        button("ps-layer", 0.25, "switch-ps", "PS area"),
        button("item->PS", 0.25, "marked-write-ps"),
        button("area->PS", 0.25, "layer-write-ps"),
        sending(nullptr, 0.25,
                box("ps-keys", "PS keys", &key_ps_interface,
                    "F1: switch area\nF2: PS write area\nF3: PS write marked item"))};
    watch(edit_layer, new_item(Layer, I_Name, "project-item-edit", I_Label, "Item Editor", I_Redraw,
                               0, I_Size, 10.5, 11.25, I_End));
    for (ITEM *member : members) send(edit_layer, "add-inter", member);
    return edit_layer;
}

} // namespace

void item_edit::lay_out_again(GROUP *group)
{
    if (!group) return;
    send(group, "set-refresh", 1);
    send(group, "calc-inter");
}

// ---- marking

/// Marks an item for the editor; NULL takes the mark away.
extern "C" void *manager_mark_item(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    mark_item(item);
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Manager, "mark-item", manager_mark_item, 0);

/// Marks the member before the marked item.
extern "C" void *manager_prev_inter()
{
    return with_marked([](ITEM *item) {
        const bool is_stray = item->group && !is_member(item->group, item);
        mark_or_tell(member_before(item),
                     is_stray ? "prev_inter: marked_iten not member of containing group?"
                              : "no previous sibling");
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "prev-inter", manager_prev_inter, 0);

/// Marks the member behind the marked item.
extern "C" void *manager_next_inter()
{
    return with_marked([](ITEM *item) {
        mark_or_tell(item->group ? item->next_item : nullptr, "no next sibling");
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "next-inter", manager_next_inter, 0);

extern "C" void *manager_update_item_editor()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (standard_manager) show_own_editor();
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Manager, "update-item-editor", manager_update_item_editor, 0);

// ---- changing the marked item

extern "C" void *manager_set_item_name()
{
    return with_marked([](ITEM *item) { send(item, "set-name", item_name); });
}
ZL_PROJECT_METHOD("item-edit", Manager, "set-item-name", manager_set_item_name, 0);

extern "C" void *manager_set_item_label()
{
    return with_marked([](ITEM *item) {
        if (g_has_superclass(item, Interactive)) send(item, "set-label", item_label);
        if (g_has_superclass(item, Textmessage)) send(item, "set-text", item_label);
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "set-item-label", manager_set_item_label, 0);

extern "C" void *manager_set_item_method()
{
    return with_marked([](ITEM *item) {
        if (!g_has_superclass(item, Interactive)) return;
        const char *method = item_method;
        if (*method && strchr("SCM", *method)) {
            const char target = *method++;
            send(item, "set-instance",
                 target == 'S'   ? static_cast<void *>(item)
                 : target == 'C' ? item->isa
                                 : nullptr);
        }
        send(item, "set-method", strcmp(method, "NULL") == 0 ? nullptr : method);
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "set-item-method", manager_set_item_method, 0);

extern "C" void *manager_set_item_size()
{
    return with_marked([](ITEM *item) {
        send(item, "set-pref-size", sizex, sizey);
        lay_out_again(item->group);
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "set-item-size", manager_set_item_size, 0);

extern "C" void *manager_set_item_pos()
{
    return with_marked([](ITEM *item) {
        send(item, "set-pref-pos", posx, posy);
        lay_out_again(item->group);
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "set-item-pos", manager_set_item_pos, 0);

/// Moves the marked item behind the next member of its group.
extern "C" void *manager_inc_inter()
{
    return with_marked(swap_with_next);
}
ZL_PROJECT_METHOD("item-edit", Manager, "inc-inter", manager_inc_inter, 0);

/// Moves the marked item before the last member that comes before it.
extern "C" void *manager_dec_inter()
{
    return with_marked([](ITEM *item) { swap_with_next(member_before(item)); });
}
ZL_PROJECT_METHOD("item-edit", Manager, "dec-inter", manager_dec_inter, 0);

/// Asks whether to hide or to delete the marked item.
extern "C" void *manager_delete_this_item()
{
    return with_marked([](ITEM *) {
        const int answer =
            g_msgbox("Are you sure?", "This can lead to an\nunstable ZOLPA\nhide instead?",
                     mbfYes | mbfNo | mbfCancel);
        ITEM *item = marked_item; // it may be gone by now
        if (!item || (answer != mbfYes && answer != mbfNo)) return;
        mark_item(nullptr);
        take_out(item, answer == mbfNo);
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "delete-this-item", manager_delete_this_item, 0);

/// Writes C source for the marked item, see "c-show-send".
extern "C" void *manager_c_show_item()
{
    return with_marked([](ITEM *item) {
        g_infobox(nullptr,
                  send(item, "c-show-send") ? "Code saved as items.c" : "Can't write items.c");
    });
}
ZL_PROJECT_METHOD("item-edit", Manager, "c-show-item", manager_c_show_item, 0);

// ---- its methods

extern "C" void *methlist_get_item_methods()
{
    ZL_RECEIVER(METHLIST);
    if (!marked_item) return self.done();
    self->listed_class = self->object_class = marked_item->isa;
    return self.done(send(self, "get-methods"));
}
ZL_PROJECT_METHOD("item-edit", MethList, "get-item-methods", methlist_get_item_methods, 0);

extern "C" void *methlist_send_item_method()
{
    ZL_RECEIVER(METHLIST);
    if (self->result && marked_item) send_stored(marked_item, self->result);
    send(self, "remove-list");
    self->listed_class = nullptr;
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", MethList, "send-item-method", methlist_send_item_method, 0);

// ---- the paths of all items

/// Prints the path of the item and of all that lies in it.
extern "C" void *item_print_item_tree_send()
{
    Self<ITEM> self(on_instance);
    return self ? self.done(send(self, "print-item-path-send")) : self.refuse();
}
ZL_PROJECT_METHOD("item-edit", Item, "print-item-tree-send", item_print_item_tree_send, 0);

extern "C" void *group_print_item_tree_send()
{
    ZL_RECEIVER(GROUP);
    send(self, "^print-item-tree-send");
    for (ITEM *member : members(self)) send(member, "print-item-tree-send");
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Group, "print-item-tree-send", group_print_item_tree_send, 0);

// A selector's page that is not on show is found through its button.
extern "C" void *button_print_item_tree_send()
{
    ZL_RECEIVER(BUTTON);
    send(self, "^print-item-tree-send");
    if (self->target && self->state == 1 && self->action &&
        strcmp(g_strip_method(self->action), "selector-action") == 0)
        send(self->target, "print-item-tree-send");
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Button, "print-item-tree-send", button_print_item_tree_send, 0);

/// Prints the paths of all items in the window.
extern "C" void *manager_print_item_tree_send()
{
    ZL_RECEIVER(MANAGER);
    for (LAYER *layer = self->menu; layer; layer = layer->above)
        send(layer, "print-item-tree-send");
    return self.done();
}
ZL_PROJECT_METHOD("item-edit", Manager, "print-item-tree-send", manager_print_item_tree_send, 0);

/// Prints the paths of all items in the window.
extern "C" void *scene_print_item_tree_send()
{
    ZL_RECEIVER(INSTANCE);
    return self.done_if(standard_manager && send(standard_manager, "print-item-tree-send"));
}
ZL_PROJECT_METHOD("item-edit", Scene, "print-item-tree-send", scene_print_item_tree_send, 0);

// ---- the project

extern "C" void *project_item_edit_init(int)
{
    ZL_RECEIVER(PROJECT);
    take_over_manager();
    return self.done();
}

extern "C" void *project_item_edit_exit()
{
    ZL_RECEIVER(PROJECT);
    item_editor = 0;
    mark_item(nullptr);
    give_manager_back();
    return self.done();
}

ZL_PROJECT("item-edit", project_item_edit_setup, offered)
{
    project.on_init("item-edit-init", project_item_edit_init);
    project.on_exit("item-edit-exit", project_item_edit_exit);
    project.item(new_edit_layer);
}
