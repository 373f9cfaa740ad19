// InstanceFinder: the user picks an object by its class, or takes the current or the marked one.
#include <algorithm>

#include "kernel/containers/list.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "projects/tools/inspectors/inode_editor.hh"
#include "widgets/composite.hh"

using namespace zl;
using namespace zl::inode_editor;

CLASS *InstanceFinder;

namespace
{

// Classes can be deleted.
bool exists(const CLASS *isa)
{
    return isa && std::ranges::count(class_and_subclasses(Root), isa);
}

void show_class_name(INSTANCEFINDER *finder)
{
    if (!exists(finder->selected_class)) finder->selected_class = nullptr;
    snprintf(finder->class_text, sizeof finder->class_text, "%s",
             finder->selected_class ? finder->selected_class->name : "NULL");
    if (finder->class_line) send(finder->class_line, "update");
}

void add_members(INSTANCEFINDER *finder)
{
    watch(finder->class_line,
          new_item(Input, I_Name, "class-name", I_Label, "", I_Var, finder->class_text, dfString,
                   sizeof finder->class_text, I_PrintFormat, "Class: %s", I_Redraw, 0, I_RSizeX,
                   0.7, I_SizeY, 1, I_Instance, finder, I_Method, "find-class", I_End));
    watch(finder->navigation, new_item(Group, I_Name, "nav-group", I_Border, bfBorder, I_RSizeX, 1,
                                       I_SizeY, 2.5, I_Item, finder->class_line, I_End));
    add_buttons(finder->navigation, finder,
                {{"refresh", "refresh", 0.3},
                 {"curr-instance", "current", 0.5},
                 {"marked-instance", "marked", 0.5}});
    send(finder, "add-inter", finder->navigation);
    watch(finder->chooser, add_list(finder, finder, "instance-xlist", "done"));
}

// The list may be older than the end of an object, and another one may lie in its place.
INSTANCE *chosen_instance(const INSTANCEFINDER *finder, const XLIST *chooser)
{
    if (!choice_in(chooser) || !exists(finder->selected_class)) return nullptr;
    const INSTANCE *listed = nullptr;
    int position = 0;
    for (const INSTANCE *each : entries<INSTANCE>(finder->instances))
        if (position++ == chooser->result_key) listed = each;
    for (const CLASS *isa : class_and_subclasses(finder->selected_class))
        for (INSTANCE *each = isa->first_instance; each; each = each->next)
            if (each == listed && !strncmp(each->name, chooser->result, sizeof chooser->choice - 1))
                return each;
    return nullptr;
}

void *select_from_manager(const char *question, const char *failure)
{
    ZL_RECEIVER(INSTANCEFINDER);
    if (!standard_manager) return self.fail(failure);
    if (INSTANCE *object = send(standard_manager, question)) send(self, "set-sel-instance", object);
    return self.done();
}

} // namespace

/// Makes a finder, which belongs to the caller. It sends the chosen object, or NULL, to whom
/// "set-instance" names, with the method of "set-method".
extern "C" void *instancefinder_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    INSTANCEFINDER *finder = send(self, "^new-instance", name);
    if (!finder) return self.done(nullptr);
    finder->instances = send(G_List, "new-instance", "inst-list");
    send(finder, "set-instance", finder);
    send(finder, "set-method", "config-error");
    send(finder, "set-pref-size", 9.0, 10.5);
    send(finder, "set-name", "g-instance-finder");
    send(finder, "set-label", "find instance");
    send(finder, "set-help-text", "Instance Finder:\n finds instances within ZOLPA.");
    add_members(finder);
    return self.done(finder);
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "new-instance", instancefinder_new_instance, 0);

extern "C" void *instancefinder_free()
{
    ZL_RECEIVER(INSTANCEFINDER);
    if (self->navigation) unbind_members(self->navigation);
    watch(self->navigation, nullptr);
    watch(self->class_line, nullptr);
    watch(self->chooser, nullptr);
    send(self->instances, "delete");
    return self.done(send(self, "^free"));
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "free", instancefinder_free, 0);

