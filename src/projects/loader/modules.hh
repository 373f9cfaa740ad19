// The loader of plug-in modules: scan.cc finds their files, load.cc opens and closes them,
// replace.cc exchanges them, pointers.cc finds what points into them, and dso_project.cc is the
// user's panel.
#pragma once

#include <cstdint>
#include <cstdio>
#include <list>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "zolpa/projects/module.h"

namespace zl
{

// A handle of the dynamic loader.
class SharedObject
{
public:
    explicit SharedObject(void *handle = nullptr);

    // Opens a file that exports g_DSO. Says why it can't, unless it is to be quiet.
    static SharedObject open(const char *path, bool quiet);
    // Code that is still needed stays in memory, but the path means its file again.
    void close(const std::string &path, bool is_still_needed = false);

    bool contains(const void *address) const { return uintptr_t(address) - begin < size; }
    bool contains(ZL_CODE code) const { return contains(reinterpret_cast<void *>(code)); }

    // What the object itself exports, and not a library that it is linked with.
    template <class Type = void> Type *symbol(const char *name) const
    {
        void *address = g_dlsym(handle, name);
        return contains(address) ? reinterpret_cast<Type *>(address) : nullptr;
    }
    template <class Type> Type value(const char *name) const
    {
        const Type *variable = symbol<Type>(name);
        return variable ? *variable : Type();
    }
    std::optional<std::string> identifier() const;

    void *handle;

private:
    uintptr_t begin = 0, size = 0;
};

// An open module.
struct DSO_ENTRY {
    std::string path;
    std::optional<std::string> ident;
    SharedObject code;
    int extra_uses = 0;
    bool is_loading = false;                    // its dependencies are being loaded
    bool is_replaced = false;                   // its projects belong to another version
    std::vector<std::string> dependencies = {}; // that it holds: paths, and "$name" of projects
};

inline bool complain(const char *text)
{
    fprintf(stderr, "%s\n", text);
    return false;
}

// ---- scan.cc

// The path of the open module with this identifier, or else of the first such file; or empty.
std::string find_lib_name_by_info_ident(const char *ident);
// The method of Project that loads a declared project on demand.
const char *load_method(const DSO_INFO &info, const char *project);

// ---- load.cc

std::list<DSO_ENTRY> &open_modules(); // the newest first
DSO_ENTRY *find_lib(const char *path);
DSO_ENTRY *find_lib_ident(const char *ident, const DSO_ENTRY *except = nullptr);
void *g_get_sym(const DSO_ENTRY &module, const char *name); // reports a missing one

DSO_ENTRY *g_load_and_check_for_use(const char *path);
bool g_load_dependencies(DSO_ENTRY &module);
// Gives back one use. After the last one nothing is left of the module.
void g_close_dso(DSO_ENTRY *module);

// ---- pointers.cc

// Ends the projects of a module and deletes its methods.
void withdraw(const DSO_ENTRY &module);
// Whether a method, a project or an object points into it.
bool is_pointed_into(const SharedObject &code);
// Every place in a project or an object that does.
std::vector<void **> pointers_into(const SharedObject &code);

} // namespace zl
