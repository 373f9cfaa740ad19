// What the files of the project "inode-edit" share.
#pragma once

#include <initializer_list>

#include "kernel/objects/free_hook.hh"
#include "kernel/system/text.hh"
#include "projects/project.hh"
#include "zolpa/projects/inode_editor.h"
#include "zolpa/widgets.h"

namespace zl::inode_editor
{

// A button in a row. Its method is its name, unless it has another.
struct Action {
    const char *name, *label;
    double share; // of the row's width
    const char *method = nullptr;
    int fill_mode = mfNorthWest;
};

inline BUTTON *add_button(void *group, void *target, const Action &action)
{
    BUTTON *button =
        new_item(Button, I_Name, action.name, I_Label, action.label, I_RSizeX, action.share,
                 I_SizeY, 1, I_Redraw, 0, I_FillMode, action.fill_mode, I_Instance, target,
                 I_Method, action.method ? action.method : action.name, I_End);
    send(group, "add-inter", button);
    return button;
}

inline void add_buttons(void *group, void *target, std::initializer_list<Action> actions)
{
    for (const Action &action : actions) add_button(group, target, action);
}

// A list that takes what is left of a group.
inline XLIST *add_list(void *group, void *target, const char *name, const char *method)
{
    XLIST *list = send(XList, "new-instance", method, target, name);
    send(list, "set-rel-size-mode", 1, 0);
    send(list, "set-pref-size", 1.0, MENU_MAX_SIZE);
    send(group, "add-inter", list);
    return list;
}

// NULL when the user has cancelled.
inline const char *choice_in(const XLIST *list)
{
    return list ? list->result : nullptr;
}

// NULL when nothing is inspected, or it has no node.
inline INODE *inspected_node(const INODEEDITOR *editor)
{
    return editor->instance ? editor->instance->inode : nullptr;
}

// Shows the editor's finder, which answers with the method. With a class, only its instances.
void ask_finder(INODEEDITOR *editor, const char *prompt, const char *answer, CLASS *only = nullptr);

// Empties a chooser, and makes it send the method to the editor.
void prepare_chooser(INODEEDITOR *editor, XLIST *chooser, const char *method);
void show_with_title(LAYER *layer, const char *title);

// Shows the group until the user answers. Afterwards it is gone.
bool is_confirmed(const char *title, GROUP *group);

void forget_focus(PORT_PAGE &page);
void add_port_methods(ProjectSetup &project);

} // namespace zl::inode_editor
