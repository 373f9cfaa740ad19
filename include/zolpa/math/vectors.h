/* Vectors of two, three and four doubles: points, directions, colours.
 * The conventions of all mathematical functions stand in math.h.
 *
 * Names: skp is the scalar product, sqrabs the squared length, abs the length, and likewise sqrdist
 * and dist for distances. */
#ifndef ZOLPA_VECTORS_H
#define ZOLPA_VECTORS_H

#include <math.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* ---- VEC3 ---- */

ZL_INLINE double g_vec3_skp(const VEC3 a, const VEC3 b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

ZL_INLINE double g_vec3_sqrabs(const VEC3 v)
{
    return v[0] * v[0] + v[1] * v[1] + v[2] * v[2];
}

ZL_INLINE double g_vec3_abs(const VEC3 v)
{
    return sqrt(g_vec3_sqrabs(v));
}

ZL_INLINE double g_vec3_sqrdist(const VEC3 a, const VEC3 b)
{
    double x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
    return x * x + y * y + z * z;
}

ZL_INLINE double g_vec3_dist(const VEC3 a, const VEC3 b)
{
    return sqrt(g_vec3_sqrdist(a, b));
}

/* 1 when the squared distance is below eps. */
ZL_INLINE int g_vec3_cmp(const VEC3 a, const VEC3 b, double eps)
{
    return g_vec3_sqrdist(a, b) < eps;
}

/* The complement of a colour. */
ZL_INLINE double *g_vec3_invert(VEC3 v)
{
    v[0] = 1 - v[0];
    v[1] = 1 - v[1];
    v[2] = 1 - v[2];
    return v;
}

/* Projects v onto the line through the origin with the unit direction d. */
ZL_INLINE int g_vec3_proj_onto_line(VEC3 v, const VEC3 d)
{
    double length = g_vec3_skp(v, d);
    v[0] = length * d[0];
    v[1] = length * d[1];
    v[2] = length * d[2];
    return 1;
}

/* Projects v onto the plane through the origin with the unit normal n. */
ZL_INLINE int g_vec3_proj_onto_plane(VEC3 v, const VEC3 n)
{
    double height = g_vec3_skp(v, n);
    v[0] -= height * n[0];
    v[1] -= height * n[1];
    v[2] -= height * n[2];
    return 1;
}

ZL_INLINE void g_swap_vec3(VEC3 a, VEC3 b)
{
    for (int i = 0; i < 3; i++) {
        double kept = a[i];
        a[i] = b[i];
        b[i] = kept;
    }
}

/* Scale v to length 1 or len. Very short vectors are reported. A zero vector stays as it is and
 * gives 0; the quiet form makes it (1, 0, 0), and answers 0 for very short vectors too. */
int g_vec3_normalize(VEC3 v);
int g_vec3_set_length(VEC3 v, double len);
int g_vec3_normalize_quietly(VEC3 v);

/* The unit vector along a x b. Without one, n is zero, or (1, 0, 0) in the quiet forms. */
int g_vec3_get_normal(VEC3 n, const VEC3 a, const VEC3 b);
int g_vec3_get_normal_quietly(VEC3 n, const VEC3 a, const VEC3 b);

/* The unit normal of the plane through three points, along (p - q) x (p - r). */
int g_vec3_get_normal_to_plane(VEC3 n, const VEC3 p, const VEC3 q, const VEC3 r);
int g_vec3_get_normal_to_plane_quietly(VEC3 n, const VEC3 p, const VEC3 q, const VEC3 r);
int g_dbl_normal_to_plane(VEC3 n, const FVEC3 p, const FVEC3 q, const FVEC3 r);

/* The angle at p between the directions to q and r, from 0 to pi; pi when q or r is p. */
double g_vec3_angle(const VEC3 p, const VEC3 q, const VEC3 r);

/* The cotangent of the angle between a and b; 1e30 for parallel vectors. */
double g_vec3_ctg(const VEC3 a, const VEC3 b);

/* The circle through three consecutive points: its centre, and its radius as result. Points on one
 * line give the middle of the outer two and 0. */
double g_vec3_circle(VEC3 centre, const VEC3 *points);

void g_vec3_list_assign(VEC3 *dst, const VEC3 *src, int n);

/* ---- FVEC3 ---- */

ZL_INLINE double g_fvec3_skp(const FVEC3 a, const FVEC3 b)
{
    return (double)a[0] * b[0] + (double)a[1] * b[1] + (double)a[2] * b[2];
}

ZL_INLINE double g_fvec3_sqrabs(const FVEC3 v)
{
    return g_fvec3_skp(v, v);
}

ZL_INLINE float g_fvec3_abs(const FVEC3 v)
{
    return (float)sqrt(g_fvec3_sqrabs(v));
}

ZL_INLINE double g_fvec3_sqrdist(const FVEC3 a, const FVEC3 b)
{
    double x = (double)a[0] - b[0], y = (double)a[1] - b[1], z = (double)a[2] - b[2];
    return x * x + y * y + z * z;
}

ZL_INLINE float g_fvec3_dist(const FVEC3 a, const FVEC3 b)
{
    return (float)sqrt(g_fvec3_sqrdist(a, b));
}

ZL_INLINE int g_fvec3_cmp(const FVEC3 a, const FVEC3 b, float eps)
{
    return g_fvec3_sqrdist(a, b) < eps;
}

ZL_INLINE void g_swap_fvec3(FVEC3 a, FVEC3 b)
{
    for (int i = 0; i < 3; i++) {
        float kept = a[i];
        a[i] = b[i];
        b[i] = kept;
    }
}

int g_fvec3_normalize(FVEC3 v);
int g_fvec3_set_length(FVEC3 v, float len);

/* ---- VEC2 ---- */

ZL_INLINE double g_sqrabs2(double x, double y)
{
    return x * x + y * y;
}

ZL_INLINE double g_abs2(double x, double y)
{
    return sqrt(g_sqrabs2(x, y));
}

ZL_INLINE double g_vec2_skp(const VEC2 a, const VEC2 b)
{
    return a[0] * b[0] + a[1] * b[1];
}

ZL_INLINE double g_vec2_sqrabs(const VEC2 v)
{
    return g_sqrabs2(v[0], v[1]);
}

ZL_INLINE double g_vec2_abs(const VEC2 v)
{
    return g_abs2(v[0], v[1]);
}

ZL_INLINE double g_vec2_sqrdist(const VEC2 a, const VEC2 b)
{
    return g_sqrabs2(a[0] - b[0], a[1] - b[1]);
}

ZL_INLINE double g_vec2_dist(const VEC2 a, const VEC2 b)
{
    return sqrt(g_vec2_sqrdist(a, b));
}

ZL_INLINE double g_vec2_det(const VEC2 a, const VEC2 b)
{
    return a[0] * b[1] - a[1] * b[0];
}

/* (a - b) c */
ZL_INLINE double g_vec2_sub_skp(const VEC2 a, const VEC2 b, const VEC2 c)
{
    return (a[0] - b[0]) * c[0] + (a[1] - b[1]) * c[1];
}

/* Scale v to length 1 or len; a vector not longer than 1e-10 stays as it is and gives 0. */
int g_vec2_normalize(VEC2 v);
int g_vec2_set_length(VEC2 v, double len);

/* The unit vector to the right of the way from p to q. */
int g_vec2_get_normal(VEC2 n, const VEC2 p, const VEC2 q);

/* Turns v counter-clockwise by an angle in radians. */
void g_vec2_rotate(VEC2 out, const VEC2 v, double angle);

/* The angle from b to a, from -pi to pi: positive when b lies clockwise from a. */
double g_vec2_angle(const VEC2 a, const VEC2 b);

/* ---- VEC4 ----
 *
 * The functions ending in _sign use the product with the weights s: (1, 1, 1, 1) for the 3-sphere,
 * (-1, 1, 1, 1) for hyperbolic space. */

ZL_INLINE double g_vec4_skp(const VEC4 a, const VEC4 b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2] + a[3] * b[3];
}

