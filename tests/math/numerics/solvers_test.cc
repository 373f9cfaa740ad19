// Linear solvers against their residuals, Runge-Kutta steps against closed solutions.
#include <cmath>
#include <gtest/gtest.h>
#include <random>
#include <vector>

#include "printed.hh"
#include "zolpa.h"
#include "zolpa/math/offset_arrays.h"

namespace
{

double random_number()
{
    static std::mt19937 bits(5);
    return std::uniform_real_distribution<double>(-1, 1)(bits);
}

template <int size> void expect_solution(const double (*a)[size], const double *x, const double *b)
{
    for (int i = 0; i < size; i++) {
        double sum = 0;
        for (int j = 0; j < size; j++) sum += a[i][j] * x[j];
        EXPECT_NEAR(sum, b[i], 1e-9) << "row " << i;
    }
}

} // namespace

TEST(Solvers, SmallSystems)
{
    for (int n = 0; n < 20; n++) {
        MATRIX44 a4;
        MATRIX33 a3, factors;
        MATRIX22 a2;
        VEC4 b, c, x, again;
        for (int i = 0; i < 4; i++) {
            b[i] = random_number();
            c[i] = random_number();
            for (int j = 0; j < 4; j++) {
                a4[i][j] = random_number() + 3 * ((i + 1) % 4 == j); // far from singular
                if (i < 3 && j < 3)
                    factors[i][j] = a3[i][j] = random_number() + 3 * ((i + 1) % 3 == j);
                if (i < 2 && j < 2) a2[i][j] = random_number() + 3 * (i != j);
            }
        }
        ASSERT_EQ(g_solve4(a4, b, x), 1);
        expect_solution<4>(a4, x, b);
        ASSERT_EQ(g_solve3(a3, b, x), 1);
        expect_solution<3>(a3, x, b);
        ASSERT_EQ(g_solve2(a2, b, x), 1);
        expect_solution<2>(a2, x, b);

        INT3 order;
        VEC3 right_side = {b[0], b[1], b[2]};
        g_gauss3(factors, right_side, again, order);
        VEC3 other_side = {c[0], c[1], c[2]};
        g_go_back3(factors, other_side, again, order);
        expect_solution<3>(a3, again, c);
    }
}

TEST(Solvers, SingularSystemsAreRefused)
{
    const MATRIX22 flat = {{1, 0}, {0, 1e-11}}, steeper = {{1, 0}, {0, 2e-11}};
    VEC2 b = {1, 1}, x = {7, 7};
    EXPECT_EQ(g_solve2(flat, b, x), 0);
    EXPECT_EQ(x[0], 7);
    EXPECT_EQ(g_solve2(steeper, b, x), 1);
    const MATRIX44 dependent = {{1, 0, 1, 0}, {0, 1, 1, 0}, {1, 1, 2, 0}, {0, 0, 0, 1}};
    VEC4 b4 = {1, 2, 3, 4}, x4;
    EXPECT_EQ(g_solve4(dependent, b4, x4), 0);

    double rows[2][2] = {{1, 2}, {0, 0}}, *a[] = {rows[0], rows[1]};
    int order[2];
    EXPECT_NE(printed(1, [&] { EXPECT_EQ(lu_decomposition(a, 2, order), 0); })
                  .find("lu_decomposition: singular matrix"),
              std::string::npos);
    EXPECT_EQ(rows[0][1], 2);
}

TEST(Solvers, LargeSystem)
{
    constexpr int n = 60;
    std::vector<std::vector<double>> matrix(n, std::vector<double>(n));
    std::vector<double *> a;
    std::vector<double> solution(n), b(n);
    std::vector<int> order(n);
    for (double &x : solution) x = random_number();
    for (int i = 0; i < n; i++) {
        for (int j = 0; j < n; j++) {
            matrix[i][j] = i == j ? 0 : random_number(); // a zero diagonal needs the pivots
            b[i] += matrix[i][j] * solution[j];
        }
        a.push_back(matrix[i].data());
    }
    ASSERT_EQ(lu_decomposition(a.data(), n, order.data()), 1);
    lu_substitution(a.data(), n, order.data(), b.data());
    for (int i = 0; i < n; i++) EXPECT_NEAR(b[i], solution[i], 1e-9);
}

namespace
{

// A quarter turn on the unit circle: y1' = -y2, y2' = y1. Answers the error at its end.
double error_after(int steps)
{
    auto circle = [](double, double *y, double *dydx) {
        dydx[1] = -y[2];
        dydx[2] = y[1];
    };
    double *y = dvector(1, 2), *dydx = dvector(1, 2);
    y[1] = 1;
    y[2] = 0;
    double h = std::acos(0) / steps;
    for (int i = 0; i < steps; i++) drk4(y, dydx, 2, i * h, h, y, circle);
    double error = std::hypot(y[1], y[2] - 1);
    free_dvector(y, 1, 2);
    free_dvector(dydx, 1, 2);
    return error;
}

} // namespace

TEST(RungeKutta, ErrorFallsWithTheFourthPowerOfTheStep)
{
    EXPECT_LT(error_after(100), 1e-8);
    EXPECT_NEAR(std::log2(error_after(20) / error_after(40)), 4, 0.1);

    float y[] = {0, 1}, dydx[] = {0, 1}, yout[2];
    rk4(y, dydx, 1, 0, 0.1f, yout, [](float, float *y, float *dydx) { dydx[1] = y[1]; });
    EXPECT_FLOAT_EQ(yout[1], 1.1051708f);
}

TEST(OffsetArrays, IndicesStartAtTheirBounds)
{
    float flat[] = {0, 1, 2, 3, 4, 5};
    float **view = convert_matrix(flat, 1, 2, 1, 3);
    EXPECT_EQ(view[2][1], 3);
    float **corner = submatrix(view, 2, 2, 2, 3, 5, 7);
    EXPECT_EQ(corner[5][8], 5);
    free_submatrix(corner, 5, 5, 7, 8);
    free_convert_matrix(view, 1, 2, 1, 3);

    double **m = dmatrix(-1, 1, 5, 6);
    for (int i = -1; i <= 1; i++)
        for (int j = 5; j <= 6; j++) m[i][j] = i * j;
    EXPECT_EQ(m[-1][6], -6);
    free_dmatrix(m, -1, 1, 5, 6);
}
