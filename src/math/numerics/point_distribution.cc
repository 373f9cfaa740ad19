// Points that fill an interval with a density given by a curve.
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "zolpa/math/spline.h"

namespace
{

constexpr double tolerance = 1e-10;

void report_cut(const char *side)
{
    printf("dstrbn: intervall out of distribution spline image\n"
           "        enlarge distribution spline image on %s side,\n"
           "        continuing with default setting\n",
           side);
}

// Curves answer with the address of a number.
double ask(const SPLINE1D *spline, const char *method, double argument)
{
    const double *value = zl::send(spline, method, argument);
    return value ? *value : NAN;
}

// Where the curve reaches y. Its end nodes are known without asking.
double abscissa(const SPLINE1D *spline, double y, int end)
{
    if (std::abs(y - spline->y[end]) < tolerance) return spline->x[end];
    return ask(spline, "inv-eval", y);
}

} // namespace

double dstrbn(int i, int n, double a, double b, const SPLINE1D *spline)
{
    if (!(a <= b)) {
        zolpa_error("dstrbn: ambiguous intervall boundaries\n", "point_distribution.cc", __LINE__,
                    0);
        exit(5);
    }
    if (!spline || !spline->x) {
        zolpa_error("dstrbn: no distribution spline", "point_distribution.cc", __LINE__, 0);
        return NAN;
    }
    double lowest = spline->y[0], highest = spline->y[spline->last];
    if (a < lowest - tolerance) {
        report_cut("LEFT");
        a = lowest;
    }
    if (b > highest + tolerance) {
        report_cut("RIGHT");
        b = highest;
    }
    double first = abscissa(spline, a, 0), last = abscissa(spline, b, spline->last);
    return ask(spline, "eval", first + i * (last - first) / (n - 1));
}
