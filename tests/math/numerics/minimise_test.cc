// Minima that are known in closed form, and functions that have none.
#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "zolpa/math/minimise.h"

using namespace zl;

namespace
{

// (x - 3)^2 along the line; the other arguments are not used.
double parabola(double x, int, double *, double *, MIN_FUNCTION)
{
    return (x - 3) * (x - 3);
}
double parabola_slope(double x, int, double *, double *, MIN_GRADIENT)
{
    return 2 * (x - 3);
}
double downhill_for_ever(double x, int, double *, double *, MIN_FUNCTION)
{
    return -x;
}

// The banana-shaped valley with its minimum 0 at (1, 1).
double valley(double *p)
{
    double a = 1 - p[0], b = p[1] - p[0] * p[0];
    return a * a + 100 * b * b;
}
void valley_gradient(double *p, double *g)
{
    double b = p[1] - p[0] * p[0];
    g[0] = -2 * (1 - p[0]) - 400 * b * p[0];
    g[1] = 200 * b;
}

double bowl(double *p)
{
    return (p[0] - 1) * (p[0] - 1) + 2 * (p[1] + 2) * (p[1] + 2) + p[0] * p[1] / 2;
}

// The energy of a string held at both ends: the sum of the squared differences of neighbours.
constexpr int string_length = 60;
std::vector<int> drawn;
double string_energy(double *p)
{
    drawn.push_back(dfrprmndisp);
    double energy = 0;
    for (int i = 1; i < string_length; i++) energy += (p[i] - p[i - 1]) * (p[i] - p[i - 1]) / 2;
    return energy;
}
void string_gradient(double *p, double *g)
{
    g[0] = g[string_length - 1] = 0;
    for (int i = 1; i < string_length - 1; i++) g[i] = 2 * p[i] - p[i - 1] - p[i + 1];
}

double bottomless(double *p)
{
    return -std::exp(p[0] * p[0]);
}
void bottomless_gradient(double *p, double *g)
{
    g[0] = -2 * p[0] * std::exp(p[0] * p[0]);
}

// A progress window that shows every third step and whose user stops the run after seven.
int shown_step;
void *get_print()
{
    Self<CLASS> self(on_class);
    return self.done(nullptr);
}
void *get_interval(int *interval)
{
    Self<CLASS> self(on_class);
    *interval = 3;
    return self.done();
}
void *get_iterations(int *iterations)
{
    Self<CLASS> self(on_class);
    *iterations = 5;
    return self.done();
}
void *set_step(int step)
{
    Self<CLASS> self(on_class);
    shown_step = step;
    return self.done();
}
void *set_residuum(double)
{
    Self<CLASS> self(on_class);
    return self.done();
}
void *get_abort()
{
    Self<CLASS> self(on_class);
    return shown_step < 7 ? self.done(nullptr) : self.done();
}

} // namespace

TEST(Minimise, BracketsAndFindsAMinimum)
{
    double a = 100, b = 0, c, fa, fb, fc, x;
    mnbrak(&a, &b, &c, &fa, &fb, &fc, parabola, 0, nullptr, nullptr, nullptr);
    EXPECT_GT((b - a) * (c - b), 0);
    EXPECT_TRUE(fb <= fa && fb <= fc);
    EXPECT_NEAR(brent(a, b, c, parabola, 1e-6, &x, 0, nullptr, nullptr, nullptr), 0, 1e-9);
    EXPECT_NEAR(x, 3, 1e-5);
    dbrent(a, b, c, parabola, parabola_slope, 1e-6, &x, 0, nullptr, nullptr, nullptr, nullptr);
    EXPECT_NEAR(x, 3, 1e-5);
}

TEST(Minimise, EndsWithoutAMinimum)
{
    double a = 0, b = 1, c, fa, fb, fc, p = 1, xi = 1, value;
    int steps;
    mnbrak(&a, &b, &c, &fa, &fb, &fc, downhill_for_ever, 0, nullptr, nullptr, nullptr);
    linmin(&p, &xi, 1, &value, bottomless);
    p = 1;
    dfrprmn(&p, 1, 1e-10, &steps, &value, bottomless, bottomless_gradient);
    p = 1;
    sparse(&p, 1, 1e-10, &steps, bottomless, bottomless_gradient);
    EXPECT_LE(steps, 10);
}

TEST(Minimise, MovesAlongALine)
{
    double p[] = {0, 1}, xi[] = {1, 0}, value;
    linmin(p, xi, 2, &value, valley);
    EXPECT_NEAR(p[0], xi[0], 1e-12);
    EXPECT_EQ(p[1], 1);
    EXPECT_NEAR(value, 0, 1e-4);
}

TEST(Minimise, ManyVariables)
{
    std::array<double, 2> p = {-1.2, 1};
    double value, first[] = {1, 0}, second[] = {0, 1}, *directions[] = {first, second};
    int steps;
    powell(p.data(), directions, 2, 1e-12, &steps, &value, valley);
    EXPECT_NEAR(p[0], 1, 1e-4);
    EXPECT_NEAR(p[1], 1, 1e-4);
    p = {0, 0};
    first[0] = second[1] = 1;
    first[1] = second[0] = 0;
    powell(p.data(), directions, 2, 1e-12, &steps, &value, bowl);
    EXPECT_NEAR(p[0], 48. / 31, 1e-3);
    EXPECT_NEAR(p[1], -68. / 31, 1e-3);
    p = {-1.2, 1};
    dfrprmn(p.data(), 2, 1e-14, &steps, &value, valley, valley_gradient);
    EXPECT_NEAR(p[0], 1, 1e-4);
    EXPECT_NEAR(value, 0, 1e-8);
}

TEST(Minimise, SparseStraightensAString)
{
    std::vector<double> p(string_length, 0.);
    p.back() = string_length - 1;
    int steps;
    drawn.clear();
    testing::internal::CaptureStdout();
    sparse(p.data(), string_length, 1e-13, &steps, string_energy, string_gradient);
    EXPECT_NE(testing::internal::GetCapturedStdout().find("sparse: return by"), std::string::npos);
    for (int i = 0; i < string_length; i++) EXPECT_NEAR(p[i], i, 1e-5);
    EXPECT_LE(steps, string_length);
    EXPECT_EQ(drawn, std::vector<int>(drawn.size(), 1));
    EXPECT_EQ(dfrprmndisp, 0);
}

TEST(Minimise, ProgressWindowChoosesWhatIsDrawnAndStopsTheRun)
{
    CLASS *window = send(Root, "new-class", "MinInfo", static_cast<int>(sizeof(INSTANCE)));
    add_method(window, "get-print", get_print);
    add_method(window, "get-interval", get_interval);
    add_method(window, "get-iterations", get_iterations);
    add_method(window, "set-step", set_step);
    add_method(window, "set-residuum", set_residuum);
    add_method(window, "get-abort", get_abort);

    std::vector<double> p(string_length, 0.);
    p.back() = 1;
    int steps;
    drawn.clear();
    sparse(p.data(), string_length, 1e-13, &steps, string_energy, string_gradient);
    EXPECT_EQ(steps, 7);
    EXPECT_EQ(drawn, (std::vector<int>{1, 0, 0, 1, 0, 0, 1, 0}));
    send(window, "delete");
}
