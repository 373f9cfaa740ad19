// A compiled formula against the same expression in C++, and the conjugate-gradient solver for
// sparse systems on a large grid.
#include <cmath>
#include <vector>

#include "measure.hh"
#include "zolpa/math/formula.h"
#include "zolpa/math/minimise.h"

using namespace zl;

namespace
{

constexpr int point_count = 1'000'000;
std::vector<double> points(2 * point_count);
double sum; // of all values, so that nothing is left out

template <class Function> double seconds_each(Function function)
{
    const double all = least_seconds(7, [=] {
        sum = 0;
        for (int i = 0; i < point_count; i++) sum += function(&points[2 * i]);
    });
    return all / point_count;
}

template <class Function> void compare(const char *text, Function in_cpp)
{
    T_FUN *formula = send(T_Fun, "new-instance", text);
    if (!send(formula, "compile", text, "x y")) return;
    const double native = seconds_each(in_cpp), native_sum = sum;
    const double compiled = seconds_each([=](double *p) { return formula->eval(formula, p); });
    if (sum != native_sum) printf("%s: DIFFERENT VALUES\n", text);
    print_ratio(text, {compiled, native}, "C++", {3, 8});
    send(formula, "delete");
}

// The energy of a square membrane with a fixed edge, whose minimum is flat.
constexpr int side = 1000;

double membrane_energy(double *p)
{
    double energy = 0;
    for (int row = 0; row < side; row++) {
        const double *z = p + row * side;
        for (int i = 1; i < side; i++) energy += (z[i] - z[i - 1]) * (z[i] - z[i - 1]);
        if (row == 0) continue;
        for (int i = 0; i < side; i++) energy += (z[i] - z[i - side]) * (z[i] - z[i - side]);
    }
    return energy / 2;
}

void membrane_gradient(double *p, double *gradient)
{
    for (int row = 0; row < side; row++) {
        double *z = p + row * side, *g = gradient + row * side;
        if (row == 0 || row == side - 1) {
            std::fill_n(g, side, 0.);
            continue;
        }
        g[0] = g[side - 1] = 0;
        for (int i = 1; i < side - 1; i++)
            g[i] = 4 * z[i] - z[i - 1] - z[i + 1] - z[i - side] - z[i + side];
    }
}

} // namespace

int main()
{
    for (int i = 0; i < 2 * point_count; i++) points[i] = std::fmod(i * 0.618, 3.0);
    compare("sin(x)*y + x^3", [](double *p) { return std::sin(p[0]) * p[1] + p[0] * p[0] * p[0]; });
    // This one leaves nothing but the steps of the machine.
    compare("x*y + 1", [](double *p) { return p[0] * p[1] + 1; });

    std::vector<double> heights(side * side, 0.);
    for (int row = 1; row < side - 1; row++)
        for (int i = 1; i < side - 1; i++) heights[row * side + i] = (row * 7 + i * 13) % 10 * 0.1;
    int steps;
    const double seconds = seconds_for([&] {
        sparse(heights.data(), side * side, 1e-9, &steps, membrane_energy, membrane_gradient);
    });
    const double each = seconds * 1e9 / side / side;
    printf("sparse solver, %d unknowns: %d steps in %.2f s, %.0f ns per unknown, %.1f ns per "
           "unknown and step\n",
           side * side, steps, seconds, each, each / steps);
    return 0;
}
