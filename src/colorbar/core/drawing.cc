// The bar beside the picture. Displays only ask for it with "display"; all bars are drawn when the
// frame ends, in coordinates that run from -1 to 1 across the window.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

#include "colorbar/color_map.hh"
#include "colorbar/core/bar.hh"
#include "devices/common/device_state.hh"
#include "devices/postscript/ps.hh"
#include "kernel/system/text.hh"

using namespace zl;

namespace
{

// A place on the bar or beside it: how far from its corner along the values, and how far across.
struct Spot {
    double along, across;
    double raised = 0; // towards the viewer
};

// The colour that can't be seen: paper is white, whatever the background of the window is.
Vec3 backdrop_of(GRAPHICDEVICE *dev)
{
    Vec3 color;
    if (!g_has_superclass(dev, GraphicPs))
        get(dev, G_BACKGROUND_COLOR, color);
    else if (!ps::info_of(dev).invert_colors)
        color = {1, 1, 1};
    return color;
}

class Drawing
{
public:
    Drawing(COLORBAR *bar, GRAPHICDEVICE *dev)
        : bar(bar), dev(dev), colors(bar), upright(bar->orientation == CB_HORIZONTAL),
          length(upright ? bar->height : bar->width), thickness(upright ? bar->width : bar->height),
          text_across(upright ? 0.02 : 0.05), backdrop(backdrop_of(dev))
    {
    }

    bool strip() const;
    void box() const;
    void scale() const;
    void edge() const;
    void ends() const;
    void distinguished_value(int index) const;

private:
    static constexpr double text_along = -0.01;

    COLORBAR *const bar;
    GRAPHICDEVICE *const dev;
    const ColorMap colors;
    const bool upright;
    const double length, thickness, text_across;
    const Vec3 backdrop;

    // Labels, frame and arrows that would vanish get the opposite colour.
    Vec3 ink(const Vec3 &color) const { return color == backdrop ? Vec3(1, 1, 1) - color : color; }
    double range() const { return bar->max - bar->min; }
    double value_at(double t) const { return t == 1 ? bar->max : bar->min + t * range(); }
    double along_of(double value) const { return (value - bar->min) / range() * length; }
    Vec3 point(Spot spot) const
    {
        return Vec3(bar->position) + (upright ? Vec3(spot.across, spot.along, spot.raised)
                                              : Vec3(spot.along, spot.across, spot.raised));
    }

    void line(std::initializer_list<Spot> spots) const;
    void patch(const double *color, std::initializer_list<Spot> spots) const;
    void label(Spot spot, const double *color, const std::string &text) const;
    void scale_mark(double along, double value, bool is_labelled) const;
    double arrow(double along, double shaft, const double *color) const;
    std::string printed(const char *pattern, double value) const;

