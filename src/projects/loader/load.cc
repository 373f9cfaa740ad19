// Loading a module: it is opened and checked, what it depends on is loaded, and its start-up runs.
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "projects/loader/modules.hh"
#include "projects/project.hh"

using namespace zl;

std::list<DSO_ENTRY> &zl::open_modules()
{
    static auto &all = *new std::list<DSO_ENTRY>;
    return all;
}

DSO_ENTRY *zl::find_lib(const char *path)
{
    for (DSO_ENTRY &module : open_modules())
        if (path && module.path == path) return &module;
    return nullptr;
}

DSO_ENTRY *zl::find_lib_ident(const char *ident, const DSO_ENTRY *except)
{
    for (DSO_ENTRY &module : open_modules())
        if (ident && module.ident == ident && &module != except) return &module;
    return nullptr;
}

void *zl::g_get_sym(const DSO_ENTRY &module, const char *name)
{
    void *symbol = module.code.symbol(name);
    if (!symbol)
        fprintf(stderr, "g_get_sym: Can't find symbol \"%s\" in '%s'.\n", name,
                module.path.c_str());
    return symbol;
}

// ---- opening and checking

namespace
{

DSO_ENTRY *g_open_dso(const char *path)
{
    if (DSO_ENTRY *module = find_lib(path)) {
        module->extra_uses++;
        return module;
    }
    SharedObject code = SharedObject::open(path, false);
    if (!code.handle) return nullptr;
    if (code.value<int>("g_DSO_version") != 1) {
        fprintf(stderr, "g_open_dso: %s: unknown zldso header version.\n", path);
        code.close(path);
        return nullptr;
    }
    return &open_modules().emplace_front(DSO_ENTRY{path, code.identifier(), code});
}

bool check_version_id(const DSO_ENTRY &module)
{
    const char *path = module.path.c_str();
    auto *id = module.code.symbol<char>("g_DSO_version_id");
    auto *timestamp = module.code.symbol<int>("g_DSO_header_timestamp");
    auto *code = module.code.symbol<int>("g_DSO_header_code");
    if (!id || !timestamp || !code)
        return complain(Report("%s doesn't support versioning. Rejected.", path));
    const bool same_id = strcmp(id, G_VERSION_ID) == 0;
    if (same_id && *timestamp == G_HEADER_TIMESTAMP && *code == G_HEADER_CODE) return true;

    if (!g_evaluate_lib(path, 0)->asked) {
        std::string question =
            format("While loading DSO\n  \"%s\"\nLib %s doesn't match.\nContinue?", path,
                   same_id ? "timestamp" : "version id");
        const bool answer = g_msgbox(nullptr, question.c_str(), mbfYes | mbfNo) == mbfYes;
        DSO_INFO *info = g_evaluate_lib(path, 0);
        info->asked = 1;
        info->answer = answer;
    }
    return g_evaluate_lib(path, 0)->answer;
}

int g_call_check_fun(const DSO_ENTRY &module, bool may_retry)
{
    auto *check = reinterpret_cast<int (*)(void *)>(g_get_sym(module, "g_DSO_standard_checkings"));
    if (!check) return 0;
    const int answer = check(module.code.handle);
    if (answer == DSO_ACCEPT || (answer == DSO_RETRY && may_retry)) return answer;
    return complain(answer == DSO_RETRY ? "g_call_check_fun: check function didn't work 3 times."
                                        : "g_call_check_fun: check function returns error.");
}

} // namespace

DSO_ENTRY *zl::g_load_and_check_for_use(const char *path)
{
    start_kernel(); // not in the middle of the load
    for (int retries = 0; path; retries++) {
        DSO_ENTRY *module = g_open_dso(path);
        if (!module || module->extra_uses > 0) return module;
        const int answer = check_version_id(*module) ? g_call_check_fun(*module, retries < 2) : 0;
        if (answer == DSO_ACCEPT) return module;
        g_close_dso(module);
        if (answer != DSO_RETRY) break;
        complain("g_load_and_check_for_use: resetting dso for retry.");
    }
    return nullptr;
}

// ---- dependencies

namespace
{

bool hold_dependency(DSO_ENTRY &module, const char *name)
{
    if (!name) return false;
    std::string held = name;
    if (name[0] == '$') {
        if (!g_project_use(name + 1, 1)) return false;
    } else {
        held = find_lib_name_by_info_ident(name);
        fprintf(stderr, "%s -> %s\n", name, held.empty() ? "(null)" : held.c_str());
        if (held.empty() || !g_load_lib(held.c_str(), 0)) return false;
    }
    module.dependencies.push_back(held);
    return true;
}

void g_close_dependencies(DSO_ENTRY &module)
{
    bool all_closed = true;
    for (const std::string &held : std::exchange(module.dependencies, {}))
        all_closed &= held[0] == '$' ? g_project_unuse(&held[1]) : g_unload_lib(held.c_str(), 0);
    if (!all_closed) complain("g_close_dependencies: Error occured");
}

} // namespace

