// The project "inode-edit" and its InodeEditor: shows the dependency node of one object, and
// changes its update methods, the tracing and the flags of its methods. What concerns ports stands
// in inode_ports.cc.
#include "projects/tools/inspectors/inode_editor.hh"

#include "kernel/inodes/inode.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "projects/tool_layer.hh"
#include "widgets/composite.hh"

using namespace zl;
using namespace zl::inode_editor;

CLASS *InodeEditor;

namespace
{

std::vector<INODEEDITOR *> inodeeditors; // NULL where one was closed

// ---- the window

GROUP *new_group(const char *name, int border, double height = MENU_MAX_SIZE)
{
    return new_item(Group, I_Name, name, I_Border, border, I_Size, MENU_MAX_SIZE, height, I_End);
}

void add_title_button(INODEEDITOR *editor, const char *method, const char *icon)
{
    ITEM *button = send(IconButton, "new-instance", method, editor, method);
    send(button, "set-label", "");
    send(button, "set-redraw-flag", 0);
    send(button, "set-pref-size", 1.0, 1.0);
    send(button, "set-fill-mode", mfSouthEast);
    send(button, "set-icon", icon);
    send(button, "set-help-text", format("%s this InodeEditor", method).c_str());
    send(editor, "add-head-inter", button);
}

// Choosing an entry is all that can be done with it.
XLIST *add_plain_list(GROUP *page, INODEEDITOR *editor, const char *name, const char *method,
                      const char *help = nullptr)
{
    XLIST *list = add_list(page, editor, name, method);
    send(list, "strip", Button);
    if (help) send(list, "set-help-text", help);
    return list;
}

GROUP *new_page(INODEEDITOR *editor, const char *name, std::initializer_list<Action> actions)
{
    GROUP *page = new_group(name, bfBorder);
    add_buttons(page, editor, actions);
    return page;
}

GROUP *new_class_page(INODEEDITOR *editor)
{
    auto box = [&](const char *name, const char *label, double share) -> ITEM * {
        return new_item(Checkbox, I_Name, name, I_Label, label, I_RSizeX, share, I_SizeY, 1,
                        I_Instance, editor, I_Method, "configure-tracing", I_End);
    };
    ITEM *boxes =
        new_item(CheckField, I_Name, "tracing", I_Var, &editor->tracing, I_MaskMode,
                 CHECK_INDEPENDENT, I_Size, MENU_MAX_SIZE, 1, I_Border, bfNoBorder, //
                 I_NewBox, TRACE_INODES, box("inode-tracing", "tracing", 0.3),      //
                 I_NewBox, TRACE_CLASS, box("class-tracing", "class", 0.3),         //
                 I_NewBox, TRACE_SUBCLASSES, box("subclass-tracing", "subclasses", 0.4), I_End);
    GROUP *tracing = new_group("tracing", bfBorder | bfTitle, 2.25);
    send(tracing, "set-label", "inode tracing");
    send(tracing, "add-inter", boxes);
    GROUP *status = new_group("method-status", bfBorder | bfTitle);
    send(status, "set-label", "method status");
    watch(editor->status_list, add_plain_list(status, editor, "method-xlist", "configure-method",
                                              "selecting a method\nto configure its status."));
    GROUP *page = new_group("Class", bfBorder);
    send(page, "add-inter", tracing);
    send(page, "add-inter", status);
    return page;
}

void add_pages(INODEEDITOR *editor)
{
    GROUP *ingredients =
        new_page(editor, "Ingrs",
                 {{"add-ingredient", "add port", 0.5}, {"multi-add-ingr", "add multi port", 0.5}});
    watch(editor->ingredients.list, add_plain_list(ingredients, editor, "ingr-xlist", "show-ingr"));
    GROUP *dependents =
        new_page(editor, "Deps",
                 {{"add-dependency", "add port", 0.5}, {"multi-add-dep", "add multi port", 0.5}});
    watch(editor->dependents.list, add_plain_list(dependents, editor, "dep-xlist", "show-dep"));
    GROUP *updates = new_page(
        editor, "Updates",
        {{"show-add-update", "add update", 0.5}, {"show-remove-update", "remove update", 0.5}});
    watch(editor->update_list,
          add_plain_list(updates, editor, "update-xlist", "execute-update",
                         "selecting an update method\nwill send it to the instance."));

    ITEM *selector = new_item(Selector, I_Name, "theme-selector", I_RSizeX, 1, I_SizeY, 1, I_End);
    send(editor, "add-inter", selector);
    ITEM *first = nullptr;
    for (GROUP *page : {ingredients, dependents, updates, new_class_page(editor)}) {
        ITEM *button = send(selector, "add-group", page, 0.25, 1.0);
        send(button, "set-rel-size-mode", 1, 0);
        if (!first) first = button;
    }
    send(selector, "calc-inter");
    send(selector, "active-this", first);
    send(selector, "set-redraw-flag", 0);
}

void add_members(INODEEDITOR *editor)
{
    GROUP *top = new_group("instance", bfBorder, 1.5);
    watch(editor->instance_button,
          add_button(top, editor, {"instance-name", "", 0.7, "find-instance"}));
    add_button(top, editor, {"refresh", "refresh", 0.3});
    send(editor, "add-inter", top);
    add_title_button(editor, "clone",
                     "C(U)M(.1,.0)L(.7,.0)L(.7,.7)L(.1,.7)L(.1,.0)"
                     "C(U)M(.7,.3)L(.9,.3)L(.9,1)L(.3,1)L(.3,.7)");
    add_title_button(editor, "close",
                     "C(L)M(.2,.3)L(.9,.3)C(L)M(.2,.4)L(.9,.4)"
                     "C(U)M(.1,.5)L(.8,.5)M(.1,.4)L(.8,.4)");
    ITEM *status = new_item(StaticText, I_Name, "statusbar", I_Text,
                            "Lib: kernel inode processing is enabled.", I_Align, afLeft, I_RSizeX,
                            1, I_SizeY, 1, I_End);
    send(editor, "add-inter",
         new_item(Group, I_Name, "statusbar-group", I_Border, bfBorder, I_FillMode, mfSouthEast,
                  I_RSizeX, 1, I_SizeY, 1.5, I_Item, status, I_End));
    watch(editor->state_button,
          add_button(editor, editor, {"outdate-instance", "outdate instance", 0.5}));
    watch(editor->remove_button,
          add_button(editor, editor, {"remove", "remove", 0.5, "remove-inode"}));
    for (BUTTON *button : {editor->state_button, editor->remove_button})
        send(button, "set-redraw-flag", 1);
    add_pages(editor);
}

// ---- the layers that it opens

LAYER *new_hidden_layer(const char *name, double width, double height)
{
    LAYER *layer = new_item(Layer, I_Name, name, I_Size, width, height, I_End);
    send(layer, "set-fill-mode", mfCreatorRelative);
    return layer;
}

void make_port_layer(PORT_PAGE &page, const char *name, const char *group_name)
{
    watch(page.layer, new_hidden_layer(name, 9, 12));
    add_button(page.layer, page.layer, {"dismiss", "dismiss", 0.5, "hide", mfSouthEast});
    watch(page.details, new_group(group_name, bfNoBorder));
    send(page.layer, "add-inter", page.details);
}

void make_layers(INODEEDITOR *editor)
{
    watch(editor->finder, send(InstanceFinder, "new-instance", "Finder"));
    make_port_layer(editor->ingredients, "ingr-layer", "ingr-group");
    make_port_layer(editor->dependents, "dep-layer", "dep-group");
    watch(editor->update_layer, new_hidden_layer("update-layer", 8, 10));
    watch(editor->method_chooser, add_list(editor->update_layer, editor, "method-xlist", ""));
    watch(editor->connection_layer, new_hidden_layer("remove-one-layer", 8, 12));
    send(editor->connection_layer, "set-label", "remove connection");
    watch(editor->connection_chooser,
          add_list(editor->connection_layer, editor, "remove-one-xlist", ""));
}

void close_layers(INODEEDITOR *editor)
{
    for (LAYER **layer :
         {reinterpret_cast<LAYER **>(&editor->finder), &editor->ingredients.layer,
          &editor->dependents.layer, &editor->update_layer, &editor->connection_layer})
        close_tool_layer(*layer);
}

// ---- what it shows

void empty(XLIST *list)
{
    if (list) send(list, "remove-list");
}

void list_methods(XLIST *list, const CLASS *isa)
{
    for (; list && isa; isa = isa->superclass)
        for (const METHOD *method : own_methods(isa))
            send(list, "add-to-list",
                 format("%s %s%s (%s)", method->name, method->flags & METHOD_UPDATES ? "+u" : "-u",
                        method->flags & METHOD_OUTDATES ? "+o" : "-o", isa->name)
                     .c_str());
}

// The name in an entry of such a list. Empty when none was chosen.
std::string chosen_method(const XLIST *list)
{
    const char *text = choice_in(list), *blank = text ? strchr(text, ' ') : nullptr;
    return blank ? std::string(text, blank) : "";
}

void list_ports(XLIST *list, const G_LIST *ports)
{
    for (const PORT *port : entries<PORT>(ports)) send(list, "add-to-list", port->name);
}

void list_updates(XLIST *list, const INODE *node)
{
    for (const char *name : entries<char>(node->updates))
        send(list, "add-to-list", g_strip_method(name));
}

void show_node(INODEEDITOR *editor, const INODE *node)
{
    const CLASS *isa = node->instance->isa;
    send(editor->remove_button, "set-label",
         node->refcount ? format("Inode Refcount: %d", node->refcount).c_str() : "Remove Inode");
    const bool is_current = node->flags & INODE_UP_TO_DATE;
    send(editor->state_button, "set-label", is_current ? "outdate instance" : "update instance");
    send(editor->state_button, "set-method", is_current ? "outdate-instance" : "update-instance");
    list_ports(editor->ingredients.list, node->ingredients);
    list_ports(editor->dependents.list, node->dependents);
    list_updates(editor->update_list, node);
    list_methods(editor->status_list, isa);
    editor->tracing = (editor->tracing & TRACE_SUBCLASSES) | (g_inode_trace ? TRACE_INODES : 0) |
                      (isa->flags & CLASS_INODE_UNTRACED ? 0 : TRACE_CLASS);
}

void instance_freed(INSTANCE *, void *data)
{
    auto *editor = static_cast<INODEEDITOR *>(data);
    editor->instance = nullptr;
    if (editor->refcount >= 0) send(editor, "set-instance", nullptr);
}

METHOD *method_named(const INSTANCE *object, const std::string &name)
{
    for (const CLASS *isa = object ? object->isa : nullptr; isa; isa = isa->superclass)
        for (const METHOD *method : own_methods(isa))
            if (name == method->name) return const_cast<METHOD *>(method);
    return nullptr;
}

void edit_flags(INODEEDITOR *editor, const std::string &name)
{
    METHOD *method = method_named(editor->instance, name);
    if (!method) return;
    int updates = (method->flags & METHOD_UPDATES) != 0;
    int outdates = (method->flags & METHOD_OUTDATES) != 0;
    auto box = [](const char *box_name, const char *label, int *flag) -> ITEM * {
        return new_item(Checkbox, I_Name, box_name, I_Label, label, I_Var, flag, I_RSizeX, 1,
                        I_SizeY, 1, I_End);
    };
    GROUP *group = new_group("update-outdate-group", bfNoBorder);
    send(group, "add-inter", box("update", "update before sending", &updates));
    send(group, "add-inter", box("outdate", "outdate after sending", &outdates));
    if (!is_confirmed(format("specify \"%s\"", name.c_str()).c_str(), group)) return;
    if (method != method_named(editor->instance, name)) return; // much can happen meanwhile
    method->flags = (method->flags & ~(METHOD_UPDATES | METHOD_OUTDATES)) |
                    (updates ? METHOD_UPDATES : 0) | (outdates ? METHOD_OUTDATES : 0);
}

// The body of a method that changes something and shows the result.
template <class Change> void *change_and_refresh(Change change)
{
    ZL_RECEIVER(INODEEDITOR);
    INODEEDITOR *editor = self;
    Held held(editor);
    change(editor);
    send(editor, "refresh");
    return self.done();
}

} // namespace