/// Lists the instances that the selected class and its subclasses have now.
extern "C" void *instancefinder_refresh()
{
    ZL_RECEIVER(INSTANCEFINDER);
    show_class_name(self);
    send(self->instances, "delete");
    self->instances = send(G_List, "new-instance", "inst-list");
    if (self->selected_class) g_get_all_instances(self->selected_class, self->instances);
    if (!self->chooser) return self.done();
    send(self->chooser, "remove-list");
    int position = 0;
    for (const INSTANCE *each : entries<INSTANCE>(self->instances))
        send(self->chooser, "add-key-to-list", each->name, position++);
    send(self->chooser, "update");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "refresh", instancefinder_refresh, 0);

extern "C" void *instancefinder_find_class()
{
    ZL_RECEIVER(INSTANCEFINDER);
    if (CLASS *isa = class_named(self->class_text))
        send(self, "set-sel-class", isa);
    else
        show_class_name(self);
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "find-class", instancefinder_find_class, 0);

/// Lists the instances of a class; none for NULL.
extern "C" void *instancefinder_set_sel_class(CLASS *isa)
{
    ZL_RECEIVER(INSTANCEFINDER);
    self->selected_class = isa;
    return self.done(send(self, "refresh"));
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "set-sel-class", instancefinder_set_sel_class, 0);

/// Lists the class of an object, and marks the object.
extern "C" void *instancefinder_set_sel_instance(INSTANCE *object)
{
    ZL_RECEIVER(INSTANCEFINDER);
    if (object && is_class(object)) object = nullptr;
    send(self, "set-sel-class", object ? object->isa : nullptr);
    if (!object || !self->chooser || !self->chooser->list) return self.done();
    send(self->chooser, "focus-element", object->name);
    int position = 0; // among several of one name
    for (const INSTANCE *each : entries<INSTANCE>(self->instances)) {
        if (each == object) self->chooser->list->chosen = position;
        position++;
    }
    // "Ok" takes it from now on; the first click on it does not count as a second one.
    snprintf(self->chooser->choice, sizeof self->chooser->choice, "%s", object->name);
    self->chooser->name_key = -1;
    send(self->chooser, "update");
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "set-sel-instance", instancefinder_set_sel_instance,
                  0);

extern "C" void *instancefinder_curr_instance()
{
    return select_from_manager("get-current-object",
                               "InstanceFinder curr-instance: Manager not available.");
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "curr-instance", instancefinder_curr_instance, 0);

extern "C" void *instancefinder_marked_instance()
{
    return select_from_manager("get-mark-instance",
                               "InstanceFinder marked-instance: Manager not available.");
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "marked-instance", instancefinder_marked_instance,
                  0);

/// ACTIVE lets the user choose another class, INACTIVE holds him to the selected one.
extern "C" void *instancefinder_set_class_select(int state)
{
    ZL_RECEIVER(INSTANCEFINDER);
    return self.done_if(send(self->navigation, "set", state));
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "set-class-select", instancefinder_set_class_select,
                  0);

extern "C" void *instancefinder_done(XLIST *chooser)
{
    ZL_RECEIVER(INSTANCEFINDER);
    INSTANCEFINDER *finder = self;
    Held held(finder);
    void *target = finder->target ? finder->target : static_cast<void *>(finder);
    send_stored(target, finder->method, chosen_instance(finder, chooser));
    return self.done();
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "done", instancefinder_done, 0);

extern "C" void *instancefinder_config_error()
{
    ZL_RECEIVER(INSTANCEFINDER);
    return self.fail("InstanceFinder: not correctly configure. No method given");
}
ZL_PROJECT_METHOD("inode-edit", InstanceFinder, "config-error", instancefinder_config_error, 0);
