// Cuts a convex polygon along a plane. Corners are of any type that has between(a, b, t).
#pragma once

#include "math/linear/vec3.hh"

namespace zl
{

inline Vec3 between(const Vec3 &a, const Vec3 &b, double t)
{
    return a + (b - a) * t;
}

// Copies the part of a polygon where `distance` is not negative to `out`, and answers the number of
// its corners. That is at most count + 1 for a convex polygon, and 3 * count / 2 for any. Corners
// with a field `edge` tell whether the edge that begins there is a true one; the cut is not.
template <class Corner, class Distance>
int cut_polygon(const Corner *in, int count, Distance distance, Corner *out)
{
    int left = 0;
    double at_a = count ? distance(in[0]) : 0;
    for (int i = 0; i < count; i++) {
        const Corner &a = in[i], &b = in[i + 1 < count ? i + 1 : 0];
        const double at_b = distance(b);
        const bool leaves = at_a >= 0 && at_b < 0, enters = at_a < 0 && at_b > 0;
        if (at_a >= 0) out[left++] = a;
        // Neighbouring polygons reckon from the same end of their common edge: no gap opens.
        if (leaves && at_a > 0) out[left++] = between(a, b, at_a / (at_a - at_b));
        if (enters) out[left++] = between(b, a, at_b / (at_b - at_a));
        if constexpr (requires { a.edge; })
            if (leaves || enters) out[left - 1].edge = enters && a.edge;
        at_a = at_b;
    }
    return left;
}

} // namespace zl
