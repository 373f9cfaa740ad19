// The first and the last segment of a curve, by which curves with different numbers of points are
// compared.
#pragma once

#include <numbers>

#include "triang/storage/triang_point.hh"
#include "zolpa/math/vectors.h"
#include "zolpa/triang/triang.h"

namespace zl::geom2d
{

struct CurveEnds {
    Vec3 end[2];  // the first and the last point
    Vec3 next[2]; // their neighbours

    // The curve has at least two points.
    template <class PointAt>
    CurveEnds(int number, PointAt at) : end{at(0), at(number - 1)}, next{at(1), at(number - 2)}
    {
    }
    CurveEnds(const TRIANG2D *mesh, const int *vertex, int number)
        : CurveEnds(number, [&](int i) { return point_at(mesh, vertex[i]); })
    {
    }

    bool meets(int own, const CurveEnds &other, int others, double eps) const
    {
        return length(end[own] - other.end[others]) <= eps;
    }

    // In degrees, between the ways in which the two curves leave ends that meet.
    double angle(int own, const CurveEnds &other, int others) const
    {
        return g_vec3_angle(end[own], next[own], other.next[others]) * 180 / std::numbers::pi;
    }

    // 1 for the same piece of a boundary, -1 when the other runs backwards, or 0. Closed curves
    // meet both ways.
    int compare(const CurveEnds &other, double eps) const
    {
        for (int start : {0, 1})
            if (meets(0, other, start, eps) && meets(1, other, 1 - start, eps) &&
                angle(0, other, start) < 20)
                return start ? -1 : 1;
        return 0;
    }
};

} // namespace zl::geom2d
