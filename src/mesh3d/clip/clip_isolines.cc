// A function on the clip plane by its isolines and its colours.
#include <optional>

#include "mesh3d/clip/clip_frame.hh"
#include "mesh3d/sections.hh"
#include "meshdisp/frame/value_painter.hh"

using namespace zl;
using namespace zl::display;

namespace
{

double draw_height = 0;
int modulate_mode = 0;
HpTextures hp;

std::vector<Control> controls()
{
    return {bar_button(),
            timed_ruler("graph height", draw_height),
            checkbox("Texture with Lightmodell", modulate_mode, 0.75).when(in_texture_mode),
            hp.box(),
            hp.degree_ruler(),
            hp.texel_ruler()};
}

// It is made when the first polygon comes: until then "clip" draws the boundary, with light.
class SectionPainter
{
public:
    SectionPainter(ClipFrame &frame, bool select)
        : rim_color(frame.keep_line_color()), painter(frame, modulate_mode, &hp),
          function(frame.function), style{.even = levels(painter.bar), .only_in_range = !select}
    {
        if (select)
            style.selected = selected_values(painter.bar, [&](int i, double) {
                return selected_color(painter.bar, i, painter.is_wire);
            });
    }

    void draw_clipm_isoline(CLIPM_SECTION &section)
    {
        double values[most_edges];
        for (int i = 0; i < section.count; i++) {
            values[i] = section.values
                            ? function.scalar(section.values + i * section.dimension_of_value)
                            : function.scalar_at(section.element, coord_of(section, i));
            if (!draw_height) continue;
            if (!std::isfinite(values[i])) return;
            (Vec3(g_mplane_parm) * (draw_height * values[i]) + section.points[i])
                .copy_to(section.points[i]);
        }
        if (painter.is_hp)
            fill_with_hp_texture(section);
        else if (!painter.is_wire)
            painter.fill(corners_of(section), values);
        painter.isolines(corners_of(section), values, style);
        if (painter.is_wire) set(painter.dev, G_LINE_COLOR, rim_color);
    }

private:
    static EvenLevels levels(const COLORBAR *bar)
    {
        return EvenLevels(isoline_distance(bar), bar->line_start * isoline_unit(bar));
    }

    void fill_with_hp_texture(const CLIPM_SECTION &section)
    {
        HELEMENT3D *element = section.element;
        const double *coords[most_edges];
        for (int i = 0; i < section.count; i++) coords[i] = coord_of(section, i);
        hp.draw_polygon(corners_of(section), coords, element->descr->dimension_of_coord,
                        [&](const double *coord) { return function.scalar_at(element, coord); });
    }

    const Vec3 rim_color;
    const ValuePainter painter;
    Evaluator function;
    IsolineStyle style;
};

// For the lines over a filled section, which are drawn at the end of the frame.
void move_to_viewer(GRAPHICDEVICE *dev)
{
    MATRIX44 nearer;
    g_translate(Vec3(0, 0, 0.01), nearer);
    dev->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, nearer);
}

void *show_function(ClipFrame &frame, const char *bar_title, ControlPanel &panel, bool select)
{
    if (!frame) return frame.done();
    if (!frame.use_colorbar(bar_title)) return frame.fail();
    frame.use_function("scalar");
    frame.show(panel);
    std::optional<SectionPainter> painter;
    const bool has_lines_on_top = select && !frame.is_wire();
    if (has_lines_on_top) frame.keep_matrix(G_MATRIX_PROJECTION);
    frame.clip([&](CLIPM_SECTION &section) {
        if (!frame.function) return;
        if (!painter) painter.emplace(frame, select);
        painter->draw_clipm_isoline(section);
    });
    if (has_lines_on_top) frame.at_end([dev = frame.dev] { move_to_viewer(dev); });
    return frame.done();
}

} // namespace

/// Shows a function, or the length of a vector, on the clip plane: in wire-frame mode by isolines,
/// and otherwise by colours. "graph height" lifts it along the plane's normal. The function is that
/// of the slot "scalar" or "default"; until one is selected, the one that was added last.
extern "C" void *genmesh3d_clip_isoline_disp()
{
    static ControlPanel panel("m-isoline-parm", controls());
    ClipFrame frame(genmesh3d_clip_isoline_disp, "clip-isoline-disp : can't manage classes");
    return show_function(frame, "clpmiso", panel, false);
}
ZL_METHOD(GenMesh3d, "clip-isoline-disp", genmesh3d_clip_isoline_disp, METHOD_UPDATES);

/// As "clip-isoline-disp", but with the isolines of the values that are selected in the colour bar,
/// also over the colours.
extern "C" void *genmesh3d_clip_isoline_select_disp()
{
    static ControlPanel panel("m-isoline-select-parm", controls());
    ClipFrame frame(genmesh3d_clip_isoline_select_disp,
                    "clip-isoline-select-disp : can't manage classes");
    return show_function(frame, "clpmisosel", panel, true);
}
ZL_METHOD(GenMesh3d, "clip-isoline-select-disp", genmesh3d_clip_isoline_select_disp,
          METHOD_UPDATES);
