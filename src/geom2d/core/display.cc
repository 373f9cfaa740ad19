// Discrete surfaces in the picture: the triangles, their normals, the boundary curves and the
// parameter lines.
#include <cstdio>

#include "devices/common/device_state.hh"
#include "geom2d/core/parts.hh"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

// ---- normals

namespace
{

// A surface that is continued across a plane or a line has its normals in that plane, or at right
// angles to that line.
void correct_normals(const BND_CURVE *curve, VEC3 *normals)
{
    const bool planar = is_restricted_to(curve, BND_PLANE);
    const int last = curve->number_of_points - 1;
    if ((!planar && curve->restriction != BND_STRAIGHT) || last < 0) return;
    Vec3 across =
        planar ? Vec3(curve->restriction_data) : point_at(curve, 0) - point_at(curve, last);
    if (!planar && !g_vec3_normalize_quietly(across)) {
        error("geom2d_get_vertex_wnormals: Straight boundary is degenerated");
        return;
    }
    for (int i = 0; i <= last; i++) {
        double *normal = normals[curve->vertex[i]];
        g_vec3_proj_onto_plane(normal, across);
        if (!g_vec3_normalize_quietly(normal))
            error(planar ? "geom2d_get_vertex_wnormals: Plane normal is degenerated"
                         : "geom2d_get_vertex_wnormals: Straight normal is degenerated");
    }
}

} // namespace

bool zl::geom2d::update_normals(GEOM2D *geom)
{
    return (geom->normal && geom->flag & GEOM2D_NORMALS_VALID) ||
           send(geom, "compute-normals-send");
}

/// Computes `normal` as the mean of the unit normals of the triangles at each point.
extern "C" void *geom2d_compute_normals_send()
{
    ZL_RECEIVER(GEOM2D);
    const GEOM2D *geom = self;
    if (!geom->number_of_points) return self.done();
    if (!triang::has_places(points_of(geom)) || !has_sound_corners(geom)) return self.done(nullptr);
    if (!self->normal && !resize_vectors(self->normal, geom->max_number_of_points))
        return self.fail("geom2d_compute_normals_send: can't allocate normal");
    auto *normals = reinterpret_cast<Vec3 *>(geom->normal);
    std::fill_n(normals, geom->number_of_points, Vec3());
    for (int e = 0; e < geom->number_of_elements; e++) {
        const int *corner = geom->vertex[e];
        const Vec3 origin = point_at(geom, corner[0]);
        Vec3 normal = cross(point_at(geom, corner[1]) - origin, point_at(geom, corner[2]) - origin);
        if (!g_vec3_normalize_quietly(normal))
            fprintf(stderr, "geom2d_compute_normals_send: triangle %d is degenerated\n", e);
        for (int k = 0; k < 3; k++) normals[corner[k]] += normal;
    }
    for (int i = 0; i < geom->number_of_points; i++) g_vec3_normalize_quietly(normals[i]);
    return self.done();
}
ZL_METHOD(Geom2d, "compute-normals-send", geom2d_compute_normals_send, METHOD_UPDATES);

/// As for any triangulation, but along straight and planar boundary curves the normals are those of
/// the surface that is continued by reflection.
extern "C" void *geom2d_get_vertex_wnormals(VEC3 *out)
{
    ZL_RECEIVER(GEOM2D);
    VEC3 *normals = send(self, "^get-vertex-wnormals", out);
    if (!normals) return self.done(nullptr);
    for (const BND_CURVE *curve : active_curves_of(self))
        if (lies_on(curve, mesh_of(self))) correct_normals(curve, normals);
    return self.done(normals);
}
ZL_METHOD(Geom2d, "get-vertex-wnormals", geom2d_get_vertex_wnormals, METHOD_UPDATES);

/// Keeps the answer to "get-vertex-wnormals" in `normal`. Displays use it from now on.
extern "C" void *geom2d_get_vertex_wnormals_send()
{
    ZL_RECEIVER(GEOM2D);
    VEC3 *normals = send(self, "get-vertex-wnormals", self->normal);
    if (!normals) return self.done(nullptr);
    self->normal = normals;
    self->flag |= GEOM2D_NORMALS_VALID;
    return self.done();
}
ZL_METHOD(Geom2d, "get-vertex-wnormals-send", geom2d_get_vertex_wnormals_send, changes);

