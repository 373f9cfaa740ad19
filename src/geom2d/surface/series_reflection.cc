// The reflected copy of a time series. Its boundary moves with a surface, so every step has a
// mirror of its own, which is found from a boundary curve.
#include <optional>

#include "geom2d/surface/surface.hh"
#include "math/linear/mirror.hh"
#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;

namespace
{

// A motion of R3 as "reflect" takes it, or the points that "reflect-non-linear" takes.
struct Mirror {
    int kind = 0; // of a non-linear one
    Vec3 points[3] = {};
    MATRIX44 matrix = {};
    int orientation = 0;

    const VEC3 *corners() const { return &points[0].v; }
    INSTANCE *image_of(INSTANCE *object) const
    {
        return kind ? send(object, "reflect-non-linear", kind, corners())
                    : send(object, "reflect", &matrix[0][0], orientation);
    }
};

std::nullopt_t give_up(const char *reason)
{
    printf("timestep_reflect: %s\n                  .... step not reflected\n", reason);
    return std::nullopt;
}

std::nullopt_t too_few_points()
{
    return give_up("not enough bnd_curve points");
}

// `make` is one of the functions that make a matrix from points.
std::optional<Mirror> motion(auto make, int orientation, Vec3 a, Vec3 b = {}, Vec3 c = {})
{
    Mirror mirror = {.points = {a, b, c}, .orientation = orientation};
    const bool is_found = make(mirror.corners(), mirror.matrix);
    return is_found ? std::optional(mirror) : give_up("the points span no line or plane");
}

// The ends of a curve are left out where it has enough other points: they belong to other curves,
// too, and may not keep to this one's plane or line.
std::optional<Mirror> plane_of(const BND_CURVE *curve)
{
    const int n = curve->number_of_points;
    auto at = [=](int i) { return point_at(curve, i); };
    if (!is_restricted_to(curve, BND_PLANE) || n < 1) {
        if (n < 3) return too_few_points();
        return n < 5 ? motion(reflect_at_plane, -1, at(0), at(1), at(2))
                     : motion(reflect_at_plane, -1, at(1), at(n / 3 + 1), at(2 * n / 3 + 1));
    }
    const Vec3 normal = curve->restriction_data;
    const int skipped = n > 2;
    double offset = 0;
    for (int i = skipped; i < n - skipped; i++) offset += dot(normal, at(i)) / (n - 2 * skipped);
    Mirror mirror = {.orientation = -1};
    g_matrix44_set_identity(mirror.matrix);
    for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) mirror.matrix[i][j] -= 2 * normal[i] * normal[j];
        mirror.matrix[i][3] = 2 * offset * normal[i];
    }
    return mirror;
}

std::optional<Mirror> line_of(const BND_CURVE *curve)
{
    const int n = curve->number_of_points, skipped = n >= 4;
    if (n < 2) return too_few_points();
    return motion(reflect_at_line, -2, point_at(curve, skipped), point_at(curve, n - 1 - skipped));
}

std::optional<Mirror> great_circle_of(const BND_CURVE *curve, int kind)
{
    if (!is_restricted_to(curve, BND_S3LINE))
        return give_up("S3Line reflection not yet implemented");
    if (curve->number_of_points < 1) return too_few_points();
    Mirror mirror = {kind, {point_at(curve, 0)}};
    VEC4 start, tangent;
    g_proj_stereo_inv(start, mirror.points[0]);
    great_circle_tangent(tangent, curve->restriction_data, start);
    g_proj_stereo(mirror.points[1], tangent);
    return mirror;
}

// The far end of another curve at a corner.
std::optional<Vec3> beyond(const GEOM2D *grid, const BND_CURVE *curve, const Vec3 &corner)
{
    for (const BND_CURVE *other : active_curves_of(grid)) {
        if (other == curve || other->number_of_points < 1) continue;
        const Vec3 first = point_at(other, 0), last = point_at(other, other->number_of_points - 1);
        if (first == corner || last == corner) return first == corner ? last : first;
    }
    return std::nullopt;
}

