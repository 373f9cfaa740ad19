// How a built-in project is declared, in the source file where it is written:
//
//     ZL_PROJECT_METHOD("knots", Triang1d, "untie-send", triang1d_untie_send, changes);
//
//     ZL_PROJECT("knots", project_knots_setup, offered)
//     {
//         project.needs("curve");
//         project.rulers(rulers);
//         project.item([] { return new_item(Button, I_Method, "untie-send", I_End); });
//         project.on_init("knots-init", project_knots_init);
//         project.version(1, 0);
//     }
//
// The block runs once, when the project is first used. The linker gathers the declarations.
#pragma once

#include "kernel/objects/class.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/projects/project.h"

namespace zl
{

// Whether the user finds a project in the list "add project".
enum Offer { offered, hidden };

// The first message of a process registers the projects and searches for modules.
inline void start_kernel()
{
    send(Project, "find-method", "use");
}

// NULL when there is none of that name.
PROJECT *project_named(const char *name);

// What a project's panel works on: the first object of a class in the tree on show, or NULL.
template <class Record> Record *find_in(const INSTANCE *tree, CLASS *isa)
{
    if (!tree || !send(tree, "find-method", "find-object")) return nullptr;
    return send(tree, "find-object", isa);
}

// A method as a project adds it. The signature is 0 when it is not known.
struct ProjectMethod {
    CLASS **isa;
    const char *name;
    ZL_CODE function;
    int flags = changes;
    unsigned signature = 0;
};

// Records what a project consists of.
class ProjectSetup
{
public:
    explicit ProjectSetup(PROJECT *project) : self(project) {}

    PROJECT *const self;

    // A project that is used whenever this one is.
    void needs(const char *name);

    // Classes are made at the first use, and stay.
    void new_class(CLASS *&superclass, CLASS *&variable, const char *name, int instance_size);
    void classes(const CLASS_DESCR *rows);

    // Methods exist while the project is in use. Most are declared with ZL_PROJECT_METHOD; these
    // are for one function that answers several names, and for tables that clients know.
    template <class... Arguments>
    void method(CLASS *&isa, const char *name, void *(*function)(Arguments...), int flags = changes)
    {
        method({&isa, name, reinterpret_cast<ZL_CODE>(function), flags, signature_of(function)});
    }
    void method(const ProjectMethod &method);
    void methods(const METHOD_DESCR *rows);

    // Controls, for a page of the options. In batch mode none are made.
    template <class Make> void item(Make make, int page = -1)
    {
        if (!g_batch_mode) add_item(static_cast<void *>(make()), page);
    }
    void buttons(const BUTTON_DESCR *rows);
    void rulers(const RULER_DESCR *rows);
    void sliders(const RULER_DESCR *rows);

    // Methods of Project that are sent to this one (see PROJECT), and their functions.
    void on_init(const char *name, void *(*function)(int quiet));
    void on_exit(const char *name, void *(*function)());
    void on_add(const char *name, void *(*function)());
    void on_update(const char *name, void *(*function)(INSTANCE *current));

    // What the message line shows when the project is added.
    void version(int major, int minor, const char *date = nullptr, const char *author = nullptr);

private:
    void add_item(void *item, int page);
};

struct ProjectDeclaration {
    const char *name;
    const char *function_name;
    void *(*setup)();
    Offer offer;
};

struct ProjectMethodDeclaration {
    const char *project;
    ProjectMethod method;
};

// The body of a built-in project's set-up method.
void *set_up_declared(void (*describe)(ProjectSetup &));

} // namespace zl

// The set-up method is named after its function: project_item_edit_setup is "item-edit-setup".
#define ZL_PROJECT(project_name, c_function, offer)                                                \
    static void describe_##c_function(zl::ProjectSetup &);                                         \
    extern "C" void *c_function()                                                                  \
    {                                                                                              \
        return zl::set_up_declared(describe_##c_function);                                         \
    }                                                                                              \
    static const zl::ProjectDeclaration record_of_##c_function = {                                 \
        project_name, #c_function, zl::method_entry<c_function>, zl::offer};                       \
    [[gnu::section("zl_projects"),                                                                 \
      gnu::used]] static const zl::ProjectDeclaration *const declaration_of_##c_function =         \
        &record_of_##c_function;                                                                   \
    static void describe_##c_function([[maybe_unused]] zl::ProjectSetup &project)

// Like ZL_METHOD, for a method that exists only while the named project is in use. It may stand in
// any file, and the class may be one that the project makes.
#define ZL_PROJECT_METHOD(project_name, Class, method_name, c_function, method_flags)              \
    static_assert(zl::follows_naming_rule(#Class, method_name, #c_function),                       \
                  #c_function " is not the C name of " #Class " " method_name);                    \
    static zl::ProjectMethodDeclaration method_of_##c_function = {                                 \
        project_name,                                                                              \
        {&Class, method_name, ZL_ENTRY(c_function), method_flags, zl::signature_of(c_function)}};  \
    [[gnu::section("zl_project_methods"),                                                          \
      gnu::used]] static const zl::ProjectMethodDeclaration *const declaration_of_##c_function =   \
        &method_of_##c_function

// A row of a METHOD_DESCR table.
#define ZL_METHOD_ROW(Class, method_name, c_function)                                              \
    METHOD_DESCR                                                                                   \
    {                                                                                              \
        &Class, method_name, ZL_ENTRY(c_function)                                                  \
    }
