// Shows the values at the corners of polygons through the frame's colour bar: as colours, as its
// texture, or as isolines. It prepares the device for that, until the end of the frame.
#pragma once

#include <memory>
#include <optional>

#include "colorbar/color_map.hh"
#include "meshdisp/frame/hp_textures.hh"
#include "meshdisp/frame/isolines.hh"

namespace zl::display
{

// Whether a level lies in the range of a colour bar, or the bar repeats its colours beyond.
inline bool has_lines_at(const COLORBAR *bar, double level)
{
    return (level >= bar->min && level <= bar->max) || bar->oor_mode == CB_OOR_NONE_REPEAT ||
           bar->oor_mode == CB_OOR_REPEAT;
}

// Lines that a "select" display shows in every mode, each in a colour of its own.
struct SelectedLines {
    std::vector<double> levels;
    std::vector<Vec3> colors;
};

// What a display decides about its isolines. Those at even distances are drawn in wire-frame mode
// only, in the colours of their values.
struct IsolineStyle {
    EvenLevels even;
    std::optional<SelectedLines> selected = {}; // instead of the even ones
    bool only_in_range = false;                 // see has_lines_at
    bool outlines_plateaus = false; // the triangles that have a selected value everywhere

    // How selected lines lie over patches: moved along the normal of their triangle, perhaps to
    // both sides of the surface, or by a vector.
    double lift = 0;
    bool on_both_sides = false;
    Vec3 shift = {};
};

class ValuePainter
{
public:
    // Only a texture can be lit. A device without textures gets colours. While is_hp is set, the
    // display fills its polygons through `hp`.
    explicit ValuePainter(Frame &frame, bool lit_texture = false, HpTextures *hp = nullptr);

    void fill(Corners corners, const double *values) const
    {
        if (is_textured) return fill_with_texture(corners, values);
        dev->begin_patch();
        for (const VEC3 &corner : corners) {
            dev->patch_color(colors(*values++));
            dev->patch_vertex(corner);
        }
        dev->end_patch();
    }

    // With a normal for each corner, or else that of the polygon.
    void fill_with_texture(Corners corners, const double *values,
                           const VEC3 *normals = nullptr) const
    {
        dev->begin_patch();
        if (!normals) dev->patch_normal(is_lit ? normal_of(corners) : Vec3(0, 0, 1));
        for (const VEC3 &corner : corners) {
            Vec3 coordinate;
            g_colorbar_get_texture_coord(bar, dev, *values++, coordinate);
            if (normals) dev->patch_normal(*normals++);
            dev->texture_coord(coordinate);
            dev->patch_vertex(corner);
        }
        dev->end_patch();
    }

    void isolines(Corners corners, const double *values, const IsolineStyle &style) const
    {
        if (style.selected)
            for_each_isoline(corners, values, ListedLevels{style.selected->levels},
                             [&](const Segment &segment) { draw_selected(segment, style); });
        else if (is_wire)
            for_each_isoline(corners, values, style.even, [&](const Segment &segment) {
                if (segment.is_line() && (!style.only_in_range || has_lines_at(bar, segment.level)))
                    line(segment.from, segment.to, colors(segment.level));
            });
    }

    // The polygon as the mode of the device says, with its isolines.
    void paint(Corners corners, const double *values, const IsolineStyle &style) const
    {
        if (!is_wire) fill(corners, values);
        isolines(corners, values, style);
    }

    // What stands for the isolines of a polygon with one value.
    void inner_outline(Corners corners, double value) const
    {
        VEC3 inner[MESH3D_MAX_VERTEX];
        draw_in_color(dev, scale_down(corners, 0.9, inner), colors(value));
    }

    GRAPHICDEVICE *const dev;
    COLORBAR *const bar;
    const ColorMap colors;
    const bool is_wire, is_hp, is_textured, is_lit;

private:
    struct Line {
        Vec3 from, to, color;
    };

    // Over patches lines wait for the end of the frame: a device that has to change between the two
    // is slow, and a texture would colour the lines.
    void line(const Vec3 &from, const Vec3 &to, const Vec3 &color) const
    {
        if (is_wire)
            draw(dev, {from, to, color});
        else
            waiting->push_back({from, to, color});
    }
    static void draw(GRAPHICDEVICE *dev, const Line &line)
    {
        dev->attribute(G_MODE_SET, G_LINE_COLOR, Vec3(line.color).v);
        dev->move(line.from);
        dev->draw(line.to);
    }
    void draw_selected(const Segment &segment, const IsolineStyle &style) const;

    const std::shared_ptr<std::vector<Line>> waiting = std::make_shared<std::vector<Line>>();
};

// The values that are selected in the colour bar. color(number, value) says how they are drawn.
template <class Color> SelectedLines selected_values(const COLORBAR *bar, Color &&color)
{
    SelectedLines lines;
    for (int i = 0; bar && i < bar->value_count; i++) {
        lines.levels.push_back(bar->values[i]);
        lines.colors.push_back(color(i, bar->values[i]));
    }
    return lines;
}

// A selected value's own colour; for others that of the value, or the bar's colour for lines.
inline Vec3 selected_color(const COLORBAR *bar, int number, bool by_value = false)
{
    Vec3 color;
    g_get_color_for_index(bar, number, by_value, color);
    return color;
}

// The bar's regular lines that lie in its range. The first ones have the colours of its selected
// values. Over patches, where it would not show, no line has the colour of its value.
SelectedLines regular_lines(const COLORBAR *bar, bool by_value);

} // namespace zl::display
