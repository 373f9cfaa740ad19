// What the sources of the curves share: their nodes and control values.
#pragma once

#include "kernel/objects/class.hh"
#include "zolpa/math/spline.h"

namespace zl::spline
{

// What lies closer to a node, as a part of the segment, is at the node.
constexpr double tolerance = 1e-10;

inline bool is_empty(const SPLINE1D *curve)
{
    return !curve->x;
}
inline bool is_linear(const SPLINE1D *curve)
{
    return curve->flags & SPLINE_LINEAR;
}

// Makes room for so many nodes and keeps those that are there. New nodes are 0. Answers false, and
// leaves the curve as it was, when there is no memory.
bool resize(SPLINE1D *curve, int nodes);
void free_nodes(SPLINE1D *curve);

// The flags of a curve that has lost its nodes.
inline int flags_when_emptied(const SPLINE1D *curve)
{
    return is_empty(curve) ? curve->flags : SPLINE_CHANGED;
}

// A curve in the making. Only when it is complete it takes the place of another: a copy or a read
// that fails leaves that one as it was.
struct Draft {
    SPLINE1D curve = {};

    Draft() = default;
    ~Draft() { free_nodes(&curve); }
    Draft(const Draft &) = delete;
    Draft &operator=(const Draft &) = delete;

    void replace(SPLINE1D *old);
};

// The slope of the straight line between the two nodes of a segment.
inline double chord_slope(const SPLINE1D *curve, int segment)
{
    const double *x = curve->x + segment, *y = curve->y + segment;
    return (y[1] - y[0]) / (x[1] - x[0]);
}

// The control values of a segment as its two nodes determine them.
void find_controls(const SPLINE1D *curve, int segment, double *p);
// All of them.
void derive_controls(SPLINE1D *curve);

// A place among rising numbers: behind an entry, at a fraction of the way to the next.
struct Position {
    int index;
    double fraction;
};
Position find_position(const double *numbers, int last, double value);

} // namespace zl::spline
