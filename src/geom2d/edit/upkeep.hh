// Curves and lines of a surface whose points are renumbered or removed. All else follows by the
// notices of triang/storage/notices.cc.
#pragma once

#include "geom2d/core/parts.hh"

namespace zl::geom2d
{

// Curves and lines run through `to` wherever they ran through `from`. For a `to` of -1 they leave
// that point out.
void reroute(GEOM2D *geom, int from, int to);

// Drops the lines whose points no triangle uses any more, and mends the ends of the others.
void close_lines(GEOM2D *geom);

} // namespace zl::geom2d
