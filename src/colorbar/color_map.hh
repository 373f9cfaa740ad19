// The colour lookup for loops over vertices: inline, without sends.
//
//     const ColorMap colors(bar);
//     for (...) dev->patch_color(colors(value));
//
// A ColorMap holds the bar's settings as they are when it is made, so it lives for one drawing. Its
// results are those of g_get_color_for_value and its kin.
#pragma once

#include <cmath>

#include "math/linear/vec3.hh"
#include "zolpa/colorbar/module.h"

namespace zl
{

class ColorMap
{
public:
    // Without a bar, 0 is red and 1 is blue.
    explicit ColorMap(const COLORBAR *bar) : bar(bar)
    {
        if (!bar) return;
        low = bar->min_color;
        rise = Vec3(bar->max_color) - low;
        const CBM_DESCR *descr = bar->module ? bar->descr : nullptr;
        bool is_plain = !(descr && descr->get_color) && bar->oor_mode != CB_OOR_REPEAT;
        if (!is_plain || !std::isnormal(bar->max - bar->min)) return;
        min = bar->min;
        max = bar->max;
        range = max - min;
    }

    // All three answer whether the value lies in the range.
    bool color(double value, double rgb[3]) const
    {
        if (!(value >= min && value <= max)) [[unlikely]]
            return g_get_color_for_value(bar, value, rgb);
        (low + rise * ((value - min) / range)).copy_to(rgb);
        return true;
    }
    bool opacity(double value, double &opacity) const
    {
        return g_get_opacity_for_value(bar, value, &opacity);
    }
    bool rgba(double value, double rgba[4]) const { return g_get_rgba_for_value(bar, value, rgba); }

    Vec3 operator()(double value) const
    {
        Vec3 rgb;
        color(value, rgb);
        return rgb;
    }

private:
    const COLORBAR *bar;
    // Values between these need neither a module nor special care. At first there are none.
    double min = 1, max = 0, range = 0;
    Vec3 low, rise;
};

// The distance of isolines in values, for displays that take the bar's line distance as such. Until
// somebody sets it, it is a fraction of the range, so that any function gets as many lines.
double isoline_distance(const COLORBAR *bar);
// What such a distance, and an offset beside it, is counted in: 1, or the range.
double isoline_unit(const COLORBAR *bar);

} // namespace zl
