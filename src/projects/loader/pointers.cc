// What points into a module, and would dangle once it is closed. Its projects and methods are
// withdrawn. Objects can't be: as long as one of them points into the module, its code stays in
// memory.
#include "kernel/containers/list.hh"
#include "kernel/objects/class_tree.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "projects/loader/modules.hh"
#include "projects/registry/entries.hh"
#include "zolpa/kernel/addon.h"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/input.h"

using namespace zl;

namespace
{

template <class Record> std::vector<Record *> instances_of(const CLASS *isa)
{
    std::vector<Record *> all;
    for (INSTANCE *each = isa->first_instance; each; each = each->next)
        all.push_back(reinterpret_cast<Record *>(each));
    return all;
}

struct NamedMethod {
    const void *owner; // a class or an add-on
    std::string name;
};

std::vector<NamedMethod> addon_methods_in(const SharedObject &code)
{
    std::vector<NamedMethod> found;
    for (const ADDON *addon : instances_of<ADDON>(Addon))
        for (const ADDON_METHOD *method : entries<ADDON_METHOD>(addon->methods))
            if (code.contains(method->function)) found.push_back({addon, method->name});
    return found;
}

std::vector<NamedMethod> class_methods_in(const SharedObject &code)
{
    std::vector<NamedMethod> found;
    for (const CLASS *isa : class_and_subclasses(Root))
        for (const METHOD *method : own_methods(isa))
            if (code.contains(method->function)) found.push_back({isa, method->name});
    return found;
}

bool is_set_up_by(const PROJECT *project, const SharedObject &code)
{
    const METHOD *setup = names_method(project->setup_method)
                              ? send(project, "find-method", project->setup_method)
                              : static_cast<METHOD *>(nullptr);
    return setup && code.contains(setup->function);
}

template <class Entry> void clear(G_LIST *list)
{
    while (list->head) delete static_cast<Entry *>(g_list_rem_head(list));
}

// The set-up makes them anew when the module is loaded again. A class with instances has to stay.
void delete_unused_classes(const PROJECT *project)
{
    for (const G_LIST_NODE *node = project->classes->tail; node; node = node->previous) {
        CLASS *&isa = *static_cast<ClassEntry *>(node->data)->variable;
        if (isa && !isa->first_instance && !isa->first_subclass)
            delete_class(std::exchange(isa, nullptr));
    }
}

// Makes the project one that waits for its module.
void take_back(PROJECT *project, const DSO_ENTRY &module)
{
    while (project->add_count > 0) send(project, "remove");
    while (project->use_count > 0) send(project, "unuse");
    for (ItemEntry *entry : entries<ItemEntry>(project->items))
        if (ITEM *item = entry->item) {
            watch(entry->item, nullptr);
            send(item, "delete");
        }
    delete_unused_classes(project);
    clear<ItemEntry>(project->items);
    clear<RequiredEntry>(project->required);
    clear<ClassEntry>(project->classes);
    clear<AddonEntry>(project->addons);
    clear<MethodEntry>(project->methods);
    for (char **text :
         {&project->init_method, &project->exit_method, &project->add_method,
          &project->update_method, &project->remark, &project->date, &project->author})
        *text = g_strfree(*text);
    watch(project->object, nullptr);
    project->version = -1;
    project->flags = (project->flags & PROJECT_HIDDEN) | PROJECT_ON_DEMAND;

    const char *path = module.path.c_str();
    project->load_descriptor = g_strchange(project->load_descriptor, path);
    project->setup_method =
        g_strchange(project->setup_method, load_method(*g_evaluate_lib(path, 1), project->name));
}

class Places
{
public:
    explicit Places(const SharedObject &code) : code(code) {}

    void look_at_project(const PROJECT *project)
    {
        for (ClassEntry *entry : entries<ClassEntry>(project->classes)) {
            look_at(entry->superclass.variable, entry->variable);
            for (auto &use : entry->addons) look_at(use.addon.variable);
        }
        for (AddonEntry *entry : entries<AddonEntry>(project->addons))
            look_at(entry->base.variable, entry->variable, entry->parent);
        for (MethodEntry *entry : entries<MethodEntry>(project->methods))
            look_at(entry->isa.variable, entry->function);
        for (ItemEntry *entry : entries<ItemEntry>(project->items)) look_at(entry->row);
    }

    // Which fields of a record are pointers is not known. But no number that occurs in practice has
    // the bits of an address in a module.
    void look_at_object(INSTANCE *object)
    {
        const size_t words = object->isa->instance_size / sizeof(void *);
        for (void *&word : std::span(reinterpret_cast<void **>(object), words)) look_at(word);
        VHDL *handler = nullptr;
        if (g_has_superclass(object, Bar1d)) handler = reinterpret_cast<BAR1D *>(object)->vhdl;
        if (g_has_superclass(object, Input)) handler = reinterpret_cast<INPUT *>(object)->vhdl;
        if (handler) look_at(handler->value);
    }

    std::vector<void **> found;

private:
    template <class... Pointers> void look_at(Pointers &...pointers)
    {
        for (void **place : {static_cast<void **>(static_cast<void *>(&pointers))...})
            if (code.contains(*place)) found.push_back(place);
    }

    const SharedObject &code;
};

} // namespace

void zl::withdraw(const DSO_ENTRY &module)
{
    for (PROJECT *project : instances_of<PROJECT>(Project))
        if (is_set_up_by(project, module.code)) take_back(project, module);
    for (auto find : {addon_methods_in, class_methods_in})
        for (const auto &[owner, name] : find(module.code))
            send(owner, "delete-method", name.c_str());
}

std::vector<void **> zl::pointers_into(const SharedObject &code)
{
    Places places(code);
    for (const PROJECT *project : instances_of<PROJECT>(Project)) places.look_at_project(project);
    for (const CLASS *isa : class_and_subclasses(Root))
        for (INSTANCE *object : instances_of<INSTANCE>(isa)) places.look_at_object(object);
    return places.found;
}

bool zl::is_pointed_into(const SharedObject &code)
{
    return !pointers_into(code).empty() || !class_methods_in(code).empty() ||
           !addon_methods_in(code).empty();
}
