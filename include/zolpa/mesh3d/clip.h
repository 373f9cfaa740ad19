/* Sections of a 3d call-back mesh. The method "clip" cuts the mesh with the surface where a value
 * function is 0, and hands every polygon of the section to a call-back:
 *
 *     static double cylinder (double *p, void *data) { return p[0] * p[0] + p[1] * p[1] - 1; }
 *     static void count (CLIPM_SECTION *section) { ++*(int *) section->callback_data; }
 *
 *     ZOLPA (mesh, "clip") (cylinder, NULL, count, &polygons);
 *
 * The side where the value is negative or 0 is the one that is kept. */
#ifndef ZOLPA_MESH3D_CLIP_H
#define ZOLPA_MESH3D_CLIP_H

#include "zolpa/mesh/genmesh.h"
#include "zolpa/mesh/search.h"

ZL_BEGIN_C

typedef double (*CLIPM_VALUE_FUNCTION)(double *point, void *data);

/* One polygon, anticlockwise when seen from the side that is removed. The record and its arrays are
 * valid during the call-back, which may overwrite the arrays. */
typedef struct CLIPM_SECTION {
    HELEMENT3D *element;
    int count; /* of the points */
    VEC3 *points;
    double *coords; /* for each point the dimension_of_coord of the element's description */
    double *values; /* for each point dimension_of_value of the mesh's f_data; NULL in a Mesh3d */
    CLIPM_VALUE_FUNCTION value_function;
    void *value_data;
    void *callback_data;
    int custom; /* the call-back is the caller's */
    int dimension_of_value;
} CLIPM_SECTION;

typedef void (*CLIPM_CALLBACK)(CLIPM_SECTION *section);

/* The clip displays cut with the plane g_mplane_parm (mesh/search.h), and "clip-ball-disp" with
 * this ball: its centre and the square of its radius. When that is negative, the outside is kept.
 */
ZL_VARIABLE(VEC4, mball_parm);
/* A second plane, for clients. */
ZL_VARIABLE(VEC4, g_mplane_parm2);

/* Cuts a polygon down to where `mask` is not negative. Returns -1 when that is nowhere, 1 when it
 * is everywhere, and else 0: the piece is then a, the points from *index_a up to the one before
 * *index_b, and b. Mask values very near 0 are moved away from it. */
int g_clip_polygon_else(VEC3 *points, double *mask, double *values, int count, VEC3 a, VEC3 b,
                        double *value_a, double *value_b, int *index_a, int *index_b);
/* The same with a colour for each point. */
int g_clip_polygon_patch_e(VEC3 *points, double *mask, VEC3 *colors, int count, VEC3 a, VEC3 b,
                           VEC3 color_a, VEC3 color_b, int *index_a, int *index_b);

ZL_END_C
#endif
