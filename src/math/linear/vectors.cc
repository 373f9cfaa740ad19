// Vectors: lengths, normals, angles and circles, and the reports about degenerate ones.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

#include "kernel/system/error.hh"
#include "math/linear/vec3.hh"
#include "zolpa/math/vectors.h"

using namespace zl;

namespace
{

constexpr double EPS = 1e-14;
constexpr float FEPS = 1e-7f;

// Answers whether there is a direction at all.
[[gnu::cold]] bool report_short_vector(const char *function, double squared_length)
{
    if (squared_length == 0) {
        fprintf(stderr, "%s: length of vector zero\n", function);
        return false;
    }
    fprintf(stderr, "%s: length of vector %g\n", function, squared_length);
    return true;
}

template <int size> void scale(double *v, double len, double old_length)
{
    for (int i = 0; i < size; i++) v[i] = v[i] * len / old_length;
}

template <int size>
int set_length(double *v, double squared_length, double len, const char *function)
{
    if (squared_length < EPS && !report_short_vector(function, squared_length)) return 0;
    scale<size>(v, len, std::sqrt(squared_length));
    return 1;
}

int scale_fvec3(FVEC3 v, float len, const char *function)
{
    double squared_length = g_fvec3_sqrabs(v);
    if (squared_length < FEPS && !report_short_vector(function, squared_length)) return 0;
    auto factor = static_cast<float>(len / std::sqrt(squared_length));
    for (int i = 0; i < 3; i++) v[i] *= factor;
    return 1;
}

const Vec3 east = {1, 0, 0}; // the direction of vectors that have none

} // namespace

int g_vec3_normalize(VEC3 v)
{
    return set_length<3>(v, g_vec3_sqrabs(v), 1, "g_vec3_normalize");
}

int g_vec3_set_length(VEC3 v, double len)
{
    return set_length<3>(v, g_vec3_sqrabs(v), len, "g_vec3_set_length");
}

int g_vec3_normalize_quietly(VEC3 v)
{
    double squared_length = g_vec3_sqrabs(v);
    if (squared_length == 0)
        east.copy_to(v);
    else
        scale<3>(v, 1, std::sqrt(squared_length));
    return squared_length >= EPS;
}

int g_vec3_get_normal(VEC3 n, const VEC3 a, const VEC3 b)
{
    Vec3 product = cross(a, b);
    double size = length(product);
    if (size == 0) {
        fprintf(stderr,
                "g_vec3_get_normal: length of crossprod zero\n"
                "   v = (%13.10f, %13.10f %13.10f)\n"
                "   w = (%13.10f, %13.10f %13.10f)\n",
                a[0], a[1], a[2], b[0], b[1], b[2]);
        product.copy_to(n);
        return 0;
    }
    if (size < EPS) fprintf(stderr, "g_vec3_get_normal: length of crossprod %g\n", size);
    (product / size).copy_to(n);
    return 1;
}

int g_vec3_get_normal_quietly(VEC3 n, const VEC3 a, const VEC3 b)
{
    Vec3 product = cross(a, b);
    double size = length(product);
    (size == 0 ? east : product / size).copy_to(n);
    return size != 0;
}

int g_vec3_get_normal_to_plane(VEC3 n, const VEC3 p, const VEC3 q, const VEC3 r)
{
    Vec3 normal;
    int found = g_vec3_get_normal(normal, Vec3(p) - q, Vec3(p) - r);
    if (!found)
        fprintf(stderr,
                "g_vec3_get_normal_to_plane: points colinear\n"
                "\tp = (%13.10f, %13.10f, %13.10f)\n"
                "\tq = (%13.10f, %13.10f, %13.10f)\n"
                "\tr = (%13.10f, %13.10f, %13.10f)\n"
                "\tnormal = (%13.10f, %13.10f, %13.10f)\n",
                p[0], p[1], p[2], q[0], q[1], q[2], r[0], r[1], r[2], normal[0], normal[1],
                normal[2]);
    normal.copy_to(n);
    return found;
}

int g_vec3_get_normal_to_plane_quietly(VEC3 n, const VEC3 p, const VEC3 q, const VEC3 r)
{
    return g_vec3_get_normal_quietly(n, Vec3(p) - q, Vec3(p) - r);
}

int g_dbl_normal_to_plane(VEC3 n, const FVEC3 p, const FVEC3 q, const FVEC3 r)
{
    Vec3 corner = {p[0], p[1], p[2]};
    int found =
        g_vec3_get_normal(n, corner - Vec3(q[0], q[1], q[2]), corner - Vec3(r[0], r[1], r[2]));
    if (!found)
        printf("g_dbl_normal_to_plane: points colinear\n"
               "     p = (%8.4f, %8.4f %8.4f)"
               "     q = (%8.4f, %8.4f %8.4f)"
               "     r = (%8.4f, %8.4f %8.4f)"
               "  normal = (%8.4f, %8.4f %8.4f)\n",
               p[0], p[1], p[2], q[0], q[1], q[2], r[0], r[1], r[2], n[0], n[1], n[2]);
    return found;
}

double g_vec3_angle(const VEC3 p, const VEC3 q, const VEC3 r)
{
    Vec3 to_q = Vec3(q) - p, to_r = Vec3(r) - p;
    double lengths = std::sqrt(dot(to_q, to_q) * dot(to_r, to_r));
    if (lengths == 0) {
        fprintf(stderr, "g_vec3_angle: length of vector(s) zero, angle := PI\n");
        return std::numbers::pi;
    }
    return std::acos(std::clamp(dot(to_q, to_r) / lengths, -1.0, 1.0));
}

