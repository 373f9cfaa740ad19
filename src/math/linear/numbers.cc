// Numbers and lists of numbers: replacing, searching, comparing.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "zolpa/math/numbers.h"

namespace
{

template <class Number> Number largest(const Number *list, int n)
{
    return list && n > 0 ? *std::max_element(list, list + n) : 0;
}

template <class Number> Number smallest(const Number *list, int n)
{
    return list && n > 0 ? *std::min_element(list, list + n) : 0;
}

void replace(int *list, long n, const int *old_values, const int *new_values, int m)
{
    for (long i = 0; i < n; i++) {
        int place = g_get_vecpos_int(list[i], old_values, m);
        if (place >= 0) list[i] = new_values[place];
    }
}

} // namespace

void g_int3_list_assign(INT3 *dst, const INT3 *src, int n)
{
    if (n > 0) memmove(dst, src, n * sizeof(INT3));
}

void g_int4_list_assign(INT4 *dst, const INT4 *src, int n)
{
    if (n > 0) memmove(dst, src, n * sizeof(INT4));
}

int g_gcd(int a, int b)
{
    return static_cast<int>(std::gcd<long, long>(a, b));
}

void g_vec_change_value_int(int *list, int n, int old_value, int new_value)
{
    replace(list, n, &old_value, &new_value, 1);
}

void g_vec_change_value_int3(INT3 *list, int n, int old_value, int new_value)
{
    replace(*list, 3L * n, &old_value, &new_value, 1);
}

void g_vec_change_int(int *list, int n, const int *old_values, const int *new_values, int m)
{
    replace(list, n, old_values, new_values, m);
}

int g_vec_change_int3(INT3 *list, int n, const int *old_values, const int *new_values, int m)
{
    replace(*list, 3L * n, old_values, new_values, m);
    return n;
}

int g_get_vecpos_int(int key, const int *list, int n)
{
    for (int i = 0; i < n; i++)
        if (list[i] == key) return i;
    return -1;
}

double g_vec_max_double(const double *list, int n)
{
    return largest(list, n);
}

double g_vec_min_double(const double *list, int n)
{
    return smallest(list, n);
}

int g_vec_max_int(const int *list, int n)
{
    return largest(list, n);
}

int g_vec_min_int(const int *list, int n)
{
    return smallest(list, n);
}

int g_vec_cmp_double(const double *a, const double *b, int n, double eps)
{
    double sum = 0;
    for (int i = 0; i < n; i++) sum += (a[i] - b[i]) * (a[i] - b[i]);
    return sum < eps;
}

void g_get_vecpos(const double *x, int n, double v, int *index, double *t)
{
    constexpr double tolerance = 1e-10;
    *index = 0;
    *t = 0;
    if (n <= 1 || std::abs(x[0] - x[n - 1]) < tolerance) return;

    // A falling table is read as the rising table of the negative numbers.
    double sign = x[0] < x[n - 1] ? 1 : -1;
    auto beyond = [&](double entry) { return sign * (v - entry) > tolerance; };
    if (sign * (x[0] - v) > tolerance) {
        *t = v - x[0];
        return;
    }
    if (beyond(x[n - 1])) {
        *index = n - 1;
        *t = v - x[n - 1];
        return;
    }
    auto reached = [&](double entry) { return sign * (v - entry) > -tolerance; };
    *index = static_cast<int>(std::partition_point(x + 1, x + n, reached) - (x + 1));
    if (*index < n - 1 && std::abs(x[*index] - v) >= tolerance)
        *t = (v - x[*index]) / (x[*index + 1] - x[*index]);
}
