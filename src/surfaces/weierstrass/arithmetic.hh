// Complex numbers with operators, so that formulas read as they are printed. Nothing here ends the
// process: a division by zero gives what is not finite, and whoever uses the result asks for that.
#pragma once

#include <cmath>
#include <numbers>

#include "zolpa/math/complex.h"

namespace zl::minimal
{

using std::numbers::pi;

// A COMPLEX that real numbers convert to.
struct Complex : COMPLEX {
    constexpr Complex(double re = 0, double im = 0) : COMPLEX{re, im} {}
    constexpr Complex(COMPLEX z) : COMPLEX(z) {}
};

inline constexpr Complex I(0, 1), no_number(NAN, NAN);

constexpr double norm(Complex z)
{
    return z.re * z.re + z.im * z.im;
}
constexpr Complex conj(Complex z)
{
    return {z.re, -z.im};
}
constexpr Complex operator-(Complex z)
{
    return {-z.re, -z.im};
}
constexpr Complex operator+(Complex a, Complex b)
{
    return {a.re + b.re, a.im + b.im};
}
constexpr Complex operator-(Complex a, Complex b)
{
    return {a.re - b.re, a.im - b.im};
}
constexpr Complex operator*(Complex a, Complex b)
{
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
constexpr Complex operator*(double r, Complex z)
{
    return {r * z.re, r * z.im};
}
constexpr Complex operator/(Complex a, Complex b)
{
    return 1 / norm(b) * (a * conj(b));
}
constexpr bool operator==(Complex a, Complex b)
{
    return a.re == b.re && a.im == b.im;
}
template <class Number> constexpr auto square(Number x)
{
    return x * x;
}

inline double modulus(Complex z)
{
    return std::sqrt(norm(z));
}
inline bool is_finite(Complex z)
{
    return std::isfinite(norm(z));
}
inline Complex polar(double radius, double angle)
{
    return {radius * std::cos(angle), radius * std::sin(angle)};
}
inline Complex turn(double angle)
{
    return polar(1, angle);
}
inline Complex cexp(Complex z)
{
    return polar(std::exp(z.re), z.im);
}

// The principal root, as g_csqrt has it: that of a negative number is a positive multiple of i.
inline Complex root(Complex z)
{
    const double large = std::sqrt((modulus(z) + std::abs(z.re)) / 2);
    if (large == 0) return 0;
    const double small = z.im / (2 * large);
    return z.re >= 0 ? Complex(large, small) : Complex(std::abs(small), z.im < 0 ? -large : large);
}
inline Complex root(Complex z, int n)
{
    return g_croot(z, n);
}

inline Complex power(Complex z, long n)
{
    Complex product = 1;
    for (long left = std::abs(n); left; left /= 2, z = z * z)
        if (left % 2) product = product * z;
    return n < 0 ? 1 / product : product;
}

} // namespace zl::minimal
