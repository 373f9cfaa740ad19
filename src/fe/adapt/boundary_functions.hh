// The functions of curved boundaries, as others install them.
#pragma once

#include "zolpa/fe/adapt.h"

namespace zl::adapt
{

// The entry of the table that belongs to the edges with this code.
constexpr int entry_of(int code)
{
    return -(code % 65536);
}

// Edges with this code follow the zeros of f from now on, or for NULL no curve. f gets a copy of
// the parameters, of which the first 400 bytes count.
void set_boundary_function(ADAPT2D *mesh, int code, BND_FUNCTION_F f, void *parameters);

// A copy of a mesh gets its functions, unless its points lie elsewhere.
void copy_boundary_functions(const ADAPT2D *from, ADAPT2D *copy);

} // namespace zl::adapt