void inode_editor::ask_finder(INODEEDITOR *editor, const char *prompt, const char *answer,
                              CLASS *only)
{
    send(editor->finder, "set-class-select", only ? INACTIVE : ACTIVE);
    send(editor->finder, "set-instance", editor);
    send(editor->finder, "set-method", answer);
    if (only)
        send(editor->finder, "set-sel-class", only);
    else
        send(editor->finder, "refresh");
    show_with_title(reinterpret_cast<LAYER *>(editor->finder), prompt);
}

void inode_editor::prepare_chooser(INODEEDITOR *editor, XLIST *chooser, const char *method)
{
    empty(chooser);
    send(chooser, "set-instance", editor);
    send(chooser, "set-method", method);
}

void inode_editor::show_with_title(LAYER *layer, const char *title)
{
    send(layer, "set-label", title);
    send(layer, "show");
    send(layer, "update");
    for (ITEM *member : members(as_group(layer))) // the user may type his choice
        if (g_has_superclass(member, XList)) send(member, "activate-input");
}

bool inode_editor::is_confirmed(const char *title, GROUP *group)
{
    watch(group, group);
    const int answer = g_dialogbox(title, group, 8, 2, mbfOk | mbfCancel);
    if (GROUP *left = group) {
        watch(group, nullptr);
        unbind_members(left);
        if (!left->group) send(left, "delete"); // otherwise it ends with the box
    }
    return answer == mbfOk;
}

