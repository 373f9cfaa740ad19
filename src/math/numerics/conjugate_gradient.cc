// Conjugate-gradient minimisers for the energies of discrete surfaces: one for any smooth function,
// with a line search in every step, and one for quadratic functions, whose best step is known.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "kernel/objects/class.hh"
#include "zolpa/kernel/memory.h"
#include "zolpa/math/minimise.h"

int dfrprmndisp;

namespace
{

// What a minimiser tells the progress window, and what it learns from it. The window's class is
// made by a project; without it a minimiser works silently and to the end.
class Progress
{
public:
    Progress() : window(zl::class_named("MinInfo"))
    {
        if (window && !zl::send(window, "find-method", "get-abort")) window = nullptr;
        if (!window) return;
        prints = bool(zl::send(window, "get-print"));
        zl::send(window, "get-interval", &interval);
        interval = std::max(interval, 1);
        zl::send(window, "get-iterations", &iterations);
    }

    bool is_shown(int step) const { return step % interval == 0; }
    bool is_aborted() const { return window && zl::send(window, "get-abort"); }
    void show_step(int step) const
    {
        if (window) zl::send(window, "set-step", step);
    }
    void show_residuum(int step, double residuum, double enough) const
    {
        if (window) zl::send(window, "set-residuum", residuum);
        if (prints) printf("step %d: %.12f (%.12f)\n", step, residuum, enough);
    }

    int iterations = 500; // at most, where the number of coordinates sets no limit

private:
    CLASS *window;
    bool prints = false;
    int interval = 1;
};

// Work vectors that persist between calls and only grow.
template <int count> struct WorkVectors {
    double *vectors[count] = {};
    int length = 0;

    bool grow(int n)
    {
        if (n <= length) return true;
        bool complete = true;
        for (double *&vector : vectors) {
            double *grown = vector ? double_realloc(vector, length, n) : double_alloc(n);
            if (!grown && vector) double_free(vector, length);
            vector = grown;
            complete = complete && grown;
        }
        if (!complete)
            for (double *&vector : vectors)
                if (vector) vector = double_free(vector, n);
        length = complete ? n : 0;
        return complete;
    }
};

// Raises the flag by which functions know that they may draw the point they are called for.
class MayDraw
{
public:
    explicit MayDraw(bool may_draw) { dfrprmndisp = may_draw; }
    ~MayDraw() { dfrprmndisp = 0; }
};

// How far the minimum of a quadratic function lies along h; not finite when there is none. g is the
// negative gradient, `product` the function's matrix times h.
double way_to_minimum(const double *g, const double *h, const double *product, int n)
{
    double downhill = 0, curvature = 0;
    for (int j = 0; j < n; j++) {
        downhill += h[j] * g[j];
        curvature += h[j] * product[j];
    }
    return curvature == 0 ? HUGE_VAL : downhill / curvature;
}

// Brings the gradient up to date after that way, and turns the direction. False when there was no
// gradient.
bool turn(double *g, double *h, const double *product, double way, int n)
{
    double old_square = 0, turned = 0;
    for (int j = 0; j < n; j++) {
        double old = g[j];
        g[j] -= way * product[j];
        old_square += old * old;
        turned += g[j] * (g[j] - old);
    }
    if (old_square == 0) return false;
    double gamma = turned / old_square;
    for (int j = 0; j < n; j++) h[j] = g[j] + gamma * h[j];
    return true;
}

} // namespace

void dfrprmn(double *p, int n, double ftol, int *iter, double *fret, MIN_FUNCTION func,
             MIN_GRADIENT dfunc)
{
    static WorkVectors<3> work;
    Progress progress;
    if (!work.grow(n)) {
        fprintf(stderr, "dfrprmn: can't alloc memory\n");
        return;
    }
    auto [g, h, xi] = work.vectors; // the negative gradient, the direction, the way along it
    double before;
    {
        MayDraw draw(true);
        dfunc(p, xi);
        before = func(p);
    }
    for (int j = 0; j < n; j++) xi[j] = h[j] = g[j] = -xi[j];

    for (int step = 1; step <= progress.iterations; step++) {
        *iter = step;
        dlinmin(p, xi, n, fret, func, dfunc);
        double decrease = 2 * std::fabs(*fret - before);
        double enough = ftol * (std::fabs(*fret) + std::fabs(before) + 1e-14);
        progress.show_step(step);
        progress.show_residuum(step, decrease, enough);
        if (enough >= decrease) return;
        {
            MayDraw draw(progress.is_shown(step));
            dfunc(p, xi);
            before = func(p);
        }
        double old_square = 0, change = 0;
        for (int j = 0; j < n; j++) {
            old_square += g[j] * g[j];
            change += (xi[j] + g[j]) * xi[j];
        }
        if (old_square == 0 || progress.is_aborted()) return;
        double gamma = change / old_square;
        for (int j = 0; j < n; j++) {
            g[j] = -xi[j];
            xi[j] = h[j] = g[j] + gamma * h[j];
        }
    }
    fprintf(stderr, "Too many iterations\n");
}

void sparse(double *p, int n, double ftol, int *iter, MIN_FUNCTION func, MIN_GRADIENT dfunc)
{
    static WorkVectors<4> work;
    Progress progress;
    if (!work.grow(n)) {
        fprintf(stderr, "sparse: can't alloc memory\n");
        return;
    }
    auto [g, h, product, saved] = work.vectors; // product: the system's matrix times h
    double before;
    {
        MayDraw draw(true);
        before = func(p);
        dfunc(p, g);
    }
    for (int j = 0; j < n; j++) h[j] = g[j] = -g[j];

    const long max_steps = 10L * n;
    for (int step = 1;; step++) {
        *iter = step;
        if (step > max_steps) {
            fprintf(stderr, "Too many interations\n");
            return;
        }
        dfunc(h, product);
        double lambda = way_to_minimum(g, h, product, n);
        if (!std::isfinite(lambda)) { // values beyond all bounds would keep the loop going for ever
            fprintf(stderr, "sparse: very singular matrix\n");
            return;
        }
        for (int j = 0; j < n; j++) {
            saved[j] = p[j];
            p[j] += lambda * h[j];
        }
        progress.show_step(step);
        double energy;
        {
            MayDraw draw(progress.is_shown(step));
            energy = func(p);
        }
        double change = 2 * std::fabs(energy - before);
        double enough = ftol * (energy + before + 1e-10);
        progress.show_residuum(step, change, enough);
        if (change <= enough) {
            printf("sparse: return by dfrprmin-criteria\n");
            return;
        }
        if (energy == before || energy <= n * ftol) {
            printf("sparse: return by func < ftol * num_of_coords\n");
            return;
        }
        if (!(energy < before)) {
            std::copy_n(saved, n, p);
            printf("sparse: return by func > pre_func\n");
            return;
        }
        before = energy;
        if (!turn(g, h, product, lambda, n) || progress.is_aborted()) return;
    }
}
