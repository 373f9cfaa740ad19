// Mirrors through points that the user has chosen, or that a mesh has: g_line_reflect and
// g_plane_reflect make a matrix of any points, also of such that span no line or plane.
#pragma once

#include "math/linear/vec3.hh"
#include "zolpa/math/geometries.h"

namespace zl
{

inline bool reflect_at_line(const VEC3 line[2], MATRIX44 m)
{
    return Vec3(line[0]) != Vec3(line[1]) && g_line_reflect(line, m);
}

inline bool reflect_at_plane(const VEC3 plane[3], MATRIX44 m)
{
    const Vec3 u = Vec3(plane[1]) - plane[0], v = Vec3(plane[2]) - plane[0];
    return length(cross(u, v)) > 1e-9 * length(u) * length(v) && g_plane_reflect(plane, m);
}

} // namespace zl
