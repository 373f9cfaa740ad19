// The criteria that mark triangles for refinement: by a ball, by the length of boundary edges, and
// by curvature. Marking forgets the history of the mesh.
#pragma once

#include <optional>

#include "zolpa/fe/adapt.h"

namespace zl::adapt
{

// Where lengths and angles are measured: between the points, or between their images on the
// 3-sphere under the inverse stereographic projection.
enum Space { euclidean, spherical };

struct Ball {
    VEC3 centre;
    double radius;
};

// Relative lengths are fractions of the longest side of the mesh's box. False has been reported.
bool mark_in_ball(ADAPT2D *mesh, Space space, const Ball &ball, double length, bool relative);
bool mark_at_boundary(ADAPT2D *mesh, Space space, double length, bool relative);
bool mark_by_curvature(ADAPT2D *mesh, Space space, double angle);

// The angles that mark_by_curvature compares with its own.
struct AngleRange {
    double min, max;
};
std::optional<AngleRange> bending_angles(ADAPT2D *mesh, Space space);

} // namespace zl::adapt
