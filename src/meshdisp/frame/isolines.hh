// The isolines of values at the corners of a polygon, which is cut into a fan of triangles round
// its lowest corner. Nothing here knows a mesh or a device.
//
//     for_each_isoline(corners, values, EvenLevels(0.1), [&](const Segment &segment) { ... });
#pragma once

#include <cmath>

#include "meshdisp/frame/polygons.hh"

namespace zl::display
{

struct Segment {
    long index; // of the level
    double level;
    Vec3 from, to;
    const double *triangle[3]; // in the order of the polygon
    bool is_flat;              // the whole triangle has this value: there is no line

    bool is_line() const { return !is_flat && from != to; }
};

// The levels offset + i * distance. A polygon gets those above its lowest value, up to and with
// its highest, and none when they are more than `limit`, or when its values differ by rounding
// alone.
class EvenLevels
{
public:
    explicit EvenLevels(double distance, double offset = 0, int limit = 200)
        : distance(std::abs(distance)), per_distance(1 / std::abs(distance)), offset(offset),
          limit(limit)
    {
    }

    // The same levels, of which a triangle also gets that of its lowest value.
    EvenLevels with_lowest() const
    {
        EvenLevels closed = *this;
        closed.has_lowest = true;
        return closed;
    }

    // Cheap, and true for most small polygons. The shift by 2^30 makes the casts round down below
    // 0, too. The margin allows for rounding, which only ever makes it false.
    bool none_between(double low, double high) const
    {
        const double from = (low - offset) * per_distance, to = (high - offset) * per_distance;
        if (!(from > -1e9 && to < 1e9)) return false;
        if (to - from > limit) return true;
        constexpr double positive = 1 << 30;
        return long(from + (positive - margin)) == long(to + (positive + margin));
    }

    template <class Action> void for_each(double low, double high, Action &&action) const
    {
        if (!(high - low > margin * distance)) return;
        const double from = (low - offset) / distance;
        const double first = has_lowest ? std::ceil(from) : std::floor(from) + 1;
        const double last = std::floor((high - offset) / distance);
        if (!(last - first < limit && std::abs(first) < 1e15)) return;
        for (long i = long(first); i <= last; i++)
            action(i, std::clamp(offset + double(i) * distance, low, high));
    }

private:
    static constexpr double margin = 1e-6; // of a distance: no more than rounding makes

    double distance, per_distance, offset;
    int limit;
    bool has_lowest = false;
};

// Any levels, in any order, such as the selected values of a colour bar.
struct ListedLevels {
    std::span<const double> levels;

    bool none_between(double low, double high) const
    {
        return std::ranges::none_of(levels,
                                    [=](double level) { return low <= level && level <= high; });
    }

    template <class Action> void for_each(double low, double high, Action &&action) const
    {
        for (size_t i = 0; i < levels.size(); i++)
            if (low <= levels[i] && levels[i] <= high) action(long(i), levels[i]);
    }
};

// True for most polygons of a fine mesh, whose corners then need not be read.
template <class Levels>
inline bool has_no_isoline(const double *values, size_t count, const Levels &levels)
{
    double low = values[0], high = low;
    for (size_t i = 1; i < count; i++) {
        low = std::min(values[i], low);
        high = std::max(values[i], high);
    }
    return levels.none_between(low, high);
}

// A polygon with a value that is no number has no isolines.
template <class Levels, class Action>
[[gnu::noinline]] void cut_fan(Corners corners, const double *values, const Levels &levels,
                               Action &action)
{
    const size_t n = corners.size(), m = std::min_element(values, values + n) - values;
    if (!std::all_of(values, values + n, [](double value) { return std::isfinite(value); })) return;
    for (size_t i = 1; i + 1 < n; i++) {
        const size_t a = m + i < n ? m + i : m + i - n, b = a + 1 < n ? a + 1 : 0;
        const size_t hi = values[a] >= values[b] ? a : b, lo = a + b - hi;
        levels.for_each(values[m], values[hi], [&](long index, double level) {
            auto on_edge = [&](size_t p, size_t q) {
                if (!(values[p] < values[q])) return Vec3(corners[p]);
                const double t = (level - values[p]) / (values[q] - values[p]);
                return Vec3(corners[p]) * (1 - t) + Vec3(corners[q]) * t;
            };
            action(Segment{index,
                           level,
                           on_edge(m, hi),
                           level < values[lo] ? on_edge(m, lo) : on_edge(lo, hi),
                           {corners[m], corners[a], corners[b]},
                           values[m] == values[hi]});
        });
    }
}

template <class Levels, class Action>
[[gnu::always_inline]] inline void for_each_isoline(Corners corners, const double *values,
                                                    const Levels &levels, Action &&action)
{
    if (!has_no_isoline(values, corners.size(), levels)) cut_fan(corners, values, levels, action);
}

} // namespace zl::display
