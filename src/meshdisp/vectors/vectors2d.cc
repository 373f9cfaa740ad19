// A vector function on a 2d call-back mesh as arrows that stand on a regular grid.
#include "colorbar/color_map.hh"
#include "meshdisp/frame/arrows.hh"
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::display;

namespace
{

// action(GridPoint, local coordinates) for the points that the element accepts as its own.
template <class Action>
void for_each_foot(HELEMENT2D *element, Corners corners, double width, Action action)
{
    const ELEMENT2D_DESCRIPTION &descr = *element->descr;
    const bool is_plane = element->mesh->dimension_of_world < 3;
    for_each_grid_point(corners, is_plane, width, [&](const GridPoint &point) {
        const double *coord[3];
        for (int i = 0; i < 3; i++) coord[i] = descr.coord[point.corner[i]];
        LocalCoord local = {};
        mix_coords(point.weight, coord, descr.dimension_of_coord, local);
        if (!descr.check_inside || descr.check_inside(element, local) == ELEMENT_INSIDE)
            action(point, local);
    });
}

// All edges, when the element cannot tell.
void draw_boundary(GRAPHICDEVICE *dev, HELEMENT2D *element, Corners corners, Vec3 color)
{
    const auto boundary = element->descr->boundary;
    for (size_t k = 0; k < corners.size(); k++) {
        if (boundary && !boundary(element, int(k))) continue;
        set(dev, G_LINE_COLOR, color);
        dev->move(corners[k]);
        dev->draw(corners[(k + 1) % corners.size()]);
    }
}

} // namespace

/// Draws a vector function as arrows over the elements, or in wire-frame mode within the boundary.
/// Their density does not depend on the mesh.
extern "C" void *genmesh2d_vect_disp()
{
    static double length = 1, mesh_width = 0.1, dist = 0.0001, lens_factor = 0;
    static double max_length = 1e42; // in units of the grid
    static ControlPanel panel(
        "genmesh2d-vect",
        {ruler("lens factor", lens_factor, {.min = 0}), ruler("length", length),
         ruler("max length", max_length, {.min = 0}),
         ruler("mesh-width", mesh_width, {.min = 0.01, .scale = 0.01}).logarithmic(),
         ruler("distance", dist, {.min = 0}), lens_box()});
    MeshFrame<GENMESH2D> frame(genmesh2d_vect_disp, {"genmesh2d-vect: No hmesh!", "hmesh"});
    if (!frame || !frame.use_vector_function("Genmesh2d-vect")) return frame.done();
    frame.show_with_lens(panel);

    GRAPHICDEVICE *dev = frame.dev;
    const Vec3 line_color = frame.keep_line_color();
    const bool lens = frame.has_lens();
    const double width = visible_width(frame.mesh, mesh_width * (lens ? exp(-lens_factor) : 1));
    auto draw = [&](HELEMENT2D *element, MESH_VECTORS &shown) {
        const Corners corners = first(shown.point, vertex_count(element));
        if (frame.is_wire())
            draw_boundary(dev, element, corners, line_color);
        else
            draw_polygon(dev, corners);
        for_each_foot(element, corners, width, [&](const GridPoint &point, const double *) {
            Vec3 vector;
            for (int i = 0; i < 3; i++)
                vector += point.weight[i] * Vec3(shown.vector[point.corner[i]]);
            const double limit = max_length * width / zl::length(vector);
            draw_flat_arrow(dev, point.position + dist * point.normal,
                            vector * std::copysign(std::min(std::abs(length), limit), length),
                            point.normal);
        });
        return !user_breaks(dev);
    };
    frame.walk<Vectors>(lens ? by_function | by_lens : by_function, draw);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "vect-disp", genmesh2d_vect_disp, METHOD_UPDATES);

// ---- flat meshes

namespace
{

VEC3 stat_vect_col = {0.3, 0.3, 0.3};

// In the plane, a third component is shown as the colour.
bool has_color_component(const Frame &frame)
{
    const GENMESH_FDATA *function = slot_function(frame.object, "vector", "default");
    return reinterpret_cast<const MESH2D *>(frame.object)->dimension_of_world == 2 && function &&
           function->dimension_of_value > 2;
}

} // namespace

