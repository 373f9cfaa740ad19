// Using a project: its classes are made, its methods added and its items shown, until the last use
// ends.
#include <algorithm>
#include <cstdio>

#include "kernel/containers/list.hh"
#include "kernel/memory/reserve.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "projects/registry/entries.hh"
#include "zolpa/kernel/addon.h"
#include "zolpa/widgets/button.h"

using namespace zl;

namespace
{

template <class Entry> std::vector<Entry *> backwards(const G_LIST *list)
{
    std::vector<Entry *> all;
    for (G_LIST_NODE *node = list->tail; node; node = node->previous)
        all.push_back(static_cast<Entry *>(node->data));
    return all;
}

// ---- classes, add-ons and methods

CLASS *find_class(ClassLink &link)
{
    if (link.needs_lookup() && !(link.found = class_named(link.name.c_str())))
        fprintf(stderr, "find_class_by_name: can't find class %s\n", link.name.c_str());
    return link.get();
}

CLASS *find_addon(ClassLink &link)
{
    if (!link.needs_lookup()) return link.get();
    for (INSTANCE *addon = Addon->first_instance; addon; addon = addon->next)
        if (link.name == addon->name) return link.found = reinterpret_cast<CLASS *>(addon);
    fprintf(stderr, "find_addon_by_name: can't find addon %s\n", link.name.c_str());
    return nullptr;
}

void make_class(ClassEntry &entry)
{
    const char *name = entry.name.c_str();
    if (CLASS *superclass = find_class(entry.superclass))
        *entry.variable = send(superclass, "new-class", name, entry.instance_size);
    if (!*entry.variable) fprintf(stderr, "project_use: couldn't create class %s\n", name);
}

void make_addon(AddonEntry &entry)
{
    const char *name = entry.name.c_str();
    if (CLASS *base = find_class(entry.base))
        *entry.variable = send(base, "add-addon", name, entry.data_size);
    if (!*entry.variable)
        fprintf(stderr, "project_use: couldn't create addon %s\n", name);
    else if (entry.parent)
        send(*entry.variable, "assign-parent", *entry.parent, entry.shared);
}

void install(PROJECT *project)
{
    for (ClassEntry *entry : entries<ClassEntry>(project->classes)) make_class(*entry);
    for (AddonEntry *entry : entries<AddonEntry>(project->addons)) make_addon(*entry);
    for (ClassEntry *entry : entries<ClassEntry>(project->classes))
        for (auto &[link, offset] : entry->addons)
            if (CLASS *addon = find_addon(link); addon && *entry->variable)
                send(*entry->variable, "use-addon", addon, offset);
    project->flags |= PROJECT_INSTALLED;
}

void install_method(MethodEntry &entry)
{
    const char *name = entry.name.c_str();
    CLASS *isa = find_class(entry.isa);
    if (!isa) isa = find_addon(entry.isa);
    if (!isa) return void(fprintf(stderr, "project_use: NULL class for add-method %s\n", name));
    if (!entry.function) {
        fprintf(stderr, "project_use: Can't add NULL method %s for class %s\n", name, isa->name);
        return;
    }
    METHOD *method = send(isa, "add-method", name, entry.function);
    entry.added = method;
    if (!method) {
        fprintf(stderr, "project_use: wasn't able to add method %s for class %s\n", name,
                isa->name);
    } else if (entry.signature && is_class(isa)) {
        method->signature = entry.signature;
        method->flags = entry.flags;
    }
}

void remove_methods(PROJECT *project)
{
    for (MethodEntry *entry : backwards<MethodEntry>(project->methods)) {
        if (entry->added && entry->function) // a replacement may have left it without one
            send(entry->isa.get(), "delete-method", entry->name.c_str());
        entry->added = false;
    }
}

// ---- items

// The target of a button from a table may be made by the project itself, and is looked up late.
void set_target(const ItemEntry &entry)
{
    auto *row = static_cast<const BUTTON_DESCR *>(entry.row);
    if (entry.item->isa != Button || !row || !row->target) return;
    if (void *target = *static_cast<void **>(row->target))
        send(entry.item, "set-instance", target);
    else
        fprintf(stderr, "project_use: instance for button not initialized\n");
}

void show_items(PROJECT *project)
{
    for (const ItemEntry *entry : entries<ItemEntry>(project->items)) {
        if (entry->item) {
            set_target(*entry);
            show_item(*entry);
        } else {
            fprintf(stderr, "project_use: NULL item in list\n");
        }
    }
    project->flags |= PROJECT_ITEMS_SHOWN;
}

void remove_items(PROJECT *project)
{
    project->flags &= ~PROJECT_ITEMS_SHOWN;
    MANAGER *manager = standard_manager;
    if (!manager) return;
    if (names_method(project->update_method))
        send(manager, "remove-cross-depend", project, project->update_method);
    if (!project->items->head) return;
    for (const ItemEntry *entry : backwards<ItemEntry>(project->items))
        if (entry->item) send(manager, "remove-inter", entry->item);
    if (has_imprint(project)) send(manager, "set-standard-message");
}

// ---- the steps of a use

bool set_up(PROJECT *project)
{
    if (project->flags & PROJECT_SET_UP) return true;
    if (!names_method(project->setup_method)) {
        fprintf(stderr, "project_use: setup method missing, has to set before adding project %s\n",
                project->name);
        return false;
    }
    if (project->flags & PROJECT_ON_DEMAND) {
        // Loading the module replaces the name.
        send_stored(project, std::string(project->setup_method).c_str());
        if (project->flags & PROJECT_ON_DEMAND) return error("project_use: demand loading failed");
    }
    send_stored(project, project->setup_method);
    project->flags |= PROJECT_SET_UP;
    return true;
}

// Projects may require each other: those that have begun a step are passed over.
class UnderWay
{
public:
    explicit UnderWay(const PROJECT *project) { all.push_back(project); }
    ~UnderWay() { all.pop_back(); }
    static bool has(const PROJECT *project) { return std::ranges::count(all, project); }

private:
    static inline std::vector<const PROJECT *> all;
};

void use_required(const PROJECT *project, int quiet)
{
    UnderWay under_way(project);
    for (RequiredEntry *entry : entries<RequiredEntry>(project->required)) {
        if (!entry->project) entry->project = project_named(entry->name.c_str());
        if (!entry->project)
            fprintf(stderr, "project_use: project %s missing\n", entry->name.c_str());
        else if (!UnderWay::has(entry->project))
            send(entry->project, "use", quiet);
    }
}

void unuse_required(const PROJECT *project)
{
    UnderWay under_way(project);
    for (const RequiredEntry *entry : backwards<RequiredEntry>(project->required))
        if (entry->project && !UnderWay::has(entry->project)) send(entry->project, "unuse");
}

void follow_current_object(PROJECT *project)
{
    if (!names_method(project->update_method)) return;
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return;
    send(manager, "add-cross-depend", project, project->update_method);
    send(manager, "recalc-cross");
}

} // namespace

