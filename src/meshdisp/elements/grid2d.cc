// The elements of a 2d call-back mesh: as they are, shrunken, and in the colours of a vector.
#include "kernel/objects/exported.hh"
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "zolpa/meshdisp.h"

using namespace zl;
using namespace zl::display;

namespace
{

template <class Draw> void for_each_polygon(MeshFrame<GENMESH2D> &frame, Draw draw)
{
    frame.walk<Positions<HELEMENT2D>>([&](HELEMENT2D *element, MESH_POINTS &shown) {
        draw(first(shown.point, vertex_count(element)));
    });
}

} // namespace

/// Draws the elements at the level of interest, as outlines or as flat patches.
extern "C" void *genmesh2d_display()
{
    static ControlPanel panel("genmesh2d-display", {lens_box()});
    MeshFrame<GENMESH2D> frame(genmesh2d_display, {"genmesh2d-Display: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    if (const int world = frame.mesh->dimension_of_world; world != 2 && world != 3)
        return frame.fail("hmesh-Display: wrong dimension_of_world!");
    frame.show_with_lens(panel);
    for_each_polygon(frame, [dev = frame.dev](Corners corners) { draw_polygon(dev, corners); });
    return frame.done();
}
ZL_METHOD(GenMesh2d, "display", genmesh2d_display, METHOD_UPDATES);

/// Draws every element shrunken towards its centre.
extern "C" void *genmesh2d_shrink_disp()
{
    static double shrink_size = 0.95;
    static ControlPanel panel("genmesh2d-shrink",
                              {slider("shrink-factor", shrink_size), lens_box()});
    MeshFrame<GENMESH2D> frame(genmesh2d_shrink_disp, {"genmesh2d-shrink: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    frame.show_with_lens(panel);
    MESH_POINTS shrunken = {};
    for_each_polygon(frame, [&](Corners corners) {
        draw_polygon(frame.dev, shrink(corners, shrink_size, shrunken.point));
    });
    return frame.done();
}
ZL_METHOD(GenMesh2d, "shrink-disp", genmesh2d_shrink_disp, METHOD_UPDATES);

void *mesh2d_shrink_disp()
try {
    static double shrink_size = 0.95;
    static ControlPanel panel("mesh2d-shrink", {slider("shrink-factor", shrink_size)});
    FrameOf<MESH2D> frame(mesh2d_shrink_disp, {"mesh2d-shrink: No mesh!", "mesh"});
    if (!frame) return frame.done();
    frame.show(panel);
    MESH_POINTS points = {};
    for_each_element(frame.mesh, FILL_COORD, [&](HELEMENT2D *element) {
        draw_polygon(frame.dev,
                     shrink(corners_of(element, points.point), shrink_size, points.point));
    });
    return frame.done();
} catch (...) {
    return without_memory(__func__);
}

/// Colours every vertex with the first three components of a vector function, as red, green and
/// blue.
extern "C" void *genmesh2d_rgb_disp()
{
    static ControlPanel panel("genmesh2d-rgb", {lens_box()});
    MeshFrame<GENMESH2D> frame(genmesh2d_rgb_disp, {"genmesh2d-rgb: No hmesh!", "hmesh"});
    if (!frame || !frame.use_vector_function("Genmesh2d-rgb")) return frame.done();
    if (frame.is_wire()) {
        fprintf(stderr, "No grid-mode!\n");
        return frame.done();
    }
    frame.show_with_lens(panel);
    frame.unlit();
    auto draw = [dev = frame.dev](HELEMENT2D *element, MESH_VECTORS &shown) {
        const int n = element->descr->number_of_vertices;
        for (VEC3 &color : std::span(shown.vector, n))
            for (double &part : color) part = part > 0 ? std::min(part, 1.0) : 0;
        draw_colored_patch(dev, first(shown.point, n), shown.vector);
    };
    frame.walk<Vectors>(by_function, draw);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "rgb-disp", genmesh2d_rgb_disp, METHOD_UPDATES);
