// Sharp edges of a surface.
#pragma once

#include "zolpa/triang/triang.h"

namespace zl::triang
{

// Of the angle between the normals of two triangles; not a number when one of them has no area.
double cosine_between(const TRIANG2D *mesh, int e, int f);

double cosine_of_degrees(double angle);

} // namespace zl::triang
