// From values to colours and opacities. These functions run for every vertex of every coloured
// display: they allocate nothing and send nothing.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "colorbar/color_map.hh"
#include "colorbar/core/bar.hh"

using namespace zl;

namespace
{

// Which parts of red, green, blue and opacity a lookup writes.
struct Color {
    static constexpr int first = 0, count = 3;
    static constexpr const char *name = "color";
    static bool is_mapped_by(const CBM_DESCR &descr) { return descr.get_color; }
    static void ask(const COLORBAR *bar, double at, double *out)
    {
        bar->descr->get_color(bar->module, at, out);
    }
};

struct Opacity {
    static constexpr int first = 3, count = 1;
    static constexpr const char *name = "opacity";
    static bool is_mapped_by(const CBM_DESCR &descr) { return descr.get_opacity; }
    static void ask(const COLORBAR *bar, double at, double *out)
    {
        bar->descr->get_opacity(bar->module, at, out);
    }
};

struct Rgba {
    static constexpr int first = 0, count = 4;
    static constexpr const char *name = "rgba";
    static bool is_mapped_by(const CBM_DESCR &descr) { return descr.get_color; }
    static void ask(const COLORBAR *bar, double at, double *out)
    {
        module_rgba(bar->module, *bar->descr, at, out);
    }
};

template <class Part> void put(const double *rgb, double opacity, double *out)
{
    const double all[4] = {rgb[0], rgb[1], rgb[2], opacity};
    for (int i = 0; i < Part::count; i++) out[i] = all[Part::first + i];
}

template <class Part> void put_end(const COLORBAR *bar, bool upper, double *out)
{
    put<Part>(upper ? bar->max_color : bar->min_color, upper ? bar->max_opacity : bar->min_opacity,
              out);
}

// 0 at the minimum and 1 at the maximum; 0 where that is not defined.
double relative(const COLORBAR *bar, double value)
{
    const double t = (value - bar->min) / (bar->max - bar->min);
    return std::isnan(t) ? 0 : t;
}

double wrapped(double t)
{
    if (std::isinf(t)) return 0;
    t -= std::trunc(t);
    return t < 0 ? t + 1 : t;
}

template <class Part> int blend(const COLORBAR *bar, double value, double *out)
{
    double t = relative(bar, value);
    if (bar->oor_mode == CB_OOR_REPEAT && !std::isnan(value)) {
        t = wrapped(t);
    } else if (!(value >= bar->min && value <= bar->max)) {
        put_end<Part>(bar, value >= bar->min, out);
        return 0;
    }
    const double *low = bar->min_color, *high = bar->max_color;
    const VEC3 rgb = {low[0] + t * (high[0] - low[0]), low[1] + t * (high[1] - low[1]),
                      low[2] + t * (high[2] - low[2])};
    put<Part>(rgb, bar->min_opacity + t * (bar->max_opacity - bar->min_opacity), out);
    return 1;
}

template <class Part> int map_outside(const COLORBAR *bar, double value, double *out)
{
    const bool normed = bar->descr->flags & CBM_NORMED, upper = value >= bar->min;
    const double t = relative(bar, value);
    const double end = normed ? upper : upper ? bar->max : bar->min;
    const double as_it_is = !std::isfinite(value) || std::isinf(t) ? end : normed ? t : value;
    switch (bar->oor_mode) {
    case CB_OOR_NONE_CLAMP:
    case CB_OOR_NONE_REPEAT:
    case CB_OOR_NONE_MINMAX:
        if (bar->descr->flags & CBM_NO_NONE_MODES) {
            fprintf(stderr, "g_get_%s_for_value: module doesn't support NONE modes.\n", Part::name);
            std::fill_n(out, Part::count, 0.0);
        } else {
            Part::ask(bar, as_it_is, out);
        }
        return 0;
    case CB_OOR_CLAMP:
        Part::ask(bar, end, out);
        return 0;
    case CB_OOR_REPEAT:
        Part::ask(bar, normed ? wrapped(t) : bar->min + wrapped(t) * (bar->max - bar->min), out);
        return 0;
    case CB_OOR_MINMAX:
        put_end<Part>(bar, upper, out);
        return 0;
    }
    Part::ask(bar, as_it_is, out);
    return 1;
}

template <class Part> int for_value(const COLORBAR *bar, double value, double *out)
{
    if (!bar) {
        const VEC3 rgb = {1 - value, 0, value};
        put<Part>(rgb, 1, out);
        return value > 0 && value < 1;
    }
    if (!bar->module || !bar->descr || !Part::is_mapped_by(*bar->descr))
        return blend<Part>(bar, value, out);
    if (!(value >= bar->min && value <= bar->max)) return map_outside<Part>(bar, value, out);
    Part::ask(bar, bar->descr->flags & CBM_NORMED ? relative(bar, value) : value, out);
    return 1;
}

template <class Part> int for_index(const COLORBAR *bar, int index, bool use_value, double *out)
{
    if (index < 0 || index >= bar->value_count) return 0;
    const CB_VALUE &entry = bar->value_entries[index];
    if (entry.flags & CB_VALUE_OWN_COLOR)
        put<Part>(entry.color, entry.opacity, out);
    else if (use_value)
        return for_value<Part>(bar, bar->values[index], out);
    else
        put<Part>(bar->line_color, bar->line_opacity, out);
    return 1;
}

// For the lines and the marks of the scale.
template <class Part>
int for_row(int (*value_of)(const COLORBAR *, int, double *), const COLORBAR *bar, int index,
            double *out)
{
    double value;
    const int inside = value_of(bar, index, &value);
    for_value<Part>(bar, value, out);
    return inside;
}

} // namespace

