// Which element of a mesh contains a point.
#pragma once

#include "zolpa/triang/triang.h"

namespace zl::triang
{

// The barycentric coordinates of a point, also of one outside the element. Triangles count in the
// plane of x and y. False when the element is flat, or has a corner that does not exist.
bool barycentric(const TRIANG2D *mesh, int e, const double *point, double *coords);
bool barycentric(const TRIANG3D *mesh, int e, const double *point, double *coords);

// Prints the corners of such an element.
void print_flat(const TRIANG2D *mesh, int e);
void print_flat(const TRIANG3D *mesh, int e);

// The first tetrahedron that does, and the four barycentric coordinates there; -1, silently, when
// none does.
int scan_for_point(const TRIANG3D *mesh, const double *point, double *coords);

} // namespace zl::triang
