// A function on a 2d call-back mesh by its isolines and its colours.
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/value_painter.hh"
#include "zolpa/mesh/dat.h"

using namespace zl;
using namespace zl::display;

namespace
{

double lens_factor = 0, graph_height = 1, offset = 0;
int modus = 0; // the surface is lifted to the graph of the function
int modulate_mode = 0;
HpTextures hp;

std::vector<Control> controls(bool select)
{
    std::vector<Control> rows = {
        bar_button(),
        lens_box(0.5),
        checkbox("Modus", modus, 0.25),
        hp.box(),
        checkbox("Texture with Lightmodell", modulate_mode).when(in_texture_mode),
        ruler("lens factor", lens_factor, {.min = 0}).when(with_lens),
        ruler("graph-height", graph_height).when(is_set(modus)),
        hp.degree_ruler(),
        hp.texel_ruler()};
    if (select) rows.push_back(ruler("offset", offset, {.scale = 0.01}).active_when(with_patches));
    return rows;
}

void isolines(MeshFrame<GENMESH2D> &frame, bool select)
{
    const GENMESH_FDATA *set = slot_function(frame.mesh, "DAT set");
    const ValuePainter painter(frame, modulate_mode, &hp);
    Evaluator function(frame.context.f_data);
    const EvenLevels levels(frame.colorbar->line_distance *
                            (frame.has_lens() ? exp(-lens_factor) : 1));
    const bool is_wire = frame.is_wire();

    auto draw = [&](HELEMENT2D *element, MESH_COLORED_VALUES &shown) {
        if (set && g_dat_check_draw_element2d(set, element) == DRAW_NONE) return;
        const int n = element->descr->number_of_vertices;
        for (int i = 0; modus && i < n; i++) shown.point[i][2] = shown.value[i] * graph_height;
        const Corners corners = first(shown.point, n);
        if (painter.is_hp)
            hp.draw_polygon(
                corners, element->descr->coord, element->descr->dimension_of_coord,
                [&](const double *coord) { return function.scalar_at(element, coord); });
        else if (painter.is_textured)
            painter.fill(corners, shown.value);
        else if (!is_wire)
            draw_colored_patch(frame.dev, corners, shown.color);
        if (select)
            for_each_isoline(
                corners, shown.value, painter.selected_levels(), [&](const Segment &segment) {
                    painter.selected_line(segment, offset, painter.selected_color(segment.index));
                });
        else if (is_wire)
            painter.isolines(corners, shown.value, levels);
    };
    frame.walk<MESH_COLORED_VALUES>(hm2_coord_color_fct_simpl_projection, hm2_test_if_proceed,
                                    draw);
}

} // namespace

/// Shows a scalar function, or the length of a vector: in wire-frame mode by isolines at the
/// multiples of the colour bar's line distance, and otherwise by colours.
extern "C" void *genmesh2d_isoline_disp()
{
    static ControlPanel panel("genmesh2d-isoline", controls(false));
    MeshFrame<GENMESH2D> frame(genmesh2d_isoline_disp, {"genmesh2d-isoline: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    if (!frame.use_function("scalar", "vector", "default"))
        return frame.fail({"genmesh2d-isoline: No function!", "f_hdata2d"});
    if (!frame.use_colorbar("isoline-disp")) return frame.fail();
    frame.show_with_lens(panel);
    isolines(frame, false);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "isoline-disp", genmesh2d_isoline_disp, METHOD_UPDATES);

/// Draws the isolines of the values that are selected in the colour bar, over the colours.
extern "C" void *genmesh2d_isoline_select_disp()
{
    static ControlPanel panel("genmesh2d-isoline-select", controls(true));
    MeshFrame<GENMESH2D> frame(genmesh2d_isoline_select_disp,
                               {"genmesh2d-isoline-select: No hmesh!", "hmesh"});
    if (!frame) return frame.done();
    if (!frame.use_function("scalar", "default"))
        return frame.fail({"genmesh2d-isoline-select: No function!", "f_hdata2d"});
    if (!frame.use_colorbar("isoline-select-disp")) return frame.fail();
    frame.show_with_lens(panel);
    isolines(frame, true);
    return frame.done();
}
ZL_METHOD(GenMesh2d, "isoline-select-disp", genmesh2d_isoline_select_disp, METHOD_UPDATES);
