/* Angles and areas of triangles in R3, in the 3-sphere and in hyperbolic space. */
#ifndef ZOLPA_GEOM2D_AREAS_H
#define ZOLPA_GEOM2D_AREAS_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* The curved space in which surfaces lie: the signature of its scalar product, the map from stored
 * coordinates to R4, and the derivative of that map. The message "set-h3-send" chooses the Klein
 * model of hyperbolic space, which holds at first, "set-s3-send" the stereographic projection of
 * the 3-sphere. */
ZL_VARIABLE(VEC4, g_sign);
extern int (*g_proj)(VEC4 out, VEC3 x) ZL_SYMBOL(g_proj);
extern int (*g_dproj)(VEC3 j[4], const VEC3 x) ZL_SYMBOL(g_dproj);

/* The cotangents of the angles at three points of a triangulation. Answers 1, or 0 for a triangle
 * without area, whose cotangents are 1e80. */
int g_triang_compute_ctg(const TRIANG2D *t, const int vertex[3], double *ctg0, double *ctg1,
                         double *ctg2);

/* The same for the flat triangle between the images under g_proj, but the answer is 0 for success,
 * and 1 when a cotangent is 1e90. Both functions use the Euclidean product and ignore `sign`. */
int g_triang_compute_ctg_R4(const TRIANG2D *t, const int vertex[3], double *ctg0, double *ctg1,
                            double *ctg2, const VEC4 sign);
double g_vec4_ctg_no_sign(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4 sign);

/* The area of a triangle, and of the flat one between its images under g_proj. They answer 1, or 0
 * with the area 0. */
int g_get_triangle_R3_area(const VEC3 p[3], double *area);
int g_get_triangle_R4_area(const VEC3 p[3], double *area);

/* The area of the geodesic triangle of the 3-sphere between these images, times *scale. */
int g_get_triangle_s3_area(const VEC3 p[3], double *area, const double *scale);

/* When not 0, "diri-r4-cg-send" prints how far it moves points back onto their circles. */
ZL_VARIABLE(int, debug_correct);

ZL_END_C
#endif
