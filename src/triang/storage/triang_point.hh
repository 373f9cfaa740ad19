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

template <class Triang> void put_point(Triang *t, int i, const Vec3 &p)
{
    t->x[i] = p[0];
    t->y[i] = p[1];
    if (t->z) t->z[i] = p[2];
}

} // namespace zl