/// Turns the vectors of `normal` round.
extern "C" void *geom2d_flip_normals_send()
{
    ZL_RECEIVER(GEOM2D);
    for (int i = 0; self->normal && i < self->number_of_points; i++)
        (-Vec3(self->normal[i])).copy_to(self->normal[i]);
    return self.done();
}
ZL_METHOD(Geom2d, "flip-normals-send", geom2d_flip_normals_send, changes);

// ---- displays

namespace
{

void draw_outlines(const GRAPHICDEVICE *device, const GEOM2D *geom)
{
    for (int e = 0; e < geom->number_of_elements; e++) {
        device->move(point_at(geom, geom->vertex[e][2]));
        for (int corner : geom->vertex[e]) device->draw(point_at(geom, corner));
    }
}

void draw_triangles(GRAPHICDEVICE *device, const GEOM2D *geom)
{
    WithoutDepthCue lit(device);
    for (int e = 0; e < geom->number_of_elements; e++) {
        device->begin_patch();
        for (int corner : geom->vertex[e]) {
            device->patch_normal(geom->normal[corner]);
            if (device->patch_vertex_index) device->patch_vertex_index(corner);
            device->patch_vertex(point_at(geom, corner));
        }
        device->end_patch();
    }
}

// Those that the bits of `shown` choose.
void draw_curves_and_lines(const GEOM2D *geom, int shown)
{
    if (geom->bnd_curve && shown & GEOM2D_SHOW_BND) send(geom->bnd_curve, "universal", "display");
    for (auto [chain, bit] :
         {std::pair(geom->hor, GEOM2D_SHOW_HOR), std::pair(geom->ver, GEOM2D_SHOW_VER)})
        if (shown & bit)
            for (CONS *line : lines_of(chain)) send(line, "display");
}

void *display_part(int bit)
{
    ZL_RECEIVER(GEOM2D);
    draw_curves_and_lines(self, bit);
    return self.done();
}

void *switch_part(int bit, bool on)
{
    ZL_RECEIVER(GEOM2D);
    self->flag = on ? self->flag | bit : self->flag & ~bit;
    return self.done();
}

} // namespace

/// Draws what `flag` chooses: the triangles, shaded or in outline, the boundary curves, and each
/// family of parameter lines. Returns the receiver, or NULL for a surface without triangles.
extern "C" void *geom2d_display()
{
    ZL_RECEIVER(GEOM2D);
    check_loan(self);
    if (!self->number_of_points || !self->number_of_elements) return self.done(nullptr);
    if (!self->x || !self->y || !self->z || !self->vertex)
        return self.fail("no coordinates or connectivity");
    if (self->flag & GEOM2D_SHOW_SURFACE) {
        GRAPHICDEVICE *device = graphic_device();
        if (!device || !has_sound_corners(mesh_of(self))) return self.done(nullptr);
        if (device->grid_patch == G_GRID)
            draw_outlines(device, self);
        else if (update_normals(self))
            draw_triangles(device, self);
    }
    draw_curves_and_lines(self, self->flag);
    return self.done();
}
ZL_METHOD(Geom2d, "display", geom2d_display, METHOD_UPDATES);

/// Displays the surface, and the normal of each point as a line of the given length.
extern "C" void *geom2d_normals(double line_length)
{
    Self<GEOM2D> self(on_instance);
    if (!self) return self.fail("geom2d_normals : no inst. passed");
    if (!self->number_of_points) return self.done();
    if (!self->x || !self->y || !self->z) return self.fail("no coordinates or connectivity");
    send(self, "display");
    const GRAPHICDEVICE *device = graphic_device();
    if (!device || !update_normals(self)) return self.done(nullptr);
    for (int i = 0; i < self->number_of_points; i++) {
        const Vec3 p = point_at<GEOM2D>(self, i);
        device->move(p);
        device->draw(p + line_length * Vec3(self->normal[i]));
    }
    return self.done();
}
ZL_METHOD(Geom2d, "normals", geom2d_normals, METHOD_UPDATES);

