// Shows the values at the corners of polygons through the frame's colour bar: as colours, as its
// texture, or as isolines. It prepares the device for that, until the end of the frame.
#pragma once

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

class ValuePainter
{
public:
    // Only a texture can be lit. A device without textures gets colours. While is_hp is set, the
    // display fills its polygons through `hp`.
    explicit ValuePainter(Frame &frame, bool lit_texture = false, HpTextures *hp = nullptr)
        : dev(frame.dev), bar(frame.colorbar), colors(bar),
          is_hp(hp && hp->start(frame, lit_texture)),
          is_textured(!is_hp && in_texture_mode(frame) && frame.bind_colorbar_texture(lit_texture)),
          is_lit((is_hp || is_textured) && lit_texture)
    {
        if (!is_lit) frame.unlit();
        frame.keep_line_color();
    }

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

    void line(const VEC3 from, const VEC3 to, Vec3 color) const
    {
        dev->attribute(G_MODE_SET, G_LINE_COLOR, color.v);
        without_texture([&] {
            dev->move(from);
            dev->draw(to);
        });
    }

    // The texture would colour lines, too, and so hide them.
    template <class Draw> void without_texture(Draw &&draw) const
    {
        if (is_textured) dev->end_texture();
        draw();
        if (is_textured) dev->begin_texture(bar->texture);
    }

    // Each line has the colour of its level.
    void isolines(Corners corners, const double *values, const EvenLevels &levels) const
    {
        for_each_isoline(corners, values, levels, [&](const Segment &segment) {
            if (segment.is_line()) line(segment.from, segment.to, colors(segment.level));
        });
    }

    // What stands for the isolines of a polygon with one value.
    void inner_outline(Corners corners, double value) const
    {
        VEC3 inner[MESH3D_MAX_VERTEX];
        draw_in_color(dev, scale_down(corners, 0.9, inner), colors(value));
    }

    // Lifts the line off its triangle by `offset`. One that has the value everywhere is outlined.
    void selected_line(const Segment &segment, double offset, Vec3 color) const
    {
        VEC3 triangle[3], shrunken[3];
        for (int k = 0; k < 3; k++) Vec3(segment.triangle[k]).copy_to(triangle[k]);
        const Vec3 lift = offset ? normal_of(triangle) * offset : Vec3();
        if (!segment.is_flat) return line(segment.from + lift, segment.to + lift, color);
        dev->attribute(G_MODE_SET, G_LINE_COLOR, color.v);
        without_texture([&] { draw_outline(dev, shrink(triangle, 0.95, shrunken)); });
    }

    ListedLevels selected_levels() const
    {
        return {{bar ? bar->values : nullptr, bar ? size_t(bar->value_count) : 0}};
    }
    // A selected value's own colour, or the one that the bar has for it.
    Vec3 selected_color(long index, bool by_value = false) const
    {
        Vec3 color;
        g_get_color_for_index(bar, int(index), by_value, color);
        return color;
    }

    GRAPHICDEVICE *const dev;
    COLORBAR *const bar;
    const ColorMap colors;
    const bool is_hp, is_textured, is_lit;
};

} // namespace zl::display
