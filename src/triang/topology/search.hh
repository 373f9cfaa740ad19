// Which element of a mesh contains a point.
#pragma once

#include "zolpa/triang/triang.h"

namespace zl::triang
{

// The first tetrahedron that does, and the four barycentric coordinates there; -1, silently, when
// none does.
int scan_for_point(const TRIANG3D *mesh, const double *point, double *coords);

} // namespace zl::triang
