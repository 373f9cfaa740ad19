// Where "refine4-send" has put things, for subclasses whose data must follow.
#pragma once

#include "triang/topology/links.hh"

namespace zl::triang
{

// Calls action(from, to, middle) for each side of the triangles that were there before.
template <class Mesh, class Action> void for_each_halved_side(const Mesh *mesh, Action action)
{
    const int count = mesh->number_of_elements / 4;
    for (int e = 0; e < count; e++) {
        auto old_corner = [&](int k) { return mesh->vertex[(k + 1) * count + e][0]; };
        for (int k = 0; k < 3; k++)
            action(old_corner(next(k)), old_corner(previous(k)), mesh->vertex[e][k]);
    }
}

// The triangle that was split into this one and three others.
template <class Mesh> int quartered_triangle(const Mesh *mesh, int e)
{
    return e % (mesh->number_of_elements / 4);
}

} // namespace zl::triang
