// The shapes of boundary curves: building them, and moving the points of a surface back onto them.
#include <cmath>
#include <cstdio>
#include <numbers>

#include "geom2d/core/parts.hh"
#include "kernel/system/text.hh"
#include "zolpa/math.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

// ---- restrictions

bool zl::geom2d::set_restriction(BND_CURVE *curve, int kind, const double *data, int size)
{
    double *copy = nullptr;
    if (data && size > 0 && !resize_array(copy, 0, 0, size)) return false;
    if (copy) std::copy_n(data, size, copy);
    free_array(curve->restriction_data, curve->restriction_size);
    curve->restriction = kind;
    curve->restriction_size = copy ? size : 0;
    curve->restriction_data = copy;
    return true;
}

bool zl::geom2d::is_restricted_to(const BND_CURVE *curve, int kind)
{
    const int size = kind == BND_CIRCLE ? 7 : kind == BND_STRAIGHT ? 0 : 3;
    return curve->restriction == kind && curve->restriction_size == size &&
           (!size || curve->restriction_data);
}

// Whether a curve with this end rises along the axis.
static bool winds(const Circle &circle, const Vec3 &end)
{
    const double height = dot(end - circle.centre, circle.axis);
    const Vec3 across = end - circle.centre - height * circle.axis;
    const double eps = 1e-5 * circle.radius;
    return std::abs(height) > eps && std::abs(length(across) - circle.radius) <= eps;
}

bool zl::geom2d::is_helix(const BND_CURVE *curve)
{
    return is_restricted_to(curve, BND_CIRCLE) && curve->number_of_points > 1 &&
           winds(Circle(curve), point_at(curve->geom, curve->vertex[curve->number_of_points - 1]));
}

Vec3 zl::geom2d::plane_normal(const BND_CURVE *curve, const TRIANG2D *mesh)
{
    if (curve->number_of_points < 1) return {};
    const Vec3 origin = point_at(mesh, curve->vertex[0]);
    // The longest of the vectors that `measure` makes of the ways from the first point.
    auto longest = [&](auto measure) {
        Vec3 best;
        for (int i = 1; i < curve->number_of_points; i++) {
            const Vec3 v = measure(point_at(mesh, curve->vertex[i]) - origin);
            if (dot(v, v) > dot(best, best)) best = v;
        }
        return best;
    };
    const Vec3 chord = longest([](const Vec3 &way) { return way; });
    if (is_restricted_to(curve, BND_PLANE)) {
        const Vec3 normal = unit(curve->restriction_data);
        const Vec3 farthest = longest([&](const Vec3 &way) { return dot(way, normal) * normal; });
        if (normal != Vec3() && length(farthest) <= 1e-2 * length(chord)) return normal;
    }
    const Vec3 normal = longest([&](const Vec3 &way) { return cross(chord, way); });
    return length(normal) > 1e-8 * dot(chord, chord) ? unit(normal) : Vec3();
}

void zl::geom2d::great_circle_tangent(VEC4 tangent, const VEC3 direction, const VEC4 start)
{
    MATRIX44 frame;
    g_s3_matrix_trans2pnt(frame, start);
    g_s3_left2coord(tangent, frame, direction);
}

void zl::geom2d::great_circle_half_turn(MATRIX44 m, const BND_CURVE *curve, const VEC4 start)
{
    VEC4 tangent;
    great_circle_tangent(tangent, curve->restriction_data, start);
    g_s3_matrix_rotate(m, start, tangent);
}

/// Takes the restriction from the curve.
extern "C" void *bnd_curve_delete_restrict()
{
    ZL_RECEIVER(BND_CURVE);
    set_restriction(self, BND_NONE);
    return self.done();
}
ZL_METHOD(Bnd_Curve, "delete-restrict", bnd_curve_delete_restrict, changes);

// ---- moving points onto them