    void lines() const;
    void band_color(double t) const;
    void bands(double from, double extent) const;
    bool textured_strip() const;
};

// A format that does not print exactly one double is never used. In a small range the one that bars
// begin with would give every value the same label.
std::string Drawing::printed(const char *pattern, double value) const
{
    DecimalPoint point;
    if (!prints_one(pattern, 'f')) pattern = first_label_format;
    const bool is_too_coarse = !strcmp(pattern, first_label_format) && std::abs(range()) < 0.01;
    return format(is_too_coarse ? "%g" : pattern, value).substr(0, 255);
}

void Drawing::line(std::initializer_list<Spot> spots) const
{
    for (const Spot &spot : spots) (&spot == spots.begin() ? dev->move : dev->draw)(point(spot));
}

void Drawing::patch(const double *color, std::initializer_list<Spot> spots) const
{
    dev->begin_patch();
    dev->patch_color(color);
    for (const Spot &spot : spots) dev->patch_vertex(point(spot));
    dev->end_patch();
}

void Drawing::label(Spot spot, const double *color, const std::string &text) const
{
    set(dev, G_TEXT_COLOR, ink(color));
    dev->text(point(spot), " "); // some drivers take a new colour only with the next text
    dev->text(point(spot), text.c_str());
}

// ---- the strip of colours

// In wire frames the strip shows the isolines.
void Drawing::lines() const
{
    constexpr double most_lines = 1000;
    const double gap =
        std::max(0.001, bar->line_distance) * isoline_unit(bar) / std::max(1e-10, range());
    double first = 0, end = (bar->superarea + 1) / gap - bar->line_start;
    if (bar->line_start * gap <= -bar->subarea) {
        const double before = std::trunc(-bar->subarea / gap - bar->line_start);
        first = before + 1;
        end = before + (bar->superarea + 1 + bar->subarea) / gap;
    }
    if (!(end < most_lines)) return;
    for (int i = 0; first + i < end && i < 2 * most_lines; i++) {
        const double t = (first + i + bar->line_start) * gap;
        dev->line_color(colors(value_at(t)));
        line({{t * length, 0}, {t * length, thickness}});
    }
}

void Drawing::band_color(double t) const
{
    VEC4 rgba = {0, 0, 0, 1};
    if (bar->display & CB_OPAQUE) {
        colors.color(value_at(t), rgba);
        dev->patch_color(rgba);
    } else {
        colors.rgba(value_at(t), rgba);
        rgba[3] *= bar->display_opacity;
        dev->patch_color4(rgba);
    }
}

// Both are fractions of the range; the extent is negative below the minimum.
void Drawing::bands(double from, double extent) const
{
    constexpr int most_bands = 10000;
    const int count = extent != 0 ? std::min(bar->resolution, most_bands) : 0;
    for (int i = 0; i < count; i++) {
        const double near = from + extent * i / count, far = from + extent * (i + 1) / count;
        dev->begin_patch();
        band_color(near);
        dev->patch_vertex(point({near * length, 0}));
        dev->patch_vertex(point({near * length, thickness}));
        band_color(far);
        dev->patch_vertex(point({far * length, thickness}));
        dev->patch_vertex(point({far * length, 0}));
        dev->end_patch();
    }
}

bool Drawing::textured_strip() const
{
    if (!dev->begin_texture(g_colorbar_get_texture(bar, dev))) return false;
    dev->begin_patch();
    const VEC4 white = {1, 1, 1, bar->display_opacity};
    (bar->display & CB_OPAQUE ? dev->patch_color : dev->patch_color4)(white);
    const double low = -bar->subarea, high = 1 + bar->superarea;
    for (auto [t, across] : {std::pair(low, 0.0), {low, thickness}, {high, thickness}, {high, 0}}) {
        VEC3 coordinate;
        g_colorbar_get_texture_coord(bar, dev, value_at(t), coordinate);
        dev->texture_coord(coordinate);
        dev->patch_vertex(point({t * length, across}));
    }
    dev->end_patch();
    dev->end_texture();
    return true;
}

bool Drawing::strip() const
{
    if (dev->grid_patch == G_TEXTURE) return textured_strip();
    if (dev->grid_patch == G_GRID) lines();
    if (dev->grid_patch != G_PATCH) return true;
    bands(0, 1);
    bands(1, bar->superarea);
    bands(0, -bar->subarea);
    return true;
}

// ---- frame and scale

void Drawing::box() const
{
    set(dev, G_LINE_COLOR, ink(bar->box_color));
    auto frame = [this](double from, double extent) {
        const double near = from * length, far = (from + extent) * length;
        line({{near, 0}, {near, thickness}, {far, thickness}, {far, 0}, {near, 0}});
    };
    frame(0, 1);
    if (bar->superarea != 0) frame(1, bar->superarea);
    if (bar->subarea != 0) frame(0, -bar->subarea);
}

void Drawing::edge() const
{
    set(dev, G_LINE_COLOR, ink(bar->box_color));
    line({{0, thickness}, {length, thickness}});
}

void Drawing::scale_mark(double along, double value, bool is_labelled) const
{
    double across = thickness;
    if (bar->scale_modes & CB_SCALE_MARKS) {
        across += bar->scale_line_width;
        set(dev, G_LINE_COLOR, ink(bar->box_color));
        line({{along, thickness}, {along, across}});
    }
    if (!is_labelled) return;
    const bool is_colored = bar->scale_modes & CB_SCALE_COLORED_TEXT;
    label({along + text_along, across + text_across + bar->scale_label_pos},
          is_colored ? colors(value) : Vec3(bar->scale_text_color),
          printed(bar->scale_format, value));
}

void Drawing::scale() const
{
    constexpr double least_gap = 0.01, rounding = 1e-9;
    constexpr int most_marks = 1000; // five windows full
    if (!(bar->scale_step * length / range() > least_gap)) return;
    const double first = std::trunc((bar->min - bar->scale_start) / bar->scale_step);
    for (int i = 0; i < most_marks; i++) {
        const double value = (first + i) * bar->scale_step + bar->scale_start;
        const double along = along_of(value);
        if (!(along <= length + rounding)) break;
        if (along < -rounding) continue;
        const bool is_due = std::fmod(first + i, std::max(bar->scale_label_distance, 1)) == 0;
        scale_mark(along, value, is_due && bar->scale_modes & CB_SCALE_LABELS);
    }
}

void Drawing::ends() const
{
    scale_mark(0, bar->min, true);
    scale_mark(length, bar->max, true);
}

// ---- distinguished values

// Answers how far across its label stands.
double Drawing::arrow(double along, double shaft, const double *color) const
{
    const double head = thickness + 0.03;
    if (dev->grid_patch == G_GRID) {
        const double tip = thickness + 0.005;
        set(dev, G_LINE_COLOR, Vec3(color));
        line({{along + 0.015, head}, {along, tip}, {along - 0.015, head}});
        line({{along, tip}, {along, tip + shaft}});
        return thickness + 0.02 + shaft;
    }
    const double tail = thickness + 0.055 + shaft;
    patch(color, {{along, thickness}, {along + 0.015, head}, {along - 0.015, head}});
    patch(color, {{along - 0.006, head},
                  {along + 0.006, head},
                  {along + 0.006, tail},
                  {along - 0.006, tail}});
    return thickness + 0.07 + shaft;
}

void Drawing::distinguished_value(int index) const
{
    const double value = bar->values[index];
    if (!(value > bar->min && value < bar->max)) return;
    const CB_VALUE &entry = bar->value_entries[index];
    const bool is_grid = dev->grid_patch == G_GRID;
    const double along = along_of(value);
    VEC3 color = {0, 0, 0};
    g_get_color_for_index(bar, index, is_grid, color);
    set(dev, G_LINE_COLOR, color);
    line({{along, 0, 0.001}, {along, thickness, 0.001}});

    const bool own = entry.flags & CB_VALUE_OWN_COLOR && entry.flags & CB_VALUE_COLORED_LABEL;
    Spot spot = {along + (is_grid ? -text_along : text_along), thickness + text_across};
    if (entry.flags & CB_VALUE_ARROW)
        spot = {along - 0.009,
                arrow(along, entry.arrow_length, ink(own ? entry.color : bar->arrow_color))};
    spot.across += entry.label_pos;
    const char *name = entry.flags & CB_VALUE_NAME ? value_name(bar, index) : nullptr;
    label(spot, own ? entry.color : bar->text_color,
          g_strempty(name) ? printed(bar->value_format, value) : name);
}

bool draw(COLORBAR *bar, GRAPHICDEVICE *dev)
{
    const SavedAttribute<int> unlit(dev, G_LIGHT_MODEL, 0);
    const WithoutDepthCue plain(dev);
    const SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW),
        projection(dev, G_MATRIX_PROJECTION);
    const SavedAttribute<VEC3> line_color(dev, G_LINE_COLOR), text_color(dev, G_TEXT_COLOR);
    const SavedAttribute<SUPROP_DEV> surface(dev, G_PATCH_SUPROP);

