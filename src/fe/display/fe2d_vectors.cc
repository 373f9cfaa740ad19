// A finite-element function on triangles as arrows that stand on a regular grid.
#include "colorbar/color_map.hh"
#include "fe/display/fe2d_view.hh"
#include "mesh/core/descent.hh"
#include "meshdisp/frame/arrows.hh"
#include "meshdisp/frame/frame.hh"

using namespace zl;
using namespace zl::display;

namespace
{

double parm_length = 0.05, parm_mesh = 0.05, parm_dist = 0.01;
VEC3 stat_vect_col = {0.3, 0.3, 0.3};

// In the plane, a third component is shown as the colour.
bool has_color_component(const Frame &frame)
{
    const auto *fe = reinterpret_cast<const FE2D *>(frame.object);
    return !fe->z && fe->dimension_of_value > 2;
}

} // namespace

/// Shows a vector function as arrows. Their density does not depend on the triangles.
extern "C" void *fe2d_vect_disp()
{
    static ControlPanel panel(
        "fe2d-vect", {bar_button().when(has_color_component),
                      vector_color_button(stat_vect_col).when(std::not_fn(has_color_component)),
                      timed_ruler("distance", parm_dist, 0.01),
                      timed_ruler("vect length", parm_length)
                          .logarithmic()
                          .ranged({.min = 1e-42, .max = 42, .step = 0.1}),
                      timed_ruler("mesh width", parm_mesh)
                          .logarithmic()
                          .ranged({.min = 1e-8, .max = 1, .step = 0.1})});
    FrameOf<FE2D> frame(fe2d_vect_disp, "");
    if (!frame) return frame.done();
    COLORBAR *bar = frame.use_colorbar("fe2d-vect", has_color_component(frame));
    frame.show(panel);
    send(frame.mesh, "vect", parm_length, parm_mesh, parm_dist, bar);
    return frame.done();
}
ZL_METHOD(Fe2d, "vect-disp", fe2d_vect_disp, METHOD_UPDATES);

/// Draws the arrows of "vect-disp": `length` times the vectors, on a grid of the given width, at a
/// distance from the surface. The colour bar is for the third component of a function in the plane.
extern "C" void *fe2d_vect(double length, double width, double distance, COLORBAR *bar)
{
    FrameOf<FE2D> frame(fe2d_vect_disp, "");
    if (!frame) return frame.done();
    FE2D *fe = frame.mesh;
    if (!has_sound_points(fe)) return frame.fail();
    if (fe->dimension_of_value < 2 || !fe->f)
        return frame.fail("fe2d_vect(): Can't extract vectorfield");
    if (fe->z && fe->dimension_of_value == 2) {
        error("fe2d_vect(): Missing function-component. If dimension of\n"
              "                          value == 2, the z-component should be NULL.");
        return frame.done();
    }
    GRAPHICDEVICE *dev = frame.dev;
    const Vec3 boundary_color = frame.keep_line_color();
    if (dev->grid_patch == G_PATCH) send(fe, "display");
    frame.unlit();

    width = visible_width(fe, width);
    Fe2dView view(fe);
    const ColorMap colors(bar);
    const bool is_colored = has_color_component(frame);
    for (int e = 0; e < fe->number_of_elements && !user_breaks(dev); e++) {
        if (frame.is_wire()) view.draw_boundary(dev, e, boundary_color);
        VEC3 corners[3];
        for (int k = 0; k < 3; k++) view.corner(e, k).copy_to(corners[k]);
        for_each_grid_point(corners, !fe->z, width, [&](const GridPoint &point) {
            Vec3 vector = view.at(e, point.weight);
            const Vec3 color = is_colored ? colors(vector[2]) : Vec3(stat_vect_col);
            if (!fe->z) vector[2] = 0;
            draw_flat_arrow(dev, point.position + distance * point.normal, length * vector,
                            point.normal, color);
        });
    }
    return frame.done();
}
ZL_METHOD(Fe2d, "vect", fe2d_vect, METHOD_UPDATES);
