/* Square matrices: 2x2, 3x3, 4x4 and n x n. m[row][column]; a 4x4 matrix transforms a point v as
 * the column (v, 1), and its last row gives the divisor. The conventions stand in math.h. */
#ifndef ZOLPA_MATRICES_H
#define ZOLPA_MATRICES_H

#include "zolpa/kernel/error.h"

ZL_BEGIN_C

ZL_VARIABLE(const MATRIX22, ident_matrix22);
ZL_VARIABLE(const MATRIX33, ident_matrix33);
ZL_VARIABLE(const MATRIX44, ident_matrix44);

/* ---- MATRIX44 ---- */

/* dst := src */
ZL_INLINE void g_matrix44_assign(const MATRIX44 src, MATRIX44 dst)
{
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) dst[i][j] = src[i][j];
}

ZL_INLINE void g_matrix44_set_identity(MATRIX44 m)
{
    g_matrix44_assign(ident_matrix44, m);
}

/* Affine image of a point: the last row of m is not used. */
ZL_INLINE void g_matrix44_mult_vec3_1(VEC3 out, const MATRIX44 m, const VEC3 v)
{
    double x = m[0][0] * v[0] + m[0][1] * v[1] + m[0][2] * v[2] + m[0][3];
    double y = m[1][0] * v[0] + m[1][1] * v[1] + m[1][2] * v[2] + m[1][3];
    double z = m[2][0] * v[0] + m[2][1] * v[1] + m[2][2] * v[2] + m[2][3];
    out[0] = x;
    out[1] = y;
    out[2] = z;
}

/* Image of a direction: m without its translation and its last row. */
ZL_INLINE void g_matrix44_mult_vec3_0(VEC3 out, const MATRIX44 m, const VEC3 v)
{
    double x = m[0][0] * v[0] + m[0][1] * v[1] + m[0][2] * v[2];
    double y = m[1][0] * v[0] + m[1][1] * v[1] + m[1][2] * v[2];
    double z = m[2][0] * v[0] + m[2][1] * v[1] + m[2][2] * v[2];
    out[0] = x;
    out[1] = y;
    out[2] = z;
}

/* Projective image of a point, whose divisor is not tested for 0. Answers v. */
ZL_INLINE const double *g_matrix44_proj_vec3(VEC3 out, const MATRIX44 m, const VEC3 v)
{
    double w = m[3][0] * v[0] + m[3][1] * v[1] + m[3][2] * v[2] + m[3][3];
    g_matrix44_mult_vec3_1(out, m, v);
    out[0] /= w;
    out[1] /= w;
    out[2] /= w;
    return v;
}

/* v := projective image of v. A divisor of 0 is reported and left out. */
ZL_INLINE void g_matrix44_mult_vec3(const MATRIX44 m, VEC3 v)
{
    double w = m[3][0] * v[0] + m[3][1] * v[1] + m[3][2] * v[2] + m[3][3];
    if (w == 0) {
        zolpa_error("g_matrix44_mult_vec3: Matrix not regular. Ignoring last line.", "matrices.h",
                    __LINE__, 0);
        w = 1;
    }
    g_matrix44_mult_vec3_1(v, m, v);
    v[0] /= w;
    v[1] /= w;
    v[2] /= w;
}

/* out := m v */
ZL_INLINE void g_matrix44_mult_vec4_vec4(const MATRIX44 m, const VEC4 v, VEC4 out)
{
    double x = m[0][0] * v[0] + m[0][1] * v[1] + m[0][2] * v[2] + m[0][3] * v[3];
    double y = m[1][0] * v[0] + m[1][1] * v[1] + m[1][2] * v[2] + m[1][3] * v[3];
    double z = m[2][0] * v[0] + m[2][1] * v[1] + m[2][2] * v[2] + m[2][3] * v[3];
    double w = m[3][0] * v[0] + m[3][1] * v[1] + m[3][2] * v[2] + m[3][3] * v[3];
    out[0] = x;
    out[1] = y;
    out[2] = z;
    out[3] = w;
}

/* v := m v */
ZL_INLINE void g_matrix44_mult_vec4(const MATRIX44 m, VEC4 v)
{
    g_matrix44_mult_vec4_vec4(m, v, v);
}

/* p := a b. Answers p. */
VEC4 *g_matrix44_mult(MATRIX44 p, const MATRIX44 a, const MATRIX44 b);

/* dst := src with rows and columns exchanged */
void g_matrix44_transp(const MATRIX44 src, MATRIX44 dst);

/* Determinant of the upper left 3x3 block. */
double g_matrix44_det(const MATRIX44 m);

/* Inverts the upper left 3x3 block and writes nothing else. Answers 0 for success, and 1 for a
 * singular block, which leaves dst as it was. */
int g_matrix44_inv(const MATRIX44 src, MATRIX44 dst);

/* Inverts the whole matrix. A singular one gives 0 and leaves dst undefined. */
int g_matrix44_invert_gauss(const MATRIX44 src, MATRIX44 dst);

/* ---- MATRIX33 and MATRIX22 ---- */

void g_matrix33_set_identity(MATRIX33 m);
void g_matrix33_assign(const MATRIX33 src, MATRIX33 dst);
double g_matrix33_det(const MATRIX33 m);
int g_matrix33_invert_gauss(const MATRIX33 src, MATRIX33 dst);

void g_matrix22_set_identity(MATRIX22 m);
void g_matrix22_assign(const MATRIX22 src, MATRIX22 dst);
double g_matrix22_det(const MATRIX22 m);

/* ---- n x n: an array of pointers to the rows, which lie in one block ---- */

/* The entries are not cleared. NULL when there is no memory. */
double **g_matrixnn_alloc(int n);
int g_matrixnn_free(int n, double **m);
void g_matrixnn_set_identity(int n, double **m);
void g_matrixnn_assign(int n, double *const *src, double **dst);
int g_matrixnn_invert_gauss(int n, double *const *src, double **dst);

ZL_END_C
#endif