    const Drawing drawing(bar, dev);
    if (!drawing.strip()) return false;
    if (bar->box_mode == CB_BOX_ON ||
        (bar->box_mode == CB_BOX_IN_GRID && dev->grid_patch == G_GRID))
        drawing.box();
    if (bar->scale_modes & (CB_SCALE_MARKS | CB_SCALE_LABELS)) drawing.scale();
    if (bar->scale_modes & CB_SCALE_MARKS) drawing.edge();
    if (bar->scale_modes & CB_SCALE_MINMAX) drawing.ends();
    for (int i = 0; i < bar->value_count; i++) drawing.distinguished_value(i);
    return true;
}

// ---- the bars of this frame

// Holds a reference to each of the two.
struct CB_DISPLAY_ENTRY {
    COLORBAR *colorbar;
    GRAPHICDEVICE *device;
    bool operator==(const CB_DISPLAY_ENTRY &) const = default;
};

std::vector<CB_DISPLAY_ENTRY> display_colorbars;

} // namespace

/// Has the bar drawn on the standard graphic device when this frame ends, if it is switched on.
extern "C" void *colorbar_display()
{
    ZL_RECEIVER(COLORBAR);
    if (!(self->display & CB_SHOWN)) return self.done();
    const CB_DISPLAY_ENTRY entry = {self, graphic_device()};
    if (!entry.device) return self.fail("colorbar_display: no dev");
    if (std::ranges::count(display_colorbars, entry)) return self.done();
    entry.colorbar->refcount++;
    entry.device->refcount++;
    display_colorbars.push_back(entry);
    return self.done();
}
ZL_METHOD(Colorbar, "display", colorbar_display, METHOD_UPDATES);

/// Draws the bars that were sent "display", each on its device. The manager sends this to the class
/// after every frame; so does a client that draws frames by itself.
extern "C" void *colorbar_display_instances()
{
    ZL_RECEIVER(CLASS, on_class);
    if (display_colorbars.empty()) return self.done();
    if (!graphic_device()) return self.fail("colorbar_display: no dev");
    for (auto [bar, device] : std::exchange(display_colorbars, {})) {
        if (device != standard_graphic_device) send(device, "set-stddev");
        send(bar, "do-display");
        send(device, "delete");
        send(bar, "delete");
    }
    return self.done();
}
ZL_METHOD(Colorbar, "display-instances", colorbar_display_instances, 0);

/// Draws the bar at once on the standard graphic device.
extern "C" void *colorbar_do_display()
{
    ZL_RECEIVER(COLORBAR);
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return self.fail("");
    return draw(self, dev) ? self.done() : self.fail("Colorbar do-display: begin texture failed.");
}
ZL_METHOD(Colorbar, "do-display", colorbar_do_display, METHOD_UPDATES);