// ---- made and freed

/// Opens an editor on the manager's current object.
extern "C" void *inodeeditor_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("InodeEditor new-instance: manager not available.");
    INODEEDITOR *editor = send(self, "^new-instance", name);
    if (!editor) return self.done(nullptr);
    send(editor, "set-pref-size", 11.5, 17.5);
    send(editor, "set-label", "Inode Editor");
    send(editor, "set-help-text", "Inode Editor");
    add_members(editor);
    make_layers(editor);
    send(editor, "set-instance", manager->current);
    if (const auto slot = std::ranges::find(inodeeditors, nullptr); slot != inodeeditors.end())
        *slot = editor;
    else
        inodeeditors.push_back(editor);
    send(manager, "add-inter", editor);
    return self.done(editor);
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "new-instance", inodeeditor_new_instance, 0);

extern "C" void *inodeeditor_free()
{
    ZL_RECEIVER(INODEEDITOR);
    INODEEDITOR *editor = self;
    std::ranges::replace(inodeeditors, editor, nullptr);
    forget(editor->instance, instance_freed, editor);
    close_layers(editor);
    for (PORT_PAGE *page : {&editor->ingredients, &editor->dependents}) {
        forget_focus(*page);
        watch(page->list, nullptr);
        watch(page->details, nullptr);
    }
    for (BUTTON **button :
         {&editor->instance_button, &editor->state_button, &editor->remove_button})
        watch(*button, nullptr);
    for (XLIST **list : {&editor->update_list, &editor->status_list, &editor->method_chooser,
                         &editor->connection_chooser})
        watch(*list, nullptr);
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "free", inodeeditor_free, 0);

