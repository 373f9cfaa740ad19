// Spline1d, curves through nodes: room for the nodes, copies, straight lines, and the control
// values by which a curve is evaluated.
#include <algorithm>
#include <climits>
#include <cmath>
#include <tuple>

#include "math/spline/spline.hh"
#include "zolpa/kernel/xdr.h"

using namespace zl;
using namespace zl::spline;

/// A curve y(x) through nodes, each with a value and a slope.
ZL_CLASS(Spline1d, Root, SPLINE1D);

// ---- room for nodes

namespace
{

double *resized(double *array, long count)
{
    return double_realloc(array, MEM_UNKNOWN_SIZE, count);
}
int *resized(int *array, long count)
{
    return int_realloc(array, MEM_UNKNOWN_SIZE, count);
}

template <class Value> bool resize_array(Value *&array, long old_count, long count)
{
    g_xdr_forget_array(array);
    Value *larger = resized(array, count);
    if (!larger) return false;
    array = larger;
    if (count > old_count) std::fill(array + old_count, array + count, Value());
    return true;
}

// Clients set the degree by hand, perhaps while there are arrays: the heap knows their sizes.
template <class Value> void free_array(Value *&array)
{
    if (!array) return;
    g_xdr_forget_array(array);
    g_mem_free(array, MEM_UNKNOWN_SIZE);
    array = nullptr;
}

auto fields(SPLINE1D &c)
{
    return std::tie(c.degree, c.ctl_stride, c.last, c.last_alloc, c.x, c.y, c.ctl, c.tangent,
                    c.mark, c.flags);
}

} // namespace

bool zl::spline::resize(SPLINE1D *curve, int nodes)
{
    const bool was_empty = is_empty(curve);
    const long old = was_empty ? 0 : curve->last_alloc + 1L, stride = curve->ctl_stride;
    curve->last = std::min(curve->last, nodes - 1);
    if (nodes < old) curve->last_alloc = nodes - 1;
    if (resize_array(curve->x, old, nodes) && resize_array(curve->y, old, nodes) &&
        resize_array(curve->ctl, old * stride, nodes * stride) &&
        resize_array(curve->tangent, old, nodes) && resize_array(curve->mark, old, nodes)) {
        curve->last_alloc = nodes - 1;
        return true;
    }
    if (was_empty) free_nodes(curve);
    return false;
}

void zl::spline::free_nodes(SPLINE1D *curve)
{
    for (double **array : {&curve->x, &curve->y, &curve->ctl, &curve->tangent}) free_array(*array);
    free_array(curve->mark);
    curve->last = curve->last_alloc = 0;
}

void zl::spline::Draft::replace(SPLINE1D *old)
{
    auto mine = fields(curve), others = fields(*old);
    mine.swap(others);
}

/// Makes room for so many nodes. The curve needs a degree before.
extern "C" void *spline1d_list_alloc(int nodes)
{
    ZL_RECEIVER(SPLINE1D);
    if (nodes < 1) return self.fail("spline1d_list_alloc: length = 0 ???");
    if (self->degree < 1) return self.fail("spline1d_list_alloc: degree to small");
    self->ctl_stride = self->degree;
    if (!resize(self, nodes)) return self.fail("spline1d_list_alloc: can't allocate memory");
    return self.done();
}
ZL_METHOD(Spline1d, "list-alloc", spline1d_list_alloc, changes);

/// Removes all nodes.
extern "C" void *spline1d_list_free()
{
    ZL_RECEIVER(SPLINE1D);
    self->flags = flags_when_emptied(self);
    free_nodes(self);
    return self.done();
}
ZL_METHOD(Spline1d, "list-free", spline1d_list_free, changes);

extern "C" void *spline1d_free()
{
    ZL_RECEIVER(SPLINE1D);
    free_nodes(self);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Spline1d, "free", spline1d_free, METHOD_UPDATES);

// ---- copies

/// Makes the curve a copy of another one.
extern "C" void *spline1d_assign(const SPLINE1D *source)
{
    ZL_RECEIVER(SPLINE1D);
    if (!source) return self.fail("spline1d_assign: no spline to copy");
    if (source == self) return self.done();
    Draft copy;
    SPLINE1D &c = copy.curve;
    c.degree = source->degree;
    c.ctl_stride = source->ctl_stride;
    c.flags = (flags_when_emptied(self) & ~SPLINE_LINEAR) | (source->flags & SPLINE_LINEAR);
    if (!is_empty(source)) {
        if (!resize(&c, source->last_alloc + 1))
            return self.fail("spline1d_assign: can't allocate memory");
        const int nodes = source->last + 1;
        c.last = source->last;
        std::copy_n(source->x, nodes, c.x);
        std::copy_n(source->y, nodes, c.y);
        std::copy_n(source->ctl, long(nodes) * c.ctl_stride, c.ctl);
        std::copy_n(source->tangent, nodes, c.tangent);
        std::copy_n(source->mark, nodes, c.mark);
    }
    copy.replace(self);
    return self.done();
}
ZL_METHOD(Spline1d, "assign", spline1d_assign, changes);

