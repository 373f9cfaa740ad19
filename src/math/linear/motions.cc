// Motions: reflections, rotations and translations of Euclidean, spherical and hyperbolic space.
//
// Most of them are made at the origin and then carried to where they belong: m = T^-1 A T, where T
// moves the given point to the origin.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "math/linear/vec3.hh"
#include "zolpa/math/geometries.h"
#include "zolpa/math/matrices.h"
#include "zolpa/math/vectors.h"

using namespace zl;

namespace
{

// The motions at the origin turn or reflect three coordinates: the first three for R3, the last
// three for S3 and H3.
constexpr int in_r3 = 0, in_r4 = 1;

// Rotation about a unit axis, counter-clockwise for those who look against it.
void set_rotation(MATRIX44 m, int first, const VEC3 axis, double angle)
{
    double c = std::cos(angle), s = std::sin(angle);
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) {
        int j = (i + 1) % 3, k = (i + 2) % 3;
        m[first + i][first + i] = c + (1 - c) * axis[i] * axis[i];
        m[first + i][first + j] = (1 - c) * axis[i] * axis[j] - s * axis[k];
        m[first + i][first + k] = (1 - c) * axis[i] * axis[k] + s * axis[j];
    }
}

// Reflection in the plane with a unit normal; the identity for the normal 0.
void set_mirror(MATRIX44 m, int first, const VEC3 normal)
{
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) m[first + i][first + j] -= 2 * normal[i] * normal[j];
}

// Gives a motion of R3 the translation that leaves a point where it is.
void keep_fixed(MATRIX44 m, const VEC3 point)
{
    VEC3 image;
    g_matrix44_mult_vec3_0(image, m, point);
    for (int i = 0; i < 3; i++) m[i][3] = point[i] - image[i];
}

void rotate_about_line(VEC3 out, const VEC3 line[2], double angle, const VEC3 point)
{
    MATRIX44 m;
    g_line_rotate(line, angle, m);
    g_matrix44_mult_vec3_1(out, m, point);
}

// m := back a there
void conjugate(MATRIX44 m, const MATRIX44 back, const MATRIX44 a, const MATRIX44 there)
{
    MATRIX44 half;
    g_matrix44_mult(half, a, there);
    g_matrix44_mult(m, back, half);
}

void conjugate_transposed(MATRIX44 m, const MATRIX44 a, const MATRIX44 there)
{
    MATRIX44 back;
    g_matrix44_transp(there, back);
    conjugate(m, back, a, there);
}

} // namespace

// ---- R3

int g_translate(const VEC3 v, MATRIX44 m)
{
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) m[i][3] = v[i];
    return 1;
}

int g_point_reflect(const VEC3 c, MATRIX44 m)
{
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++) m[i][i] = -1;
    keep_fixed(m, c);
    return 1;
}

int g_line_reflect(const VEC3 line[2], MATRIX44 m)
{
    Vec3 d = Vec3(line[0]) - line[1];
    g_matrix44_set_identity(m);
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++) m[i][j] = 2 * d[i] * d[j] / dot(d, d) - (i == j);
    keep_fixed(m, line[0]);
    return 1;
}

int g_plane_reflect(const VEC3 plane[3], MATRIX44 m)
{
    Vec3 normal = cross(Vec3(plane[0]) - plane[1], Vec3(plane[0]) - plane[2]);
    g_vec3_normalize(normal);
    set_mirror(m, in_r3, normal);
    keep_fixed(m, plane[0]);
    return 1;
}

int g_line_rotate(const VEC3 line[2], double angle, MATRIX44 m)
{
    Vec3 axis = Vec3(line[1]) - line[0];
    g_vec3_normalize(axis);
    set_rotation(m, in_r3, axis, angle);
    keep_fixed(m, line[0]);
    return 1;
}

int g_line_rotate_sc(const VEC3 line[2], double sine, double cosine, MATRIX44 m)
{
    return g_line_rotate(line, std::atan2(sine, cosine), m);
}

int g_circle(const VEC3 c, const VEC3 n, const VEC3 a, const VEC3 b, double t, VEC3 out)
{
    double angle = 2 * std::numbers::pi;
    if (g_vec3_sqrdist(a, b) >= 1e-10) {
        Vec3 turning_axis = cross(Vec3(a) - c, Vec3(b) - c);
        double shorter_way = g_vec3_angle(c, a, b);
        angle = dot(n, turning_axis) < 0 ? angle - shorter_way : shorter_way;
    }
    if (std::abs(1 - t) < 1e-10) {
        std::copy_n(b, 3, out);
    } else if (std::abs(t) < 1e-10) {
        std::copy_n(a, 3, out);
    } else {
        const VEC3 axis[2] = {{c[0], c[1], c[2]}, {c[0] + n[0], c[1] + n[1], c[2] + n[2]}};
        rotate_about_line(out, axis, t * angle, a);
    }
    return 1;
}

