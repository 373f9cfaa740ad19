// Areas, for the algorithms that measure them.
#pragma once

#include "zolpa/geom2d/areas.h"

namespace zl::geom2d
{

// Of the flat triangle between three points of Euclidean R4.
double twice_area_r4(const VEC4 p, const VEC4 q, const VEC4 r);

// In R3, or of the images of the triangles in R4. The corners must be sound.
double area_of(const TRIANG2D *mesh, bool in_r4);

} // namespace zl::geom2d
