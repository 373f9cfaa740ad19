// Matrices: products, determinants and inverses.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "zolpa/kernel/memory.h"
#include "zolpa/math/matrices.h"

extern "C" {
const MATRIX22 ident_matrix22 = {{1, 0}, {0, 1}};
const MATRIX33 ident_matrix33 = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
const MATRIX44 ident_matrix44 = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
}

namespace
{

// Gauss-Jordan elimination with column pivots. work holds a copy of the matrix and is destroyed;
// inverse starts as the identity. Both are indexed [row][column].
template <class Work, class Inverse> int eliminate(int n, Work work, Inverse inverse)
{
    for (int i = 0; i < n; i++) {
        int pivot = i;
        for (int k = i + 1; k < n; k++)
            if (std::abs(work[k][i]) > std::abs(work[pivot][i])) pivot = k;
        if (work[pivot][i] == 0) return 0;
        if (pivot != i) {
            std::swap_ranges(&work[i][0], &work[i][0] + n, &work[pivot][0]);
            std::swap_ranges(&inverse[i][0], &inverse[i][0] + n, &inverse[pivot][0]);
        }
        for (int k = 0; k < n; k++) {
            if (k == i) continue;
            double factor = work[k][i] / work[i][i];
            for (int j = 0; j < n; j++) {
                work[k][j] -= factor * work[i][j];
                inverse[k][j] -= factor * inverse[i][j];
            }
        }
    }
    for (int k = 0; k < n; k++)
        for (int j = 0; j < n; j++) inverse[k][j] /= work[k][k];
    return 1;
}

// Determinant of the upper left 3x3 block, by its first row.
template <class Matrix> double determinant3(const Matrix &m)
{
    return m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
           m[0][1] * (m[1][0] * m[2][2] - m[1][2] * m[2][0]) +
           m[0][2] * (m[1][0] * m[2][1] - m[1][1] * m[2][0]);
}

} // namespace

VEC4 *g_matrix44_mult(MATRIX44 p, const MATRIX44 a, const MATRIX44 b)
{
    typedef double Row __attribute__((vector_size(sizeof(VEC4)))); // four numbers at once
    Row rows[4]; // read before the first row of p is written, which may be a or b
    memcpy(rows, b, sizeof rows);
    for (int i = 0; i < 4; i++) {
        Row row = a[i][0] * rows[0] + a[i][1] * rows[1] + a[i][2] * rows[2] + a[i][3] * rows[3];
        memcpy(p[i], &row, sizeof row);
    }
    return p;
}

void g_matrix44_transp(const MATRIX44 src, MATRIX44 dst)
{
    MATRIX44 transposed;
    for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++) transposed[i][j] = src[j][i];
    g_matrix44_assign(transposed, dst);
}

double g_matrix44_det(const MATRIX44 m)
{
    return determinant3(m);
}

int g_matrix44_inv(const MATRIX44 src, MATRIX44 dst)
{
    double determinant = determinant3(src);
    if (determinant == 0) return 1;
    MATRIX33 inverse;
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) {
            // The cofactor of src[j][i]; going round the rows and columns gives it its sign.
            int r = (j + 1) % 3, s = (j + 2) % 3, c = (i + 1) % 3, d = (i + 2) % 3;
            inverse[i][j] = (src[r][c] * src[s][d] - src[r][d] * src[s][c]) / determinant;
        }
    for (int i = 0; i < 3; i++) std::copy_n(inverse[i], 3, dst[i]);
    return 0;
}

int g_matrix44_invert_gauss(const MATRIX44 src, MATRIX44 dst)
{
    MATRIX44 work;
    g_matrix44_assign(src, work);
    g_matrix44_set_identity(dst);
    return eliminate(4, work, dst);
}

void g_matrix33_set_identity(MATRIX33 m)
{
    g_matrix33_assign(ident_matrix33, m);
}

void g_matrix33_assign(const MATRIX33 src, MATRIX33 dst)
{
    memmove(dst, src, sizeof(MATRIX33));
}

double g_matrix33_det(const MATRIX33 m)
{
    return determinant3(m);
}

int g_matrix33_invert_gauss(const MATRIX33 src, MATRIX33 dst)
{
    MATRIX33 work;
    g_matrix33_assign(src, work);
    g_matrix33_set_identity(dst);
    return eliminate(3, work, dst);
}

void g_matrix22_set_identity(MATRIX22 m)
{
    g_matrix22_assign(ident_matrix22, m);
}

void g_matrix22_assign(const MATRIX22 src, MATRIX22 dst)
{
    memmove(dst, src, sizeof(MATRIX22));
}

double g_matrix22_det(const MATRIX22 m)
{
    return m[0][0] * m[1][1] - m[0][1] * m[1][0];
}

double **g_matrixnn_alloc(int n)
{
    if (n < 1) return nullptr;
    double *block = double_alloc(static_cast<long>(n) * n);
    if (!block) return nullptr;
    auto **rows = static_cast<double **>(g_mem_alloc(n * sizeof(double *)));
    if (!rows) {
        double_free(block, static_cast<long>(n) * n);
        return nullptr;
    }
    for (int i = 0; i < n; i++) rows[i] = block + static_cast<long>(i) * n;
    return rows;
}

int g_matrixnn_free(int n, double **m)
{
    if (!m) return 0;
    m[0] = double_free(m[0], static_cast<long>(n) * n);
    g_mem_free(m, n * sizeof(double *));
    return 0;
}

void g_matrixnn_set_identity(int n, double **m)
{
    for (int i = 0; i < n; i++) {
        std::fill_n(m[i], n, 0.0);
        m[i][i] = 1;
    }
}

void g_matrixnn_assign(int n, double *const *src, double **dst)
{
    for (int i = 0; i < n; i++) std::copy_n(src[i], n, dst[i]);
}

int g_matrixnn_invert_gauss(int n, double *const *src, double **dst)
{
    double **work = g_matrixnn_alloc(n);
    if (!work) return 0;
    g_matrixnn_assign(n, src, work);
    g_matrixnn_set_identity(n, dst);
    int found = eliminate(n, work, dst);
    g_matrixnn_free(n, work);
    return found;
}
