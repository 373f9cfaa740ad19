// The page "manag": the lists of files, projects and methods, and the cross of big buttons that
// walks through the object tree. What changes the tree stands in menus/tree/.
#include <algorithm>

#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "manager/main_loop/panels.hh"
#include "manager/navigation.hh"
#include "menus/pages/pages.hh"

using namespace zl;

namespace
{

// ---- the lists

// In a grid of eight columns.
struct Cell {
    int row, column, columns;
};

ITEM *put(GROUP *group, ITEM *button, const char *name, Cell cell)
{
    constexpr double column_width = 1.4375;
    send(button, "set-name", name);
    send(button, "set-pref-size", cell.columns * column_width, 1.0);
    send(button, "set-pref-pos", cell.column * column_width, cell.row + 1.0);
    send(group, "add-inter", button);
    return button;
}

void add_file_lists(GROUP *group, const std::string &kind, int packed, int column)
{
    auto add = [&](const std::string &verb, int mode, int at) {
        const std::string method = verb + "-" + kind;
        ITEM *button =
            send(XList_Button, "new-for-filelist", method.c_str(), nullptr,
                 (verb + " " + kind).c_str(), "get-files", ("*." + kind).c_str(), mode | packed);
        return put(group, button, method.c_str(), {1, at, 2});
    };
    ITEM *read = add("read", FILELIST_READ, column);
    send(add("write", FILELIST_WRITE, column + 2), "share-path", read);
}

ITEM *new_project_list(const char *method, const char *label)
{
    BUTTON *button = send(XList_Button, "new-for-xlist", method, nullptr, label, method);
    if (button) send(button->target, "set-sorting-mode", LIST_SORTED);
    return as_item(button);
}

ITEM *new_lists_group()
{
    static const char *const plain_display[] = {"display"};
    GROUP *group = new_item(Group, I_Name, "misc", I_Border, bfBorder, I_Size, MENU_MAX_SIZE, 3.5,
                            I_AddAction, "add-layers", "remove-layers", I_HelpText,
                            "project: a tool with panels on the page \"opts\"\n"
                            "I/O: prints the picture\n"
                            "st: files with the view, the lights and the settings\n"
                            "gr: files with the current object and all that belongs to it\n"
                            "method: what the current object can do, or how it is shown",
                            I_End);
    add_file_lists(group, "st", 0, 0);
    add_file_lists(group, "gr", FILELIST_PACKED, 4);
    put(group, new_project_list("add-project", "add project"), "add-project", {0, 0, 3});
    put(group, new_project_list("remove-project", "del project"), "del-project", {0, 3, 3});
    ITEM *displays = send(XList_Button, "new-for-methlist", "display-method", nullptr,
                          "display method", "get-methods", "-disp", 1, plain_display);
    put(group, displays, "display-method", {2, 3, 3});
    ITEM *actions = send(XList_Button, "new-for-methlist", "send-method", nullptr, "send method",
                         "get-methods", "-send", 0, nullptr);
    put(group, actions, "send-method", {2, 0, 3});
    put(group, new_formats_button(), "I-O", {0, 6, 2});
    put(group, new_item(Button, I_Method, "switches", I_Self, I_Action, "pop-layer-action", I_End),
        "switches", {2, 6, 2});
    return as_item(group);
}

// ---- the cross

BUTTON *cross[Neighbours::cells];

BUTTON *new_cross_button(int index)
{
    const int row = index / 3, column = index % 3;
    BUTTON *button = send(Bigbutton, "new-instance", nullptr, nullptr,
                          format("bigbutton[%d][%d]", row, column).c_str());
    send(button, "set-pref-size", 4.0, 2.0);
    send(button, "set-pref-pos", 4.0 * column, 2.0 * row + 7);
    send(button, "set-action", "cross-handling");
    send(button, "set", INACTIVE);
    send(button, "set-redraw-flag", index != Neighbours::middle);
    if (index == Neighbours::middle) send(button, "set-help-text", "The current instance.");
    return button;
}

// From an object that is no part of a display tree there is still the way back.
Neighbours neighbours_of_current(const MANAGER *manager)
{
    constexpr int left = 3;
    Neighbours around(manager->current);
    const INSTANCE_NODE *top = manager->instances;
    if (around.object[Neighbours::middle] || !manager->current) return around;
    around.object[Neighbours::middle] = manager->current;
    if (top && top->next && !around.object[left]) {
        around.object[left] = top->next->object;
        around.code[left] = 'p';
    }
    return around;
}

void show_in_cell(BUTTON *button, const INSTANCE *object)
{
    send(button, "set", object ? ACTIVE : INACTIVE);
    if (object) {
        send(button, "set-label",
             format("\"%.38s\"\n%.38s", object->name, object->isa->name).c_str());
        send(button, "set-color-index",
             object == marked_object() ? marked_color : BACKGROUND_COLOR);
    }
    send(button, "update");
    send(button, "set-state", 1);
}

} // namespace

void enter_manag_buttons(GROUP *page)
try {
    for (int i = 0; i < Neighbours::cells; i++) {
        watch(cross[i], new_cross_button(i));
        send(page, "add-inter", cross[i]);
    }
    for (ITEM *group : {new_lists_group(), new_local_time_group(), new_tree_group(),
                        new_scene_group(), new_animation_group()})
        send(page, "add-inter", group);
} catch (...) {
    without_memory(__func__);
}

/// Shows the current object and its neighbours on the page "manag", and tells everybody who asked
/// for it with "add-cross-depend". To be sent after the object tree was changed.
extern "C" void *manager_recalc_cross()
{
    ZL_RECEIVER(MANAGER);
    const Neighbours around = neighbours_of_current(self);
    for (int i = 0; i < Neighbours::cells; i++)
        if (cross[i]) show_in_cell(cross[i], around.object[i]);
    bind_local_time(self->current);
    show_mark();
    tell_cross_dependencies(self);
    return self.done();
}
ZL_METHOD(Manager, "recalc-cross", manager_recalc_cross, 0);

extern "C" void *bigbutton_cross_handling()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = standard_manager;
    const long index = std::ranges::find(cross, static_cast<BUTTON *>(self)) - cross;
    if (!current_object() || index == Neighbours::cells) return self.done(nullptr);
    if (index == Neighbours::middle) {
        send(manager->current, "info");
        return self.done();
    }
    send(self, "use-redraw-flag", nullptr);
    const Neighbours around = neighbours_of_current(manager);
    if (around.code[index] == 'p')
        send(manager, "pop-instance");
    else if (around.leads_on(int(index)))
        send(manager, "push-instance", around.object[index], around.code[index]);
    send(self, "switch-state");
    send(manager, "recalc-cross");
    send(manager, "new-handle", nullptr, 0);
    return self.done();
}
ZL_METHOD(Bigbutton, "cross-handling", bigbutton_cross_handling, 0);
