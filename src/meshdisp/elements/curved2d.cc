// The elements of a flat 2d mesh with their curved edges and faces.
#include "kernel/objects/exported.hh"
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/frame.hh"
#include "zolpa/meshdisp.h"

using namespace zl;
using namespace zl::display;

namespace
{

void draw_edges(GRAPHICDEVICE *dev, const CurvedElement &shape, bool straight)
{
    const int inner_points = shape.is_plane ? shape.descr.parametric_degree : 1 << shape.depth();
    const int n = int(shape.corners.size());
    dev->move(shape.corners.back());
    for (int k = 0; k < n; k++)
        shape.draw_edge(dev, (k + n - 1) % n, straight ? 1 : inner_points + 1);
}

void draw_face(GRAPHICDEVICE *dev, const CurvedElement &shape)
{
    auto draw = [&](Corners corners) {
        draw_patch(dev, corners, shape.is_plane ? Vec3(0, 0, 1) : normal_of(corners));
    };
    if (!shape.is_curved) return draw(shape.corners);
    constexpr double no_values[MESH3D_MAX_VERTEX] = {};
    shape.refine(
        shape.depth(), no_values, true, [](const double *) { return 0.0; },
        [&](Triangle &triangle, auto) { draw(triangle.point); });
}

} // namespace

void *mesh2d_display()
try {
    FrameOf<MESH2D> frame(mesh2d_display, "display : can't manage classes");
    if (!frame) return frame.done();
    bool is_empty = true, has_many_coords = false, has_few_vertices = false;
    for_each_element(frame.mesh, FILL_ALL, [&](HELEMENT2D *element) {
        const CurvedElement shape(element);
        const bool too_many_coords = shape.is_curved && shape.dimension > 3;
        is_empty = false;
        has_many_coords |= too_many_coords;
        if (frame.is_wire())
            draw_edges(frame.dev, shape, too_many_coords);
        else if (shape.corners.size() >= 3)
            draw_face(frame.dev, shape);
        else
            has_few_vertices = true;
    });
    if (has_many_coords) error("dimension_of_coord > 3");
    if (has_few_vertices) error("element with less than 3 vertices");
    return is_empty ? frame.fail("no first element") : frame.done();
} catch (...) {
    return without_memory(__func__);
}
