// A compiled formula against the same expression in C++, and the conjugate-gradient solver for
// sparse systems on a large grid.
#include <chrono>
#include <cmath>
#include <cstdio>
#include <vector>

#include "zolpa/math/formula.h"
#include "zolpa/math/minimise.h"

using namespace zl;

namespace
{

double seconds_since(std::chrono::steady_clock::time_point start)
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

constexpr int point_count = 1'000'000;
std::vector<double> points(2 * point_count);
double sum; // of all values, so that nothing is left out

template <class Function> double nanoseconds_each(Function function)
{
    double best = 1e9;
    for (int round = 0; round < 7; round++) {
        auto start = std::chrono::steady_clock::now();
        sum = 0;
        for (int i = 0; i < point_count; i++) sum += function(&points[2 * i]);
        best = std::min(best, seconds_since(start) * 1e9 / point_count);
    }
    return best;
}

template <class Function> void compare(const char *text, Function in_cpp)
{
    T_FUN *formula = send(T_Fun, "new-instance", text);
    if (!send(formula, "compile", text, "x y")) return;
    double native = nanoseconds_each(in_cpp), native_sum = sum;
    double compiled = nanoseconds_each([=](double *p) { return formula->eval(formula, p); });
    printf("%-16s formula %5.1f ns, C++ %5.1f ns, ratio %.1f%s\n", text, compiled, native,
           compiled / native, sum == native_sum ? "" : ", DIFFERENT VALUES");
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
    printf(
        "Ratios: aim 3, accept 8; the last formula leaves nothing but the steps of the machine.\n");
    compare("sin(x)*y + x^3", [](double *p) { return std::sin(p[0]) * p[1] + p[0] * p[0] * p[0]; });
    compare("x*y + 1", [](double *p) { return p[0] * p[1] + 1; });

    std::vector<double> heights(side * side, 0.);
    for (int row = 1; row < side - 1; row++)
        for (int i = 1; i < side - 1; i++) heights[row * side + i] = (row * 7 + i * 13) % 10 * 0.1;
    int steps;
    auto start = std::chrono::steady_clock::now();
    sparse(heights.data(), side * side, 1e-9, &steps, membrane_energy, membrane_gradient);
    double seconds = seconds_since(start), each = seconds * 1e9 / side / side;
    printf("sparse solver, %d unknowns: %d steps in %.2f s, %.0f ns per unknown, %.1f ns per "
           "unknown and step\n",
           side * side, steps, seconds, each, each / steps);
    return 0;
}
