/* Gradients of functions on tetrahedra. On each a function is taken to be the quadratic one with
 * its values at the corners and in the middles of the edges. */
#ifndef ZOLPA_FE_GRADIENTS_H
#define ZOLPA_FE_GRADIENTS_H

#include "zolpa/fe/functions.h"

ZL_BEGIN_C

/* The inverse of a matrix, and the volume of the tetrahedron that its columns span. Answers 0, or
 * -1 and only the volume when the determinant is at most 1e-12 in size. */
int calc_inverse(const double m[3][3], double *volume, double inverse[3][3]);
int calc_inverse_fe3d_grad(const double *m, double *volume, double *inverse); /* row after row */

typedef struct REFMAP {
    double volume;
    VEC3 gradient[4]; /* of the barycentric coordinates */
} REFMAP, REFMAP3D;

/* Answers 0, or -1 for a flat tetrahedron, whose gradients are 0. */
int calc_refmap(const TRIANG3D *mesh, int element, REFMAP *map);

/* From ten values: at the four corners, then on the edges 01, 23, 13, 03, 12 and 02. The count of
 * components is always 1. */
void g_fe3d_mm_grad(const TRIANG3D *mesh, int element, const double barycentric[4], int count,
                    double gradient[3], const double u[10]);

/* The gradients of the first n components of f, at most 10. Answers `out`, or NULL for a flat
 * tetrahedron. */
VEC3 *g_fe3d_grad(FE3D *self, int element, const double *coord, FE3D_FUNCTION f, int n, VEC3 *out);

/* After "add-grad-send": those of the first components, linear between the points. Answers `out`.
 */
VEC3 *g_fe3d_gradient(const FE3D *self, int element, const double *coord, int most, VEC3 *out);

ZL_END_C
#endif
