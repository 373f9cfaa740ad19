// What a clip surface leaves of a triangle: all of it, nothing, a smaller one, or two. Each corner
// of a piece takes the place of an old one, so that all run round in the same way.
#pragma once

#include <bit>

#include "fe/clip/sides.hh"

namespace zl::fe
{

struct KeptTriangles {
    // Points of the mesh: the same one twice, or the ends of the edge that is cut there.
    struct Corner {
        int removed, kept;
        bool is_crossing() const { return removed != kept; }
    };

    int count = 0;
    Corner piece[2][3];

    KeptTriangles(const INT3 &vertex, const Sides &sides)
    {
        const unsigned kept = sides.upper_corners(vertex);
        if (!kept || kept >= Sides::undefined) return;
        const int pos = std::bit_width(kept) - 1;
        for (int k = 0; k < 3; k++) piece[0][k] = {vertex[k], vertex[kept >> k & 1 ? k : pos]};
        count = std::popcount(kept) == 2 ? 2 : 1;
        if (count == 1) return;
        const int neg = std::countr_one(kept), third = 3 - pos - neg;
        piece[1][pos] = piece[0][neg];
        piece[1][third] = piece[0][third];
        piece[1][neg] = {vertex[neg], vertex[third]};
    }

    auto begin() const { return piece; }
    auto end() const { return piece + count; }
};

// Something that is linear along the edges, at a corner: at(point) gives it at the points.
auto at_corner(const KeptTriangles::Corner &corner, const Sides &sides, auto at)
{
    if (!corner.is_crossing()) return at(corner.kept);
    const double t = sides.crossing(corner.removed, corner.kept);
    return (1 - t) * at(corner.removed) + t * at(corner.kept);
}

} // namespace zl::fe
