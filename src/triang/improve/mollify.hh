// One pass of Laplacian smoothing, for the classes that differ in what they do at the boundary.
#pragma once

#include <functional>

#include "triang/topology/links.hh"

namespace zl::triang
{

// Visits the points of a linked mesh in the order in which the triangles name them, except those on
// a crease.
void for_each_star(const TRIANG2D *mesh,
                   const std::function<void(int point, const Star &star)> &visit);

void move_to_mean(TRIANG2D *mesh, int point, const Star &star);

// Moves the inner points, in that order, and hands the others to the function.
bool mollify(TRIANG2D *mesh,
             const std::function<void(int point, const Star &star)> &at_boundary = nullptr);

} // namespace zl::triang
