// A formula at all points of a grid at once.
#pragma once

#include <span>

#include "zolpa/math/formula.h"

namespace zl
{

// The first variable takes the values of `rows`, the second those of `columns`, and the others keep
// theirs in `values`. `out` gets row after row, with the results that `eval` would give. What
// depends on only one of the two is computed once for each of its values, not for each point.
void evaluate_on_grid(T_FUN *formula, double *values, std::span<const double> rows,
                      std::span<const double> columns, double *out);

} // namespace zl
