// What the files about minimal surfaces share.
#pragma once

#include "math/numerics/complex_trap.hh"
#include "surfaces/explicit/explicit.hh"
#include "surfaces/weierstrass/quadrature.hh"
#include "zolpa/surfaces/dedevez.h"

namespace zl::minimal
{

using parametric::as_explicit;
using parametric::as_surface;
using parametric::present_grid;

// Which task's bit stands for which family in a computation.
struct Family {
    int tasks;
    CHAIN *DEDEVEZ::*chain;
};
inline constexpr Family families[] = {{G_TASK_DOMAIN, &DEDEVEZ::domain},
                                      {G_TASK_NEWTON, &DEDEVEZ::newton},
                                      {G_TASK_GAUSS, &DEDEVEZ::gauss},
                                      {G_TASK_GEOMETRY | G_TASK_EXPLICIT, &DEDEVEZ::geometry},
                                      {G_TASK_GEOMETRY, &DEDEVEZ::conjugate}};

// The record has one type for both kinds of data.
inline CURVE_FUNCTION on_curve(COMPLEX_FUNCTION stored)
{
    return reinterpret_cast<CURVE_FUNCTION>(reinterpret_cast<void (*)()>(stored));
}
inline COMPLEX_FUNCTION as_stored(CURVE_FUNCTION function)
{
    return reinterpret_cast<COMPLEX_FUNCTION>(reinterpret_cast<void (*)()>(function));
}

// ---- the data (data.cc)

// The functions of the catalogue and the integrands take nothing but z: they read the parameters
// and the data of the surface that was given here last.
void activate(DEDEVEZ *surface);

// Whether the surface has functions, and the parameters that they need. If not, it is reported.
bool has_data(const DEDEVEZ *surface);

// The integrals of the active surface's three integrands, or nothing.
std::optional<Values<3>> integrate_coordinates(const DEDEVEZ *surface, Complex from, Complex to);

// The arguments of the points of a surface with a usable domain. Making one activates the surface.
struct Member;
class Arguments
{
public:
    explicit Arguments(EXPLICIT *surface);

    // Sets INTEGRATE, too. Not a number after a report.
    Complex at(int part, int i, int j, double u, double v) const;

private:
    EXPLICIT *surface;
    const Member *member = nullptr;
};

// ---- the grids (nodes.cc)

// Appends a point to the grid of a family at the present time, and makes it the node's `point`.
// Answers the grid, or NULL after a report.
GEOM2D *append_point(DEDEVEZ *surface, const CHAIN *family, const Vec3 &point, WEIER_NODE *node);

// ---- the curvature (curvature.cc)

// After a frame has been computed anew.
void forget_curvature(const DEDEVEZ *surface);

} // namespace zl::minimal
