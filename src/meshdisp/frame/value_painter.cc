#include "meshdisp/frame/value_painter.hh"

namespace zl::display
{

ValuePainter::ValuePainter(Frame &frame, bool lit_texture, HpTextures *hp)
    : dev(frame.dev), bar(frame.colorbar), colors(bar), is_wire(frame.is_wire()),
      is_hp(hp && hp->start(frame, lit_texture)),
      is_textured(!is_hp && in_texture_mode(frame) && frame.bind_colorbar_texture(lit_texture)),
      is_lit((is_hp || is_textured) && lit_texture)
{
    if (!is_lit) frame.unlit();
    frame.keep_line_color();
    if (is_wire) return;
    frame.at_end([lines = waiting, dev = dev, bar = is_textured ? bar : nullptr] {
        if (lines->empty()) return;
        const SavedAttribute unlit(dev, G_LIGHT_MODEL, 0);
        if (bar) dev->end_texture();
        for (const Line &line : *lines) draw(dev, line);
        if (bar) dev->begin_texture(bar->texture);
    });
}

void ValuePainter::draw_selected(const Segment &segment, const IsolineStyle &style) const
{
    if (style.only_in_range && !has_lines_at(bar, segment.level)) return;
    const Vec3 &color = style.selected->colors[segment.index];
    if (is_wire && segment.is_line()) return line(segment.from, segment.to, color);
    VEC3 triangle[3], inner[3];
    for (int k = 0; k < 3; k++) Vec3(segment.triangle[k]).copy_to(triangle[k]);
    if (segment.is_line()) {
        const Vec3 lift = style.lift ? normal_of(triangle) * style.lift : Vec3();
        const Vec3 from = segment.from + style.shift, to = segment.to + style.shift;
        line(from + lift, to + lift, color);
        if (style.on_both_sides) line(from - lift, to - lift, color);
    } else if (segment.is_flat && style.outlines_plateaus) {
        shrink(triangle, 0.95, inner);
        for (int k = 0; k < 3; k++) line(inner[(k + 2) % 3], inner[k], color);
    }
}

SelectedLines regular_lines(const COLORBAR *bar, bool by_value)
{
    SelectedLines lines;
    const ColorMap colors(bar);
    double value;
    for (int i = 0; g_get_colorbar_line_value(bar, i, &value); i++) {
        Vec3 color = by_value ? colors(value) : Vec3(bar->line_color);
        g_get_color_for_index(bar, i, by_value, color);
        lines.levels.push_back(value);
        lines.colors.push_back(color);
    }
    return lines;
}

} // namespace zl::display
