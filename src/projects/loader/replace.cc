// Replacing an open module by a newer version: its data are carried over, and its methods and
// whatever else points into it are bound to the new one.
#include <dlfcn.h>

#include "kernel/containers/list.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "projects/loader/modules.hh"
#include "projects/registry/entries.hh"

using namespace zl;

// ---- methods

namespace
{

std::string method_to_function(const CLASS *isa, const char *method)
{
    std::string name = std::string(isa->name) + '-' + g_strip_method(method);
    std::ranges::transform(name, name.begin(),
                           [](unsigned char c) { return c == '-' ? '_' : tolower(c); });
    if (name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_") != name.npos ||
        !islower(static_cast<unsigned char>(name[0])))
        fprintf(stderr, "Invalid method symbol: %s\n\tderived from Class \"%s\" Method \"%s\"\n",
                name.c_str(), isa->name, method);
    return name;
}

struct Rebinding {
    CLASS *isa;
    std::string name;
    ZL_CODE *slot; // NULL for a set-up method
    bool is_added;
    ZL_CODE from, to; // either may be NULL

    void apply() const
    {
        if (is_added && from) send(isa, "delete-method", name.c_str());
        if (is_added && to) send(isa, "add-method", name.c_str(), to);
        if (slot) *slot = to;
    }
    void undo() const { Rebinding{isa, name, slot, is_added, to, from}.apply(); }
};

std::vector<Rebinding> *rebindings; // of the replacement that is under way, which may yet fail

} // namespace

extern "C" void *project_replace_method(CLASS *isa, const char *name, ZL_CODE *slot, int is_added,
                                        void *const *handles)
{
    ZL_RECEIVER(PROJECT);
    const std::string function = method_to_function(isa, name);
    ZL_CODE from = SharedObject(handles[0]).symbol<void()>(function.c_str());
    ZL_CODE to = SharedObject(handles[1]).symbol<void()>(function.c_str());
    if (!from) return self.done();
    if (!to)
        fprintf(stderr, "project_replace_method: Couldn't replace method %s %s of project %s\n",
                isa->name, name, self->name);
    const bool is_setup = name == self->setup_method;
    const Rebinding rebinding = {isa, name, is_setup ? nullptr : slot, is_added != 0, from, to};
    rebinding.apply();
    if (rebindings) rebindings->push_back(rebinding);
    return self.done();
}
ZL_PROJECT_METHOD("dso", Project, "replace-method", project_replace_method, 0);

/// Binds each method of the project that the module with the first handle exports to the function
/// of the same name in the second one.
extern "C" void *project_replace_methods(void *old_handle, void *new_handle)
{
    ZL_RECEIVER(PROJECT);
    void *handles[2] = {old_handle, new_handle};
    return self.done(send(self, "enumerate-methods", "replace-method", handles));
}
ZL_PROJECT_METHOD("dso", Project, "replace-methods", project_replace_methods, 0);

/// Takes the project's set-up method from the module with that handle, and sends "setup-undo" and
/// that method, both with `argument`. The project keeps its object.
extern "C" void *project_replace_all(void *, void *handle, void *argument)
{
    ZL_RECEIVER(PROJECT);
    constexpr const char *failure = "project_replace_all: can't replace setup method";
    const char *setup = self->setup_method;
    if (!names_method(setup) || !handle) return self.fail(failure);
    ZL_CODE function =
        SharedObject(handle).symbol<void()>(method_to_function(Project, setup).c_str());
    if (!function) {
        fprintf(stderr, "Can't replace method %s %s\n", "Project", setup);
        return self.fail(failure);
    }
    send(Project, "delete-method", setup);
    send(Project, "add-method", setup, function);

    INSTANCE *kept = nullptr;
    const int was_placed = self->object_placed;
    watch(kept, self->object);
    watch(self->object, nullptr);
    send_stored(self, "setup-undo", argument);
    send_stored(self, setup, argument);
    if (self->object) send(self->object, "delete");
    watch(self->object, kept);
    watch(kept, nullptr);
    self->object_placed = was_placed;
    return self.done();
}
ZL_PROJECT_METHOD("dso", Project, "replace-all", project_replace_all, 0);

// ---- data

namespace
{

class Succession
{
public:
    Succession(const SharedObject &from, const SharedObject &to) : from(from), to(to) {}

    void carry_data()
    {
        carry_block("g_DSO_struct_replace", false);
        carry_block("g_DSO_0_struct_replace", true);
        // The classes exist already, and the new version's set-up doesn't run again.
        for (INSTANCE *each = Project->first_instance; each; each = each->next) {
            auto *project = reinterpret_cast<PROJECT *>(each);
            for (ClassEntry *entry : entries<ClassEntry>(project->classes)) carry(entry->variable);
            for (AddonEntry *entry : entries<AddonEntry>(project->addons)) carry(entry->variable);
        }
    }

