// Minima of functions of many variables without a gradient: searches along a set of directions, of
// which the most successful makes way for the average one.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "kernel/system/error.hh"
#include "zolpa/math/minimise.h"

int debug_powell;

namespace
{

constexpr int max_iterations = 200;

void show(const char *label, const double *p, int n)
{
    if (!debug_powell) return;
    printf("%s", label);
    for (int j = 0; j < n; j++) printf("%f ", p[j]);
    printf("\n");
}

// Arrays of n doubles, freed on every path.
class Vector
{
public:
    explicit Vector(int n) : entries(double_alloc(n)), n(n) {}
    ~Vector()
    {
        if (entries) double_free(entries, n);
    }
    Vector(const Vector &) = delete;
    Vector &operator=(const Vector &) = delete;
    operator double *() const { return entries; }

private:
    double *entries;
    int n;
};

struct Decrease {
    double size = 0;
    int direction = 0;
};

// Goes along every direction in turn. Answers the largest decrease.
Decrease search_all(double *p, double **xi, int n, double *fret, MIN_FUNCTION func, double *line)
{
    Decrease largest;
    for (int i = 0; i < n; i++) {
        for (int j = 0; j < n; j++) line[j] = xi[j][i];
        double before = *fret;
        linmin(p, line, n, fret, func);
        double decrease = std::fabs(before - *fret);
        if (decrease > largest.size) largest = {decrease, i};
    }
    return largest;
}

double square(double x)
{
    return x * x;
}

} // namespace

void powell(double *p, double **xi, int n, double ftol, int *iter, double *fret, MIN_FUNCTION func)
{
    Vector previous(n), extrapolated(n), average(n);
    if (!previous || !extrapolated || !average) {
        zl::error("powell: can't allocate memory");
        return;
    }
    show("p = ", p, n);
    *fret = func(p);
    std::copy_n(p, n, static_cast<double *>(previous));
    for (*iter = 1;; ++*iter) {
        double before = *fret;
        Decrease largest = search_all(p, xi, n, fret, func, average);
        if (debug_powell) printf("iter = %d, fret = %13.10f, fp = %13.10f\n", *iter, *fret, before);
        show("p = ", p, n);
        if (2 * std::fabs(before - *fret) <= ftol * (std::fabs(before) + std::fabs(*fret) + 1e-14))
            return;
        if (*iter == max_iterations) {
            fprintf(stderr, "Too many iterations in routine POWELL\n");
            return;
        }
        for (int j = 0; j < n; j++) {
            extrapolated[j] = 2 * p[j] - previous[j];
            average[j] = p[j] - previous[j];
            previous[j] = p[j];
        }
        double beyond = func(extrapolated);
        if (!(beyond < before)) continue;
        double gain = 2 * (before - 2 * *fret + beyond) * square(before - *fret - largest.size) -
                      largest.size * square(before - beyond);
        if (!(gain < 0)) continue;
        linmin(p, average, n, fret, func);
        for (int j = 0; j < n; j++) {
            xi[j][largest.direction] = xi[j][n - 1];
            xi[j][n - 1] = average[j];
        }
    }
}
