// Curves and lines of a surface whose points are merged or gone. All else follows by the notices of
// triang/storage/notices.cc.
#pragma once

#include "geom2d/core/parts.hh"

namespace zl::geom2d
{

// Curves and lines run through `to` wherever they ran through `from`.
void reroute(GEOM2D *geom, int from, int to);

// Whether the active curves run along edges of their triangles, and are as long as the boundary.
// The surface has links.
bool curves_cover_boundary(const GEOM2D *geom);

// Answers whether all active curves run along the boundary.
bool find_triangles_of_curves(GEOM2D *geom);

// After triangles have come, gone or turned: curves keep what is left of them, and find their
// triangles. Where the boundary goes on behind the end of one, it gets others.
bool mend_curves(GEOM2D *geom);

// Drops the lines whose points no triangle uses any more, and mends the ends of the others.
void close_lines(GEOM2D *geom);

} // namespace zl::geom2d