    void redirect_pointers() const
    {
        for (void **place : pointers_into(from))
            if (void *address = counterpart(*place)) *place = address;
    }

private:
    struct Block {
        char *from, *to;
        size_t size;
    };

    void carry_block(const char *name, bool clear_first)
    {
        auto source = from.value<DSO_STRUCT_DESCR>(name), target = to.value<DSO_STRUCT_DESCR>(name);
        if (!source.data || !target.data) return;
        if (clear_first) memset(target.data, 0, target.size);
        blocks.push_back({static_cast<char *>(source.data), static_cast<char *>(target.data),
                          std::min(source.size, target.size)});
        memcpy(target.data, source.data, blocks.back().size);
    }

    void carry(CLASS **variable) const
    {
        if (void *target = counterpart(variable)) *static_cast<CLASS **>(target) = *variable;
    }

    // NULL when the new version has none.
    void *counterpart(void *address) const
    {
        if (!from.contains(address)) return nullptr;
        for (const Block &block : blocks)
            if (size_t offset = uintptr_t(address) - uintptr_t(block.from); offset < block.size)
                return block.to + offset;
        Dl_info symbol;
        return dladdr(address, &symbol) && symbol.dli_saddr == address ? to.symbol(symbol.dli_sname)
                                                                       : nullptr;
    }

    const SharedObject &from, &to;
    std::vector<Block> blocks;
};

void rebind_projects(const DSO_ENTRY &old_module, const DSO_ENTRY &new_module)
{
    const DSO_INFO *old_info = g_evaluate_lib(old_module.path.c_str(), 0);
    const DSO_INFO *info = g_evaluate_lib(new_module.path.c_str(), 0);
    if (!(info->flags & DSO_AUTO_REPLACE_PJ) || !(old_info->flags & DSO_PROJECT)) return;
    g_project_use("dso", 1);
    for (const DSO_PROJECT_DECL *declared = info->projects; declared; declared = declared->next)
        if (PROJECT *project = project_named(declared->name))
            send(project, "replace-methods", old_module.code.handle, new_module.code.handle);
    g_project_unuse("dso");
}

// The modules that depend on the old one hold the new one from now on.
void hand_over(DSO_ENTRY &old_module, DSO_ENTRY &new_module)
{
    new_module.extra_uses = std::exchange(old_module.extra_uses, 0);
    for (DSO_ENTRY &module : open_modules())
        std::ranges::replace(module.dependencies, old_module.path, new_module.path);
    old_module.is_replaced = true;
    g_close_dso(&old_module);
}

int g_call_replace_fun(DSO_ENTRY &old_module, DSO_ENTRY &new_module)
{
    auto *replace =
        reinterpret_cast<int (*)(void *, void *)>(g_get_sym(new_module, "g_lib_replace"));
    if (!replace) return 0;
    if (old_module.code.handle == new_module.code.handle)
        return complain("g_call_replace_fun: libs are equal.");

    Succession succession(old_module.code, new_module.code);
    succession.carry_data();
    std::vector<Rebinding> done;
    rebindings = &done;
    rebind_projects(old_module, new_module);
    rebindings = nullptr;
    const int result = replace(old_module.code.handle, new_module.code.handle);
    if (!result) {
        for (const Rebinding &rebinding : done) rebinding.undo();
        return complain("g_call_replace_fun: replace function failed");
    }
    succession.redirect_pointers();
    hand_over(old_module, new_module);
    return result;
}

// `find_old` answers the module that the new one replaces, or NULL after a report.
template <class Find> int replace_by(const char *path, Find find_old)
{
    if (find_lib(path)) return complain("Already loaded.");
    DSO_ENTRY *module = g_load_and_check_for_use(path);
    if (!module) return 0;
    DSO_ENTRY *old_module = g_load_dependencies(*module) ? find_old(*module) : nullptr;
    const int result = old_module ? g_call_replace_fun(*old_module, *module) : 0;
    if (!result) g_close_dso(module);
    return result;
}

} // namespace

int g_replace_lib(const char *old_path, const char *new_path)
try {
    if (!find_lib(old_path)) return complain("No DSO to replace");
    return replace_by(new_path, [&](const DSO_ENTRY &) { return find_lib(old_path); });
} catch (...) {
    return without_memory(__func__);
}

int g_replace_lib_by_descr(const char *new_path)
try {
    return replace_by(new_path, [](const DSO_ENTRY &module) {
        DSO_ENTRY *old_module =
            module.ident ? find_lib_ident(module.ident->c_str(), &module) : nullptr;
        if (!old_module) complain(module.ident ? "No DSO to replace" : "No ident entry found");
        return old_module;
    });
} catch (...) {
    return without_memory(__func__);
}
