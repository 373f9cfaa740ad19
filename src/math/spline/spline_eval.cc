// The values of a curve, the places where it reaches a value, and its range.
#include <algorithm>
#include <cmath>

#include "math/spline/spline.hh"
#include "zolpa/math/numbers.h"

using namespace zl;
using namespace zl::spline;

// ---- one segment

double bezier_eval(const BEZIER1D *segment, double t)
{
    const int n = segment->degree;
    const double *p = segment->ctl;
    if (n == 3) {
        const double a = 3 * (p[1] - p[0]), b = 3 * (p[2] - p[1]);
        return p[0] + t * (a + t * (b - a + t * (p[3] - b - p[0])));
    }
    // The sum of binomial (n, i) t^i (1 - t)^(n - i) p[i].
    double sum = p[0], power = 1, binomial = 1;
    for (int i = 1; i <= n; i++) {
        power *= t;
        binomial = binomial * (n - i + 1) / i;
        sum = sum * (1 - t) + binomial * power * p[i];
    }
    return sum;
}

void bezier_3_get_min_max(const double *p, double *min, double *max)
{
    // The derivative is c + b t + a t^2. Its zeros are found without the difference of two numbers
    // that are nearly the same, which would lose the extrema of segments that are almost parabolas.
    const double c = 3 * (p[1] - p[0]), b = 6 * (p[0] - 2 * p[1] + p[2]);
    const double a = 3 * (p[3] - 3 * p[2] + 3 * p[1] - p[0]);
    const double root = std::sqrt(b * b - 4 * a * c); // NaN when there are no zeros
    const double sum = -(b + std::copysign(root, b)) / 2;
    const BEZIER1D segment = {3, 3, nullptr, p};
    for (double t : {sum / a, c / sum}) {
        if (!(t > 0 && t < 1)) continue;
        const double value = bezier_eval(&segment, t);
        *min = std::min(*min, value);
        *max = std::max(*max, value);
    }
}

namespace
{

BEZIER1D segment_of(const SPLINE1D *curve, int i)
{
    return {curve->degree, curve->ctl_stride, curve->x + i, curve->ctl + long(i) * curve->degree};
}

double clamped(double value, double end, double other_end)
{
    return std::clamp(value, std::min(end, other_end), std::max(end, other_end));
}

} // namespace

// ---- the whole curve

Position zl::spline::find_position(const double *numbers, int last, double value)
{
    Position position;
    g_get_vecpos(numbers, last + 1, value, &position.index, &position.fraction);
    return position;
}

double g_spline1d_eval(const SPLINE1D *s, double x)
{
    if (is_empty(s)) return 0;
    if (std::isnan(x)) return x;
    x = clamped(x, s->x[0], s->x[s->last]);
    const auto [i, fraction] = find_position(s->x, s->last, x);
    if (i >= s->last || fraction < tolerance) return s->y[i];
    if (fraction > 1 - tolerance) return s->y[i + 1];
    if (is_linear(s)) return (x - s->x[i]) * s->ctl[i] + s->y[i];
    const BEZIER1D segment = segment_of(s, i);
    return bezier_eval(&segment, fraction);
}

double g_spline1d_inv_eval(const SPLINE1D *s, double y)
{
    constexpr double near_node = 1e-5;
    if (is_empty(s)) return 0;
    if (std::isnan(y)) return y;
    y = clamped(y, s->y[0], s->y[s->last]);
    const auto [i, fraction] = find_position(s->y, s->last, y);
    if (i >= s->last || fraction < near_node) return s->x[i];
    if (fraction > 1 - near_node) return s->x[i + 1];
    if (is_linear(s)) return (y - s->y[i]) / s->ctl[i] + s->x[i];

    // Every halving adds a bit, until a double has no more.
    const BEZIER1D segment = segment_of(s, i);
    double low = 0, high = 1;
    for (int bits = 0; bits < 53; bits++) {
        const double middle = (low + high) / 2;
        (bezier_eval(&segment, middle) < y ? low : high) = middle;
    }
    return s->x[i] + high * (s->x[i + 1] - s->x[i]);
}

/// Returns the address of the value at x, which the next call overwrites.
extern "C" void *spline1d_eval(double x)
{
    static double y;
    ZL_RECEIVER(SPLINE1D);
    y = g_spline1d_eval(self, x);
    return self.done(&y);
}
ZL_METHOD(Spline1d, "eval", spline1d_eval, METHOD_UPDATES);

/// Returns the address of the place where a rising curve reaches y. The next call overwrites it.
extern "C" void *spline1d_inv_eval(double y)
{
    static double x;
    ZL_RECEIVER(SPLINE1D);
    x = g_spline1d_inv_eval(self, y);
    return self.done(&x);
}
ZL_METHOD(Spline1d, "inv-eval", spline1d_inv_eval, METHOD_UPDATES);

/// Stores the least and the greatest value of the curve. Segments that are not cubic are sampled.
extern "C" void *spline1d_get_min_max(double *min, double *max)
{
    ZL_RECEIVER(SPLINE1D);
    if (is_empty(self)) return self.done(nullptr);
    const auto [lowest, highest] = std::minmax_element(self->y, self->y + self->last + 1);
    *min = *lowest;
    *max = *highest;
    for (int i = 0; i < self->last && !is_linear(self); i++) {
        const BEZIER1D segment = segment_of(self, i);
        if (segment.degree == 3) {
            bezier_3_get_min_max(segment.ctl, min, max);
            continue;
        }
        for (int k = 1; k < 20; k++) {
            const double value = bezier_eval(&segment, k * 0.05);
            *min = std::min(*min, value);
            *max = std::max(*max, value);
        }
    }
    return self.done();
}
ZL_METHOD(Spline1d, "get-min-max", spline1d_get_min_max, METHOD_UPDATES);
