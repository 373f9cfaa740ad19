// Which polynomial degree the function of an hp mesh needs where.
#include "colorbar/color_map.hh"
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/hp/hp_function.hh"

using namespace zl;
using namespace zl::display;

namespace
{

double lens_factor = 0, graph_height = 1;
int modus = 0; // the elements are lifted to the graph of the function
int p_deg = 1; // the highest degree that is shown

void draw_degrees(MeshFrame<GENMESH2D> &frame)
{
    GRAPHICDEVICE *dev = frame.dev;
    const HpFunction function(frame.mesh, frame.context.f_data);
    const ColorMap colors(frame.colorbar);
    const Vec3 plain_color = frame.keep_line_color();

    auto draw = [&](HELEMENT2D *element, MESH_COLORED_VALUES &shown) {
        const int n = vertex_count(element), cap = function.capped_degree(element, p_deg);
        for (int i = 0; modus && i < n; i++) shown.point[i][2] = shown.value[i] * graph_height;
        VEC3 inner[MESH3D_MAX_VERTEX];
        if (const auto degree = function.element_degree(element, cap); degree && !frame.is_wire())
            draw_in_color(dev, scale_down(first(shown.point, n), 0.7, inner), colors(*degree));
        scale_down(first(shown.point, n), 0.9, inner);
        const bool shows_cap = !function.data.get_edge_estimate && is_leaf(element);
        for (int edge = 0; edge < n; edge++) {
            const auto degree = shows_cap ? cap : function.edge_degree(element, edge, cap);
            set(dev, G_LINE_COLOR, degree ? colors(*degree) : plain_color);
            dev->move(inner[edge]);
            dev->draw(inner[(edge + 1) % n]);
        }
    };
    frame.walk<ColoredValues<HELEMENT2D>>(by_geometry | by_function, draw);
}

} // namespace

/// Colours every leaf and each of its edges by the polynomial degree that the estimates of the
/// function call for there.
extern "C" void *hpmesh2d_pdegfine_disp()
{
    static ControlPanel panel("hpmesh2d-pdegfine",
                              {bar_button(), lens_box(0.5), checkbox("Modus", modus, 0.5),
                               ruler("p-deg", p_deg, {.min = 1, .max = 4}),
                               ruler("lens factor", lens_factor, {.min = 0}).when(with_lens),
                               ruler("graph-height", graph_height).when(is_set(modus))});
    MeshFrame<GENMESH2D> frame(hpmesh2d_pdegfine_disp, {"hpmesh2d-pdegfine: No hpmesh!", "hpmesh"});
    if (!frame) return frame.done();
    if (!frame.use_function("scalar", "vector", "default"))
        return frame.fail({"hpmesh2d-pdegfine: No function!", "f_hpdata2d"});
    frame.use_colorbar("pdegfine-disp");
    frame.show_with_lens(panel);
    frame.unlit();
    frame.change_variable(frame.mesh->level_of_interest, frame.mesh->max_level);
    draw_degrees(frame);
    return frame.done();
}
ZL_METHOD(HPMesh2d, "pdegfine-disp", hpmesh2d_pdegfine_disp, METHOD_UPDATES);
