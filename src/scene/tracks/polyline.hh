// The points of anything that has the arrays x, y and z of a Triang1d.
#pragma once

#include "math/linear/vec3.hh"

namespace zl::tracks
{

template <class Line> Vec3 point_of(const Line *line, long i)
{
    return {line->x[i], line->y[i], line->z ? line->z[i] : 0};
}

template <class Line> void set_point(Line *line, long i, const Vec3 &point)
{
    line->x[i] = point[0];
    line->y[i] = point[1];
    if (line->z) line->z[i] = point[2];
}

inline Vec3 blend(const Vec3 &a, const Vec3 &b, double weight_of_b)
{
    return a * (1 - weight_of_b) + b * weight_of_b;
}

} // namespace zl::tracks