double g_vec3_ctg(const VEC3 a, const VEC3 b)
{
    constexpr double parallel = 1e30, largest = 1e37;
    Vec3 product = cross(a, b);
    double size = length(product);
    if (size < 1e-10) {
        printf("g_vec3_ctg: angle=0, return ctg = %f\n"
               "cross = (%f, %f, %f)\n",
               parallel, product[0], product[1], product[2]);
        return parallel;
    }
    double cotangent = dot(a, b) / size;
    if (std::abs(cotangent) >= largest) error("g_vec3_ctg: out of range");
    return cotangent;
}

double g_vec3_circle(VEC3 centre, const VEC3 *points)
{
    Vec3 middle = points[1], a = points[0] - middle, b = points[2] - middle;
    double aa = dot(a, a), bb = dot(b, b), ab = dot(a, b);
    double twice_squared_area = 2 * (aa * bb - ab * ab);
    if (twice_squared_area < EPS) {
        ((Vec3(points[0]) + points[2]) / 2).copy_to(centre);
        return 0;
    }
    Vec3 to_centre = (aa * bb * (a + b) - ab * (bb * a + aa * b)) / twice_squared_area;
    (middle + to_centre).copy_to(centre);
    return length(to_centre);
}

void g_vec3_list_assign(VEC3 *dst, const VEC3 *src, int n)
{
    if (n > 0) memmove(dst, src, n * sizeof(VEC3));
}

int g_fvec3_normalize(FVEC3 v)
{
    return scale_fvec3(v, 1, "g_fvec3_normalize");
}

int g_fvec3_set_length(FVEC3 v, float len)
{
    return scale_fvec3(v, len, "g_fvec3_set_length");
}

int g_vec2_normalize(VEC2 v)
{
    return g_vec2_set_length(v, 1);
}

int g_vec2_set_length(VEC2 v, double len)
{
    double length = g_vec2_abs(v);
    if (!(length > 1e-10)) return 0;
    scale<2>(v, len, length);
    return 1;
}

int g_vec2_get_normal(VEC2 n, const VEC2 p, const VEC2 q)
{
    double x = q[1] - p[1], y = p[0] - q[0];
    n[0] = x;
    n[1] = y;
    return g_vec2_normalize(n);
}

void g_vec2_rotate(VEC2 out, const VEC2 v, double angle)
{
    double c = std::cos(angle), s = std::sin(angle), x = v[0], y = v[1];
    out[0] = c * x - s * y;
    out[1] = s * x + c * y;
}

double g_vec2_angle(const VEC2 a, const VEC2 b)
{
    return std::atan2(g_vec2_det(b, a), g_vec2_skp(a, b));
}

// Reports itself as g_dvec4_normalize.
int g_vec4_normalize(VEC4 v)
{
    return set_length<4>(v, g_vec4_sqrabs(v), 1, "g_dvec4_normalize");
}

int g_vec4_set_length(VEC4 v, double len)
{
    return set_length<4>(v, g_vec4_sqrabs(v), len, "g_vec4_set_length");
}

int g_vec4_normalize_sign(VEC4 v, const VEC4 s)
{
    return g_vec4_set_length_sign(v, 1, s);
}

int g_vec4_set_length_sign(VEC4 v, double len, const VEC4 s)
{
    double length = g_vec4_abs_sign(v, s);
    // With negative weights the length may be imaginary, that is, not a number.
    if (!(length >= EPS)) return 0;
    scale<4>(v, len, length);
    return 1;
}

double g_vec4_angle(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4 s)
{
    VEC4 to_q, to_r;
    for (int i = 0; i < 4; i++) {
        to_q[i] = q[i] - p[i];
        to_r[i] = r[i] - p[i];
    }
    double squared_lengths = g_vec4_sqrabs_sign(to_q, s) * g_vec4_sqrabs_sign(to_r, s);
    if (squared_lengths < EPS) {
        printf("g_vec4_angle: length of vector(s) below the tolerance, angle := 0\n"
               "\ttolerance = %g\n",
               EPS);
        return 0;
    }
    double cosine = g_vec4_skp_sign(to_q, to_r, s) / std::sqrt(squared_lengths);
    if (cosine + 1 < EPS) return std::numbers::pi;
    return std::acos(std::min(cosine, 1.0));
}

double g_vec4_ctg(const VEC4 p, const VEC4 q, const VEC4 r, const VEC4 s)
{
    VEC4 to_q, to_r;
    double along_q = s[0] * g_vec4_skp_sign(q, p, s), along_r = s[0] * g_vec4_skp_sign(r, p, s);
    for (int i = 0; i < 4; i++) {
        to_q[i] = q[i] - along_q * p[i];
        to_r[i] = r[i] - along_r * p[i];
    }
    double squared_lengths = g_vec4_sqrabs_sign(to_q, s) * g_vec4_sqrabs_sign(to_r, s);
    if (squared_lengths >= EPS) {
        double cosine = g_vec4_skp_sign(to_q, to_r, s) / std::sqrt(squared_lengths);
        double sine = std::sqrt(1 - cosine * cosine);
        // Rounding may lift the cosine of a zero angle above 1: then the sine is not a number.
        if (sine >= 1e-50) return cosine / sine;
    }
    printf("g_vec4_ctg: angle = 0, return ctg = 1.e90\n");
    return 1e90;
}

void g_vec4_list_assign(VEC4 *dst, const VEC4 *src, int n)
{
    if (n > 0) memmove(dst, src, n * sizeof(VEC4));
}
