// The search for module files, what is learnt from each, and the registration of their projects.
#include <filesystem>
#include <grp.h>
#include <pwd.h>
#include <sstream>
#include <sys/stat.h>
#include <unistd.h>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/exported.hh"
#include "projects/loader/modules.hh"
#include "projects/project.hh"

using namespace zl;
namespace fs = std::filesystem;

const DSO_SYMBOL_FLAG g_lib_symbol_to_flag[] = {
    {DSO_MODULE, "g_DSO"},
    {DSO_PROJECT, "g_DSO_project"},
    {DSO_PROJECT_HIDDEN, "g_DSO_project_hidden"},
    {DSO_AUTOLOAD, "g_DSO_autoload"},
    {DSO_AUTOINCLUDE, "g_DSO_autoinclude"},
    {DSO_ACTION, "g_DSO_action"},
    {DSO_EXIT, "g_DSO_exit"},
    {DSO_AUTOADD, "g_DSO_autoadd"},
    {DSO_AUTOUSE, "g_DSO_autouse"},
    {DSO_LIB_INIT, "g_lib_init"},
    {DSO_LIB_EXIT, "g_lib_exit"},
    {DSO_LIB_ACTION, "g_lib_action"},
    {DSO_LIB_REPLACE, "g_lib_replace"},
    {DSO_REPLACE, "g_DSO_replace"},
    {DSO_REPLACABLE, "g_DSO_replacable"},
    {DSO_STRUCT_REPLACE, "g_DSO_struct_replace"},
    {DSO_AUTO_REPLACE_PJ, "g_DSO_auto_replace_pj"},
    {DSO_SETUP_REPLACE_PJ, "g_DSO_setup_replace_pj"},
    {DSO_RESETUP_PRESERVE_ITEMS, "g_DSO_resetup_preserve_items"},
    {}};

// ---- what a file tells about itself

namespace
{

struct Info : DSO_INFO {
    explicit Info(const char *of) : DSO_INFO() { path = new_text(of); }
    Info(const Info &) = delete;
    ~Info()
    {
        for (char *text : {path, file, ident, description}) g_strfree(text);
        while (DSO_PROJECT_DECL *declaration = projects) {
            projects = declaration->next;
            g_strfree(declaration->name);
            delete declaration;
        }
    }

    void declare(const char *name, bool hidden, bool from_table)
    {
        hidden |= (flags & DSO_PROJECT_HIDDEN) != 0;
        projects = new DSO_PROJECT_DECL{new_text(name), hidden, from_table, projects};
    }
};

// Shared, because a module's start-up may scan again while its record is in use.
using Infos = std::vector<std::shared_ptr<Info>>;

Infos &infos()
{
    static auto &all = *new Infos;
    return all;
}

char *copy_of(const char *text)
{
    return new_optional_text(text);
}

void read_projects(Info &info, const SharedObject &code)
{
    if (auto *table = code.symbol<const PROJECT_ENTRY *>("g_DSO_project_decl")) {
        if (!*table) fprintf(stderr, "Project declaration error, NULL pointer\n");
        for (const PROJECT_ENTRY *row = *table; row && row->name; row++)
            info.declare(row->name, row->hidden, true);
    } else if (auto *name = code.value<const char *>("g_DSO_projectname")) {
        info.declare(name, false, false);
    } else {
        fprintf(stderr, "ZOLPA: Error in project declaration: %s\n", "No project declaration");
    }
}

void read_info(Info &info, const SharedObject &code)
{
    info.header_version = code.value<int>("g_DSO_version");
    if (info.header_version != 1)
        return void(fprintf(stderr, "ZOLPA: %s: unknown zldso header version.\n", info.path));
    for (const DSO_SYMBOL_FLAG *row = g_lib_symbol_to_flag; row->symbol; row++)
        if (code.symbol(row->symbol)) info.flags |= row->flag;
    info.file = copy_of(code.symbol<char>("g_DSO_file"));
    info.description = copy_of(code.value<const char *>("g_DSO_description"));
    if (auto ident = code.identifier()) info.ident = new_text(ident->c_str());
    if (auto *version = code.symbol<unsigned short>("g_DSO_user_version"))
        std::copy_n(version, 2, info.user_version);
    if (info.flags & DSO_PROJECT) read_projects(info, code);
    info.loaded = std::ranges::any_of(
        open_modules(), [&](const DSO_ENTRY &module) { return module.code.handle == code.handle; });
}

} // namespace

DSO_INFO *g_evaluate_lib(const char *path, int quiet)
try {
    if (!path) return nullptr;
    const DSO_ENTRY *module = find_lib(path);
    for (const auto &known : infos())
        if (strcmp(known->path, path) == 0) {
            known->loaded = module != nullptr;
            return known.get();
        }
    SharedObject code = module ? module->code : SharedObject::open(path, quiet);
    const auto info = std::make_shared<Info>(path);
    if (code.handle)
        read_info(*info, code);
    else if (!quiet)
        fprintf(stderr, "ZOLPA: Error scanning DSO: %s\n", path);
    infos().push_back(info);
    if (code.handle && !module) code.close(path);
    return info.get();
} catch (...) {
    return without_memory(__func__);
}

