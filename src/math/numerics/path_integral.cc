// Integrals of complex functions along straight paths: sums over finer and finer steps,
// extrapolated to step 0.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "kernel/system/error.hh"
#include "zolpa/math/complex.h"

COMPLEX_INTEGRATOR INTEGRATE = integrate;
double ROM_POSITION;

namespace
{

constexpr int max_levels = 20;
constexpr int extrapolated_levels = 5;
constexpr int max_points = 20;
constexpr double precision = 1e-6;

COMPLEX halfway(COMPLEX start, COMPLEX step)
{
    return g_cadd(start, g_crmul(step, 0.5));
}

// Neville's scheme. Answers the value at x and the last correction.
struct Interpolation {
    COMPLEX value, correction;
};
Interpolation interpolate(const COMPLEX *xa, const COMPLEX *ya, int n, COMPLEX x)
{
    COMPLEX c[max_points], d[max_points];
    int nearest = 0;
    for (int i = 0; i < n; i++) {
        if (g_cnorm(g_csub(x, xa[i])) < g_cnorm(g_csub(x, xa[nearest]))) nearest = i;
        c[i] = d[i] = ya[i];
    }
    Interpolation result = {ya[nearest], g_CZERO};
    for (int m = 1; m < n; m++) {
        for (int i = 0; i < n - m; i++) {
            COMPLEX left = g_csub(xa[i], x), right = g_csub(xa[i + m], x);
            COMPLEX q = g_cdiv(g_csub(c[i + 1], d[i]), g_csub(left, right));
            d[i] = g_cmul(right, q);
            c[i] = g_cmul(left, q);
        }
        result.correction = 2 * nearest < n - m ? c[nearest] : d[--nearest];
        result.value = g_cadd(result.value, result.correction);
    }
    return result;
}

// The sums of one integral, level by level. The error of a sum is a polynomial in the square of its
// step, whose value at 0 is the integral.
class Levels
{
public:
    explicit Levels(double step_ratio)
    {
        double square = 1;
        for (COMPLEX &step : squared_steps) {
            step = {square, 0};
            square *= step_ratio * step_ratio;
        }
    }
    // largest: the size that the integral could have if nothing cancelled out.
    bool converges(COMPLEX sum, double largest, COMPLEX &integral)
    {
        sums[count++] = sum;
        if (count < extrapolated_levels) return false;
        // Only the ratios of the steps matter: every window of levels has the same abscissae.
        auto [value, correction] = interpolate(squared_steps, sums + count - extrapolated_levels,
                                               extrapolated_levels, g_CZERO);
        integral = value;
        double size = g_cnorm(value), error = g_cnorm(correction);
        // An integral that is 0 has no relative precision.
        return error < precision * size || size + error <= 1e-14 * largest;
    }

private:
    COMPLEX squared_steps[extrapolated_levels];
    COMPLEX sums[max_levels];
    int count = 0;
};

[[noreturn]] void fail(int line = __builtin_LINE())
{
    zl_complex_failure("cromb: too many steps", "path_integral.cc", line);
}

// f at the middles of `count` steps between z0 and z1.
COMPLEX sum_of_middles(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1, int count, bool tell_position)
{
    COMPLEX step = g_crdiv(g_csub(z1, z0), count), sum = g_CZERO, z = halfway(z0, step);
    for (int j = 0; j < count; j++, z = g_cadd(z, step)) {
        if (tell_position) ROM_POSITION = (j + 0.5) / count;
        sum = g_cadd(sum, f(z));
    }
    return g_cmul(step, sum);
}

// Sums over the middles of 3^k steps from 0 to `length`: f is never evaluated at the ends.
template <class Function> COMPLEX integrate_open(Function f, COMPLEX length)
{
    if (length.re == 0 && length.im == 0) return g_CZERO; // the only point is an end
    Levels levels(1. / 3);
    double largest = 0;
    COMPLEX integral;
    auto add_value = [&](COMPLEX &sum, COMPLEX z) {
        COMPLEX value = f(z);
        largest = std::max(largest, g_cnorm(value));
        sum = g_cadd(sum, value);
    };
    COMPLEX mean = g_CZERO;
    add_value(mean, halfway(g_CZERO, length));
    levels.converges(g_cmul(length, mean), 0, integral);

    double old_points = 1;
    for (int level = 1; level < max_levels; level++, old_points *= 3) {
        COMPLEX step = g_crdiv(length, 3 * old_points), sum = g_CZERO;
        COMPLEX z = halfway(g_CZERO, step);
        for (double j = 0; j < old_points; j++) {
            add_value(sum, z);
            z = g_cadd(z, g_crmul(step, 2));
            add_value(sum, z);
            z = g_cadd(z, step);
        }
        mean = g_crmul(g_cadd(mean, g_crdiv(sum, old_points)), 1. / 3);
        // What has overflowed will not converge, however long it takes.
        if (!std::isfinite(mean.re) || !std::isfinite(mean.im)) fail();
        if (levels.converges(g_cmul(length, mean), largest * g_cnorm(length), integral))
            return integral;
    }
    fail();
}

} // namespace