/// Draws a vector function as coloured arrows, and a scalar one as its graph. The rulers for the
/// length and for the width of the grid hold their logarithms.
extern "C" void *mesh2d_vect_disp()
{
    static double parm_length = 0, parm_mesh = 0, parm_dist = 0.01, color = 1, offset = 0;
    static ControlPanel panel(
        "mesh2d-vect",
        {bar_button().when(has_color_component),
         vector_color_button(stat_vect_col).when(std::not_fn(has_color_component)),
         timed_ruler("position of colormap", offset, 0, "vect offset").when(has_color_component),
         timed_ruler("range of colormap", color, 1, "vect color").when(has_color_component),
         timed_ruler("distance", parm_dist, 0.01), timed_ruler("vect length", parm_length),
         timed_ruler("mesh width", parm_mesh)});
    MeshFrame<MESH2D> frame(mesh2d_vect_disp, {"can't manage classes", "mesh"});
    if (!frame || !frame.use_vector_function("Mesh2d-vect")) return frame.done();
    COLORBAR *bar = frame.use_colorbar("mesh2d-vect", false);
    if (!bar) return frame.fail();
    const bool is_colored = has_color_component(frame);
    if (is_colored) {
        bar->line_distance = 0.1;
        bar->hsv_offset = offset;
        bar->hsv_range = color;
        if (bar->display) send(bar, "display");
    }
    frame.show(panel);
    send(frame.mesh, "vect", exp(parm_length), exp(parm_mesh), parm_dist, color, offset,
         is_colored ? bar->max : 0.0, is_colored ? bar->min : 0.0);
    return frame.done();
}
ZL_METHOD(Mesh2d, "vect-disp", mesh2d_vect_disp, METHOD_UPDATES);

/// Draws the arrows of "vect-disp": `length` times the vectors, on a grid of the given width, at a
/// distance from the surface. In a plane mesh a third component from max to min gets the colours of
/// the display's colour bar from `position` to `position + range`, where 0 is that of the bar's
/// maximum and 1 that of its minimum.
extern "C" void *mesh2d_vect(double length, double width, double dist, double range,
                             double position, double max, double min)
{
    FrameOf<MESH2D> frame(mesh2d_vect_disp, {"can't manag classes", "mesh"});
    if (!frame) return frame.done();
    const GENMESH_FDATA *f_data = slot_function(frame.mesh, "vector", "default");
    if (!f_data || !f_data->f) return frame.done();

    GRAPHICDEVICE *dev = frame.dev;
    const WithoutDepthCue no_cue(dev);
    const Vec3 line_color = frame.keep_line_color();
    VEC3 points[MESH3D_MAX_VERTEX];
    if (dev->grid_patch == G_PATCH)
        for_each_element(frame.mesh, FILL_ALL, [&](HELEMENT2D *element) {
            draw_polygon(dev, corners_of(element, points));
        });
    frame.unlit();

    width = visible_width(frame.mesh, width);
    Evaluator function(f_data);
    const COLORBAR *bar = frame.use_colorbar("mesh2d-vect", false);
    const ColorMap colors(bar);
    const auto color_at = [&](double t) {
        return colors(bar ? bar->max + t * (bar->min - bar->max) : t);
    };
    const bool is_colored = has_color_component(frame);
    bool is_empty = true;
    for_each_element(frame.mesh, FILL_ALL, [&](HELEMENT2D *element) {
        is_empty = false;
        const Corners corners = corners_of(element, points);
        if (frame.is_wire()) draw_boundary(dev, element, corners, line_color);
        for_each_foot(element, corners, width, [&](const GridPoint &point, const double *local) {
            Vec3 vector = function.at(element, local);
            const double place = max == min ? min : range * (vector[2] - max) / (min - max);
            if (frame.mesh->dimension_of_world < 3) vector[2] = 0;
            draw_flat_arrow(dev, point.position + dist * point.normal, length * vector,
                            point.normal,
                            is_colored ? color_at(place + position) : Vec3(stat_vect_col));
        });
        return !user_breaks(dev);
    });
    if (is_empty) g_errorbox("no elements in mesh", __FILE__, __LINE__, "e");
    return frame.done();
}
ZL_METHOD(Mesh2d, "vect", mesh2d_vect, METHOD_UPDATES);
