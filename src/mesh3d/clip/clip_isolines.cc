// A function on the clip plane by its isolines and its colours.
#include "mesh3d/clip/clip_frame.hh"
#include "mesh3d/clip/sections.hh"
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

class SectionPainter
{
public:
    SectionPainter(ClipFrame &frame, bool select)
        : frame(frame), dev(frame.dev), bar(frame.colorbar), select(select),
          was_lit(frame.keep<int>(G_LIGHT_MODEL)), rim_color(frame.keep_line_color()),
          painter(frame, modulate_mode, &hp), function(frame.function),
          levels(isoline_distance(bar), bar->line_start * isoline_unit(bar), most_lines + 1)
    {
        // "clip" draws the boundary of a Mesh3d between the polygons, and that needs the light.
        if (dev->grid_patch == G_PATCH) set(dev, G_LIGHT_MODEL, was_lit);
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
        if (select)
            for_each_isoline(corners_of(section), values, painter.selected_levels(),
                             [&](const Segment &segment) {
                                 if (!segment.is_flat) selected.push_back(segment);
                             });
        if (!frame.is_wire())
            fill(section, values);
        else if (!select)
            draw_isolines(corners_of(section), values);
    }

    // Over a filled section the lines are moved towards the viewer.
    void draw_selected_lines()
    {
        frame.unlit();
        if (!frame.is_wire()) {
            MATRIX44 nearer;
            g_translate(Vec3(0, 0, 0.01), nearer);
            frame.keep_matrix(G_MATRIX_PROJECTION);
            dev->transform(G_TRANSFORM_LEFT, G_MATRIX_PROJECTION, nearer);
        }
        for (const Segment &segment : selected)
            painter.line(segment.from, segment.to,
                         painter.selected_color(segment.index, frame.is_wire()));
    }

private:
    static constexpr int most_lines = 200; // of a polygon

    void fill(const CLIPM_SECTION &section, const double *values)
    {
        HELEMENT3D *element = section.element;
        if (painter.is_hp) {
            const double *coords[most_edges];
            for (int i = 0; i < section.count; i++) coords[i] = coord_of(section, i);
            hp.draw_polygon(
                corners_of(section), coords, element->descr->dimension_of_coord,
                [&](const double *coord) { return function.scalar_at(element, coord); });
        } else if (dev->grid_patch == G_PATCH) {
            SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
            painter.fill(corners_of(section), values);
        } else {
            painter.fill(corners_of(section), values);
        }
    }

    void draw_isolines(Corners corners, const double *values) const
    {
        const auto [low, high] = std::ranges::minmax(std::span(values, corners.size()));
        if (high - low > most_lines * std::abs(isoline_distance(bar))) return;
        for_each_isoline(corners, values, levels, [&](const Segment &segment) {
            if (has_lines_at(bar, segment.level))
                painter.line(segment.from, segment.to, painter.colors(segment.level));
        });
        set(dev, G_LINE_COLOR, rim_color);
    }

    ClipFrame &frame;
    GRAPHICDEVICE *const dev;
    const COLORBAR *const bar;
    const bool select;
    const int was_lit;
    const Vec3 rim_color;
    const ValuePainter painter;
    Evaluator function;
    const EvenLevels levels;
    std::vector<Segment> selected;
};

void *show_function(ClipFrame &frame, const char *bar_title, ControlPanel &panel, bool select)
{
    if (!frame) return frame.done();
    if (!frame.use_colorbar(bar_title)) return frame.fail();
    frame.use_function("scalar");
    frame.show(panel);
    if (!frame.function) {
        frame.clip([](CLIPM_SECTION &) {});
        return frame.done();
    }
    SectionPainter painter(frame, select);
    frame.clip([&](CLIPM_SECTION &section) { painter.draw_clipm_isoline(section); });
    if (select) painter.draw_selected_lines();
    return frame.done();
}

} // namespace

/// Shows a function, or the length of a vector, on the clip plane: in wire-frame mode by isolines,
/// and otherwise by colours. "graph height" lifts it along the plane's normal. The function is the
/// one that was added last, unless another is selected for the slot "scalar".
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
