// Nodes that are inserted, deleted and moved up and down.
#include <algorithm>
#include <cmath>
#include <vector>

#include "math/spline/spline.hh"

using namespace zl;
using namespace zl::spline;

namespace
{

// From the nodes, since the control values may be older.
double slope_at(const SPLINE1D *curve, int segment, double t)
{
    if (is_linear(curve)) return chord_slope(curve, segment);
    const int n = curve->degree;
    std::vector<double> p(n + 1);
    find_controls(curve, segment, p.data());
    for (int i = 0; i < n; i++) p[i] = n * (p[i + 1] - p[i]);
    const BEZIER1D derivative = {n - 1, n - 1, nullptr, p.data()};
    return bezier_eval(&derivative, t) / (curve->x[segment + 1] - curve->x[segment]);
}

// What lies behind an end has no fraction but a distance.
bool is_between(const SPLINE1D *curve, Position at, double x)
{
    return at.index < curve->last && at.fraction > tolerance && at.fraction < 1 - tolerance &&
           (x > curve->x[at.index]) == (x < curve->x[at.index + 1]);
}

template <class Value> void insert(Value *array, int place, int count, Value value)
{
    std::copy_backward(array + place, array + count, array + count + 1);
    array[place] = value;
}
template <class Value> void remove(Value *array, int place, int count)
{
    std::copy(array + place + 1, array + count, array + place);
}

} // namespace

/// Inserts a node between two others, with the slope that the curve has there. NULL when x is not
/// between two nodes. Send "nodes2bezier" afterwards.
extern "C" void *spline1d_insert_point(double x, double y)
{
    ZL_RECEIVER(SPLINE1D);
    if (is_empty(self)) return self.done(nullptr);
    if (self->last >= self->last_alloc && !send(self, "list-alloc", self->last_alloc + 2))
        return self.done(nullptr);
    const Position at = find_position(self->x, self->last, x);
    if (!is_between(self, at, x)) return self.done(nullptr);
    const double slope = slope_at(self, at.index, at.fraction);
    const int place = at.index + 1, count = self->last + 1;
    insert(self->x, place, count, x);
    insert(self->y, place, count, y);
    insert(self->tangent, place, count, slope);
    insert(self->mark, place, count, 0);
    self->last++;
    self->flags |= SPLINE_CHANGED;
    return self.done();
}
ZL_METHOD(Spline1d, "insert-point", spline1d_insert_point, changes);

/// Deletes the node next to x when it is nearer to (x, y) than the tolerance. The only node stays.
/// Send "nodes2bezier" afterwards.
extern "C" void *spline1d_delete_point(double x, double y, double tolerance)
{
    ZL_RECEIVER(SPLINE1D);
    if (self->last < 1) return self.done();
    auto [i, fraction] = find_position(self->x, self->last, x);
    if (i < self->last && fraction > 0.5) i++;
    if (!(std::hypot(x - self->x[i], y - self->y[i]) < tolerance)) return self.done();
    const int count = self->last + 1;
    remove(self->x, i, count);
    remove(self->y, i, count);
    remove(self->tangent, i, count);
    remove(self->mark, i, count);
    self->last--;
    self->flags |= SPLINE_CHANGED;
    return self.done();
}
ZL_METHOD(Spline1d, "delete-point", spline1d_delete_point, changes);

/// Makes the curve pass through (x, y): moves the nearest node when it lies within a part of the
/// segment, the tolerance, and otherwise inserts one, if `insert` is not 0. NULL when neither is
/// possible.
extern "C" void *spline1d_set_value_for(double x, double y, double tolerance, int insert)
{
    ZL_RECEIVER(SPLINE1D);
    if (is_empty(self)) return self.done(nullptr);
    auto [i, fraction] = find_position(self->x, self->last, x);
    if (fraction > 0.5) {
        i++;
        fraction = 1 - fraction;
    }
    if (i > self->last) return self.done(nullptr);
    if (fraction <= std::max(tolerance, spline::tolerance))
        self->y[i] = y;
    else if (!insert || !send(self, "insert-point", x, y))
        return self.done(nullptr);
    self->flags |= SPLINE_CHANGED;
    send(self, "nodes2bezier");
    return self.done();
}
ZL_METHOD(Spline1d, "set-value-for", spline1d_set_value_for, changes);
