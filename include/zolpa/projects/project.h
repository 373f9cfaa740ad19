/* A project is a named tool whose classes, methods and controls exist only once it is used. It is
 * registered with a set-up method, which describes it when it is first needed:
 *
 *     static void *project_knots_setup(void)
 *     {
 *         PROJECT *self = start_method(2);
 *         ZOLPA (self, "setup") (PJ_METHOD, &Triang1d, "untie-send", triang1d_untie_send,
 *                                PJ_BUTTON_DESCR, buttons, PJ_END);
 *         end_method(self);
 *         return self;
 *     }
 *
 *     PROJECT_ENTRY rows[] = {{"knots", "knots-setup", (ZL_CODE)project_knots_setup, 0}, {NULL}};
 *     g_project_include(rows);
 *     g_project_add("knots");
 *
 * Every "use" is undone by one "unuse", every "add" by one "remove". Projects are never freed. */
#ifndef ZOLPA_PROJECTS_PROJECT_H
#define ZOLPA_PROJECTS_PROJECT_H

#include "zolpa/widgets/new_item.h"

ZL_BEGIN_C

enum {
    PROJECT_SET_UP = 1,
    PROJECT_INSTALLED = 2,   /* its classes and add-ons exist */
    PROJECT_ITEMS_SHOWN = 4, /* the manager has its items */
    PROJECT_HIDDEN = 8,      /* the user isn't offered to add it */
    PROJECT_ON_DEMAND = 16   /* the set-up method is one that loads a module */
};

#define PROJECT_FIELDS                                                                             \
    INSTANCE_FIELDS                                                                                \
    int flags;                                                                                     \
    char *setup_method;                                                                            \
    int use_count;                                                                                 \
    int add_count;                                                                                 \
    G_LIST *required; /* the entries of the five lists are private */                              \
    G_LIST *classes;                                                                               \
    G_LIST *addons;                                                                                \
    G_LIST *methods;                                                                               \
    G_LIST *items;                                                                                 \
    char *init_method;   /* sent to the project at the first use, with the argument of "use" */    \
    char *exit_method;   /* when the last use ends */                                              \
    char *add_method;    /* by every "add" */                                                      \
    char *update_method; /* with the object on show, whenever that changes */                      \
    INSTANCE *object;    /* what "add" puts into the chain of scenes */                            \
    char *remark;                                                                                  \
    int version; /* major << 8 | minor, or -1 */                                                   \
    char *date;                                                                                    \
    char *author;                                                                                  \
    char *load_descriptor; /* the module file, until it is loaded */                               \
    int object_placed;     /* the object belongs to a scene by now */

typedef struct PROJECT {
    PROJECT_FIELDS
} PROJECT;

ZL_DECLARE_CLASS(Project)

/* Tables end with a row of zeros. */
typedef struct PROJECT_ENTRY {
    const char *name;
    const char *setup_method;
    ZL_CODE setup_function;
    int hidden;
} PROJECT_ENTRY;

typedef struct CLASS_DESCR {
    CLASS **superclass;
    CLASS **variable; /* receives the new class */
    const char *name;
    int instance_size;
} CLASS_DESCR;

typedef struct METHOD_DESCR {
    CLASS **isa;
    const char *name;
    ZL_CODE function;
} METHOD_DESCR;

/* The tags of "setup", each with the values that follow it. Classes and add-ons are given by the
 * addresses of their variables, since they may not exist yet. */
typedef enum PJ_TAG {
    PJ_END = -88888,
    PJ_PROJECT,             /* name of a project that is used before this one */
    PJ_PROJECT_DESCR,       /* such names, up to a NULL */
    PJ_CLASS,               /* &superclass, &class, name, int instance size */
    PJ_CLASS_DESCR,         /* CLASS_DESCR rows */
    PJ_CLASS_BY_NAME,       /* name of the superclass, &class, name, int instance size */
    PJ_CLASS_ADDON,         /* &class, &add-on, int offset of its data in the instances */
    PJ_CLASS_ADDON_BY_NAME, /* &class, name of the add-on, int offset */
    PJ_ADDON,               /* &base class, &add-on, name, int data size */
    PJ_ADDON_BY_NAME,       /* name of the base class, &add-on, name, int data size */
    PJ_ADDON_SHARED,        /* &base class, &parent, int shared, &add-on, name, int data size */
    PJ_METHOD,              /* &class, name, function */
    PJ_METHOD_DESCR,        /* METHOD_DESCR rows */
    PJ_METHOD_BY_CLASSNAME, /* name of a class or add-on, name, function */
    PJ_ITEM,                /* item, which belongs to the project from now on */
    PJ_ITEM_FOR_OPT,        /* item, int option page from 0 to 5 */
    PJ_BUTTON_DESCR,        /* BUTTON_DESCR rows */
    PJ_RULER_DESCR,         /* RULER_DESCR rows */
    PJ_SLIDER_DESCR,        /* RULER_DESCR rows */
    PJ_INIT,                /* name of a method of Project, as for the next three */
    PJ_EXIT,
    PJ_ADD,
    PJ_UPDATE,
    PJ_VERSION, /* int major, int minor */
    PJ_DATE,    /* text */
    PJ_AUTHOR   /* text */
} PJ_TAG;

/* Registers the projects of a table. */
void g_project_include(const PROJECT_ENTRY *rows);

/* Send "use", "unuse" and "remove" to the project of that name. They answer 0 on failure. A quiet
 * use leaves the items out. */
int g_project_use(const char *name, int quiet);
int g_project_unuse(const char *name);
int g_project_remove(const char *name);

/* Adds the project now, or as soon as the manager has an object to show. */
PROJECT *g_project_add(const char *name);

/* A method body for "setup-undo". It only reports that a set-up can't be undone. */
void *project_setup_undo(void);

ZL_END_C
#endif
