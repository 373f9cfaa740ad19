// A surface in space, coloured by its height z or with the isolines of that.
#include "meshdisp/frame/curved_element.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/value_painter.hh"

using namespace zl;
using namespace zl::display;

namespace
{

struct Settings {
    int modulate_mode = 0;
    int modus = 0; // the picture is projected to the plane z = 0

    Control modus_box(double width)
    {
        return checkbox("Project to x-y-Plane", modus, width)
            .labelled(modus, "Project to x-y-Plane", "Isolines on Geometry");
    }
    Control modulate_box()
    {
        return checkbox("Texture with Lightmodell", modulate_mode).when(in_texture_mode);
    }

    void draw(const ValuePainter &painter, Corners corners, const IsolineStyle &style) const
    {
        VEC3 points[MESH3D_MAX_VERTEX];
        double heights[MESH3D_MAX_VERTEX];
        for (int i = 0; const VEC3 &corner : corners) {
            Vec3(corner[0], corner[1], modus ? 0 : corner[2]).copy_to(points[i]);
            heights[i++] = corner[2];
        }
        painter.paint({points, corners.size()}, heights, style);
    }
};

} // namespace

/// Shows the z-coordinate of a surface: in wire-frame mode by isolines, and otherwise by colours.
extern "C" void *genmesh2d_geometry_graph_disp()
{
    static Settings settings;
    static double lens_factor = 0;
    static ControlPanel panel("genmesh2d-geometry-graph",
                              {bar_button(), lens_box(0.5), settings.modus_box(0.5),
                               settings.modulate_box(),
                               ruler("lens factor", lens_factor, {.min = 0}).when(with_lens)});
    MeshFrame<GENMESH2D> frame(genmesh2d_geometry_graph_disp,
                               {"genmesh2d-geometry-graph: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    if (!frame.use_colorbar("geometry-graph-disp")) return frame.fail();
    frame.show_with_lens(panel);
    const bool lens = frame.has_lens();
    const ValuePainter painter(frame, settings.modulate_mode);
    const IsolineStyle style = {
        .even = EvenLevels(isoline_distance(frame.colorbar) * (lens ? exp(-lens_factor) : 1))};
    frame.walk<ColoredHeights>(
        lens ? by_geometry | by_lens : by_geometry, [&](HELEMENT2D *element, MESH_COLORS &shown) {
            settings.draw(painter, first(shown.point, vertex_count(element)), style);
        });
    return frame.done();
}
ZL_METHOD(GenMesh2d, "geometry-graph-disp", genmesh2d_geometry_graph_disp, METHOD_UPDATES);

/// As for GenMesh2d, without a lens.
extern "C" void *mesh2d_geometry_graph_disp()
{
    static Settings settings;
    static ControlPanel panel("mesh2d-geometry-graph",
                              {settings.modus_box(1), bar_button(), settings.modulate_box()});
    FrameOf<MESH2D> frame(mesh2d_geometry_graph_disp, {"mesh2d-geometry-graph: No mesh!", "mesh"});
    if (!frame) return frame.done();
    if (!frame.use_colorbar("geometry-graph-disp")) return frame.fail();
    frame.show(panel);
    const ValuePainter painter(frame, settings.modulate_mode);
    const IsolineStyle style = {.even = EvenLevels(isoline_distance(frame.colorbar))};
    for_each_element(frame.mesh, FILL_COORD, [&](HELEMENT2D *element) {
        VEC3 corners[MESH3D_MAX_VERTEX];
        settings.draw(painter, corners_of(element, corners), style);
    });
    return frame.done();
}
ZL_METHOD(Mesh2d, "geometry-graph-disp", mesh2d_geometry_graph_disp, METHOD_UPDATES);
