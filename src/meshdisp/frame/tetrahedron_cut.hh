// Where a function that is linear on a tetrahedron is 0: a triangle or a quadrilateral. Corners
// whose value is not negative are the upper ones. Nothing here knows a mesh or a device.
//
//     TetrahedronCut cut(corners, values);
//     if (cut.count && !cut.faces_down(signed_volume(corners) > 0)) cut.reverse();
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "meshdisp/frame/polygons.hh"

namespace zl::display
{

using Tetrahedron = std::array<Vec3, 4>;

inline constexpr Tetrahedron unit_tetrahedron = {{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

// Face k lies opposite corner k. Seen from outside, its corners run counter-clockwise when the
// volume is positive.
inline constexpr int tetrahedron_faces[4][3] = {{1, 2, 3}, {0, 3, 2}, {0, 1, 3}, {0, 2, 1}};

constexpr double signed_volume(const Tetrahedron &p)
{
    return dot(p[1] - p[0], cross(p[2] - p[0], p[3] - p[0])) / 6;
}

struct CutEdge {
    int from, to;
    constexpr unsigned corners() const { return 1 << from | 1 << to; } // a bit for each
};

// The edges that are cut, in their order round the polygon.
struct CutPattern {
    int count = 0;
    int upper = 0;           // the last upper corner
    bool faces_down = false; // when the volume is positive
    CutEdge edge[4] = {};

    constexpr CutPattern() = default;
    constexpr explicit CutPattern(unsigned upper_corners)
    {
        const unsigned lower_corners = 15 & ~upper_corners;
        if (!upper_corners || !lower_corners) return;
        upper = std::bit_width(upper_corners) - 1;
        const int lower = std::bit_width(lower_corners) - 1;
        if (std::popcount(upper_corners) == 2) {
            const int walk[] = {upper, std::countr_zero(lower_corners),
                                std::countr_zero(upper_corners), lower, upper};
            for (; count < 4; count++) edge[count] = {walk[count], walk[count + 1]};
        } else {
            const int alone = std::has_single_bit(upper_corners) ? upper : lower;
            for (int k = 0; k < 4; k++)
                if (k != alone) edge[count++] = {alone, k};
        }
        auto middle = [&](int i) {
            return (unit_tetrahedron[edge[i].from] + unit_tetrahedron[edge[i].to]) / 2;
        };
        faces_down = signed_volume({unit_tetrahedron[upper], middle(0), middle(1), middle(2)}) > 0;
    }
};

// By the upper corners, a bit for each.
inline constexpr auto cut_patterns = [] {
    std::array<CutPattern, 16> patterns;
    for (unsigned corners = 0; corners < 16; corners++) patterns[corners] = CutPattern(corners);
    return patterns;
}();

struct TetrahedronCut {
    int count; // 0, 3 or 4
    int upper;
    CutEdge edge[4];
    double t[4]; // how far along its edge a point lies
    VEC3 point[4];

    TetrahedronCut(const Tetrahedron &corner, const std::array<double, 4> &value)
    {
        const CutPattern &pattern = cut_patterns[(value[0] >= 0) | (value[1] >= 0) << 1 |
                                                 (value[2] >= 0) << 2 | (value[3] >= 0) << 3];
        count = pattern.count;
        upper = pattern.upper;
        is_turned_down = pattern.faces_down;
        for (int i = 0; i < count; i++) {
            const auto [a, b] = edge[i] = pattern.edge[i];
            t[i] = value[a] / (value[a] - value[b]);
            ((1 - t[i]) * corner[a] + t[i] * corner[b]).copy_to(point[i]);
        }
    }

    Corners corners() const { return first(point, count); }

    // The barycentric coordinates of a point.
    void get_weights(int i, double weights[4]) const
    {
        std::fill_n(weights, 4, 0);
        weights[edge[i].from] = 1 - t[i];
        weights[edge[i].to] = t[i];
    }

    // Whether the points run counter-clockwise as seen from the lower side. This does not depend on
    // their positions, so that it holds for the smallest sliver, too.
    bool faces_down(bool has_positive_volume) const
    {
        return is_turned_down == has_positive_volume;
    }

    void reverse()
    {
        std::reverse(edge, edge + count);
        std::reverse(t, t + count);
        for (int i = 0; i < count / 2; i++) std::swap(point[i], point[count - 1 - i]);
        is_turned_down = !is_turned_down;
    }

    // As long as twice the area. Two points of a quadrilateral may well coincide.
    Vec3 normal() const
    {
        return cross(Vec3(point[2]) - point[0], Vec3(point[count == 4 ? 3 : 0]) - point[1]);
    }

private:
    bool is_turned_down;
};

} // namespace zl::display