bool zl::g_load_dependencies(DSO_ENTRY &module)
{
    auto *names = module.code.symbol<const char *>("g_DSO_depends_on");
    if (!names) return true;
    auto *count = module.code.symbol<int>("g_DSO_dependency_count");
    if (!count) return complain("dependencies without count?");
    constexpr int deepest = 20;
    if (std::ranges::count(open_modules(), true, &DSO_ENTRY::is_loading) >= deepest)
        return complain("g_load_dependencies: recursion error.");

    module.is_loading = true;
    bool all_held = true;
    for (int i = 0; i < *count; i++) all_held &= hold_dependency(module, names[i]);
    module.is_loading = false;
    return all_held || complain("g_load_dependencies: Error occured, closing now");
}

void zl::g_close_dso(DSO_ENTRY *module)
{
    if (module->extra_uses > 0) return void(module->extra_uses--);
    auto same_code = [&](const DSO_ENTRY &each) { return each.code.handle == module->code.handle; };
    const bool is_last_path = std::ranges::count_if(open_modules(), same_code) == 1;
    if (is_last_path && !module->is_replaced) withdraw(*module);
    DSO_ENTRY closed = std::move(*module);
    open_modules().remove_if([&](const DSO_ENTRY &each) { return &each == module; });
    g_close_dependencies(closed);
    closed.code.close(closed.path, is_last_path && is_pointed_into(closed.code));
}

// ---- what clients call

namespace
{

int start(const DSO_ENTRY &module, bool init_required)
{
    auto *init = module.code.symbol<int()>("g_lib_init");
    if (!init) return !init_required || complain("g_load_lib: need init function");
    auto state = module.code.value<DSO_STRUCT_DESCR>("g_DSO_0_struct_replace");
    if (state.data) memset(state.data, 0, state.size);
    const int result = init();
    if (!result) complain("g_load_lib: init function failed");
    return result;
}

} // namespace

int g_load_lib(const char *path, int init_required)
try {
    if (const DSO_ENTRY *open = find_lib(path); open && open->is_loading)
        return complain("g_load_dependencies: recursion error.");
    DSO_ENTRY *module = g_load_and_check_for_use(path);
    if (!module) return 0;
    if (module->extra_uses > 0) return 1;
    const int result = g_load_dependencies(*module)
                           ? start(*module, init_required)
                           : complain("g_load_lib: loading dependencies failed");
    if (!result) g_close_dso(module);
    return result;
} catch (...) {
    return without_memory(__func__);
}

int g_unload_lib(const char *path, int exit_required)
try {
    DSO_ENTRY *module = find_lib(path);
    if (!module || module->is_loading) return 0;
    if (module->extra_uses == 0) {
        auto *exit_function = module->code.symbol<void()>("g_lib_exit");
        if (exit_required && !exit_function) return 0;
        if (exit_function) exit_function();
    }
    g_close_dso(module);
    return 1;
} catch (...) {
    return without_memory(__func__);
}

int g_lib_one_action(const char *given_path)
try {
    const DSO_INFO *info = g_evaluate_lib(given_path, 0);
    if (!info || !(info->flags & DSO_ACTION)) return 0;
    const std::string path = given_path;
    if (!g_load_lib(path.c_str(), 0)) return 0;
    auto *action = find_lib(path.c_str())->code.symbol<int()>("g_lib_action");
    const int result = action ? action() : complain("couldn't locate the symbol \"g_lib_action\"");
    g_unload_lib(path.c_str(), 0);
    return result;
} catch (...) {
    return without_memory(__func__);
}

// ---- loading on demand

namespace
{

// The path is kept until the project is there, so that a failed load can be tried again.
void forget_path_if_loaded(PROJECT *project)
{
    if (!(project->flags & PROJECT_ON_DEMAND))
        project->load_descriptor = g_strfree(project->load_descriptor);
}

} // namespace

extern "C" void *project_load_dso()
{
    ZL_RECEIVER(PROJECT);
    if (!self->load_descriptor) return self.fail("project_load_dso: NULL load descriptor");
    g_load_lib(std::string(self->load_descriptor).c_str(), 1);
    forget_path_if_loaded(self);
    return self.done();
}
ZL_METHOD(Project, "load-dso", project_load_dso, 0);

extern "C" void *project_load_dso_include()
{
    ZL_RECEIVER(PROJECT);
    if (!self->load_descriptor) return self.fail("project_load_dso: NULL load descriptor");
    const std::string path = self->load_descriptor;
    if (!g_load_lib(path.c_str(), 0)) return self.fail("project_load_dso_include: load failed");
    auto *table = find_lib(path.c_str())->code.value<const PROJECT_ENTRY *>("g_DSO_project_decl");
    if (!table) return self.fail("project_load_dso_include: no project decl");
    if (self->flags & PROJECT_ON_DEMAND) g_project_include(table);
    forget_path_if_loaded(self);
    return self.done();
}
ZL_METHOD(Project, "load-dso-include", project_load_dso_include, 0);