int g_get_color_for_value(const COLORBAR *bar, double value, double rgb[3])
{
    return for_value<Color>(bar, value, rgb);
}

int g_get_opacity_for_value(const COLORBAR *bar, double value, double *opacity)
{
    return for_value<Opacity>(bar, value, opacity);
}

int g_get_rgba_for_value(const COLORBAR *bar, double value, double rgba[4])
{
    return for_value<Rgba>(bar, value, rgba);
}

// ---- distinguished values

int g_get_colorbar_value(const COLORBAR *bar, int index, double *value)
{
    if (index < 0 || index >= bar->value_count) return 0;
    *value = bar->values[index];
    return 1;
}

int g_get_color_for_index(const COLORBAR *bar, int index, int use_value, double rgb[3])
{
    return for_index<Color>(bar, index, use_value, rgb);
}

int g_get_opacity_for_index(const COLORBAR *bar, int index, int use_value, double *opacity)
{
    return for_index<Opacity>(bar, index, use_value, opacity);
}

int g_get_rgba_for_index(const COLORBAR *bar, int index, int use_value, double rgba[4])
{
    return for_index<Rgba>(bar, index, use_value, rgba);
}

// ---- isolines

double zl::isoline_unit(const COLORBAR *bar)
{
    const bool is_chosen = std::abs(bar->line_distance - first_line_distance) > 1e-9;
    return is_chosen ? 1 : bar->max - bar->min;
}

double zl::isoline_distance(const COLORBAR *bar)
{
    return bar->line_distance * isoline_unit(bar);
}

int g_get_colorbar_line_value(const COLORBAR *bar, int index, double *value)
{
    constexpr double least_distance = 0.0001;
    const double t = (index + bar->line_start) * std::max(least_distance, bar->line_distance);
    *value = bar->min + t * (bar->max - bar->min);
    return t >= 0 && t <= 1;
}

int g_get_color_for_line(const COLORBAR *bar, int index, double rgb[3])
{
    return for_row<Color>(g_get_colorbar_line_value, bar, index, rgb);
}

int g_get_opacity_for_line(const COLORBAR *bar, int index, double *opacity)
{
    return for_row<Opacity>(g_get_colorbar_line_value, bar, index, opacity);
}

int g_get_rgba_for_line(const COLORBAR *bar, int index, double rgba[4])
{
    return for_row<Rgba>(g_get_colorbar_line_value, bar, index, rgba);
}

// ---- marks of the scale

int g_get_colorbar_scale_value(const COLORBAR *bar, int index, double *value)
{
    *value = index * bar->scale_step + bar->scale_start;
    return *value >= bar->min && *value <= bar->max;
}

int g_get_color_for_scale(const COLORBAR *bar, int index, double rgb[3])
{
    return for_row<Color>(g_get_colorbar_scale_value, bar, index, rgb);
}

int g_get_opacity_for_scale(const COLORBAR *bar, int index, double *opacity)
{
    return for_row<Opacity>(g_get_colorbar_scale_value, bar, index, opacity);
}

int g_get_rgba_for_scale(const COLORBAR *bar, int index, double rgba[4])
{
    return for_row<Rgba>(g_get_colorbar_scale_value, bar, index, rgba);
}