ZL_INLINE double g_vec4_sqrabs(const VEC4 v)
{
    return g_vec4_skp(v, v);
}

ZL_INLINE double g_vec4_abs(const VEC4 v)
{
    return sqrt(g_vec4_sqrabs(v));
}

ZL_INLINE double g_vec4_skp_sign(const VEC4 a, const VEC4 b, const VEC4 s)
{
    return s[0] * a[0] * b[0] + s[1] * a[1] * b[1] + s[2] * a[2] * b[2] + s[3] * a[3] * b[3];
}

ZL_INLINE double g_vec4_sqrabs_sign(const VEC4 v, const VEC4 s)
{
    return g_vec4_skp_sign(v, v, s);
}

ZL_INLINE double g_vec4_abs_sign(const VEC4 v, const VEC4 s)
{
    return sqrt(g_vec4_sqrabs_sign(v, s));
}

ZL_INLINE double g_vec4_sqrdist(const VEC4 a, const VEC4 b)
{
    VEC4 way = {a[0] - b[0], a[1] - b[1], a[2] - b[2], a[3] - b[3]};
    return g_vec4_sqrabs(way);
}

ZL_INLINE double g_vec4_dist(const VEC4 a, const VEC4 b)
{
    return sqrt(g_vec4_sqrdist(a, b));
}

ZL_INLINE double g_vec4_sqrdist_sign(const VEC4 a, const VEC4 b, const VEC4 s)
{
    VEC4 way = {a[0] - b[0], a[1] - b[1], a[2] - b[2], a[3] - b[3]};
    return g_vec4_sqrabs_sign(way, s);
}

ZL_INLINE double g_vec4_dist_sign(const VEC4 a, const VEC4 b, const VEC4 s)
{
    return sqrt(g_vec4_sqrdist_sign(a, b, s));
}

ZL_INLINE void g_swap_vec4(VEC4 a, VEC4 b)
{
    for (int i = 0; i < 4; i++) {
        double kept = a[i];
        a[i] = b[i];
        b[i] = kept;
    }
}

/* As for VEC3. With weights, a vector without a real length above 1e-14 stays as it is and gives 0,
 * without a report. */
int g_vec4_normalize(VEC4 v);
int g_vec4_set_length(VEC4 v, double len);
int g_vec4_normalize_sign(VEC4 v, const VEC4 s);
int g_vec4_set_length_sign(VEC4 v, double len, const VEC4 s);

/* The angle at p between q - p and r - p; 0 when one of them has no length. */
double g_vec4_angle(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4 s);

/* The cotangent of the angle at p, a point of the 3-sphere or of hyperbolic space, between the
 * geodesics to q and r; 1e90 when they coincide. */
double g_vec4_ctg(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4 s);

void g_vec4_list_assign(VEC4 *dst, const VEC4 *src, int n);

ZL_END_C
#endif
