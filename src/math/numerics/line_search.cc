// Minima of a function of one variable, and of one of many variables along a line: golden-section
// bracketing, then parabolic search, with and without the derivative.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "kernel/system/error.hh"
#include "zolpa/math/minimise.h"

namespace
{

constexpr double golden_ratio = 1.618034;
constexpr double golden_section = 0.381966;
constexpr double tiny = 1e-14;
constexpr int max_steps = 100;
constexpr double line_precision = 0.0002;

double with_sign(double size, double sign)
{
    return sign > 0 ? size : -size;
}

struct Point {
    double x, value, slope;
};

// The three best points that a search inside a bracket knows, and the interval that it is left
// with.
struct Search {
    double a, b;
    Point best, second, third;
    double step = 0, previous_step = 0;
    double middle, smallest_step;

    Search(double ax, double cx, Point start)
        : a(std::min(ax, cx)), b(std::max(ax, cx)), best(start), second(start), third(start)
    {
    }

    // Begins a step. Answers whether the minimum is known precisely enough.
    bool is_precise(double tol)
    {
        middle = (a + b) / 2;
        smallest_step = tol * std::fabs(best.x) + tiny;
        return std::fabs(best.x - middle) <= 2 * smallest_step - (b - a) / 2;
    }

    // Accepts a step that interpolation proposes, but does not go right up to the ends.
    void go(double proposed)
    {
        double x = best.x + proposed;
        bool at_end = x - a < 2 * smallest_step || b - x < 2 * smallest_step;
        step = at_end ? with_sign(smallest_step, middle - best.x) : proposed;
    }

    // Goes a fraction of the way towards a or b.
    void divide(bool towards_a, double fraction)
    {
        previous_step = (towards_a ? a : b) - best.x;
        step = fraction * previous_step;
    }

    bool is_too_small() const { return std::fabs(step) < smallest_step; }
    double next() const
    {
        return best.x + (is_too_small() ? with_sign(smallest_step, step) : step);
    }

    void learn(Point u, bool third_on_tie)
    {
        if (u.value <= best.value) {
            (u.x >= best.x ? a : b) = best.x;
            third = std::exchange(second, std::exchange(best, u));
            return;
        }
        (u.x < best.x ? a : b) = u.x;
        bool beats_third = third_on_tie ? u.value <= third.value : u.value < third.value;
        if (u.value <= second.value || second.x == best.x)
            third = std::exchange(second, u);
        else if (beats_third || third.x == best.x || third.x == second.x)
            third = u;
    }
};

// The minimum of the parabola through the three points, or a golden section where it is no good.
void choose_step(Search &s)
{
    bool towards_a = s.best.x >= s.middle;
    if (std::fabs(s.previous_step) <= s.smallest_step) return s.divide(towards_a, golden_section);
    double x = s.best.x;
    double r = (x - s.second.x) * (s.best.value - s.third.value);
    double q = (x - s.third.x) * (s.best.value - s.second.value);
    double p = (x - s.third.x) * q - (x - s.second.x) * r;
    q = 2 * (q - r);
    if (q > 0) p = -p;
    q = std::fabs(q);
    double before_last = std::exchange(s.previous_step, s.step);
    bool outside = p < q * (s.a - x) || p >= q * (s.b - x);
    if (std::fabs(p) >= std::fabs(q * before_last / 2) || outside)
        s.divide(towards_a, golden_section);
    else
        s.go(p / q);
}

// The step to where the slope vanishes when it is interpolated from two points.
bool step_from_slopes(const Search &s, const Point &other, double &step)
{
    step = 2 * (s.b - s.a);
    if (other.slope != s.best.slope)
        step = (other.x - s.best.x) * s.best.slope / (s.best.slope - other.slope);
    double x = s.best.x + step;
    return (s.a - x) * (x - s.b) > 0 && s.best.slope * step <= 0;
}

void choose_step_by_slope(Search &s)
{
    bool towards_a = s.best.slope >= 0;
    if (std::fabs(s.previous_step) <= s.smallest_step) return s.divide(towards_a, 0.5);
    double first, second;
    bool first_fits = step_from_slopes(s, s.second, first);
    bool second_fits = step_from_slopes(s, s.third, second);
    double before_last = std::exchange(s.previous_step, s.step);
    bool take_first = first_fits && (!second_fits || std::fabs(first) < std::fabs(second));
    double proposed = take_first ? first : second;
    if ((!first_fits && !second_fits) || std::fabs(proposed) > std::fabs(before_last / 2))
        s.divide(towards_a, 0.5);
    else
        s.go(proposed);
}

} // namespace

double f1dim(double x, int n, double *p, double *xi, MIN_FUNCTION func)
{
    double *point = double_alloc(n);
    if (!point) return zl::error("f1dim: can't allocate memory");
    for (int j = 0; j < n; j++) point[j] = p[j] + x * xi[j];
    double value = func(point);
    double_free(point, n);
    return value;
}