namespace
{

constexpr double near_enough = 1e-5; // in parts of the radius, which is 1 in the 3-sphere

// Onto the sphere around the centre; the points of a helix onto the cylinder around the axis.
bool restrict_to_circle(BND_CURVE *curve)
{
    if (!is_restricted_to(curve, BND_CIRCLE))
        return error("bnd_curve_circle_restrict: missing or wrong restriction data");
    const Circle circle(curve);
    const Vec3 axis = is_helix(curve) ? circle.axis : Vec3();
    for (int i = 0; i < curve->number_of_points; i++) {
        const Vec3 p = point_at(curve->geom, curve->vertex[i]);
        const Vec3 centre = circle.centre + dot(p - circle.centre, axis) * axis;
        const double distance = length(p - centre);
        if (distance <= near_enough * circle.radius) {
            printf("bnd_curve_circle_restrict: |p - mid| = %f?\n", distance);
            break;
        }
        if (std::abs(distance - circle.radius) <= near_enough * circle.radius) continue;
        const Vec3 moved = centre + circle.radius / distance * (p - centre);
        put_point(curve->geom, curve->vertex[i], moved);
        put_point(curve, i, moved);
    }
    return true;
}

bool restrict_to_line(const BND_CURVE *curve)
{
    if (curve->restriction_size)
        return error("bnd_curve_straight_restrict: found restriction data");
    TRIANG2D *mesh = curve->geom;
    const int last = curve->number_of_points - 1;
    const Vec3 start = point_at(mesh, curve->vertex[0]);
    Vec3 direction = point_at(mesh, curve->vertex[last]) - start;
    if (!g_vec3_normalize_quietly(direction)) {
        fprintf(stderr, "bnd_curve_restrict_send: skipping degenerated straight boundary\n");
        return true;
    }
    for (int i = 1; i < last; i++) {
        const double along = dot(direction, point_at(mesh, curve->vertex[i]) - start);
        put_point(mesh, curve->vertex[i], start + along * direction);
    }
    return true;
}

bool restrict_to_great_circle(const BND_CURVE *curve)
{
    if (!is_restricted_to(curve, BND_S3LINE))
        return error("bnd_curve_s3line_restrict: missing or wrong restriction data");
    VEC4 p, image;
    MATRIX44 half_turn;
    g_proj_stereo_inv(p, point_at(curve->geom, curve->vertex[0]));
    great_circle_half_turn(half_turn, curve, p);
    for (int i = 1; i < curve->number_of_points - 1; i++) {
        g_proj_stereo_inv(p, point_at(curve->geom, curve->vertex[i]));
        g_matrix44_mult_vec4_vec4(half_turn, p, image);
        if (g_vec4_sqrdist(p, image) <= near_enough * near_enough) continue;
        for (int k = 0; k < 4; k++) p[k] += image[k];
        Vec3 moved;
        if (g_vec4_normalize(p) && g_proj_stereo(moved, p))
            put_point(curve->geom, curve->vertex[i], moved);
    }
    return true;
}

} // namespace

/// Moves the points of the triangulation along this curve onto its circle, straight line or great
/// circle. Those of a planar curve stay. Returns the receiver, or NULL.
extern "C" void *bnd_curve_restrict_send()
{
    ZL_RECEIVER(BND_CURVE);
    if (!self->geom) return self.fail("bnd_curve_restrict_send: boundary geometry missing");
    if (!has_sound_vertices<BND_CURVE>(self)) return self.done(nullptr);
    if (!self->number_of_points) return self.done();
    switch (self->restriction) {
    case BND_CIRCLE:
        return self.done_if(restrict_to_circle(self));
    case BND_STRAIGHT:
        return self.done_if(restrict_to_line(self));
    case BND_S3LINE:
        return self.done_if(restrict_to_great_circle(self));
    default:
        return self.done();
    }
}
ZL_METHOD(Bnd_Curve, "restrict-send", bnd_curve_restrict_send, changes);

// ---- when the points of a curve move

