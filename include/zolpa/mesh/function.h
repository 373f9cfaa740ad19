/* Functions on a mesh that is described by call-backs.
 *
 * The client fills a template, an F_HDATA2D, F_HDATA3D or F_HPDATA2D as the mesh's class asks, and
 * sends it with "add-function". The mesh copies it. Name, dimension_of_value and f are enough:
 *
 *     F_HDATA2D heat = {.name = "heat", .dimension_of_value = 1, .continuous_data = 1, .f =
 * heat_f};
 *
 * Call-backs only read the element record. It may lack parts (see its fill_flags). */
#ifndef ZOLPA_MESH_FUNCTION_H
#define ZOLPA_MESH_FUNCTION_H

#include "zolpa/mesh/element.h"

ZL_BEGIN_C

/* The bounds and estimates of a function that knows none. */
#define GENMESH_UNBOUNDED 1e37

typedef struct F_EL_INFO {
    int polynomial_degree; /* of the function on the element; 0: it is constant there */
} F_EL_INFO, F_EL_INFO2D, F_EL_INFO3D;

typedef struct GENMESH_FDATA GENMESH_FDATA;

#define GENMESH_FDATA_FIELDS(ELEMENT)                                                              \
    char *name;             /* by which it is chosen; the mesh keeps a copy */                     \
    GENMESH_FDATA *last;    /* the mesh's list f_data; NULL at its head */                         \
    GENMESH_FDATA *next;    /* NULL at its end */                                                  \
    int dimension_of_value; /* doubles of one value: 1 for a scalar */                             \
    int continuous_data;    /* nonzero when it is continuous across elements */                    \
    void *function_data;    /* the client's; the last argument of every call-back */               \
                                                                                                   \
    /* Writes dimension_of_value doubles: the value at the local coordinates coord (vertex is */   \
    /* then -1), or, when coord is NULL, at the element's vertex of that local number. A */        \
    /* function without f is not offered. */                                                       \
    void (*f)(ELEMENT * element, int vertex, double *coord, double *values, void *function_data);  \
                                                                                                   \
    /* Fills info. NULL: degree 1. */                                                              \
    void (*f_el_info)(ELEMENT * element, F_EL_INFO * info, void *function_data);                   \
                                                                                                   \
    /* Writes bounds of the function, or of its Euclidean norm, on the element and all its */      \
    /* descendants, so that displays can pass over them. NULL: unbounded. */                       \
    void (*get_bounds)(ELEMENT * element, double *min, double *max, void *function_data);          \
                                                                                                   \
    /* Writes for each vertex how far its value may lie from the one interpolated in the */        \
    /* parent. It says nothing of the length of a vector. NULL: every vertex is evaluated. */      \
    void (*get_vertex_estimate)(ELEMENT * element, double *values, void *function_data);           \
                                                                                                   \
    /* Returns the error of showing the element in place of its descendants. NULL: displays */     \
    /* descend to the level of interest. */                                                        \
    double (*get_element_estimate)(ELEMENT * element, void *function_data);                        \
                                                                                                   \
    double threshold; /* what has a smaller estimate is fine enough */

/* What the functions of all meshes begin with. The element is one of the mesh's dimension. */
struct GENMESH_FDATA {
    GENMESH_FDATA_FIELDS(void)
};

#define F_HDATA2D_FIELDS                                                                           \
    GENMESH_FDATA_FIELDS(HELEMENT2D)                                                               \
    double hp_threshold; /* tolerance of displays that subdivide elements of higher degree */      \
    int hp_max_level;    /* how often they subdivide at most, 0..8 */

typedef struct F_HDATA2D {
    F_HDATA2D_FIELDS
} F_HDATA2D, F_DATA2D;

typedef struct F_HDATA3D {
    GENMESH_FDATA_FIELDS(HELEMENT3D)
    double spare; /* read by nobody */
    double hp_threshold;
    int hp_max_level;
} F_HDATA3D;

/* The functions of an HPMesh2d. Both call-backs may be NULL. They write for each degree d from 1 on
 * the size of its contribution into values[d], which has room for 10 doubles, and return nonzero,
 * or 0 when they have no estimates. Edge k runs from vertex k to the next. */
typedef struct F_HPDATA2D {
    F_HDATA2D_FIELDS
    int (*hp_data)(HELEMENT2D *element, double *values, void *function_data);
    int (*get_edge_estimate)(HELEMENT2D *element, int edge, double *values, void *function_data);
} F_HPDATA2D;

ZL_END_C
#endif