/// Returns a new curve that is a copy of this one.
extern "C" void *spline1d_hardcopy()
{
    ZL_RECEIVER(SPLINE1D);
    SPLINE1D *copy = send(self->isa, "new-instance", self->name);
    if (!copy || send(copy, "assign", self)) return self.done(copy);
    send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Spline1d, "hardcopy", spline1d_hardcopy, METHOD_UPDATES);

/// Copies the curve into the target and returns it, or returns a new curve for NULL.
extern "C" void *spline1d_softcopy(SPLINE1D *target)
{
    ZL_RECEIVER(SPLINE1D);
    SPLINE1D *copy = send(self, "^softcopy", target);
    if (!copy || send(copy, "assign", self)) return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Spline1d, "softcopy", spline1d_softcopy, METHOD_UPDATES);

// ---- control values

// The second and the last but one give the slopes at the nodes. A cubic segment has no others;
// those of higher degrees lie on a line.
void zl::spline::find_controls(const SPLINE1D *curve, int segment, double *p)
{
    const double *x = curve->x + segment, *y = curve->y + segment;
    const double *tangent = curve->tangent + segment;
    const int n = curve->degree;
    const double step = (x[1] - x[0]) / n;
    if (n > 1) {
        p[1] = y[0] + step * tangent[0];
        p[n - 1] = y[1] - step * tangent[1];
    }
    for (int i = 2; i < n - 1; i++) p[i] = std::lerp(p[1], p[n - 1], (i - 1.0) / (n - 2));
    p[0] = y[0];
    p[n] = y[1];
}

void zl::spline::derive_controls(SPLINE1D *curve)
{
    if (is_empty(curve)) return;
    const long n = curve->degree;
    if (is_linear(curve)) {
        for (int s = 0; s < curve->last; s++) curve->ctl[s] = chord_slope(curve, s);
        return;
    }
    for (int s = 0; s < curve->last; s++) find_controls(curve, s, curve->ctl + s * n);
    curve->ctl[curve->last * n] = curve->y[curve->last];
}

/// Follows nodes that were changed by hand, or by "insert-point" and "delete-point".
extern "C" void *spline1d_nodes2bezier()
{
    Self<SPLINE1D> self(on_instance);
    if (!self) return self.fail("no spline for compute");
    derive_controls(self);
    return self.done();
}
ZL_METHOD(Spline1d, "nodes2bezier", spline1d_nodes2bezier, changes);

/// SPLINE_LINEAR joins the nodes by straight lines, 0 by a smooth curve.
extern "C" void *spline1d_set_spline_mode(int mode)
{
    ZL_RECEIVER(SPLINE1D);
    if (mode != 0 && mode != SPLINE_LINEAR) return self.done();
    self->flags = (self->flags & ~SPLINE_LINEAR) | SPLINE_CHANGED | mode;
    derive_controls(self);
    return self.done();
}
ZL_METHOD(Spline1d, "set-spline-mode", spline1d_set_spline_mode, changes);

/// Replaces the curve by the line from (x0, y0) to (x1, y1). It has two nodes, and room for
/// `capacity` more segments. The degree is usually 3.
extern "C" void *spline1d_set_linear(double y0, double y1, double x0, double x1, int degree,
                                     int capacity)
{
    ZL_RECEIVER(SPLINE1D);
    if (degree < 1) return self.fail("spline1d_set_linear: degree to small");
    Draft line;
    SPLINE1D &c = line.curve;
    c.degree = c.ctl_stride = degree;
    c.flags = flags_when_emptied(self);
    if (!resize(&c, std::clamp(capacity, 1, INT_MAX - 1) + 1))
        return self.fail("spline1d_set_linear: can't allocate memory");
    c.last = 1;
    c.x[0] = x0;
    c.x[1] = x1;
    c.y[0] = y0;
    c.y[1] = y1;
    c.tangent[0] = c.tangent[1] = x0 == x1 ? 0 : chord_slope(&c, 0);
    derive_controls(&c);
    line.replace(self);
    return self.done();
}
ZL_METHOD(Spline1d, "set-linear", spline1d_set_linear, changes);
