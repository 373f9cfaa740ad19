/* The project "inode-edit": windows in which the user sees and changes how objects depend on each
 * other, and a window in which he finds any object. Both classes exist once the project has been
 * used. */
#ifndef ZOLPA_INODE_EDITOR_H
#define ZOLPA_INODE_EDITOR_H

#include "zolpa/widgets/input.h"
#include "zolpa/widgets/lists.h"

ZL_BEGIN_C

/* A client sends "set-label", "set-class-select", "set-instance" with itself, "set-method" and
 * "show". The method is sent with the chosen object, or NULL; hiding the finder is the client's
 * business. */
#define INSTANCEFINDER_FIELDS                                                                      \
    LAYER_FIELDS                                                                                   \
    char class_text[256];                                                                          \
    CLASS *selected_class;                                                                         \
    struct G_LIST *instances; /* as they were listed last; some may be gone */                     \
    GROUP *navigation;                                                                             \
    INPUT *class_line;                                                                             \
    XLIST *chooser;

typedef struct INSTANCEFINDER {
    INSTANCEFINDER_FIELDS
} INSTANCEFINDER;

/* The ingredient ports of the inspected object, or its dependent ones. */
typedef struct PORT_PAGE {
    XLIST *list;
    LAYER *layer; /* shows one of them */
    GROUP *details;
    char *focused; /* the name of that one, or NULL */
} PORT_PAGE;

enum { TRACE_INODES = 1, TRACE_CLASS = 2, TRACE_SUBCLASSES = 4 };

#define INODEEDITOR_FIELDS                                                                         \
    LAYER_FIELDS                                                                                   \
    INSTANCEFINDER *finder;                                                                        \
    INSTANCE *instance; /* the inspected one, without a reference */                               \
    int tracing;                                                                                   \
    PORT_PAGE ingredients;                                                                         \
    PORT_PAGE dependents;                                                                          \
    BUTTON *instance_button;                                                                       \
    BUTTON *state_button;                                                                          \
    BUTTON *remove_button;                                                                         \
    XLIST *update_list;                                                                            \
    XLIST *status_list; /* all methods, with their flags */                                        \
    LAYER *update_layer;                                                                           \
    XLIST *method_chooser;                                                                         \
    LAYER *connection_layer;                                                                       \
    XLIST *connection_chooser;

typedef struct INODEEDITOR {
    INODEEDITOR_FIELDS
} INODEEDITOR;

ZL_VARIABLE(CLASS *, InodeEditor);
ZL_VARIABLE(CLASS *, InstanceFinder);

ZL_END_C
#endif
