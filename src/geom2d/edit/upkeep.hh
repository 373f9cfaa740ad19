// What subclasses keep about a triangulation must follow when it is edited.
#pragma once

#include "geom2d/core/parts.hh"

namespace zl::geom2d
{

// After points have moved.
void follow_points(TRIANG2D *mesh);

// After triangles have come, gone or turned. Their history of refinement ends. Boundary curves find
// their triangles again; when one no longer runs along the boundary, all are made anew.
void follow_triangles(TRIANG2D *mesh);

// Curves and lines run through `to` wherever they ran through `from`. For a `to` of -1 they leave
// that point out.
void reroute(GEOM2D *geom, int from, int to);

// Drops the lines whose points no triangle uses any more, and mends the ends of the others.
void close_lines(GEOM2D *geom);

} // namespace zl::geom2d
