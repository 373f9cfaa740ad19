/* Numbers, index tuples and lists of them: copying, exchanging, replacing, searching.
 * Here the destination of a copy comes first. */
#ifndef ZOLPA_NUMBERS_H
#define ZOLPA_NUMBERS_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

ZL_INLINE void g_int3_assign(INT3 dst, const INT3 src)
{
    for (int i = 0; i < 3; i++) dst[i] = src[i];
}

ZL_INLINE void g_int4_assign(INT4 dst, const INT4 src)
{
    for (int i = 0; i < 4; i++) dst[i] = src[i];
}

void g_int3_list_assign(INT3 *dst, const INT3 *src, int n);
void g_int4_list_assign(INT4 *dst, const INT4 *src, int n);

ZL_INLINE void g_swap_int(int *a, int *b)
{
    int kept = *a;
    *a = *b;
    *b = kept;
}

ZL_INLINE void g_swap_double(double *a, double *b)
{
    double kept = *a;
    *a = *b;
    *b = kept;
}

ZL_INLINE void g_swap_float(float *a, float *b)
{
    float kept = *a;
    *a = *b;
    *b = kept;
}

/* Moves a value that lies outside [min, max] to the nearer bound. */
ZL_INLINE void g_check_bounds(double *value, double min, double max)
{
    if (*value < min)
        *value = min;
    else if (*value > max)
        *value = max;
}

/* Greatest common divisor. */
int g_gcd(int a, int b);

/* Replace every entry that equals old_value, or one of the m old_values by the new value at the
 * same place. n counts ints, or triples in the int3 forms. */
void g_vec_change_value_int(int *list, int n, int old_value, int new_value);
void g_vec_change_value_int3(INT3 *list, int n, int old_value, int new_value);
void g_vec_change_int(int *list, int n, const int *old_values, const int *new_values, int m);
int g_vec_change_int3(INT3 *list, int n, const int *old_values, const int *new_values, int m);

/* The index of the first entry that equals key, or -1. */
int g_get_vecpos_int(int key, const int *list, int n);

/* 0 for an empty list. */
double g_vec_max_double(const double *list, int n);
double g_vec_min_double(const double *list, int n);
int g_vec_max_int(const int *list, int n);
int g_vec_min_int(const int *list, int n);

/* 1 when the sum of the squared differences is below eps. */
int g_vec_cmp_double(const double *a, const double *b, int n, double eps);

/* Finds v in a table x of n rising or falling numbers: the index of the entry before it, and how
 * far it lies towards the next one, from 0 to 1. For v beyond an end, t is v minus that end. */
void g_get_vecpos(const double *x, int n, double v, int *index, double *t);

ZL_END_C
#endif
