/* Coordinate systems: axes with marks, values, arrows and labels over the box from min to max. The
 * project "coordsys" adds one to the scenes, and "edit-config-send" opens its panel. */
#ifndef ZOLPA_SCENE_COORDSYS_H
#define ZOLPA_SCENE_COORDSYS_H

#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

/* The places where axis i can be drawn: through the variable position, or along an edge of the box,
 * where the coordinates i + 1 and i + 2 (modulo 3) are at their lower or upper end. */
enum {
    CS_VARIABLE = 1,
    CS_MIN_MIN = 2,
    CS_MIN_MAX = 4,
    CS_MAX_MIN = 8,
    CS_MAX_MAX = 16,
    CS_EDGES = 30
};

/* The shapes of an axis's ends, and the ring of a mark. */
enum { CS_FLAT, CS_ROUNDED, CS_ARROW, CS_MARK };

enum { CS_TEXT_SIZE = 80 };

/* The geometry of an axis from the origin to direction * length. Arrays have n entries, and where
 * there are two of a kind, the first belongs to the start. */
typedef struct CS_AXIS {
    int n;
    VEC3 direction;
    VEC3 tip[2];
    double length;
    double radius;
    VEC3 *circle;     /* of radius 1 */
    VEC3 *normals[2]; /* halfway between the circle and the way out of the end */
    int type[2];
    double arrow_size;     /* its radius, in radii of the tube */
    double arrow_distance; /* from the end of the axis, in radii of the arrow */
    VEC3 *ring[2];         /* where the tube ends */
    VEC3 *cap[2];          /* from where it closes in a cone or a disc */
    double mark_factor;
} CS_AXIS;

/* What has three entries has one for each axis. */
#define COORDSYS_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    VEC3 min;                                                                                      \
    VEC3 max;                                                                                      \
    INT3 positions; /* the places where the axis is drawn, */                                      \
    INT3 arrows;    /* and where it has an arrow */                                                \
    INT3 absolute;  /* the variable position is a coordinate, not a fraction of the box */         \
    VEC3 variable_position;                                                                        \
    double radius; /* in per cent of the longest edge */                                           \
    double arrow_size;                                                                             \
    double arrow_distance;                                                                         \
    struct LAYER *config_layer;                                                                    \
    struct LAYER *expert_layers[3];                                                                \
    CS_AXIS *axes[3];                                                                              \
    int end_rounded;                                                                               \
    int discretisation; /* points around a tube */                                                 \
    char labels[3][CS_TEXT_SIZE];                                                                  \
    INT3 label_places; /* that show the label and the values */                                    \
    INT3 marks;        /* how many */                                                              \
    INT3 mark_places;                                                                              \
    char formats[3][CS_TEXT_SIZE]; /* print one double */                                          \
    double mark_factor;            /* a mark's radius, in radii of the tube */                     \
    INT3 skip;                     /* marks between two that have a value */                       \
    INT3 first;                    /* the first that has one, from 1 */                            \
    VEC3 text_offset[3];

typedef struct COORDSYS {
    COORDSYS_FIELDS
} COORDSYS;

ZL_DECLARE_CLASS(CoordSys)

CS_AXIS *g_create_coordaxis(void);
void empty_coordaxis(CS_AXIS *axis); /* frees its arrays */
void delete_coordaxis(CS_AXIS *axis);

/* Brings the geometry up to date. Answers 0 for a direction of length 0, or too few points. */
int g_change_coordaxis(CS_AXIS *axis, int n, const VEC3 direction, double length, double radius,
                       int start_type, int end_type, double arrow_size, double arrow_distance,
                       double mark_factor);

/* Writes the n points of the ring that such an end or a mark has. centre may be NULL. */
void g_generate_axis_circle(const CS_AXIS *axis, VEC3 *out, const VEC3 centre, int type);

ZL_END_C
#endif
