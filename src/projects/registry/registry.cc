// Project: how projects are registered and found, the built-in ones among them. What a project
// consists of is recorded in setup.cc, and put to use in use.cc.
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "kernel/containers/list.hh"
#include "kernel/memory/new_record.hh"
#include "kernel/objects/sending.hh"
#include "kernel/objects/startup.hh"
#include "projects/registry/entries.hh"

using namespace zl;

/// A tool whose classes, methods and controls exist only once it is used.
ZL_CLASS(Project, Root, PROJECT);

// The bounds of the declarations, made by the linker.
extern "C" {
[[gnu::weak,
  gnu::visibility("hidden")]] extern const ProjectDeclaration *const __start_zl_projects[],
    *const __stop_zl_projects[];
[[gnu::weak,
  gnu::visibility(
      "hidden")]] extern const ProjectMethodDeclaration *const __start_zl_project_methods[],
    *const __stop_zl_project_methods[];
}

PROJECT *zl::project_named(const char *name)
{
    start_kernel();
    for (INSTANCE *project = Project->first_instance; name && project; project = project->next)
        if (strcmp(project->name, name) == 0) return reinterpret_cast<PROJECT *>(project);
    return nullptr;
}

namespace
{

bool make_lists(PROJECT *project)
{
    auto make = [](G_LIST *&list, const char *name) {
        return list = send(G_List, "new-instance", name);
    };
    return make(project->required, "p-proj") && make(project->classes, "p-class") &&
           make(project->addons, "p-addon") && make(project->methods, "p-meth") &&
           make(project->items, "p-item");
}

} // namespace

/// Registers a project. `setup_method` is a method of Project that describes it by sending "setup".
/// A hidden project isn't offered to the user. Answers NULL when the name is taken, unless by a
/// project that waits for its module: that one is completed.
extern "C" void *project_new_instance(const char *name, const char *setup_method, int hidden)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!setup_method) return self.fail("project_new_instance: setup method missing");
    PROJECT *project = project_named(name);
    if (project && !(project->flags & PROJECT_ON_DEMAND)) {
        fprintf(stderr, "project_new_instance: project \"%s\" already exists\n", name);
        return self.done(nullptr);
    }
    if (!project) {
        project = send(self, "^new-instance", name);
        if (!project) return self.fail("project_new_instance: can't create project instance");
        project->version = -1;
        if (!make_lists(project))
            return self.fail("project_new_instance: can't create project lists");
    }
    project->setup_method = g_strchange(project->setup_method, setup_method);
    project->flags = hidden ? PROJECT_HIDDEN : 0;
    return self.done(project);
}
ZL_METHOD(Project, "new-instance", project_new_instance, 0);

/// Registers a project that is still in a module file. Its first use sends it `load_method`, which
/// has to register it again with "new-instance". Answers NULL when the name is taken.
extern "C" void *project_load_on_demand(const char *name, const char *descriptor,
                                        const char *load_method, int hidden)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!load_method) return self.fail("project_load_on_demand: load method missing");
    if (project_named(name)) return self.done(nullptr);
    PROJECT *project = send(self, "new-instance", name, load_method, hidden);
    if (!project) return self.fail("project_load_on_demand: can't create project instance");
    project->flags |= PROJECT_ON_DEMAND;
    project->load_descriptor = new_text(descriptor);
    return self.done(project);
}
ZL_METHOD(Project, "load-on-demand", project_load_on_demand, 0);

extern "C" void *project_free()
{
    ZL_RECEIVER(PROJECT);
    return self.fail("project_free: can't be done at the moment");
}
ZL_METHOD(Project, "free", project_free, 0);

/// Takes the project out of the list "add project".
extern "C" void *project_hide()
{
    ZL_RECEIVER(PROJECT);
    self->flags |= PROJECT_HIDDEN;
    return self.done();
}
ZL_METHOD(Project, "hide", project_hide, 0);

/// Offers the project in the list "add project".
extern "C" void *project_show()
{
    ZL_RECEIVER(PROJECT);
    self->flags &= ~PROJECT_HIDDEN;
    return self.done();
}
ZL_METHOD(Project, "show", project_show, 0);

/// Sends the project `callback` for its set-up method and every method that it installs, with the
/// class, the method's name, the address of its function (which may be overwritten), whether it is
/// installed now, and `argument`.
extern "C" void *project_enumerate_methods(const char *callback, void *argument)
{
    ZL_RECEIVER(PROJECT);
    if (!callback) return self.fail("project_enumerate_methods: no method given");
    if (names_method(self->setup_method))
        if (const METHOD *setup = send(self, "find-method", self->setup_method)) {
            ZL_CODE function = setup->function;
            send_stored(self, callback, Project, self->setup_method, &function, 1, argument);
        }
    for (MethodEntry *entry : entries<MethodEntry>(self->methods)) {
        const char *name = entry->name.c_str();
        if (CLASS *isa = entry->isa.get())
            send_stored(self, callback, isa, name, &entry->function, entry->added, argument);
        else
            fprintf(stderr, "project_enumerate_methods: NULL class for method %s\n", name);
    }
    return self.done();
}
ZL_PROJECT_METHOD("dso", Project, "enumerate-methods", project_enumerate_methods, 0);

void *project_setup_undo()
{
    ZL_RECEIVER(PROJECT);
    g_errorbox("not yet implemented", __FILE__, __LINE__, "0");
    return self.done(nullptr);
}

void g_project_include(const PROJECT_ENTRY *rows)
{
    for (; rows && rows->name; rows++) {
        send(Project, "new-instance", rows->name, rows->setup_method, rows->hidden);
        send(Project, "add-method", rows->setup_method, rows->setup_function);
    }
}

// ---- the built-in projects

int g_insert_projects()
{
    for (auto declared = __start_zl_projects; declared != __stop_zl_projects; declared++) {
        const auto &[name, function_name, setup, offer] = **declared;
        std::string method = function_name + strlen("project_");
        std::ranges::replace(method, '_', '-');
        const PROJECT_ENTRY rows[] = {
            {name, method.c_str(), reinterpret_cast<ZL_CODE>(setup), offer == hidden}, {}};
        g_project_include(rows);
    }
    return 1;
}

void *zl::set_up_declared(void (*describe)(ProjectSetup &))
{
    ZL_RECEIVER(PROJECT);
    if (!send(self, "setup", PJ_END)) return self.done(nullptr);
    ProjectSetup project(self);
    for (auto each = __start_zl_project_methods; each != __stop_zl_project_methods; each++)
        if (strcmp((*each)->project, self->name) == 0) project.method((*each)->method);
    describe(project);
    return self.done();
}