COMPLEX integrate(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1)
{
    ROM_POSITION = 0;
    COMPLEX start = f(z0);
    ROM_POSITION = 1;
    COMPLEX sum = g_cmul(g_crmul(g_csub(z1, z0), 0.5), g_cadd(f(z1), start));

    Levels levels(0.5);
    COMPLEX integral;
    levels.converges(sum, 0, integral);
    for (int level = 1; level < max_levels; level++) {
        COMPLEX coarser = sum;
        sum = g_crmul(g_cadd(sum, sum_of_middles(f, z0, z1, 1 << (level - 1), true)), 0.5);
        if (g_cnorm(g_csub(sum, coarser)) < precision * std::max(1., g_cnorm(sum))) return sum;
        if (levels.converges(sum, 0, integral)) return integral;
    }
    fail();
}

COMPLEX integrate1(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1)
{
    return integrate_open([=](COMPLEX z) { return f(g_cadd(z0, z)); }, g_csub(z1, z0));
}

// With z = z1 - u^2 the path runs backwards from z1, and dz = 2u du removes the singularity there.
COMPLEX integrate2(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1)
{
    auto substituted = [=](COMPLEX u) {
        ROM_POSITION = 1 - g_cnorm(g_csquare(u)) / g_cnorm(g_csub(z1, z0));
        return g_cmul(g_crmul(u, 2), f(g_csub(z1, g_csquare(u))));
    };
    return integrate_open(substituted, g_csqrt(g_csub(z1, z0)));
}

COMPLEX integrate3(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1)
{
    auto substituted = [=](COMPLEX u) {
        ROM_POSITION = g_cnorm(g_csquare(u)) / g_cnorm(g_csub(z1, z0));
        return g_cmul(g_crmul(u, 2), f(g_cadd(z0, g_csquare(u))));
    };
    return integrate_open(substituted, g_csqrt(g_csub(z1, z0)));
}

COMPLEX integrate4(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1)
{
    return integrate3(f, z0, z1);
}

void cpolint(const COMPLEX *xa, const COMPLEX *ya, int n, COMPLEX x, COMPLEX *y, COMPLEX *dy)
{
    if (n > max_points) {
        printf("cpolint: n > POLINT_MAX_DEG, only first PMD entries used!\n");
        n = max_points;
    }
    for (int i = 0; i < n; i++)
        for (int j = 0; j < i; j++)
            if (g_cnorm(g_csub(xa[i], xa[j])) <= 1e-10)
                zl::error("cpolint: two interpolation arguments are identical, stop!");
    auto [value, correction] = interpolate(xa, ya, n, x);
    *y = value;
    if (n > 1) *dy = correction;
}

void ctrapzd(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1, COMPLEX *s, int n)
{
    static int point_count = 1;
    if (n == 0) {
        s[0] = g_cmul(g_crmul(g_csub(z1, z0), 0.5), g_cadd(f(z1), f(z0)));
        point_count = 1;
        return;
    }
    s[n] = g_crmul(g_cadd(s[n], sum_of_middles(f, z0, z1, point_count, false)), 0.5);
    point_count *= 2;
}