/// "normals" with the length of a ruler.
extern "C" void *geom2d_normals_disp()
{
    ZL_RECEIVER(GEOM2D);
    static double line_length = 1;
    show_panel(geom2d_normals_disp, [] {
        return Panel{send(Ruler, "new-instance", &line_length, "length of normals", dfDouble)};
    });
    send(self, "normals", line_length);
    return self.done();
}
ZL_METHOD(Geom2d, "normals-disp", geom2d_normals_disp, METHOD_UPDATES);

/// Displays the triangles that are marked for refinement, with the curves and lines that `flag`
/// chooses.
extern "C" void *geom2d_refine_display()
{
    ZL_RECEIVER(GEOM2D);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("geom2d_refine_display: can't get grdev");
    set(device, G_LINE_COLOR, Vec3(0, 1, 0).v);
    if (self->flag & GEOM2D_SHOW_SURFACE) send(self, "^refine-display");
    set(device, G_LINE_COLOR, Vec3(1, 1, 1).v);
    draw_curves_and_lines(self, self->flag);
    return self.done();
}
ZL_METHOD(Geom2d, "refine-display", geom2d_refine_display, METHOD_UPDATES);

/// Displays the boundary curves alone.
extern "C" void *geom2d_bnd_disp()
{
    return display_part(GEOM2D_SHOW_BND);
}
ZL_METHOD(Geom2d, "bnd-disp", geom2d_bnd_disp, METHOD_UPDATES);

/// Displays the first family of parameter lines alone.
extern "C" void *geom2d_hor_disp()
{
    return display_part(GEOM2D_SHOW_HOR);
}
ZL_METHOD(Geom2d, "hor-disp", geom2d_hor_disp, METHOD_UPDATES);

/// Displays the second family of parameter lines alone.
extern "C" void *geom2d_ver_disp()
{
    return display_part(GEOM2D_SHOW_VER);
}
ZL_METHOD(Geom2d, "ver-disp", geom2d_ver_disp, METHOD_UPDATES);

// ---- what "display" draws

/// Shows the triangles.
extern "C" void *geom2d_set_geom_send()
{
    return switch_part(GEOM2D_SHOW_SURFACE, true);
}
ZL_METHOD(Geom2d, "set-geom-send", geom2d_set_geom_send, changes);

/// Hides the triangles.
extern "C" void *geom2d_unset_geom_send()
{
    return switch_part(GEOM2D_SHOW_SURFACE, false);
}
ZL_METHOD(Geom2d, "unset-geom-send", geom2d_unset_geom_send, changes);

/// Shows the boundary curves.
extern "C" void *geom2d_set_bnd_send()
{
    return switch_part(GEOM2D_SHOW_BND, true);
}
ZL_METHOD(Geom2d, "set-bnd-send", geom2d_set_bnd_send, changes);

/// Hides the boundary curves.
extern "C" void *geom2d_unset_bnd_send()
{
    return switch_part(GEOM2D_SHOW_BND, false);
}
ZL_METHOD(Geom2d, "unset-bnd-send", geom2d_unset_bnd_send, changes);

/// Shows the first family of parameter lines.
extern "C" void *geom2d_set_hor_send()
{
    return switch_part(GEOM2D_SHOW_HOR, true);
}
ZL_METHOD(Geom2d, "set-hor-send", geom2d_set_hor_send, changes);

/// Hides the first family of parameter lines.
extern "C" void *geom2d_unset_hor_send()
{
    return switch_part(GEOM2D_SHOW_HOR, false);
}
ZL_METHOD(Geom2d, "unset-hor-send", geom2d_unset_hor_send, changes);

/// Shows the second family of parameter lines.
extern "C" void *geom2d_set_ver_send()
{
    return switch_part(GEOM2D_SHOW_VER, true);
}
ZL_METHOD(Geom2d, "set-ver-send", geom2d_set_ver_send, changes);

/// Hides the second family of parameter lines.
extern "C" void *geom2d_unset_ver_send()
{
    return switch_part(GEOM2D_SHOW_VER, false);
}
ZL_METHOD(Geom2d, "unset-ver-send", geom2d_unset_ver_send, changes);