double df1dim(double x, int n, double *p, double *xi, MIN_GRADIENT dfunc)
{
    // One block for the point and the gradient there, kept for the next call.
    static double *point;
    static int length;
    if (n > length) {
        if (point) double_free(point, 2L * length);
        point = double_alloc(2L * n);
        length = point ? n : 0;
    }
    if (!point) return zl::error("df1dim: can't allocate memory");
    double *gradient = point + n;
    for (int j = 0; j < n; j++) point[j] = p[j] + x * xi[j];
    dfunc(point, gradient);
    double slope = 0;
    for (int j = 0; j < n; j++) slope += gradient[j] * xi[j];
    return slope;
}

void mnbrak(double *ax, double *bx, double *cx, double *fa, double *fb, double *fc,
            MIN_LINE_FUNCTION f, int n, double *p, double *xi, MIN_FUNCTION func)
{
    auto value = [&](double x) { return f(x, n, p, xi, func); };
    *fa = value(*ax);
    *fb = value(*bx);
    if (*fb > *fa) {
        std::swap(*ax, *bx);
        std::swap(*fa, *fb);
    }
    auto beyond = [&] { return *cx + golden_ratio * (*cx - *bx); };
    *cx = *bx + golden_ratio * (*bx - *ax);
    *fc = value(*cx);
    while (*fb > *fc) {
        double r = (*bx - *ax) * (*fb - *fc), q = (*bx - *cx) * (*fb - *fa);
        double divisor = with_sign(std::max(std::fabs(q - r), 1e-20), q - r);
        double u = *bx - ((*bx - *cx) * q - (*bx - *ax) * r) / (2 * divisor);
        double limit = *bx + 100 * (*cx - *bx), fu;
        if ((*bx - u) * (u - *cx) > 0) {
            fu = value(u);
            if (fu < *fc) {
                *ax = std::exchange(*bx, u);
                *fa = std::exchange(*fb, fu);
                return;
            }
            if (fu > *fb) {
                *cx = u;
                *fc = fu;
                return;
            }
            fu = value(u = beyond());
        } else if ((*cx - u) * (u - limit) > 0) {
            fu = value(u);
            if (fu < *fc) {
                *bx = std::exchange(*cx, u);
                *fb = std::exchange(*fc, fu);
                fu = value(u = beyond());
            }
        } else {
            u = (u - limit) * (limit - *cx) >= 0 ? limit : beyond();
            fu = value(u);
        }
        *ax = std::exchange(*bx, std::exchange(*cx, u));
        *fa = std::exchange(*fb, std::exchange(*fc, fu));
    }
}

double brent(double ax, double bx, double cx, MIN_LINE_FUNCTION f, double tol, double *xmin, int n,
             double *p, double *xi, MIN_FUNCTION func)
{
    Search search(ax, cx, {bx, f(bx, n, p, xi, func), 0});
    int steps = 0;
    while (!search.is_precise(tol)) {
        if (++steps > max_steps) {
            fprintf(stderr, "Too many iteration in BRENT\n");
            break;
        }
        choose_step(search);
        double x = search.next();
        search.learn({x, f(x, n, p, xi, func), 0}, true);
    }
    *xmin = search.best.x;
    return search.best.value;
}

double dbrent(double ax, double bx, double cx, MIN_LINE_FUNCTION f, MIN_LINE_SLOPE df, double tol,
              double *xmin, int n, double *p, double *xi, MIN_FUNCTION func, MIN_GRADIENT dfunc)
{
    Search search(ax, cx, {bx, f(bx, n, p, xi, func), df(bx, n, p, xi, dfunc)});
    int steps = 0;
    while (!search.is_precise(tol)) {
        if (++steps > max_steps) {
            fprintf(stderr, "Too many iterations in routine DBRENT\n");
            break;
        }
        choose_step_by_slope(search);
        double x = search.next(), value = f(x, n, p, xi, func);
        // When even the smallest step downhill goes up, the minimum is here.
        if (search.is_too_small() && value > search.best.value) break;
        search.learn({x, value, df(x, n, p, xi, dfunc)}, false);
    }
    *xmin = search.best.x;
    return search.best.value;
}

static void move_along(double *p, double *xi, int n, double distance)
{
    for (int j = 0; j < n; j++) {
        xi[j] *= distance;
        p[j] += xi[j];
    }
}

void linmin(double *p, double *xi, int n, double *fret, MIN_FUNCTION func)
{
    double ax = 0, bx = 1, cx = 2, fa, fb, fc, distance;
    mnbrak(&ax, &bx, &cx, &fa, &fb, &fc, f1dim, n, p, xi, func);
    *fret = brent(ax, bx, cx, f1dim, line_precision, &distance, n, p, xi, func);
    move_along(p, xi, n, distance);
}

void dlinmin(double *p, double *xi, int n, double *fret, MIN_FUNCTION func, MIN_GRADIENT dfunc)
{
    double ax = 0, bx = 1, cx = 2, fa, fb, fc, distance;
    mnbrak(&ax, &bx, &cx, &fa, &fb, &fc, f1dim, n, p, xi, func);
    *fret = dbrent(ax, bx, cx, f1dim, df1dim, line_precision, &distance, n, p, xi, func, dfunc);
    move_along(p, xi, n, distance);
}
