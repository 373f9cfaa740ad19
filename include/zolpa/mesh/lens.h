/* The lens: a ball in which a hierarchical mesh is shown finer than elsewhere. At the distance
 * s * scale from the centre it asks for the mesh size
 *
 *     min(h_outside, h_inside + intermediate_zone * max(0, s - 0.5)).
 *
 * All displays of one dimension share the lens that "get-lens" gives. */
#ifndef ZOLPA_MESH_LENS_H
#define ZOLPA_MESH_LENS_H

#include "zolpa/mesh/genmesh.h"

ZL_BEGIN_C

#define LENS_FIELDS                                                                                \
    INSTANCE_FIELDS                                                                                \
    VEC3 center;                                                                                   \
    double h_outside;                                                                              \
    double h_inside;                                                                               \
    double scale;                                                                                  \
    double intermediate_zone;                                                                      \
    double show_threshold; /* the ball that is drawn: 0 the inner, 1 the outer end of the zone */  \
    int show_lens;         /* displays draw the lens after the mesh */                             \
    struct GROUP *control_group;                                                                   \
    int number_of_estimates;                                                                       \
    double *estimates;       /* the mesh size at each vindex, from "calc-lenstimators"; or NULL */ \
    GENMESH *estimated_mesh; /* whose they are; NULL once it is freed */

typedef struct LENS {
    LENS_FIELDS
} LENS;

#define MESH_LENS_FIELDS(ELEMENT)                                                                  \
    LENS_FIELDS                                                                                    \
    /* Writes the estimate of each vertex of the element. */                                       \
    void (*vertex_estimates)(ELEMENT * element, double *values, double *estimates);                \
    /* The mesh size asked for at a point, and the smallest one on the edges of an element. */     \
    double (*vertex_threshold)(double *point, LENS *lens);                                         \
    double (*element_threshold)(ELEMENT * element, LENS * lens);

typedef struct MESH2D_LENS {
    MESH_LENS_FIELDS(HELEMENT2D)
} MESH2D_LENS;

typedef struct MESH3D_LENS {
    MESH_LENS_FIELDS(HELEMENT3D)
} MESH3D_LENS;

ZL_DECLARE_CLASS(Lens)
ZL_DECLARE_CLASS(Mesh2d_Lens)
ZL_DECLARE_CLASS(Mesh3d_Lens)

/* The call-backs that a new lens has. */
void std_lens_vertex_estimates(HELEMENT2D *element, double *values, double *estimates);
double std_lens_vertex_threshold(double *point, LENS *lens);
double std_lens_element_threshold(HELEMENT2D *element, LENS *lens);
void hm3_lens_vertex_estimates(HELEMENT3D *element, double *values, double *estimates);
double hm3_lens_vertex_threshold(double *point, LENS *lens);
double hm3_lens_element_threshold(HELEMENT3D *element, LENS *lens);

ZL_END_C
#endif