/// Takes the editor and its layers out of the window, and deletes it.
extern "C" void *inodeeditor_close()
{
    ZL_RECEIVER(INODEEDITOR);
    INODEEDITOR *editor = self;
    close_layers(editor);
    if (standard_manager) send(standard_manager, "remove-inter", editor);
    send(editor, "delete");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "close", inodeeditor_close, 0);

/// Opens another editor on the same object, and returns it.
extern "C" void *inodeeditor_clone()
{
    ZL_RECEIVER(INODEEDITOR);
    INODEEDITOR *other = send(self->isa, "new-instance", self->name);
    if (other) send(other, "set-instance", self->instance);
    return self.done(other);
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "clone", inodeeditor_clone, 0);

// ---- the inspected object

/// Shows the state that the inspected object has now.
extern "C" void *inodeeditor_refresh()
{
    ZL_RECEIVER(INODEEDITOR);
    for (XLIST *list : {self->ingredients.list, self->dependents.list, self->update_list,
                        self->method_chooser, self->status_list})
        empty(list);
    for (LAYER *layer : {self->ingredients.layer, self->dependents.layer, self->update_layer,
                         self->connection_layer})
        if (layer) send(layer, "hide");
    const INSTANCE *object = self->instance;
    const INODE *node = inspected_node(self);
    send(self->instance_button, "set-label",
         object ? format("%s (%s)", object->name, object->isa->name).c_str() : "NULL");
    send(self->state_button, "set", node ? ACTIVE : INACTIVE);
    send(self->remove_button, "set", node && !node->refcount ? ACTIVE : INACTIVE);
    if (node) show_node(self, node);
    send(self, "update");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "refresh", inodeeditor_refresh, 0);

