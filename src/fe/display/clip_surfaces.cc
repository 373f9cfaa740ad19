// A triangulated surface, clipped by a plane, a ball or an ellipsoid. These are its own: the planes
// and modes of the tetrahedra do not apply.
#include "fe/clip/triangles.hh"
#include "meshdisp/frame/frame.hh"
#include "meshdisp/frame/polygons.hh"
#include "zolpa/menus/plane_editor.h"

using namespace zl;
using namespace zl::display;
using namespace zl::fe;
using namespace zl::triang;

namespace
{

double plane_record[4] = {0, 0, 1, 0}, ball_record[4], ellipsoid_record[6];

struct ClipSurface {
    CLIP_FUNCTION function;
    double *parameters;
} last_shown = {ball_of_radius, ball_record};

std::vector<Vec3> mean_normals(const TRIANG2D *mesh)
{
    std::vector<Vec3> normals(mesh->number_of_points);
    std::vector<int> counts(mesh->number_of_points);
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const Vec3 normal = unit(triangle_normal(mesh, e));
        for (int i : mesh->vertex[e]) {
            normals[i] += normal;
            counts[i]++;
        }
    }
    for (size_t i = 0; i < normals.size(); i++) normals[i] *= 1.0 / std::max(counts[i], 1);
    return normals;
}

void draw_kept_part(GRAPHICDEVICE *dev, const TRIANG2D *mesh, const Sides &sides)
{
    const bool is_wire = dev->grid_patch == G_GRID;
    const std::vector<Vec3> normals = is_wire ? std::vector<Vec3>() : mean_normals(mesh);
    auto place = [&](int i) { return point_at(mesh, i); };
    auto normal = [&](int i) { return normals[i]; };
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (const auto &piece : KeptTriangles(mesh->vertex[e], sides)) {
            VEC3 corners[3];
            for (int k = 0; k < 3; k++) at_corner(piece[k], sides, place).copy_to(corners[k]);
            if (is_wire) {
                draw_outline(dev, corners);
                continue;
            }
            dev->begin_patch();
            for (int k = 0; k < 3; k++) {
                dev->patch_normal(at_corner(piece[k], sides, normal));
                dev->patch_vertex(corners[k]);
            }
            dev->end_patch();
        }
}

void *display_clipped(void *(*display)(), const char *refusal, ControlPanel &panel,
                      ClipSurface surface)
{
    Frame frame(display, refusal);
    if (!frame) return frame.done();
    last_shown = surface;
    frame.show(panel);
    return send(frame.object, "clip", surface.function, surface.parameters) ? frame.done()
                                                                            : frame.fail();
}

void *fix_last_shown(const char *method, const char *refusal)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail(refusal);
    return self.done(send(self, method, last_shown.function, last_shown.parameters));
}

} // namespace

/// Draws the part of the surface where function(x, y, z, parameters) is not negative. A planar
/// triangulation gets z-coordinates.
extern "C" void *triang2d_clip(CLIP_FUNCTION function, void *parameters)
{
    FrameOf<TRIANG2D> frame(nullptr, "clip : can't manage classes");
    TRIANG2D *mesh = frame.mesh;
    if (!frame || !is_readable(mesh)) return frame.fail();
    if (!function) return frame.fail("clip : no function");
    if (is_planar(mesh) && !borrows_points(mesh)) {
        if (!resize_array(mesh->z, 0, 0, mesh->max_number_of_points))
            return frame.fail("clip : can't allocate memory");
        std::fill_n(mesh->z, mesh->max_number_of_points, 0);
    }
    draw_kept_part(frame.dev, mesh, Sides(points_of(mesh), function, parameters));
    return frame.done();
}
ZL_METHOD(Triang2d, "clip", triang2d_clip, METHOD_UPDATES);

/// Shows what lies outside a ball; with a negative radius, what lies inside.
extern "C" void *triang2d_clip_ball_disp()
{
    static ControlPanel panel("triang2d-clip-ball", {timed_ruler("center x", ball_record[0]),
                                                     timed_ruler("center y", ball_record[1]),
                                                     timed_ruler("center z", ball_record[2]),
                                                     timed_ruler("radius", ball_record[3])});
    return display_clipped(triang2d_clip_ball_disp, "clip-ball-disp : can't manage classes", panel,
                           {ball_of_radius, ball_record});
}
ZL_METHOD(Triang2d, "clip-ball-disp", triang2d_clip_ball_disp, METHOD_UPDATES);

/// Shows what lies on the side of a plane that its normal points to.
extern "C" void *triang2d_clip_plane_disp()
{
    static ControlPanel panel("triang2d-clip-plane", {custom([] {
                                  return new_item(Plane_Editor, I_Name, "clip-plane-editor",
                                                  I_Label, "edit clipping plane", I_FillMode,
                                                  mfSouthWest, I_Var, plane_record,
                                                  plane_record + 3, I_End);
                              })});
    return display_clipped(triang2d_clip_plane_disp, "clip-plane-disp : can't manage classes",
                           panel, {plane, plane_record});
}
ZL_METHOD(Triang2d, "clip-plane-disp", triang2d_clip_plane_disp, METHOD_UPDATES);

/// Shows what lies outside an ellipsoid with the semi-axes a, b and c; when one is negative, what
/// lies inside. With c = 0 it is a cylinder.
extern "C" void *triang2d_clip_ellipse_disp()
{
    auto &p = ellipsoid_record;
    static ControlPanel panel("triang2d-clip-ellipse",
                              {timed_ruler("a", p[3]), timed_ruler("b", p[4]),
                               timed_ruler("c", p[5]), timed_ruler("center x", p[0]),
                               timed_ruler("center y", p[1]), timed_ruler("center z", p[2])});
    return display_clipped(triang2d_clip_ellipse_disp, "ellipse-ball-disp : can't manage classes",
                           panel, {ellipsoid, p});
}
ZL_METHOD(Triang2d, "clip-ellipse-disp", triang2d_clip_ellipse_disp, METHOD_UPDATES);

/// Sends "fix-clip" with the plane, ball or ellipsoid that was shown last, and returns its result.
extern "C" void *triang2d_fix_clip_send()
{
    return fix_last_shown("fix-clip", "clip-fix-send : can't manage classes");
}
ZL_METHOD(Triang2d, "fix-clip-send", triang2d_fix_clip_send, METHOD_UPDATES);

/// Sends "fix-clip-direct" with the plane, ball or ellipsoid that was shown last, and returns its
/// result.
extern "C" void *triang2d_fix_clip_direct_send()
{
    return fix_last_shown("fix-clip-direct", "clip-fix-direct-send : can't manage classes");
}
ZL_METHOD(Triang2d, "fix-clip-direct-send", triang2d_fix_clip_direct_send, changes);
