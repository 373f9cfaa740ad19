// Normals of triangulated surfaces: of the triangles, of the points with the triangles weighted by
// their angles, and as lines in the picture.
#include <cmath>
#include <cstdio>
#include <numbers>

#include "devices/common/device_state.hh"
#include "triang/topology/links.hh"
#include "widgets/display_panel.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Corners {
    Vec3 p[3];

    Corners(const TRIANG2D *mesh, int e)
    {
        for (int k = 0; k < 3; k++) p[k] = point_at(mesh, mesh->vertex[e][k]);
    }
    // At right angles to the triangle, and twice as long as its area.
    Vec3 normal() const { return cross(p[1] - p[0], p[2] - p[0]); }
};

void report_degenerate(const Corners &triangle, int e)
{
    const Vec3 v = triangle.p[1] - triangle.p[0], w = triangle.p[2] - triangle.p[0];
    fprintf(stderr, "triang2d_get_triangle_normals: triangle %d is degenerated\n", e);
    fprintf(stderr, "\tv = (%f, %f, %f)\n", v[0], v[1], v[2]);
    fprintf(stderr, "\tw = (%f, %f, %f)\n", w[0], w[1], w[2]);
}

void get_triangle_normals(const TRIANG2D *mesh, VEC3 *normals)
{
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const Corners triangle(mesh, e);
        const Vec3 normal = triangle.normal();
        const bool sound = dot(normal, normal) > 0;
        if (!sound) report_degenerate(triangle, e);
        (sound ? unit(normal) : Vec3(1, 0, 0)).copy_to(normals[e]);
    }
}

// From 0 to pi, by its cotangent.
double angle(double cotangent)
{
    return std::numbers::pi / 2 - std::atan(cotangent);
}

void add_weighted_normals(const TRIANG2D *mesh, VEC3 *normals)
{
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const auto [p] = Corners(mesh, e);
        const Vec3 a = p[1] - p[0], b = p[2] - p[0], c = p[2] - p[1];
        const Vec3 normal = cross(a, b);
        const double size = length(normal);
        if (!(size > 0)) continue;
        const double first = angle(dot(a, b) / size), second = angle(-dot(a, c) / size);
        const double angles[] = {first, second, std::numbers::pi - first - second};
        for (int k = 0; k < 3; k++) {
            double *sum = normals[mesh->vertex[e][k]];
            for (int i = 0; i < 3; i++) sum[i] += angles[k] / size * normal[i];
        }
    }
}

// The caller's array, or a new one for him to free, with all entries 0.
VEC3 *prepare(VEC3 *normals, int count)
{
    if (!normals) normals = vec3_alloc(count);
    if (normals) std::fill(normals[0], normals[count], 0);
    return normals;
}

} // namespace

/// Writes the unit normal of each triangle to `normals`, which has `max_number_of_elements`
/// entries. For NULL the array is allocated, and the caller releases it with `vec3_free`. Returns
/// the array, or NULL.
extern "C" void *triang2d_get_triangle_normals(VEC3 *normals)
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->max_number_of_elements) return self.done(normals);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    normals = prepare(normals, self->max_number_of_elements);
    if (!normals) return self.fail("get_triangle_normals: can't allocate memory for normals");
    get_triangle_normals(self, normals);
    return self.done(normals);
}
ZL_METHOD(Triang2d, "get-triangle-normals", triang2d_get_triangle_normals, METHOD_UPDATES);

/// Writes a unit normal for each point, a weighted mean over its triangles, to `normals`, which has
/// `max_number_of_points` entries. For NULL the array is allocated, and the caller releases it with
/// `vec3_free`. Returns the array, or NULL.
extern "C" void *triang2d_get_vertex_wnormals(VEC3 *normals)
{
    ZL_RECEIVER(TRIANG2D);
    if (!self->max_number_of_points) return self.done(normals);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    normals = prepare(normals, self->max_number_of_points);
    if (!normals) return self.fail("get_vertex_wnormals: can't allocate memory for normals");
    add_weighted_normals(self, normals);
    for (int i = 0; i < self->number_of_points; i++) g_vec3_normalize_quietly(normals[i]);
    return self.done(normals);
}
ZL_METHOD(Triang2d, "get-vertex-wnormals", triang2d_get_vertex_wnormals, METHOD_UPDATES);

// ---- in the picture

/// Draws each triangle's normal as a red line of the given length from its centre.
extern "C" void *triang2d_draw_normals(const double *line_length)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    GRAPHICDEVICE *device = graphic_device();
    if (!device || !is_readable<TRIANG2D>(self)) return self.done(nullptr);
    VEC3 red = {1, 0, 0}, white = {1, 1, 1};
    device->attribute(G_MODE_SET, G_LINE_COLOR, red);
    for (int e = 0; e < self->number_of_elements; e++) {
        const Corners triangle(self, e);
        const Vec3 centre = 0.33333333 * (triangle.p[0] + triangle.p[1] + triangle.p[2]);
        const Vec3 normal = unit(triangle.normal());
        if (normal == Vec3()) printf("Normal is of zero length!");
        device->move(centre);
        device->draw(centre + *line_length * normal);
    }
    device->attribute(G_MODE_SET, G_LINE_COLOR, white);
    return self.done();
}
ZL_METHOD(Triang2d, "draw-normals", triang2d_draw_normals, METHOD_UPDATES);

/// Displays the surface with its triangles' normals. A ruler sets their length.
extern "C" void *triang2d_draw_normals_disp()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    if (!self->z) return self.fail("Z-Component must be different from NIL");
    static double line_length = 0.1;
    show_panel(triang2d_draw_normals_disp,
               [] { return Panel{send(Ruler, "new-instance", &line_length, "length", dfDouble)}; });
    const bool drawn = send(self, "display") && send(self, "draw-normals", &line_length);
    return self.done_if(drawn);
}
ZL_METHOD(Triang2d, "draw-normals-disp", triang2d_draw_normals_disp, METHOD_UPDATES);