std::optional<Mirror> at_corner(const GEOM2D *grid, const BND_CURVE *curve, int kind, int end)
{
    const int n = curve->number_of_points, index = end < 0 ? 0 : n - 1;
    if (n < 1) return too_few_points();
    if (end != -1 && end != 1)
        return give_up("no beginning or end of bnd\n                  for point reflection");
    const Vec3 corner = point_at(curve, index);
    if (kind & REFLECT_POINT)
        return motion([](const VEC3 *p, MATRIX44 m) { return g_point_reflect(*p, m); }, 2, corner);
    if (kind & REFLECT_NORMAL) {
        GEOM2D *owner = as_geom2d(curve->geom);
        if (owner && has_sound_vertices(curve) && update_normals(owner))
            return motion(reflect_at_line, 1, corner, corner + owner->normal[curve->vertex[index]]);
        error("timestep_reflect: normal reflection only allowedif boundary belongs to a Geom2d "
              "instance");
        return std::nullopt;
    }
    if (kind & REFLECT_H3_POINT) return Mirror{kind, {corner}};
    const Vec3 other_end = point_at(curve, n - 1 - index);
    return Mirror{
        kind, {corner, point_at(curve, n / 2), beyond(grid, curve, corner).value_or(other_end)}};
}

std::optional<Mirror> find_mirror(const GEOM2D *grid, int kind, int index, int end)
{
    const BND_CURVE *curve =
        grid && index >= 0 && index < curve_count(grid) ? curve_at(grid, index) : nullptr;
    if (!curve) return too_few_points();
    if (kind & REFLECT_PLANE) return plane_of(curve);
    if (kind & REFLECT_LINE) return line_of(curve);
    if (kind & (REFLECT_POINT | REFLECT_NORMAL | REFLECT_H3_POINT))
        return at_corner(grid, curve, kind, end);
    if (kind & REFLECT_S3_LINE) return great_circle_of(curve, kind);
    if (kind & REFLECT_S3_PLANE) return at_corner(grid, curve, kind, end);
    const int n = curve->number_of_points;
    if (n < 3) return too_few_points();
    if (!kind) return give_up("no kind of reflection");
    return Mirror{kind,
                  {point_at(curve, 0), point_at(curve, n < 5 ? 1 : (n - 1) / 3),
                   point_at(curve, n < 5 ? 2 : (n - 1) / 2)}};
}

bool reflect_objects(TIMESTEP *step, const Mirror &mirror)
{
    const bool has_one = step->pre_object == step->post_object;
    for (INSTANCE **place : {&step->pre_object, &step->post_object}) {
        if (!*place) continue;
        INSTANCE *image = mirror.image_of(*place);
        if (!image) return false;
        send(std::exchange(*place, image), "delete");
        if (has_one) return refer(step->post_object, image), true;
    }
    return true;
}

} // namespace

/// Returns a new series with the reflected objects of this one, or NULL. The caller owns it. The
/// mirror of each step is of the REFLECT_ kind, at boundary curve number `curve` of the grid in the
/// matching step of `geometry`. Reflections at a corner take the curve's first point for an `end`
/// of -1, and its last for 1. A step whose curve gives no mirror shares its objects, with a
/// message.
extern "C" void *timestep_reflect(const TIMESTEP *geometry, int kind, int curve, int end)
{
    ZL_RECEIVER(TIMESTEP);
    if (!g_has_superclass(geometry, TimeStep)) return self.fail("timestep_reflect: no geometry");
    TIMESTEP *image = send(self, "softcopy", nullptr);
    for (TIMESTEP *step = image; step; step = time::later(step)) {
        const GEOM2D *grid = geometry ? as_geom2d(geometry->pre_object) : nullptr;
        const std::optional<Mirror> mirror = find_mirror(grid, kind, curve, end);
        if (mirror && !reflect_objects(step, *mirror)) {
            send(image, "delete");
            return self.fail("could not create reflected obj");
        }
        if (geometry) geometry = time::later(geometry);
    }
    return self.done(image);
}
ZL_PROJECT_METHOD("surface", TimeStep, "reflect", timestep_reflect, METHOD_UPDATES);
