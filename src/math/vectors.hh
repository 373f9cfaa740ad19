// Vector operations without a public name.
#pragma once

#include "zolpa/vectors.h"

namespace zl
{

// out := a - b, in double precision
template <class Number> void subtract(VEC3 out, const Number *a, const Number *b)
{
    for (int i = 0; i < 3; i++) out[i] = static_cast<double>(a[i]) - b[i];
}

// out := a x b
inline void cross(VEC3 out, const VEC3 a, const VEC3 b)
{
    double x = a[1] * b[2] - a[2] * b[1], y = a[2] * b[0] - a[0] * b[2];
    out[2] = a[0] * b[1] - a[1] * b[0];
    out[0] = x;
    out[1] = y;
}

} // namespace zl