bool zl::geom2d::keeps_restriction(const BND_CURVE *curve)
{
    const int last = curve->number_of_points - 1;
    if (last < 0) return true;
    const Vec3 start = point_at(curve, 0), end = point_at(curve, last);
    const double eps = 1e-4 * g_triang1d_get_length(points_of(curve));
    auto holds = [&](auto distance) {
        for (int i = 0; i <= last; i++)
            if (!(std::abs(distance(point_at(curve, i))) <= eps)) return false;
        return true;
    };
    if (curve->restriction == BND_STRAIGHT)
        return holds([&](const Vec3 &p) { return length(cross(p - start, unit(end - start))); });
    if (is_restricted_to(curve, BND_PLANE))
        return holds([&](const Vec3 &p) { return dot(p - start, unit(curve->restriction_data)); });
    if (!is_restricted_to(curve, BND_CIRCLE)) return true;
    const Circle circle(curve);
    const Vec3 axis = winds(circle, end) ? circle.axis : Vec3();
    return holds([&](const Vec3 &p) {
        const Vec3 way = p - circle.centre;
        return length(way - dot(way, axis) * axis) - circle.radius;
    });
}

void zl::geom2d::refit_restriction(BND_CURVE *curve)
{
    if (keeps_restriction(curve)) return;
    const Vec3 normal = curve->restriction == BND_PLANE ? plane_normal(curve, curve->geom) : Vec3();
    if (normal != Vec3()) set_restriction(curve, BND_PLANE, normal, 3);
    if (normal == Vec3() || !keeps_restriction(curve)) set_restriction(curve, BND_NONE);
}

namespace
{

Vec3 image_of_direction(const MATRIX44 m, const Vec3 &direction)
{
    Vec3 image;
    g_matrix44_mult_vec3_0(image, m, direction);
    return image;
}

bool are_near(double a, double b, double size)
{
    return std::abs(a - b) <= 1e-9 * size;
}

// Answers false when the map makes an ellipse of the circle, or an oblique helix of a helix.
bool map_circle(BND_CURVE *curve, const MATRIX44 m)
{
    const Circle circle(curve);
    const Vec3 u =
        unit(cross(circle.axis, std::abs(circle.axis[0]) < 0.5 ? Vec3(1, 0, 0) : Vec3(0, 1, 0)));
    const Vec3 a = image_of_direction(m, u);
    const Vec3 b = image_of_direction(m, cross(circle.axis, u));
    const Vec3 c = image_of_direction(m, circle.axis);
    const double scale = length(a);
    if (!(scale > 0) || !are_near(length(b), scale, scale) ||
        !are_near(dot(a, b), 0, scale * scale) || !are_near(dot(a, c), 0, scale * length(c)) ||
        !are_near(dot(b, c), 0, scale * length(c)))
        return false;
    const Vec3 axis = unit(cross(a, b));
    double *data = curve->restriction_data;
    g_matrix44_mult_vec3_1(data, m, data);
    (dot(axis, c) < 0 ? -axis : axis).copy_to(data + 3);
    data[6] = scale * circle.radius;
    return true;
}

// Rotations about the origin are motions of the 3-sphere as well, and turn the frames of its
// points.
bool map_great_circle(BND_CURVE *curve, const MATRIX44 m)
{
    for (int i = 0; i < 3; i++)
        for (int j = 0; j < 3; j++)
            if (m[i][3] || !are_near(dot(m[i], m[j]), i == j, 1)) return false;
    if (g_matrix44_det(m) < 0) return false;
    g_matrix44_mult_vec3_0(curve->restriction_data, m, curve->restriction_data);
    return true;
}

} // namespace

Vec3 zl::geom2d::image_of_normal(const MATRIX44 m, const Vec3 &normal)
{
    Vec3 image;
    for (int i = 0; i < 3; i++) image[i] = dot(cross(m[(i + 1) % 3], m[(i + 2) % 3]), normal);
    return unit(image);
}

// Lines and planes, and circles as long as they are round. Nothing is known of other restrictions.
extern "C" void *bnd_curve_follow_map(const MATRIX44 m)
{
    ZL_RECEIVER(BND_CURVE);
    bool follows = self->restriction == BND_STRAIGHT;
    if (is_restricted_to(self, BND_PLANE)) {
        const Vec3 old = self->restriction_data, normal = image_of_normal(m, old);
        const bool is_mirrored = dot(normal, image_of_direction(m, old)) < 0;
        (is_mirrored ? -normal : normal).copy_to(self->restriction_data);
        follows = normal != Vec3();
    } else if (is_restricted_to(self, BND_CIRCLE)) {
        follows = map_circle(self, m);
    } else if (is_restricted_to(self, BND_S3LINE)) {
        follows = map_great_circle(self, m);
    }
    if (!follows) set_restriction(self, BND_NONE);
    return self.done(send(self, "^follow-map", m));
}
ZL_METHOD(Bnd_Curve, "follow-map", bnd_curve_follow_map, 0);