int g_helix(const VEC3 a, const VEC3 b, const VEC3 p, const VEC3 q, double t, VEC3 out)
{
    Vec3 way = Vec3(b) - a, wing0 = Vec3(p) - a, wing1 = Vec3(q) - b;
    if (dot(way, way) < 1e-10) {
        printf("g_helix: warning: axis has no length\n");
        return 0;
    }
    double squared0 = dot(wing0, wing0), squared1 = dot(wing1, wing1);
    if (squared0 < 1e-10 || squared1 < 1e-10) {
        printf("g_helix: error, wings of zero length occurred\n");
        return 0;
    }
    if (std::abs(squared0 - squared1) > squared1 / 100)
        printf("g_helix: warning: wings have different length\n");

    double angle = g_vec3_angle(a, p, q - way);
    if (dot(way, cross(wing0, wing1)) < 0) angle = -angle;
    if (std::abs(1 - t) < 1e-10) {
        std::copy_n(q, 3, out);
    } else if (std::abs(t) < 1e-10) {
        std::copy_n(p, 3, out);
    } else {
        const VEC3 axis[2] = {{a[0], a[1], a[2]}, {b[0], b[1], b[2]}};
        rotate_about_line(out, axis, t * angle, p);
        for (int i = 0; i < 3; i++) out[i] += t * way[i];
    }
    return 1;
}

// ---- S3: the matrices are orthogonal, so that the transpose is the inverse

// Multiplies quaternions by the conjugate of q from the right.
VEC4 *g_s3_matrix_trans2orig(MATRIX44 m, const VEC4 q)
{
    const MATRIX44 product = {{q[0], q[1], q[2], q[3]},
                              {-q[1], q[0], -q[3], q[2]},
                              {-q[2], q[3], q[0], -q[1]},
                              {-q[3], -q[2], q[1], q[0]}};
    g_matrix44_assign(product, m);
    return m;
}

void g_s3_matrix_trans2pnt(MATRIX44 m, const VEC4 q)
{
    g_matrix44_transp(g_s3_matrix_trans2orig(m, q), m);
}

void g_s3_matrix_trans(MATRIX44 m, const VEC4 q, const VEC4 r)
{
    MATRIX44 to_origin, to_r;
    g_s3_matrix_trans2orig(to_origin, q);
    g_s3_matrix_trans2pnt(to_r, r);
    g_matrix44_mult(m, to_r, to_origin);
}

void g_s3_matrix_rot3(MATRIX44 m, const VEC4 v)
{
    g_matrix44_set_identity(m);
    double squared_length = g_vec3_sqrabs(v + 1);
    if (squared_length <= 1e-10) return;
    double length = std::sqrt(squared_length);
    double x = v[1] / length, y = v[2] / length, z = v[3] / length, off_axis = g_sqrabs2(y, z);
    if (off_axis <= 1e-10) return;
    double s = (1 - x) / off_axis;
    const MATRIX33 rotation = {
        {x, y, z}, {-y, x + z * z * s, -y * z * s}, {-z, -y * z * s, x + y * y * s}};
    for (int i = 0; i < 3; i++) std::copy_n(rotation[i], 3, m[i + 1] + 1);
}

void g_s3_matrix_rot2(MATRIX44 m, const VEC4 v)
{
    g_matrix44_set_identity(m);
    if (g_sqrabs2(v[2], v[3]) <= 1e-10) return;
    double length = g_abs2(v[2], v[3]);
    m[2][2] = m[3][3] = v[2] / length;
    m[2][3] = v[3] / length;
    m[3][2] = -m[2][3];
}

// The motion that takes p to the origin, and q into the plane of the first two coordinates.
static void lay_into_plane(MATRIX44 m, const VEC4 p, const VEC4 q)
{
    MATRIX44 turn;
    VEC4 moved;
    g_s3_matrix_trans2orig(m, p);
    g_matrix44_mult_vec4_vec4(m, q, moved);
    g_s3_matrix_rot3(turn, moved);
    g_matrix44_mult(m, turn, m);
}

void g_s3_matrix_rotate(MATRIX44 m, const VEC4 p, const VEC4 q)
{
    const MATRIX44 half_turn = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 0, 0, -1}};
    MATRIX44 there;
    lay_into_plane(there, p, q);
    conjugate_transposed(m, half_turn, there);
}

void g_s3_matrix_reflect(MATRIX44 m, const VEC4 p, const VEC4 q, const VEC4 r)
{
    const MATRIX44 mirror = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, -1}};
    MATRIX44 there, turn;
    VEC4 moved;
    lay_into_plane(there, p, q);
    g_matrix44_mult_vec4_vec4(there, r, moved);
    g_s3_matrix_rot2(turn, moved);
    g_matrix44_mult(there, turn, there);
    conjugate_transposed(m, mirror, there);
}

void g_s3_left2coord(VEC4 out, const MATRIX44 m, const VEC3 v)
{
    const VEC4 tangent = {0, v[0], v[1], v[2]};
    g_matrix44_mult_vec4_vec4(m, tangent, out);
}