void zl::show_item(const ItemEntry &entry)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    bool taken =
        manager && (entry.page < 1 ? send(manager, "add-inter", entry.item)
                                   : send(manager, "add-inter-for-opt", entry.item, entry.page));
    if (!taken) fprintf(stderr, "project_use: can't add item %s\n", entry.item->name);
}

/// Makes the project's classes and methods available, with those of the projects that it requires,
/// and shows its items unless `quiet` is set. Uses are counted.
extern "C" void *project_use(int quiet)
{
    ZL_RECEIVER(PROJECT);
    if (!heap::set_aside(heap::room_for_panels))
        return self.fail("not enough memory for the project");
    if (!set_up(self)) return self.done(nullptr);
    use_required(self, quiet);
    const bool is_first = self->use_count == 0;
    if (is_first) {
        if (!(self->flags & PROJECT_INSTALLED)) install(self);
        for (MethodEntry *entry : entries<MethodEntry>(self->methods)) install_method(*entry);
    }
    const bool shows_items = !quiet && !(self->flags & PROJECT_ITEMS_SHOWN);
    if (shows_items) show_items(self);
    if (is_first && names_method(self->init_method)) send_stored(self, self->init_method, quiet);
    self->use_count++;
    if (shows_items) follow_current_object(self);
    return self.done();
}
ZL_METHOD(Project, "use", project_use, 0);

/// Undoes one "use". After the last one the items and methods are gone; classes and add-ons stay.
extern "C" void *project_unuse()
{
    ZL_RECEIVER(PROJECT);
    if (self->use_count == 0) return self.fail("project_unuse: use count zero");
    if (--self->use_count == 0) {
        if (names_method(self->exit_method)) send_stored(self, self->exit_method);
        if (self->flags & PROJECT_ITEMS_SHOWN) remove_items(self);
        remove_methods(self);
    }
    unuse_required(self);
    return self.done();
}
ZL_METHOD(Project, "unuse", project_unuse, 0);

// ---- by name

namespace
{

PROJECT *find_or_report(const char *name)
{
    PROJECT *project = project_named(name);
    if (project) return project;
    fprintf(stderr, "Project %s:\n", name ? name : "NULL");
    error("couldn't find project");
    return nullptr;
}

} // namespace

int g_project_use(const char *name, int quiet)
{
    PROJECT *project = find_or_report(name);
    return project && send(project, "use", quiet);
}

int g_project_unuse(const char *name)
{
    PROJECT *project = find_or_report(name);
    return project && send(project, "unuse");
}

int g_project_remove(const char *name)
{
    PROJECT *project = find_or_report(name);
    return project && send(project, "remove");
}
