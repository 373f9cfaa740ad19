/* Pads on which the user sets two variables at once by dragging a marker. */
#ifndef ZOLPA_WIDGETS_PICKERS_H
#define ZOLPA_WIDGETS_PICKERS_H

#include "zolpa/manager/item.h"

ZL_BEGIN_C

/* Index 0 of every pair is x, which grows to the right; index 1 is y, which grows upwards. */
#define PICKER_FIELDS                                                                              \
    INTERACTIVE_FIELDS                                                                             \
    char *eval;     /* the method that writes `value` into the variables, */                       \
    char *inv_eval; /* and the one that reads it from them */                                      \
    void *variable[2];                                                                             \
    VEC2 value;                                                                                    \
    VEC2 offset; /* the value at the left and at the lower edge */                                 \
    VEC2 part;   /* value - offset */

/* The type of a plane's variables. */
enum { PLANE_INTEGER, PLANE_FLOAT, PLANE_DOUBLE };
enum { PLANE_WRAP_X = 1, PLANE_WRAP_Y = 2 };

/* A rectangular pad. On an axis that wraps, a marker that leaves the pad comes back on the other
 * side, and the offset moves on by the scale. The right mouse button opens the settings. */
#define PLANE_FIELDS                                                                               \
    PICKER_FIELDS                                                                                  \
    int wrapping;                                                                                  \
    int type;                                                                                      \
    LAYER *config_layer;                                                                           \
    VEC2 scale;      /* width and height of the pad in values */                                   \
    VEC2 min, max;   /* limits of what is read from the variables */                               \
    VEC2 relative;   /* the marker, from 0 to 1 */                                                 \
    VEC2 last_scale; /* comes back when the user types a scale of 0 */

typedef struct PLANE {
    PLANE_FIELDS
} PLANE;

/* Marks a point of the unit disc. The variables are doubles. */
#define SPHERE_FIELDS                                                                              \
    PICKER_FIELDS                                                                                  \
    VEC3 center; /* picked in the graphic window; in normalised device coordinates */

typedef struct SPHERE {
    SPHERE_FIELDS
} SPHERE;

ZL_DECLARE_CLASS(Plane)
ZL_DECLARE_CLASS(Sphere)
ZL_DECLARE_CLASS(Gd_Sphere) /* a SPHERE that takes the events of the graphic window */

/* Places the marker for the plane's values. An axis whose value is off the pad gets a new offset.
 */
void g_plane_pos_from_var(PLANE *plane);

ZL_END_C
#endif
