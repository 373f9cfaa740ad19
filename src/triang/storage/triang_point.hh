// The points of triangulations as vectors.
#pragma once

#include "math/linear/vec3.hh"

namespace zl
{

// Works for every record that has the arrays. A planar triangulation has no z.
template <class Triang> Vec3 point_at(const Triang *t, int i)
{
    return {t->x[i], t->y[i], t->z ? t->z[i] : 0};
}

} // namespace zl
