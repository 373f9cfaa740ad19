// The ordinary display of 3d call-back meshes: the faces on their boundary.
#include "mesh3d/boundary/boundary_walk.hh"
#include "mesh3d/smoothing.hh"

using namespace zl;
using namespace zl::display;

namespace
{

Smoothing smoothing;

std::vector<Control> controls()
{
    std::vector<Control> rows = smoothing.controls();
    rows.push_back(lens_box());
    return rows;
}

// A face without a normal is left out of the smooth surface, and else outlined in red.
void draw_face(GRAPHICDEVICE *dev, VEC3 *points, int count)
{
    const Corners corners = first(points, count);
    if (dev->grid_patch == G_GRID) return draw_outline(dev, corners);
    Vec3 normal;
    if (!g_vec3_get_normal_to_plane_quietly(normal, points[0], points[1], points[2])) {
        if (!smoothing.flat) return;
        const SavedAttribute red(dev, G_LINE_COLOR, Vec3(1, 0, 0));
        draw_outline(dev, corners);
    } else if (smoothing.flat) {
        draw_patch(dev, corners, normal);
    } else {
        g_SurfMeshInsertPatch(points, count, normal);
    }
}

} // namespace

/// Draws the boundary of the mesh at the level of interest: as outlines, as flat patches, or
/// smoothly through the current SurfMesh. Returns NULL when the user breaks the drawing off.
extern "C" void *genmesh3d_display()
{
    static ControlPanel panel("genmesh3d-display", controls(), "GenMesh3d-display");
    MeshFrame<GENMESH3D> frame(genmesh3d_display, {"", "self"});
    if (!frame) return frame.done();
    show_boundary_panel(frame, panel);
    frame.use_function("scalar", "vector", "default");
    if (!smoothing.flat) g_InitSurfaceMesh();
    auto draw = [dev = frame.dev](HELEMENT3D *element, MESH_POINTS &shown) {
        for_each_outward_face(element, [&](Face face, int) {
            VEC3 points[MESH3D_MAX_VERTEX];
            gather(face, shown.point, points);
            draw_face(dev, points, int(face.size()));
        });
    };
    const bool is_whole = walk_boundary(frame, Positions<HELEMENT3D>(frame.context), draw);
    if (!smoothing.flat) smoothing.display_surface();
    return is_whole ? frame.done() : frame.fail();
}
ZL_METHOD(GenMesh3d, "display", genmesh3d_display, METHOD_UPDATES);

/// Draws the boundary faces as outlines or as flat patches. It has no panel.
extern "C" void *mesh3d_display()
{
    FrameOf<MESH3D> frame(mesh3d_display, "display : can't manage classes");
    if (!frame) return frame.done();
    for_each_macro(frame.mesh, FILL_COORD, [dev = frame.dev](HELEMENT3D *element) {
        for_each_outward_face(element, [&](Face face, int) {
            VEC3 points[MESH3D_MAX_VERTEX];
            draw_polygon(dev, gather(face, element->vertex, points));
        });
    });
    return frame.done();
}
ZL_METHOD(Mesh3d, "display", mesh3d_display, METHOD_UPDATES);

/// Opens the layer in which the user cuts the surface that was last drawn smoothly with planes.
extern "C" void *genmesh3d_post_processing_send()
{
    ZL_RECEIVER(GENMESH3D);
    g_SetPostProcessingSurfMesh();
    return self.done();
}
ZL_METHOD(GenMesh3d, "post-processing-send", genmesh3d_post_processing_send, METHOD_UPDATES);