std::string zl::find_lib_name_by_info_ident(const char *ident)
{
    if (g_strempty(ident)) return "";
    if (const DSO_ENTRY *module = find_lib_ident(ident)) return module->path;
    for (const auto &info : infos())
        if (info->ident && strcmp(info->ident, ident) == 0) return info->path;
    return "";
}

const char *zl::load_method(const DSO_INFO &info, const char *project)
{
    for (const DSO_PROJECT_DECL *each = info.projects; each; each = each->next)
        if (each->from_table && (info.flags & DSO_AUTOINCLUDE) && strcmp(each->name, project) == 0)
            return "load-dso-include";
    return "load-dso";
}

// ---- the search

namespace
{

bool name_matches(std::string_view name)
{
    if (name.starts_with('.') && !name.starts_with("..")) return false;
    if (name.ends_with(".gso") || (name.starts_with("zlm") && name.ends_with(".so"))) return true;
    return name.find(".gso.") != name.npos &&
           (!name.ends_with(".pure") || getenv("PURE_PROG_NAME"));
}

// Many systems give each user a group of his own, which may then write all that he makes.
bool has_only_the_user(gid_t id)
{
    const passwd *user = getpwuid(geteuid());
    if (!user || user->pw_gid != id) return false;
    const group *own = getgrgid(id);
    return own && strcmp(own->gr_name, user->pw_name) == 0 && !*own->gr_mem;
}

bool is_protected(const fs::path &path)
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && (status.st_uid == geteuid() || status.st_uid == 0) &&
           !(status.st_mode & S_IWOTH) &&
           (!(status.st_mode & S_IWGRP) || has_only_the_user(status.st_gid));
}

// Whether nobody but the user and root can have put the code there. A link has two folders.
bool is_trusted(const fs::path &path)
{
    std::error_code error;
    const fs::path file = fs::canonical(path, error);
    return !error && is_protected(path.parent_path()) && is_protected(file.parent_path()) &&
           is_protected(file);
}

void scan_dir(const fs::path &directory, std::vector<std::string> &found)
{
    std::set<fs::path> files;
    std::error_code error, ignored;
    for (fs::directory_iterator entry(directory, error), end; !error && entry != end;
         entry.increment(error))
        if (name_matches(entry->path().filename().native()) && entry->is_regular_file(ignored))
            files.insert(entry->path());
    for (const fs::path &file : files)
        if (is_trusted(file))
            found.push_back(file);
        else
            fprintf(stderr, "ZOLPA: %s passed over: others can write to it or to its directory.\n",
                    file.c_str());
}

void g_scan_env(const char *variable, std::vector<std::string> &found)
{
    const char *value = getenv(variable);
    std::istringstream directories(value ? value : "");
    for (std::string directory; std::getline(directories, directory, ';');)
        scan_dir(directory, found);
}

bool find_infos_newer(const Info &info)
{
    return info.ident && std::ranges::any_of(infos(), [&](const auto &other) {
               return other->ident && strcmp(other->ident, info.ident) == 0 &&
                      std::ranges::lexicographical_compare(info.user_version, other->user_version);
           });
}

void handle_projects_of(const Info &info)
{
    auto for_each_project = [&](auto action) {
        for (const DSO_PROJECT_DECL *each = info.projects; each; each = each->next) action(*each);
    };
    if (info.flags & DSO_AUTOLOAD)
        g_load_lib(info.path, 1);
    else
        for_each_project([&](auto &project) {
            send(Project, "load-on-demand", project.name, info.path,
                 load_method(info, project.name), project.hidden);
        });
    if (info.flags & DSO_AUTOUSE)
        for_each_project([](auto &project) { g_project_use(project.name, g_batch_mode); });
    if ((info.flags & DSO_AUTOADD) && !g_batch_mode)
        for_each_project([](auto &project) { g_project_add(project.name); });
}

void g_handle_projects()
{
    for (const auto &info : Infos(infos()))
        if ((info->flags & DSO_PROJECT) && !info->loaded && !find_lib_ident(info->ident) &&
            !find_infos_newer(*info))
            handle_projects_of(*info);
}

// Opening a module runs its code, and whoever starts a program in an unpacked archive has not
// chosen what lies there: the working directory is searched only when the user asks for a search.
void scan(bool is_asked_for)
{
    std::vector<std::string> found;
    std::error_code ignored;
    if (is_asked_for) scan_dir(fs::current_path(ignored), found);
    for (const char *variable :
         {"ZLDSO", "ZOLPA_INSTALL", "LD_LIBRARY_PATH", "LD_ELF_PATH", "LD_ELF_LIBRARY_PATH"})
        g_scan_env(variable, found);
    for (const std::string &path : found) g_evaluate_lib(path.c_str(), !is_asked_for);
    g_handle_projects();
}

} // namespace

void g_scan_libs()
try {
    scan(false);
} catch (...) {
    without_memory(__func__);
}

void g_rescan_libs()
try {
    start_kernel();
    infos().clear();
    scan(true);
} catch (...) {
    without_memory(__func__);
}
