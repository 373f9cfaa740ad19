// Complex functions against identities and the standard library, and where they have no value.
#include <complex>
#include <gtest/gtest.h>
#include <vector>

#include "zolpa/math/complex.h"

using Standard = std::complex<double>;

static void expect_near(COMPLEX z, Standard expected, double tolerance = 1e-12)
{
    EXPECT_NEAR(z.re, expected.real(), tolerance);
    EXPECT_NEAR(z.im, expected.imag(), tolerance);
}

TEST(Complex, AgreesWithTheStandardLibrary)
{
    struct Pair {
        COMPLEX (*function)(COMPLEX);
        Standard (*standard)(const Standard &);
    };
    const Standard i(0, 1);
    const Pair pairs[] = {
        {g_cexp, std::exp},
        {g_clog, std::log},
        {g_csqrt, std::sqrt},
        {g_csin, std::sin},
        {g_ccos, std::cos},
        {g_csinh, std::sinh},
        {g_ccosh, std::cosh},
        {g_ctanh, std::tanh},
        {g_ccoth, [](const Standard &z) { return 1. / std::tanh(z); }},
        {g_ctan, [](const Standard &z) { return Standard(0, 1) * std::tan(z); }},
        {g_ccot, [](const Standard &z) { return Standard(0, -1) / std::tan(z); }},
        {g_cinv, [](const Standard &z) { return 1. / z; }},
        {g_csquare, [](const Standard &z) { return z * z; }},
        {g_ccube, [](const Standard &z) { return z * z * z; }},
    };
    for (Standard z : {Standard(0.7, -1.2), Standard(-2, 0.3), Standard(-0.4, -2.5)}) {
        COMPLEX own = {z.real(), z.imag()};
        for (const Pair &pair : pairs) expect_near(pair.function(own), pair.standard(z));
        expect_near(g_cpow(own, {0.5, 2}), std::pow(z, Standard(0.5, 2)), 1e-9);
        expect_near(g_crpow(own, -1.5), std::pow(z, -1.5));
        expect_near(g_cdiv(own, {3, -4}), z / Standard(3, -4));
        expect_near(g_cskp(own, {3, -4}), z * Standard(3, 4));
        expect_near(g_crot(own, 0.3), z * std::polar(1., 0.3));
        expect_near(g_cmoebius({1, 1}, {2, 0}, {0, 1}, {1, 0}, own),
                    (Standard(1, 1) * z + 2.) / (i * z + 1.));
        expect_near(g_crmoebius(1, 2, 3, 4, own), (z + 2.) / (3. * z + 4.));
    }
}

TEST(Complex, RootsStartFromTheUpperSideOfTheNegativeAxis)
{
    expect_near(g_csqrt({-4, -0.0}), {0, 2});
    expect_near(g_csqrt({0, -4}), {M_SQRT2, -M_SQRT2});
    expect_near(g_croot({-8, 0}, 3), {1, std::sqrt(3)});
    expect_near(g_croot({0, 0}, 5), 0);
    expect_near(g_cpower({0, 0}, 0), 1);
    expect_near(g_cpower({0, 2}, -2), -0.25);
}

TEST(Complex, HyperbolicTangentReachesOneFarOut)
{
    expect_near(g_ctanh({400, 1}), 1);
    expect_near(g_ccoth({-400, 1}), -1);
    expect_near(g_ctan({1, -400}), 1);
}

TEST(Complex, ProductsOfVectors)
{
    const COMPLEX p[] = {{1, 2}, {0, 1}, {3, 0}}, q[] = {{1, 0}, {0, 1}, {1, 1}};
    expect_near(g_cBIL3(p, q), {3, 5});
    expect_near(g_cSKP3(p, q), {5, -1});
    expect_near(g_cSKP(p, q, 0), 0);
}

