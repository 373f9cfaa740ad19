// Solvers of linear systems: direct ones for 2, 3 and 4 equations, LU decomposition for any number.
#include <algorithm>
#include <cmath>

#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/object.h"
#include "zolpa/math/matrices.h"
#include "zolpa/math/solvers.h"

namespace
{

// From the last unknown to the first, with the rows in the order piv.
void substitute_back3(const MATRIX33 a, const VEC3 b, VEC3 x, const INT3 piv)
{
    int p = piv[0], q = piv[1], r = piv[2];
    double z = b[r] / a[r][2];
    double y = (b[q] - z * a[q][2]) / a[q][1];
    x[0] = (b[p] - y * a[p][1] - z * a[p][2]) / a[p][0];
    x[1] = y;
    x[2] = z;
}

// Reflects the columns from k on, and b, so that column k becomes zero below the diagonal.
bool reflect_column4(MATRIX44 a, VEC4 b, int k)
{
    double squared_length = 0;
    for (int i = k; i < 4; i++) squared_length += a[i][k] * a[i][k];
    if (squared_length < 1e-6) return false;
    double length = std::sqrt(squared_length);
    double factor = 1 / (length * std::abs(a[k][k]) + squared_length);
    if (a[k][k] < 0) length = -length;
    VEC4 normal;
    for (int i = k; i < 4; i++) normal[i] = a[i][k];
    normal[k] += length;

    double along_b = 0;
    for (int i = k; i < 4; i++) along_b += factor * normal[i] * b[i];
    for (int i = k; i < 4; i++) b[i] -= normal[i] * along_b;
    for (int j = k + 1; j < 4; j++) {
        double along = 0;
        for (int i = k; i < 4; i++) along += factor * normal[i] * a[i][j];
        for (int i = k; i < 4; i++) a[i][j] -= normal[i] * along;
    }
    a[k][k] = -length;
    return true;
}

// One over the largest entry of each row. Answers whether every row has one.
bool find_scales(double *const *a, int n, double *scales)
{
    for (int i = 0; i < n; i++) {
        double largest = 0;
        for (int j = 0; j < n; j++) largest = std::max(largest, std::abs(a[i][j]));
        if (largest == 0) return false;
        scales[i] = 1 / largest;
    }
    return true;
}

void decompose(double **a, int n, int *indx, double *scales)
{
    for (int j = 0; j < n; j++) {
        int pivot = j;
        double largest = 0;
        for (int i = j; i < n; i++) {
            double size = scales[i] * std::abs(a[i][j]);
            if (size < largest) continue;
            largest = size;
            pivot = i;
        }
        if (pivot != j) {
            std::swap_ranges(a[j], a[j] + n, a[pivot]);
            scales[pivot] = scales[j];
        }
        indx[j] = pivot;
        if (a[j][j] == 0) a[j][j] = 1e-20;
        for (int i = j + 1; i < n; i++) {
            double factor = a[i][j] /= a[j][j];
            for (int k = j + 1; k < n; k++) a[i][k] -= factor * a[j][k];
        }
    }
}

} // namespace

int g_solve2(const MATRIX22 a, const VEC2 b, VEC2 x)
{
    double determinant = a[1][1] * a[0][0] - a[0][1] * a[1][0];
    if (!(std::abs(determinant) > 1e-11)) return 0;
    double first = (a[1][1] * b[0] - a[0][1] * b[1]) / determinant;
    x[1] = (b[1] * a[0][0] - b[0] * a[1][0]) / determinant;
    x[0] = first;
    return 1;
}

void g_gauss3(MATRIX33 a, VEC3 b, VEC3 x, INT3 piv)
{
    double first = std::abs(a[0][0]), second = std::abs(a[1][0]), third = std::abs(a[2][0]);
    int p = first > second && first > third ? 0 : first <= second && second > third ? 1 : 2;
    int q = p == 0 ? 1 : 0, r = p == 2 ? 1 : 2;
    for (int i : {q, r}) {
        double factor = a[i][0] /= a[p][0];
        a[i][1] -= factor * a[p][1];
        a[i][2] -= factor * a[p][2];
        b[i] -= factor * b[p];
    }
    if (std::abs(a[q][1]) < std::abs(a[r][1])) std::swap(q, r);
    double factor = a[r][1] /= a[q][1];
    a[r][2] -= factor * a[q][2];
    b[r] -= factor * b[q];
    piv[0] = p;
    piv[1] = q;
    piv[2] = r;
    substitute_back3(a, b, x, piv);
}

void g_go_back3(const MATRIX33 a, VEC3 b, VEC3 x, const INT3 piv)
{
    int p = piv[0], q = piv[1], r = piv[2];
    b[q] -= b[p] * a[q][0];
    b[r] -= b[p] * a[r][0];
    b[r] -= b[q] * a[r][1];
    substitute_back3(a, b, x, piv);
}

int g_solve3(const MATRIX33 a, const VEC3 b, VEC3 x)
{
    MATRIX33 factors;
    VEC3 right_side = {b[0], b[1], b[2]};
    INT3 piv;
    g_matrix33_assign(a, factors);
    g_gauss3(factors, right_side, x, piv);
    return 1;
}

int g_solve4(const MATRIX44 a, const VEC4 b, VEC4 x)
{
    MATRIX44 triangle;
    VEC4 right_side = {b[0], b[1], b[2], b[3]};
    g_matrix44_assign(a, triangle);
    for (int k = 0; k < 3; k++)
        if (!reflect_column4(triangle, right_side, k)) return 0;
    for (int i = 3; i >= 0; i--) {
        if (std::abs(triangle[i][i]) < 1e-6) return 0;
        x[i] = right_side[i];
        for (int j = i + 1; j < 4; j++) x[i] -= triangle[i][j] * x[j];
        x[i] /= triangle[i][i];
    }
    return 1;
}

int lu_decomposition(double **a, int n, int *indx)
{
    double *scales = double_alloc(n);
    if (!scales) {
        zl::send(Root, "show-error-box", "lu_decomposition: no memory", "solvers.cc", __LINE__,
                 "vv = double_alloc(n)");
        return 0;
    }
    bool regular = find_scales(a, n, scales);
    if (regular)
        decompose(a, n, indx, scales);
    else
        zl::send(Root, "show-error-box", "lu_decomposition: singular matrix", "solvers.cc",
                 __LINE__, "big != 0.0");
    double_free(scales, n);
    return regular;
}

void lu_substitution(double *const *a, int n, const int *indx, double *b)
{
    for (int i = 0; i < n; i++) {
        double sum = b[indx[i]];
        b[indx[i]] = b[i];
        for (int j = 0; j < i; j++) sum -= a[i][j] * b[j];
        b[i] = sum;
    }
    for (int i = n - 1; i >= 0; i--) {
        for (int j = i + 1; j < n; j++) b[i] -= a[i][j] * b[j];
        b[i] /= a[i][i];
    }
}
