// Cuts have no special cases as long as no point lies on the level.
#pragma once

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <span>

namespace zl::fe
{

// The values are heights above the level. Those nearer to it than the answer are to be raised to
// that. `nearness` is meant for values of the order of 1. Where all are small it shrinks with them,
// and it never gets lost in their rounding.
inline double least_height(std::span<const double> values, double nearness, double level)
{
    double low = INFINITY, high = -INFINITY;
    for (double v : values) {
        if (!(std::abs(v) <= DBL_MAX)) continue;
        low = std::min(low, v);
        high = std::max(high, v);
    }
    const double range = std::max(high - low, 0.0);
    return std::max(
        {nearness * std::min(10 * range, 1.0), 1e-12 * range, 1e-14 * std::abs(level), DBL_MIN});
}

} // namespace zl::fe
