/* Mathematics: vectors and matrices, geometries, solvers, complex numbers, minimisers, formulas.
 *
 * Conventions, for all functions that do not say otherwise:
 *
 * - Vectors and matrices are arrays and are passed by address. A matrix lies in rows,
 *   m[row][column]. A point v is transformed as the column (v, 1): the product a b applies b first.
 * - The destination is the first argument. It is the last one where a whole matrix is copied,
 *   transposed or inverted (g_matrix44_assign (src, dst)), in g_matrix44_mult_vec4_vec4, and where
 *   a motion or a curve is made from points (g_translate (v, m)).
 * - The destination may be one of the sources.
 * - A result of 1 means success, 0 a degenerate case. Only g_matrix44_inv and
 *   g_line_plane_intersect answer 0 for success and 1 for a degenerate case.
 * - Angles are radians; only the rotations of hyperbolic space take degrees.
 * - Sources are const. C before C23 has no conversion of a matrix to a const one: gcc accepts it,
 *   and warns about it with -pedantic. */
#ifndef ZOLPA_MATH_H
#define ZOLPA_MATH_H

#include "zolpa/math/complex.h"
#include "zolpa/math/formula.h"
#include "zolpa/math/geometries.h"
#include "zolpa/math/matrices.h"
#include "zolpa/math/minimise.h"
#include "zolpa/math/numbers.h"
#include "zolpa/math/solvers.h"
#include "zolpa/math/spline.h"
#include "zolpa/math/vectors.h"

#ifndef __cplusplus
#    include "zolpa/math/offset_arrays.h"
#endif

#endif