/// Inspects an object, or none. The editor holds no reference, and notices when it is deleted.
extern "C" void *inodeeditor_set_instance(INSTANCE *object)
{
    return change_and_refresh([&](INODEEDITOR *editor) {
        if (object && is_class(object)) object = nullptr;
        forget(editor->instance, instance_freed, editor);
        editor->instance = object;
        when_freed(object, instance_freed, editor);
        forget_focus(editor->ingredients);
        forget_focus(editor->dependents);
        send(editor, "set-name",
             object ? format("InodeEditor: %s (%s)", object->name, object->isa->name).c_str()
                    : "InodeEditor: NULL");
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "set-instance", inodeeditor_set_instance, 0);

extern "C" void *inodeeditor_outdate_instance()
{
    return change_and_refresh([](INODEEDITOR *editor) {
        if (inspected_node(editor)) g_do_outdate_instance(editor->instance);
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "outdate-instance", inodeeditor_outdate_instance, 0);

extern "C" void *inodeeditor_update_instance()
{
    return change_and_refresh([](INODEEDITOR *editor) {
        const INODE *node = inspected_node(editor);
        if (node && !(node->flags & (INODE_UP_TO_DATE | INODE_UPDATING)))
            g_do_update_instance(editor->instance);
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "update-instance", inodeeditor_update_instance, 0);

extern "C" void *inodeeditor_remove_inode()
{
    return change_and_refresh([](INODEEDITOR *editor) {
        const INODE *node = inspected_node(editor);
        if (!node) return;
        if (node->refcount)
            return g_infobox("InodeEditor Info", "Inode has refcount > 0.\nMaybe it contains "
                                                 "References.\nAnyway it cannot be removed!\n");
        send(editor->instance, "delete-inode");
        forget_focus(editor->ingredients);
        forget_focus(editor->dependents);
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "remove-inode", inodeeditor_remove_inode, 0);

extern "C" void *inodeeditor_find_instance()
{
    ZL_RECEIVER(INODEEDITOR);
    ask_finder(self, "instance to be inspected", "set-sel-instance");
    send(self->finder, "set-sel-instance", self->instance);
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "find-instance", inodeeditor_find_instance, 0);

extern "C" void *inodeeditor_set_sel_instance(INSTANCE *object)
{
    ZL_RECEIVER(INODEEDITOR);
    if (object) send(self, "set-instance", object);
    send(self->finder, "hide");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "set-sel-instance", inodeeditor_set_sel_instance, 0);

// ---- update methods

extern "C" void *inodeeditor_execute_update(XLIST *list)
{
    ZL_RECEIVER(INODEEDITOR);
    if (self->instance && choice_in(list))
        send_stored(self->instance, std::string(list->result).c_str());
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "execute-update", inodeeditor_execute_update, 0);

extern "C" void *inodeeditor_show_add_update()
{
    ZL_RECEIVER(INODEEDITOR);
    if (!inspected_node(self)) return self.done();
    prepare_chooser(self, self->method_chooser, "add-update");
    list_methods(self->method_chooser, self->instance->isa);
    show_with_title(self->update_layer, "add update method");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "show-add-update", inodeeditor_show_add_update, 0);

extern "C" void *inodeeditor_show_remove_update()
{
    ZL_RECEIVER(INODEEDITOR);
    const INODE *node = inspected_node(self);
    if (!node) return self.done();
    prepare_chooser(self, self->method_chooser, "remove-update");
    list_updates(self->method_chooser, node);
    show_with_title(self->update_layer, "remove update method");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "show-remove-update", inodeeditor_show_remove_update,
                  0);

extern "C" void *inodeeditor_add_update(XLIST *chooser)
{
    return change_and_refresh([&](INODEEDITOR *editor) {
        const std::string name = chosen_method(chooser);
        if (inspected_node(editor) && !name.empty())
            send(editor->instance, "add-update", name.c_str());
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "add-update", inodeeditor_add_update, 0);

extern "C" void *inodeeditor_remove_update(XLIST *chooser)
{
    return change_and_refresh([&](INODEEDITOR *editor) {
        if (inspected_node(editor) && choice_in(chooser))
            send(editor->instance, "remove-update", chooser->result);
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "remove-update", inodeeditor_remove_update, 0);

// ---- the class

extern "C" void *inodeeditor_configure_tracing()
{
    return change_and_refresh([](INODEEDITOR *editor) {
        g_inode_trace = editor->tracing & TRACE_INODES;
        if (!editor->instance) return;
        CLASS *isa = editor->instance->isa;
        send(isa, "set-inode-trace-mode", (editor->tracing & TRACE_SUBCLASSES) != 0, 1);
        send(isa, "set-inode-trace-mode", (editor->tracing & TRACE_CLASS) != 0, 0);
    });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "configure-tracing", inodeeditor_configure_tracing, 0);

extern "C" void *inodeeditor_configure_method(XLIST *list)
{
    return change_and_refresh(
        [&](INODEEDITOR *editor) { edit_flags(editor, chosen_method(list)); });
}
ZL_PROJECT_METHOD("inode-edit", InodeEditor, "configure-method", inodeeditor_configure_method, 0);

// ---- the project

extern "C" void *project_inodeedit_init(int quiet)
{
    ZL_RECEIVER(PROJECT);
    if (quiet) return self.done();
    if (!send(Manager, "get-stdmgr"))
        return self.fail("Project inode-edit init: Manager no available");
    // When the user has closed the last editor, adding the project is his way to another.
    if (std::ranges::none_of(inodeeditors, std::identity()))
        send(InodeEditor, "new-instance", "inode-editor");
    return self.done();
}

extern "C" void *project_inodeedit_exit()
{
    ZL_RECEIVER(PROJECT);
    for (INODEEDITOR *editor : inodeeditors)
        if (editor) send(editor, "close");
    inodeeditors.clear();
    return self.done();
}

ZL_PROJECT("inode-edit", project_inodeedit_setup, offered)
{
    /// Shows what an object depends on and what depends on it, and changes that, its update methods
    /// and the flags of its methods.
    project.new_class(Layer, InodeEditor, "InodeEditor", sizeof(INODEEDITOR));
    /// Lets the user pick an object by its class, or take the current or the marked one.
    project.new_class(Layer, InstanceFinder, "InstanceFinder", sizeof(INSTANCEFINDER));
    add_port_methods(project);
    project.on_init("inodeedit-init", project_inodeedit_init);
    project.on_exit("inodeedit-exit", project_inodeedit_exit);
    project.version(0, 8, "Apr 1999", "experimental");
}