void g_s3_coord2left(VEC3 out, const MATRIX44 m, const VEC4 v)
{
    VEC4 tangent;
    g_matrix44_mult_vec4_vec4(m, v, tangent);
    if (tangent[0] > 1e-10) fprintf(stderr, "g_s3_coord2left: vector was not parallel\n");
    std::copy_n(tangent + 1, 3, out);
}

// ---- H3

namespace
{

const VEC4 sign = {-1, 1, 1, 1};

constexpr double closest = 1e-10;

// The difference of close points is exact, where the distance computed from their product is not.
bool coincide(const VEC4 a, const VEC4 b)
{
    return std::abs(g_vec4_sqrdist_sign(a, b, sign)) < closest * closest;
}

bool at_origin(const VEC4 q)
{
    return g_vec3_sqrabs(q + 1) < closest * closest;
}

// The translation that moves the origin to q, or with way -1 moves q to the origin. For the
// distance d and the direction e it has the entries cosh d, sinh d e and 1 + (cosh d - 1) e e; the
// last three coordinates of q are sinh d e.
void set_boost(MATRIX44 m, const VEC4 q, int way)
{
    double hyperbolic_cosine = std::sqrt(1 + g_vec3_sqrabs(q + 1));
    m[0][0] = hyperbolic_cosine;
    for (int i = 1; i < 4; i++) {
        m[0][i] = m[i][0] = way * q[i];
        for (int j = 1; j < 4; j++) m[i][j] = (i == j) + q[i] * q[j] / (hyperbolic_cosine + 1);
    }
}

int translate_origin(MATRIX44 m, const VEC4 q, int way)
{
    g_matrix44_set_identity(m);
    if (at_origin(q)) return 0;
    set_boost(m, q, way);
    return 1;
}

int refuse(MATRIX44 m)
{
    g_matrix44_set_identity(m);
    return 0;
}

// Moves a point along with p, when p goes to the origin.
void move_with(const VEC4 p, VEC4 point)
{
    MATRIX44 there;
    set_boost(there, p, -1);
    g_matrix44_mult_vec4(there, point);
}

// Carries a motion from the origin to p.
void carry_to(const VEC4 p, MATRIX44 m)
{
    MATRIX44 there, back;
    set_boost(there, p, -1);
    set_boost(back, p, 1);
    conjugate(m, back, m, there);
}

} // namespace

double g_h3_dist(const VEC4 a, const VEC4 b)
{
    double c = std::abs(g_vec4_skp_sign(a, b, sign));
    // For close points c c - 1 is mostly rounding error; the constant turns it into a steady 1e-5.
    return c <= 1 ? std::acos(c) : std::log(c + std::sqrt(c * c - 0.9999999999));
}

int g_h3_tangent(VEC4 t, const VEC4 p, const VEC4 q)
{
    double product = g_vec4_skp_sign(p, q, sign);
    for (int i = 0; i < 4; i++) t[i] = product * p[i] + q[i];
    return g_vec4_normalize_sign(t, sign);
}

int g_h3_matrix_trans2pnt(MATRIX44 m, const VEC4 q)
{
    return translate_origin(m, q, 1);
}

int g_h3_matrix_trans2orig(MATRIX44 m, const VEC4 q)
{
    return translate_origin(m, q, -1);
}

int g_h3_matrix_trans(MATRIX44 m, const VEC4 q, VEC4 r)
{
    if (coincide(q, r)) return refuse(m);
    move_with(q, r);
    int result = g_h3_matrix_trans2pnt(m, r);
    carry_to(q, m);
    return result;
}

int g_h3_matrix_rotate_orig(MATRIX44 m, const VEC4 q, double angle)
{
    if (at_origin(q)) return refuse(m);
    set_rotation(m, in_r4, unit(q + 1), -angle * std::numbers::pi / 180);
    return 1;
}

int g_h3_matrix_rotate(MATRIX44 m, const VEC4 p, VEC4 q, double angle)
{
    if (coincide(p, q)) return refuse(m);
    move_with(p, q);
    int result = g_h3_matrix_rotate_orig(m, q, angle);
    carry_to(p, m);
    return result;
}

int g_h3_matrix_reflect_orig(MATRIX44 m, const VEC4 q, const VEC4 r)
{
    if (at_origin(q) || at_origin(r)) return refuse(m);
    Vec3 normal = cross(unit(q + 1), unit(r + 1));
    int result = g_vec3_normalize(normal);
    set_mirror(m, in_r4, normal);
    return result;
}

int g_h3_matrix_reflect(MATRIX44 m, const VEC4 p, VEC4 q, VEC4 r)
{
    if (coincide(p, q) || coincide(p, r) || coincide(q, r)) return refuse(m);
    move_with(p, q);
    move_with(p, r);
    int result = g_h3_matrix_reflect_orig(m, q, r);
    carry_to(p, m);
    return result;
}

int g_h3_matrix_invert(MATRIX44 m, const VEC4 p)
{
    g_matrix44_set_identity(m);
    for (int i = 1; i < 4; i++) m[i][i] = -1;
    if (at_origin(p)) return 0;
    carry_to(p, m);
    return 1;
}