// ---- building curves

namespace
{

constexpr double eps = 1e-6;

bool refuse(const char *problem, Place where = Place::here())
{
    return error(Report("bnd_curve_compute: %s", problem), where);
}

// at (t) is the point at t, from 0 to 1.
template <class At> void sample(BND_CURVE *curve, At at)
{
    const int last = curve->number_of_points - 1;
    for (int i = 0; i <= last; i++) put_point(curve, i, at(double(i) / last));
}

// In the vector of the caller.
bool normalize(double *normal, const char *name)
{
    if (std::abs(g_vec3_sqrabs(normal) - 1) <= eps) return true;
    fprintf(stderr, "bnd_curve_compute: normalizing %s\n", name);
    if (!(g_vec3_abs(normal) > eps)) return refuse("normal too short");
    unit(normal).copy_to(normal);
    return true;
}

bool compute_straight(BND_CURVE *curve, const Vec3 &start, const Vec3 &end)
{
    if (!(length(end - start) > eps)) return refuse("start/end point of straight are identical");
    sample(curve, [&](double t) { return start + t * (end - start); });
    return set_restriction(curve, BND_STRAIGHT);
}

bool compute_planar(BND_CURVE *curve, const Vec3 &start, const Vec3 &end, double *normal)
{
    if (!normalize(normal, "plane normal")) return false;
    Vec3 direction = end - start;
    if (!g_vec3_normalize_quietly(direction)) return refuse("can't normalize direction");
    if (std::abs(dot(direction, normal)) > eps) return refuse("normal not orthogonal to direction");
    return compute_straight(curve, start, end) &&
           (set_restriction(curve, BND_PLANE, normal, 3) ||
            refuse("can't allocate memory for planar restriction"));
}

// Counter-clockwise around the unit vector `axis`, and up by `rise` along it.
bool compute_arc(BND_CURVE *curve, const Vec3 &start, const Vec3 &end, const Vec3 &on_axis,
                 const Vec3 &axis, double rise)
{
    const Vec3 centre = on_axis + dot(axis, start - on_axis) * axis;
    Vec3 a = start - centre, b = end - centre;
    if (!(std::abs(dot(a, a) - dot(b, b)) < eps))
        return refuse("distance to midpoint differs for start/end point");
    const double radius = length(a);
    if (!(radius > eps)) return refuse("radius too small");
    a = a / radius;
    b = b / radius;
    if (std::abs(dot(axis, a)) >= eps || std::abs(dot(axis, b)) >= eps)
        return refuse("start/end point not in circle plane");
    const Vec3 across = cross(axis, a);
    double angle = length(start - end) < eps ? 0 : std::atan2(dot(b, across), dot(b, a));
    if (angle <= 0) angle += 2 * std::numbers::pi;
    sample(curve, [&](double t) {
        return centre + radius * (std::cos(t * angle) * a + std::sin(t * angle) * across) +
               t * rise * axis;
    });
    const double data[] = {centre[0], centre[1], centre[2], axis[0], axis[1], axis[2], radius};
    return set_restriction(curve, BND_CIRCLE, data, 7) || refuse("can't allocate restrict memory");
}

bool compute_helix(BND_CURVE *curve, const Vec3 &start, const Vec3 &end, const Vec3 &on_axis,
                   double *axis)
{
    if (!normalize(axis, "helix normal (axis direction)")) return false;
    const double rise = dot(axis, end - start);
    return compute_arc(curve, start, end - rise * Vec3(axis), on_axis, axis, rise);
}

bool compute_great_circle(BND_CURVE *curve, const VEC4 start, const VEC3 direction, double arc)
{
    if (!(std::abs(arc) > eps)) return refuse("S3Line length too small");
    if (std::abs(g_vec4_sqrabs(start) - 1) > eps || std::abs(g_vec3_sqrabs(direction) - 1) > eps)
        return refuse("S3Line start/direction have to be normalized");
    VEC4 tangent;
    great_circle_tangent(tangent, direction, start);
    sample(curve, [&](double t) {
        VEC4 p;
        for (int k = 0; k < 4; k++)
            p[k] = std::cos(t * arc) * start[k] + std::sin(t * arc) * tangent[k];
        Vec3 image;
        g_proj_stereo(image, p);
        return image;
    });
    return set_restriction(curve, BND_S3LINE, direction, 3) ||
           refuse("can't allocate restrict memory");
}

// The cubic with these ends and these derivatives there.
bool compute_spline(BND_CURVE *curve, const Vec3 &start, const Vec3 &end, const Vec3 &leaving,
                    const Vec3 &arriving)
{
    if (!(length(end - start) > eps)) return refuse("start and end point are identical");
    if (leaving == Vec3() || arriving == Vec3()) return refuse("tangent has zero length");
    sample(curve, [&](double t) {
        const double s = 1 - t;
        return s * s * ((1 + 2 * t) * start + t * leaving) +
               t * t * ((1 + 2 * s) * end - s * arriving);
    });
    if (g_triang1d_linear(points_of(curve))) {
        printf("bnd_curve_compute: Spline curve linear, Straight could be used\n");
        return set_restriction(curve, BND_STRAIGHT);
    }
    if (!g_triang1d_planar(points_of(curve))) return true;
    printf("bnd_curve_compute: Spline curve is planar\n");
    for (const Vec3 &tangent : {leaving, arriving}) {
        const Vec3 normal = cross(unit(end - start), unit(tangent));
        if (length(normal) >= eps) return set_restriction(curve, BND_PLANE, unit(normal), 3);
    }
    return refuse("can't compute normal for planar spline?");
}

} // namespace

