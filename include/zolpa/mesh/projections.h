/* The standard projections and tests of a traversal. Their data is a GENMESH_GENERAL.
 *
 * A projection fills the buffer of the element's depth, one entry for each vertex. Every vertex
 * stands where the element says, and has the value there that the function has. To save calls of
 * the function, its value is interpolated from the parent's buffer where its vertex estimate is
 * below the threshold.
 *
 * A vertex that refinement has made may lie on the edge of a neighbour at which the test has
 * stopped. There its place is interpolated, too, so that no crack opens: where all estimates that
 * the test asks ("geom", "fct", "lens") are below their thresholds at the vertex. So a projection
 * goes with the test that asks the same. A lens without estimates for the mesh counts as none. */
#ifndef ZOLPA_MESH_PROJECTIONS_H
#define ZOLPA_MESH_PROJECTIONS_H

#include "zolpa/mesh/traverse.h"

ZL_BEGIN_C

typedef struct MESH_POINTS {
    VEC3 point[MESH3D_MAX_VERTEX];
} MESH_POINTS;

typedef struct MESH_VALUES {
    double value[MESH3D_MAX_VERTEX];
} MESH_VALUES;

typedef struct MESH_VECTORS {
    VEC3 point[MESH3D_MAX_VERTEX];
    VEC3 vector[MESH3D_MAX_VERTEX];
} MESH_VECTORS;

typedef struct MESH_COLORS {
    VEC3 point[MESH3D_MAX_VERTEX];
    VEC3 color[MESH3D_MAX_VERTEX];
} MESH_COLORS;

typedef struct MESH_COLORED_VALUES {
    VEC3 point[MESH3D_MAX_VERTEX];
    VEC3 color[MESH3D_MAX_VERTEX];
    double value[MESH3D_MAX_VERTEX];
} MESH_COLORED_VALUES;

/* MESH_POINTS: the positions, with z = 0 in a plane mesh. */
int hm2_coord_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm2_coord_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm3_coord_simpl_projection(HELEMENT3D *, void *context, void *buffer, void *parent);
int hm3_coord_lens_projection(HELEMENT3D *, void *context, void *buffer, void *parent);

/* MESH_VALUES: the first component of the function. The lens is asked at the point of the graph. */
int hm2_scalar_fct_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm2_scalar_fct_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);

/* MESH_VALUES: its absolute value or Euclidean norm. */
int hm2_vec2scal_fct_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm2_vec2scal_fct_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);

/* MESH_VECTORS: its first three components, 0 for those that it lacks. */
int hm2_vec_fct_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm2_vec_fct_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);

/* MESH_COLORS: the colour bar's colour of each z. */
int hm2_coord_color_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm2_coord_color_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);

/* MESH_COLORED_VALUES: the value of a scalar or the norm of a vector, and its colour. It goes with
 * the test hm2_geom_fct_simpl_test_if_proceed; in 3d with one that asks all three. There colours
 * are written only while the device is in the mode G_PATCH. */
int hm2_coord_color_fct_simpl_projection(HELEMENT2D *, void *context, void *buffer, void *parent);
int hm3_coord_color_fct_lens_projection(HELEMENT3D *, void *context, void *buffer, void *parent);

/* Writes nothing. */
int hm2_coord_color_fct_lens_projection(HELEMENT2D *, void *context, void *buffer, void *parent);

/* MESH_ACT when the estimates that the name lists are all below their thresholds, else
 * MESH_DESCEND. A missing estimate is never below. */
int hm2_geom_simpl_test_if_proceed(HELEMENT2D *, void *context, void *buffer);
int hm2_geom_lens_test_if_proceed(HELEMENT2D *, void *context, void *buffer);
int hm2_fct_simpl_test_if_proceed(HELEMENT2D *, void *context, void *buffer);
int hm2_fct_lens_test_if_proceed(HELEMENT2D *, void *context, void *buffer);
int hm2_geom_fct_simpl_test_if_proceed(HELEMENT2D *, void *context, void *buffer);
int hm2_geom_fct_lens_test_if_proceed(HELEMENT2D *, void *context, void *buffer);

/* The test of most displays. It descends towards the level of interest unless geometry (if the mesh
 * has an estimate), function and lens are fine enough, skips what lies outside dat_set, and asks
 * the device once a second whether the user interrupts. */
int hm2_test_if_proceed(HELEMENT2D *, void *context, void *buffer);

ZL_END_C
#endif
