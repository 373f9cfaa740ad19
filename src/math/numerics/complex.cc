// Complex numbers: powers, roots, exponential and trigonometric functions.
#include "zolpa/math/complex.h"

#include <cmath>
#include <cstdlib>

#include "kernel/system/error.hh"
#include "math/numerics/complex_trap.hh"

const COMPLEX g_CZERO = {0, 0};
const COMPLEX g_CE = {1, 0};
const COMPLEX g_CNE = {-1, 0};
const COMPLEX g_CI = {0, 1};
const COMPLEX g_CNI = {0, -1};
const COMPLEX g_CPI4 = {M_SQRT1_2, M_SQRT1_2};

void zl_complex_failure(const char *message, const char *source_file, int line)
{
    zolpa_error(message, source_file, line, 0);
    if (zl::ComplexTrap::depth) throw zl::ComplexTrap::Sprung();
    exit(5);
}

namespace
{

[[noreturn]] void fail(const char *message, int line = __builtin_LINE())
{
    zl_complex_failure(message, "complex.cc", line);
}

double squared_norm(COMPLEX z)
{
    return z.re * z.re + z.im * z.im;
}

COMPLEX quotient(COMPLEX a, COMPLEX b, const char *failure, int line = __builtin_LINE())
{
    if (squared_norm(b) == 0) fail(failure, line);
    return g_cdiv(a, b);
}

// The argument that roots start from: the negative real axis has +pi, also from below.
double root_argument(COMPLEX z)
{
    return std::atan2(z.im == 0 ? 0.0 : z.im, z.re);
}

// (W - 1) / (W + 1) and (W + 1) / (W - 1) with W = e^2z. Both are odd functions: with the real part
// of z turned negative, W cannot overflow.
COMPLEX tanh_or_coth(COMPLEX z, bool inverse, const char *failure, int line = __builtin_LINE())
{
    bool turned = z.re > 0;
    COMPLEX w = g_csquare(g_cexp(turned ? g_cneg(z) : z));
    double n = squared_norm(g_cradd(w, inverse ? -1 : 1));
    if (n == 0) fail(failure, line);
    COMPLEX value = {(squared_norm(w) - 1) / n, (inverse ? -2 : 2) * w.im / n};
    return turned ? g_cneg(value) : value;
}

} // namespace

// ---- polar form, powers and roots

COMPLEX g_cpolar(double r, double phi)
{
    return {r * std::cos(phi), r * std::sin(phi)};
}

double g_carg(COMPLEX z)
{
    if (z.re == 0 && z.im == 0) zl::error("g_carg: complex number = zero!\n");
    return std::atan2(z.im, z.re);
}

COMPLEX g_crot(COMPLEX z, double phi)
{
    return g_cmul(z, g_cpolar(1, phi));
}

COMPLEX g_cpower(COMPLEX z, int n)
{
    if (n < 0 && z.re == 0 && z.im == 0) fail("cpower: division by zero!\n");
    COMPLEX w = g_CE;
    for (long factors = std::labs(n); factors > 0; factors--) w = g_cmul(w, z);
    if (n >= 0) return w;
    double norm2 = squared_norm(w);
    return {w.re / norm2, -w.im / norm2};
}

COMPLEX g_crpow(COMPLEX z, double p)
{
    return g_cpolar(std::pow(g_cnorm(z), p), p * g_carg(z));
}

COMPLEX g_cpow(COMPLEX z, COMPLEX w)
{
    return g_cexp(g_cmul(w, g_clog(z)));
}

COMPLEX g_csqrt(COMPLEX z)
{
    double norm2 = squared_norm(z);
    if (norm2 == 0) return g_CZERO;
    return g_cpolar(std::sqrt(std::sqrt(norm2)), root_argument(z) / 2);
}

COMPLEX g_croot(COMPLEX z, int n)
{
    double norm2 = squared_norm(z);
    if (norm2 == 0) return g_CZERO;
    return g_cpolar(std::pow(norm2, 0.5 / n), root_argument(z) / n);
}

COMPLEX g_cmoebius(COMPLEX a, COMPLEX b, COMPLEX c, COMPLEX d, COMPLEX z)
{
    return quotient(g_cadd(g_cmul(a, z), b), g_cadd(g_cmul(c, z), d),
                    "cmoebius: division by zero!\n");
}

COMPLEX g_crmoebius(double a, double b, double c, double d, COMPLEX z)
{
    return quotient(g_cradd(g_crmul(z, a), b), g_cradd(g_crmul(z, c), d),
                    "crmoebius: division by zero!\n");
}

// ---- exponential and trigonometric functions

COMPLEX g_cexp(COMPLEX z)
{
    return g_cpolar(std::exp(z.re), z.im);
}

COMPLEX g_clog(COMPLEX z)
{
    double norm = g_cnorm(z);
    if (norm == 0) fail("clog: complex number = zero!\n");
    return {std::log(norm), std::atan2(z.im, z.re)};
}

COMPLEX g_csin(COMPLEX z)
{
    return {std::sin(z.re) * std::cosh(z.im), std::cos(z.re) * std::sinh(z.im)};
}

COMPLEX g_ccos(COMPLEX z)
{
    return {std::cos(z.re) * std::cosh(z.im), -std::sin(z.re) * std::sinh(z.im)};
}

COMPLEX g_csinh(COMPLEX z)
{
    return {std::sinh(z.re) * std::cos(z.im), std::cosh(z.re) * std::sin(z.im)};
}

COMPLEX g_ccosh(COMPLEX z)
{
    return {std::cosh(z.re) * std::cos(z.im), std::sinh(z.re) * std::sin(z.im)};
}

COMPLEX g_ctanh(COMPLEX z)
{
    return tanh_or_coth(z, false, "ctanh: division by zero!\n");
}

COMPLEX g_ccoth(COMPLEX z)
{
    return tanh_or_coth(z, true, "ccoth: division by zero!\n");
}

COMPLEX g_ctan(COMPLEX z)
{
    return tanh_or_coth({-z.im, z.re}, false, "ctan: division by zero!\n");
}

COMPLEX g_ccot(COMPLEX z)
{
    return tanh_or_coth({-z.im, z.re}, true, "ccot: division by zero!\n");
}

// ---- products of complex vectors

COMPLEX g_cSKP(const COMPLEX *p, const COMPLEX *q, int n)
{
    COMPLEX sum = g_CZERO;
    for (int k = 0; k < n; k++) sum = g_cadd(sum, g_cskp(p[k], q[k]));
    return sum;
}

COMPLEX g_cBIL(const COMPLEX *p, const COMPLEX *q, int n)
{
    COMPLEX sum = g_CZERO;
    for (int k = 0; k < n; k++) sum = g_cadd(sum, g_cmul(p[k], q[k]));
    return sum;
}

COMPLEX g_cSKP3(const COMPLEX *p, const COMPLEX *q)
{
    return g_cSKP(p, q, 3);
}

COMPLEX g_cBIL3(const COMPLEX *p, const COMPLEX *q)
{
    return g_cBIL(p, q, 3);
}
