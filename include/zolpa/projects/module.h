/* Plug-in modules: shared objects, named *.gso or zlm*.so, that bring projects into a running
 * program. examples/plugin/ has one to start from.
 *
 * The first message of a process searches the directories in ZLDSO, ZOLPA_INSTALL, LD_LIBRARY_PATH,
 * LD_ELF_PATH and LD_ELF_LIBRARY_PATH, which are separated by semicolons. "rescan dsos" searches the
 * working directory, too. Opening a module runs its code, so the search passes over a file unless it and its
 * directory belong to the user or to root, and nobody else can write to them.
 *
 * A module tells what it is by the symbols that it exports. Besides G_DSO_MODULE:
 *
 *     const PROJECT_ENTRY *g_DSO_project_decl    its projects, or
 *     const char *g_DSO_projectname              the name of its only one
 *     const char *g_DSO_description
 *     const char *g_DSO_depends_on[]             identifiers of modules, and "$name" of projects,
 *     int g_DSO_dependency_count                 which are loaded or used before it
 *     DSO_STRUCT_DESCR g_DSO_struct_replace      data that a newer version takes over,
 *     DSO_STRUCT_DESCR g_DSO_0_struct_replace    and such data that are cleared before g_lib_init
 *     int g_lib_init(void)                       runs after loading, and passes the projects to
 *                                                g_project_include; 0 is a failure
 *     void g_lib_exit(void)                      before unloading
 *     int g_lib_action(void)                     for g_lib_one_action
 *     int g_lib_replace(void *old, void *new)    in the newer version, with the two handles
 *
 * and the markers that stand beside the DSO_ flags, which are variables of any type and value. */
#ifndef ZOLPA_PROJECTS_MODULE_H
#define ZOLPA_PROJECTS_MODULE_H

#include "zolpa/projects/project.h"

/* The user is asked before a module is loaded that was built with other values. */
#define G_VERSION_ID       "5.4.2"
#define G_HEADER_TIMESTAMP 1798243200
#define G_HEADER_CODE      438

#ifdef __cplusplus
#    define G_DSO_EXPORT(...)                                                                      \
        extern "C" {                                                                               \
        __VA_ARGS__                                                                                \
        }
#else
#    define G_DSO_EXPORT(...) __VA_ARGS__
#endif

/* What every module exports. The identifier is the same in all versions of one module; of several
 * files with one identifier, the search takes the highest version. */
#define G_DSO_MODULE(identifier, major, minor)                                                     \
    G_DSO_EXPORT(                                                                                  \
        int g_DSO = 1, g_DSO_version = 1; const char *g_DSO_ident = identifier;                    \
        unsigned short g_DSO_user_version[2] = {major, minor};                                     \
        char g_DSO_file[] = __FILE__, g_DSO_version_id[] = G_VERSION_ID;                           \
        int g_DSO_header_timestamp = G_HEADER_TIMESTAMP, g_DSO_header_code = G_HEADER_CODE;        \
        int g_DSO_standard_checkings(void *handle) { return handle ? DSO_ACCEPT : 0; })

ZL_BEGIN_C

/* The answers of g_DSO_standard_checkings. Any other one rejects the module. */
enum { DSO_ACCEPT = 1, DSO_RETRY = 2 };

enum {
    DSO_MODULE = 0x1,   /* g_DSO */
    DSO_PROJECT = 0x2,  /* g_DSO_project: the module declares projects */
    DSO_AUTOLOAD = 0x4, /* g_DSO_autoload: it is loaded by the search, not on demand */
    DSO_ACTION = 0x8,   /* g_DSO_action: it offers g_lib_action */
    DSO_EXIT = 0x10,    /* g_DSO_exit */
    DSO_AUTOADD = 0x20, /* g_DSO_autoadd: its projects are added after the search */
    DSO_AUTOUSE = 0x40, /* g_DSO_autouse: they are used */
    DSO_LIB_INIT = 0x80,
    DSO_LIB_EXIT = 0x100,
    DSO_LIB_ACTION = 0x200,
    DSO_LIB_REPLACE = 0x400,
    DSO_REPLACE = 0x800,         /* g_DSO_replace */
    DSO_REPLACABLE = 0x1000,     /* g_DSO_replacable */
    DSO_PROJECT_HIDDEN = 0x2000, /* g_DSO_project_hidden */
    DSO_AUTOINCLUDE = 0x4000,    /* g_DSO_autoinclude: the loader calls g_project_include for it */
    DSO_STRUCT_REPLACE = 0x8000,
    DSO_AUTO_REPLACE_PJ = 0x10000,       /* g_DSO_auto_replace_pj: a replacement rebinds methods */
    DSO_SETUP_REPLACE_PJ = 0x20000,      /* g_DSO_setup_replace_pj */
    DSO_RESETUP_PRESERVE_ITEMS = 0x40000 /* g_DSO_resetup_preserve_items */
};

typedef struct DSO_SYMBOL_FLAG {
    int flag;
    const char *symbol;
} DSO_SYMBOL_FLAG;
extern const DSO_SYMBOL_FLAG g_lib_symbol_to_flag[] ZL_SYMBOL(g_lib_symbol_to_flag);

typedef struct DSO_STRUCT_DESCR {
    unsigned size; /* in bytes */
    void *data;
} DSO_STRUCT_DESCR;

typedef struct DSO_PROJECT_DECL {
    char *name;
    int hidden;
    int from_table;
    struct DSO_PROJECT_DECL *next;
} DSO_PROJECT_DECL;

/* What is known of a file. It has no flags when it is no module. */
typedef struct DSO_INFO {
    char *path;
    char *file; /* this and the next two may be NULL */
    char *ident;
    char *description;
    int flags;
    int loaded;
    int asked; /* whether to load it although it was built for another library */
    int answer;
    DSO_PROJECT_DECL *projects;
    int header_version;
    unsigned short user_version[2];
} DSO_INFO;

/* Searches for modules and registers their projects. A rescan forgets every DSO_INFO first, and
 * reports the files that are no modules. */
void g_scan_libs(void);
void g_rescan_libs(void);

/* The answer belongs to the library, until the next rescan. */
DSO_INFO *g_evaluate_lib(const char *path, int quiet);

/* These answer 0 on failure. Loads are counted, and the last unload ends the uses of the module's
 * projects, which can then be loaded on demand again, and deletes its methods. */
int g_load_lib(const char *path, int init_required);
int g_unload_lib(const char *path, int exit_required);
int g_lib_one_action(const char *path);

/* A newer version, in a file of another name, takes the place of an open module: of the one with
 * that path, or with the same identifier. Widgets and objects that point to an exported symbol of
 * the old one, or into the data that are taken over, then point to their counterpart. The variables
 * of its classes must be such, and the functions of its methods exported under their C names. */
int g_replace_lib(const char *old_path, const char *new_path);
int g_replace_lib_by_descr(const char *new_path);

void *g_dlsym(void *handle, const char *name);
/* A missing function is reported, and answered by one that returns 0. */
ZL_CODE g_get_fp_safe(void *handle, const char *name);

ZL_END_C
#endif
