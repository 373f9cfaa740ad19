/* Plane_Editor: a button that opens the editor of a client's plane, the points x with n . x = d.
 *
 *     VEC4 plane = {0, 0, 1, 0};
 *     new_item (Plane_Editor, I_Name, "plane", I_Var, plane, plane + 3, I_End);
 *
 * Every change is copied into the variables at once. I_Instance and I_Method name a listener, which
 * is then sent the method with the editor. A Plane_Object shows the plane in the graphic window. */
#ifndef ZOLPA_MENUS_PLANE_EDITOR_H
#define ZOLPA_MENUS_PLANE_EDITOR_H

#include "zolpa/widgets/button.h"

ZL_BEGIN_C

/* The flags of an editor. Those from 256 on are also those of its plane object. */
enum {
    PLANE_EDITOR_UNBOUND = 1,
    PLANE_EDITOR_SHOWS = 2,
    PLANE_EDITOR_REOPENS = 4, /* its layer, when it comes back into a panel, */
    PLANE_EDITOR_RESHOWS = 8, /* and its plane */
    PLANE_OBJECT_BOX = 256,   /* round the manager's current object */
    PLANE_OBJECT_OUTLINE = 512,
    PLANE_OBJECT_GRID = 1024,
    PLANE_OBJECT_CENTER = 2048,
    PLANE_OBJECT_CLIPS = 4096 /* through the device's clip plane 0 */
};

typedef struct PLANE_OBJECT PLANE_OBJECT;

#define PLANE_EDITOR_FIELDS                                                                        \
    BUTTON_FIELDS                                                                                  \
    LAYER *option_layer; /* while it is open */                                                    \
    MATRIX44 matrix;     /* a step of the page "trans mode" */                                     \
    VEC3 normal;                                                                                   \
    double distance;                                                                               \
    VEC3 *normal_variable;                                                                         \
    double *distance_variable;                                                                     \
    int flags;                                                                                     \
    PLANE_OBJECT *plane_object; /* while it is shown */                                            \
    VEC3 line_color;                                                                               \
    INSTANCE *listener;                                                                            \
    char *listener_method;

typedef struct PLANE_EDITOR {
    PLANE_EDITOR_FIELDS
} PLANE_EDITOR;

#define PLANE_OBJECT_FIELDS                                                                        \
    INSTANCE_FIELDS                                                                                \
    int flags;                                                                                     \
    PLANE_EDITOR *parent;                                                                          \
    VEC3 corners[8]; /* bits 0, 1 and 2 of the index: x, y and z are the highest */                \
    double box[6];   /* the lowest x, y and z, then the highest */                                 \
    VEC3 polygon[8]; /* where the plane cuts the box */                                            \
    int point_count; /* 0 when it misses it */                                                     \
    VEC3 center;                                                                                   \
    double grid_spacing;

struct PLANE_OBJECT {
    PLANE_OBJECT_FIELDS
};

ZL_DECLARE_CLASS(Plane_Editor)
ZL_DECLARE_CLASS(Plane_Object)

ZL_END_C
#endif