TEST(ComplexDeathTest, DivisionByZeroEndsTheProcess)
{
    const COMPLEX zero = {0, 0}, one = {1, 0};
    EXPECT_EXIT(g_cdiv(one, zero), testing::ExitedWithCode(5), "");
    EXPECT_EXIT(g_cpower(zero, -1), testing::ExitedWithCode(5), "");
    EXPECT_EXIT(g_clog(zero), testing::ExitedWithCode(5), "");
    EXPECT_EXIT(g_ccot(zero), testing::ExitedWithCode(5), "");
    EXPECT_EXIT(g_cmoebius(one, one, one, {-1, 0}, one), testing::ExitedWithCode(5), "");
    expect_near(g_cdiv(one, {1e-100, 0}), 1e100);
}

// ---- integrals

static COMPLEX square(COMPLEX z)
{
    return g_csquare(z);
}
static COMPLEX zero(COMPLEX)
{
    return g_CZERO;
}
static COMPLEX identity(COMPLEX z)
{
    return z;
}
static COMPLEX inverse_root_from_i(COMPLEX z)
{
    return g_cinv(g_csqrt(g_csub(z, g_CI)));
}
static COMPLEX inverse_root_to_i(COMPLEX z)
{
    return g_cinv(g_csqrt(g_csub(g_CI, z)));
}

TEST(PathIntegral, AgreesWithAntiderivatives)
{
    const Standard end(1, 1);
    for (COMPLEX_INTEGRATOR integrator : {integrate, integrate1, integrate2, integrate3}) {
        expect_near(integrator(square, {0, 0}, {1, 1}), end * end * end / 3., 1e-6);
        expect_near(integrator(g_cexp, {0, 0}, {1, 1}), std::exp(end) - 1., 1e-5);
        expect_near(integrator(zero, {0, 0}, {1, 1}), 0);
        expect_near(integrator(identity, {-1, 0}, {1, 0}), 0, 1e-6);
        expect_near(integrator(g_cexp, {1, 1}, {1, 1}), 0);
    }
    // The integrand has no value at one end: dividing by zero would end the process.
    expect_near(integrate3(inverse_root_from_i, {0, 1}, {4, 1}), 4, 1e-5);
    expect_near(integrate2(inverse_root_to_i, {-4, 1}, {0, 1}), 4, 1e-5);
    expect_near(integrate2(inverse_root_to_i, {0, 1}, {0, 1}), 0);
}

static COMPLEX not_a_number(COMPLEX)
{
    return {NAN, NAN};
}

TEST(PathIntegralDeathTest, AnIntegralThatDoesNotConvergeEndsTheProcess)
{
    EXPECT_EXIT(integrate(not_a_number, {0, 0}, {1, 0}), testing::ExitedWithCode(5), "");
    EXPECT_EXIT(integrate2(not_a_number, {0, 0}, {1, 0}), testing::ExitedWithCode(5), "");
}

static std::vector<double> positions;
static COMPLEX record_position(COMPLEX z)
{
    positions.push_back(ROM_POSITION);
    return g_cexp(z);
}

TEST(PathIntegral, TellsTheIntegrandItsPosition)
{
    integrate(record_position, {0, 0}, {3, 0});
    positions.resize(9);
    EXPECT_EQ(positions, (std::vector<double>{0, 1, 0.5, 0.25, 0.75, 0.125, 0.375, 0.625, 0.875}));
}

TEST(PathIntegral, RefinesTrapezoidSums)
{
    COMPLEX sums[12];
    for (int n = 0; n < 12; n++) {
        if (n > 0) sums[n] = sums[n - 1];
        ctrapzd(g_cexp, {0, 0}, {1, 0}, sums, n);
    }
    expect_near(sums[11], M_E - 1, 1e-6);

    COMPLEX value, error = {7, 7}, xa[] = {{0, 0}, {1, 0}, {0, 1}},
                   ya[] = {{0, 0}, {1, 0}, {-1, 0}};
    cpolint(xa, ya, 3, {2, 3}, &value, &error); // through z^2
    expect_near(value, Standard(2, 3) * Standard(2, 3));
    cpolint(xa, ya, 1, {2, 3}, &value, &error);
    expect_near(value, 0);
}
