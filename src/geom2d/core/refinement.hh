// How a discrete surface follows the refinement and coarsening of its triangles.
#pragma once

#include "zolpa/geom2d/geom2d.h"

namespace zl::geom2d
{

// Installs the functions that Adapt2d calls for every bisection, join and move.
void follow_refinement(GEOM2D *geom);

// Whether the active curves run along edges of their triangles, and are as long as the boundary.
// The surface has links.
bool curves_cover_boundary(const GEOM2D *geom);

} // namespace zl::geom2d
