// The largest distance between two of many points.
#pragma once

#include <vector>

#include "math/linear/box.hh"

namespace zl
{

// `slack` is the part of it that the answer may fall short by. With some, it takes hardly longer
// than to look at each point, also when all of them lie on a sphere.
double diameter_of(std::vector<Vec3> points, double slack = 0);

} // namespace zl