/// Gives the curve `number` points from `start` to `end`, and the restriction that belongs to them.
/// C programs leave out the arguments that a kind does not take; C++ passes NULL and 0.0.
///
/// - BND_STRAIGHT: a segment.
/// - BND_PLANE: a segment that may bend in the plane with the normal `first`.
/// - BND_CIRCLE and BND_HELIX: counter-clockwise around the axis through `first` with the direction
///   `second`; once round when the ends lie above each other.
/// - BND_SPLINE: the cubic with the derivatives `first` and `second` at its ends.
/// - BND_S3LINE: the stereographic image of an arc of length `arc` that leaves `start`, a VEC4 of
///   the 3-sphere, in the unit direction `end`.
///
/// Normals and axes are scaled to length 1 in place. Returns the receiver, or NULL.
extern "C" void *bnd_curve_compute(int kind, const double *start, const double *end, int number,
                                   double *first, double *second, double arc)
{
    ZL_RECEIVER(BND_CURVE);
    if (number < 2) return self.fail("bnd_curve_compute: less than 2 points");
    if (self->max_number_of_points < number && !send(self, "list-alloc", number))
        return self.fail("bnd_curve_compute: can't allocate memory");
    self->number_of_points = number;
    send(self, "delete-restrict");
    switch (kind) {
    case BND_STRAIGHT:
        return self.done_if(compute_straight(self, start, end));
    case BND_PLANE:
        return self.done_if(compute_planar(self, start, end, first));
    case BND_CIRCLE:
        return self.done_if(normalize(second, "circle normal (axis direction)") &&
                            compute_arc(self, start, end, first, second, 0));
    case BND_HELIX:
        return self.done_if(compute_helix(self, start, end, first, second));
    case BND_SPLINE:
        return self.done_if(compute_spline(self, start, end, first, second));
    case BND_S3LINE:
        return self.done_if(compute_great_circle(self, start, end, arc));
    case BND_S3PLANE:
        fprintf(stderr, "bnd_curve_compute: S3Plane not yet implemented!\n");
        break;
    default:
        fprintf(stderr, "bnd_curve_compute: type %d unknown\n", kind);
    }
    return self.done(nullptr);
}
ZL_METHOD(Bnd_Curve, "compute", bnd_curve_compute, changes);
