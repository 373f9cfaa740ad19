// Moving points: to the mean of their neighbours, and onto a curve.
#include "triang/improve/mollify.hh"

#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

// A zero near 0, by at most 20 steps of the secant method. What counts as zero is meant for a curve
// of size 1, and less where the function hardly changes: near a small one.
template <class Function> double find_zero(Function f, double reach)
{
    constexpr double usual_step = 0.005;
    double last = 0, last_value = f(last);
    double s = std::min(usual_step, reach), value = f(s);
    const double tolerance = 1e-6 * std::min(std::abs(value - last_value) / usual_step, 1.0);
    for (int step = 0; step < 20 && std::abs(value) > tolerance; step++) {
        if (value == last_value) {
            s *= 2;
        } else {
            const double better = s - value * (s - last) / (value - last_value);
            last = s;
            last_value = value;
            s = better;
        }
        value = f(s);
    }
    return s;
}

} // namespace

void zl::triang::move_to_mean(TRIANG2D *mesh, int point, const Star &star)
{
    Vec3 sum;
    star.for_each_rim_point(mesh, [&](int other) { sum += point_at(mesh, other); });
    const Vec3 mean = sum / double(star.members.size() + !star.closed);
    mesh->x[point] = mean[0];
    mesh->y[point] = mean[1];
    if (mesh->z) mesh->z[point] = mean[2];
}

void zl::triang::for_each_star(const TRIANG2D *mesh,
                               const std::function<void(int, const Star &)> &visit)
{
    std::vector<bool> treated(mesh->number_of_points);
    Star star;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++) {
            const int point = mesh->vertex[e][k];
            if (treated[point]) continue;
            treated[point] = true;
            if (star.collect(mesh, e, k, next(k))) visit(point, star);
        }
}

bool zl::triang::mollify(TRIANG2D *mesh, const std::function<void(int, const Star &)> &at_boundary)
{
    if (!mesh->x || !mesh->y) return error("missing coordinates x or y");
    if (!is_linked(mesh) || !own_arrays(mesh)) return false;
    for_each_star(mesh, [&](int point, const Star &star) {
        if (star.closed)
            move_to_mean(mesh, point, star);
        else if (at_boundary)
            at_boundary(point, star);
    });
    return true;
}

/// Moves each inner point to the mean of its neighbours, once. The boundary stays.
extern "C" void *triang2d_mollify_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("mollify_send : can't manage classes");
    return self.done_if(mollify(self));
}
ZL_METHOD(Triang2d, "mollify-send", triang2d_mollify_send, changes);

/// Moves each point but the two ends to the middle between its neighbours, once.
extern "C" void *triang1d_mollify_send()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("mollify_send : can't manage classes");
    for (double *axis : {self->x, self->y, self->z})
        for (int i = 1; axis && i < self->number_of_points - 1; i++)
            axis[i] = (axis[i - 1] + axis[i + 1]) / 2;
    return self.done();
}
ZL_METHOD(Triang1d, "mollify-send", triang1d_mollify_send, changes);

/// Moves point k onto the zeros of `f`, at right angles to the line through the points i and j, in
/// the plane of x and y. `data` is passed to `f`.
extern "C" void *triang2d_fit_boundary(G_IMPLICIT_CURVE f, void *data, int i, int j, int k)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("fit-boundary : failed");
    TRIANG2D *mesh = self;
    if (!has_coordinates(mesh)) return self.done(nullptr);
    if (!f || std::min({i, j, k}) < 0 || std::max({i, j, k}) >= mesh->number_of_points)
        return self.fail("fit-boundary : no such point or function");
    const Vec3 across = {mesh->y[j] - mesh->y[i], mesh->x[i] - mesh->x[j], 0},
               normal = unit(across);
    if (normal == Vec3()) return self.fail("fit-boundary : the two points give no direction");
    const Vec3 start = point_at(mesh, k);
    const double way = find_zero(
        [&](double s) {
            const Vec3 p = start + s * normal;
            return f(p[0], p[1], p[2], data);
        },
        length(across));
    if (!std::isfinite(way)) return self.done();
    if (!own_arrays(mesh)) return self.done(nullptr);
    mesh->x[k] += way * normal[0];
    mesh->y[k] += way * normal[1];
    return self.done();
}
ZL_METHOD(Triang2d, "fit-boundary", triang2d_fit_boundary, changes);
