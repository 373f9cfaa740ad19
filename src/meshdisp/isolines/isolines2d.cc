// A function on a 2d call-back mesh by its isolines and its colours.
#include "meshdisp/frame/mesh_frame.hh"
#include "meshdisp/frame/value_painter.hh"
#include "meshdisp/hp/hp_function.hh"
#include "zolpa/mesh/dat.h"

using namespace zl;
using namespace zl::display;

namespace
{

// hp meshes have their own.
struct Settings {
    double lens_factor = 0, graph_height = 1;
    int modus = 0; // the surface is lifted to the graph of the function
    int modulate_mode = 0;
    HpTextures hp;

    std::vector<Control> controls(std::initializer_list<Control> more = {})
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
        rows.insert(rows.end(), more);
        return rows;
    }

    EvenLevels levels(const GenMeshFrame &frame) const
    {
        return EvenLevels(isoline_distance(frame.colorbar) *
                          (frame.has_lens() ? exp(-lens_factor) : 1));
    }

    Corners lift(MESH_COLORED_VALUES &shown, int count) const
    {
        for (int i = 0; modus && i < count; i++) shown.point[i][2] = shown.value[i] * graph_height;
        return first(shown.point, count);
    }
};

Settings settings, hp_settings;
double offset = 0; // of selected isolines from the surface
int subsamp_lev = 0;

// action(element, MESH_COLORED_VALUES &), with colours only if they are drawn.
template <class Test, class Action>
void walk_values(MeshFrame<GENMESH2D> &frame, const ValuePainter &painter, int criteria, Test test,
                 Action action)
{
    ColoredValues<HELEMENT2D> values(frame.context);
    values.has_colors = !painter.is_wire && !painter.is_textured && !painter.is_hp;
    frame.walk(values, criteria, test, action);
}

inline void fill(const ValuePainter &painter, Corners corners, const MESH_COLORED_VALUES &shown)
{
    if (painter.is_textured)
        painter.fill_with_texture(corners, shown.value);
    else
        draw_colored_patch(painter.dev, corners, shown.color);
}

void isolines(MeshFrame<GENMESH2D> &frame, bool select)
{
    const GENMESH_FDATA *set = slot_function(frame.mesh, "DAT set");
    const ValuePainter painter(frame, settings.modulate_mode, &settings.hp);
    IsolineStyle style = {
        .even = settings.levels(frame), .outlines_plateaus = true, .lift = offset};
    if (select)
        style.selected = selected_values(
            frame.colorbar, [&](int i, double) { return selected_color(frame.colorbar, i); });
    Evaluator function(frame.context.f_data);

    auto draw = [&](HELEMENT2D *element, MESH_COLORED_VALUES &shown) {
        if (set && g_dat_check_draw_element2d(set, element) == DRAW_NONE) return;
        const Corners corners = settings.lift(shown, vertex_count(element));
        if (painter.is_hp)
            settings.hp.draw_polygon(
                corners, element->descr->coord, element->descr->dimension_of_coord,
                [&](const double *coord) { return function.scalar_at(element, coord); });
        else if (!painter.is_wire)
            fill(painter, corners, shown);
        painter.isolines(corners, shown.value, style);
    };
    walk_values(frame, painter, standard_criteria(frame.mesh), frame.standard_test(), draw);
}

void hp_isolines(MeshFrame<GENMESH2D> &frame)
{
    Settings &own = hp_settings;
    const ValuePainter painter(frame, own.modulate_mode, &own.hp);
    const IsolineStyle style = {.even = own.levels(frame)};
    HpFunction function(frame.mesh, frame.context.f_data, painter.is_hp ? 0 : subsamp_lev);

    auto draw_part = [&](Triangle &triangle) {
        if (own.modus) triangle.lift(own.graph_height);
        painter.paint(triangle.point, triangle.value, style);
    };
    auto draw = [&](HELEMENT2D *element, MESH_COLORED_VALUES &shown) {
        const int n = vertex_count(element);
        if (function.subsamples(element))
            return function.subsample(element, first(shown.point, n), shown.value, draw_part);
        const Corners corners = own.lift(shown, n);
        if (painter.is_hp)
            own.hp.draw_fan(corners, [&](size_t k) {
                return function.nodes(element, int(k), shown.value, own.hp.degree());
            });
        else if (!painter.is_wire)
            fill(painter, corners, shown);
        painter.isolines(corners, shown.value, style);
    };
    const int criteria = by_geometry | by_function;
    walk_values(frame, painter, criteria, frame.test_of(criteria), draw);
}

} // namespace

/// Shows a scalar function, or the length of a vector: in wire-frame mode by isolines at the
/// multiples of the colour bar's line distance, and otherwise by colours.
extern "C" void *genmesh2d_isoline_disp()
{
    static ControlPanel panel("genmesh2d-isoline", settings.controls());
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
    static ControlPanel panel(
        "genmesh2d-isoline-select",
        settings.controls({ruler("offset", offset, {.scale = 0.01}).active_when(with_patches)}));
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

/// As for GenMesh2d. Leaves can be subsampled, and each texture has the degree that the function's
/// estimates call for.
extern "C" void *hpmesh2d_isoline_disp()
{
    static ControlPanel panel(
        "hpmesh2d-isoline",
        hp_settings.controls(
            {ruler("subsampling level", subsamp_lev, {.min = 0, .max = 8})
                 .when([](const Frame &frame) { return !hp_settings.hp.is_on(frame); })}));
    MeshFrame<GENMESH2D> frame(hpmesh2d_isoline_disp, {"hpmesh2d-isoline: No hpmesh!", "hpmesh"});
    if (!frame) return frame.done();
    if (!frame.use_function("scalar", "vector", "default"))
        return frame.fail({"hpmesh2d-isoline: No function!", "f_hpdata2d"});
    if (!frame.use_colorbar("isoline-disp")) return frame.fail();
    frame.show_with_lens(panel);
    hp_isolines(frame);
    return frame.done();
}
ZL_METHOD(HPMesh2d, "isoline-disp", hpmesh2d_isoline_disp, METHOD_UPDATES);
