/* Complex numbers, passed and returned by value, and integrals along paths of the complex plane.
 *
 * The short functions are compiled into their callers, from C and C++ alike. Dividing by zero, the
 * logarithm of zero and an integral that does not converge end the process with exit status 5,
 * after a report. */
#ifndef ZOLPA_COMPLEX_H
#define ZOLPA_COMPLEX_H

#include <math.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

ZL_VARIABLE(const COMPLEX, g_CZERO); /* 0 */
ZL_VARIABLE(const COMPLEX, g_CE);    /* 1 */
ZL_VARIABLE(const COMPLEX, g_CNE);   /* -1 */
ZL_VARIABLE(const COMPLEX, g_CI);    /* i */
ZL_VARIABLE(const COMPLEX, g_CNI);   /* -i */
ZL_VARIABLE(const COMPLEX, g_CPI4);  /* the square root of i */

/* Reports that a function has no value here and ends the process. */
#if defined(__GNUC__)
__attribute__((noreturn, cold))
#endif
void zl_complex_failure(const char *message, const char *source_file, int line);

/* ---- parts and simple arithmetic; an r in a name marks a real second operand */

ZL_INLINE COMPLEX g_cmplx(double re, double im)
{
    COMPLEX z;
    z.re = re;
    z.im = im;
    return z;
}

ZL_INLINE double g_creal(COMPLEX z)
{
    return z.re;
}
ZL_INLINE double g_cimag(COMPLEX z)
{
    return z.im;
}
ZL_INLINE double g_cnorm(COMPLEX z)
{
    return sqrt(z.re * z.re + z.im * z.im);
}
ZL_INLINE COMPLEX g_cconj(COMPLEX z)
{
    return g_cmplx(z.re, -z.im);
}
ZL_INLINE COMPLEX g_cneg(COMPLEX z)
{
    return g_cmplx(-z.re, -z.im);
}

ZL_INLINE COMPLEX g_cadd(COMPLEX a, COMPLEX b)
{
    return g_cmplx(a.re + b.re, a.im + b.im);
}
ZL_INLINE COMPLEX g_csub(COMPLEX a, COMPLEX b)
{
    return g_cmplx(a.re - b.re, a.im - b.im);
}
ZL_INLINE COMPLEX g_cradd(COMPLEX z, double r)
{
    return g_cmplx(z.re + r, z.im);
}
ZL_INLINE COMPLEX g_crsub(COMPLEX z, double r)
{
    return g_cmplx(z.re - r, z.im);
}
ZL_INLINE COMPLEX g_crmul(COMPLEX z, double r)
{
    return g_cmplx(z.re * r, z.im * r);
}

ZL_INLINE COMPLEX g_cmul(COMPLEX a, COMPLEX b)
{
    return g_cmplx(a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re);
}

ZL_INLINE COMPLEX g_csquare(COMPLEX z)
{
    return g_cmplx(z.re * z.re - z.im * z.im, 2 * z.re * z.im);
}

ZL_INLINE COMPLEX g_ccube(COMPLEX z)
{
    double re2 = z.re * z.re, im2 = z.im * z.im;
    return g_cmplx(z.re * (re2 - 3 * im2), z.im * (3 * re2 - im2));
}

/* The Hermitian product a conj(b). */
ZL_INLINE COMPLEX g_cskp(COMPLEX a, COMPLEX b)
{
    return g_cmplx(a.re * b.re + a.im * b.im, a.im * b.re - a.re * b.im);
}

/* ---- division */

ZL_INLINE COMPLEX g_crdiv(COMPLEX z, double r)
{
    if (r == 0) zl_complex_failure("crdiv: division by zero!\n", "complex.h", __LINE__);
    return g_cmplx(z.re / r, z.im / r);
}

ZL_INLINE COMPLEX g_cdiv(COMPLEX a, COMPLEX b)
{
    double norm2 = b.re * b.re + b.im * b.im;
    if (norm2 == 0) zl_complex_failure("cdiv: division by zero!\n", "complex.h", __LINE__);
    return g_cmplx((a.re * b.re + a.im * b.im) / norm2, (a.im * b.re - a.re * b.im) / norm2);
}

ZL_INLINE COMPLEX g_cinv(COMPLEX z)
{
    double norm2 = z.re * z.re + z.im * z.im;
    if (norm2 == 0) zl_complex_failure("cinv: division by zero!\n", "complex.h", __LINE__);
    return g_cmplx(z.re / norm2, -z.im / norm2);
}

/* (a z + b) / (c z + d) */
COMPLEX g_cmoebius(COMPLEX a, COMPLEX b, COMPLEX c, COMPLEX d, COMPLEX z);
COMPLEX g_crmoebius(double a, double b, double c, double d, COMPLEX z);

/* ---- polar form, powers and roots */

COMPLEX g_cpolar(double r, double phi);
double g_carg(COMPLEX z);
COMPLEX g_crot(COMPLEX z, double phi); /* z turned by phi about 0 */
COMPLEX g_cpower(COMPLEX z, int n);
COMPLEX g_crpow(COMPLEX z, double p);
COMPLEX g_cpow(COMPLEX z, COMPLEX w);
COMPLEX g_csqrt(COMPLEX z);
COMPLEX g_croot(COMPLEX z, int n);

/* ---- exponential and trigonometric functions */

COMPLEX g_cexp(COMPLEX z);
COMPLEX g_clog(COMPLEX z);
COMPLEX g_csin(COMPLEX z);
COMPLEX g_ccos(COMPLEX z);
COMPLEX g_csinh(COMPLEX z);
COMPLEX g_ccosh(COMPLEX z);
COMPLEX g_ctanh(COMPLEX z);
COMPLEX g_ccoth(COMPLEX z);
COMPLEX g_ctan(COMPLEX z); /* i tan z: multiply by -i for the tangent */
COMPLEX g_ccot(COMPLEX z); /* -i cot z: multiply by i for the cotangent */

/* ---- products of complex vectors: Hermitian (SKP) and bilinear (BIL) */

COMPLEX g_cSKP(const COMPLEX *p, const COMPLEX *q, int n);
COMPLEX g_cBIL(const COMPLEX *p, const COMPLEX *q, int n);
COMPLEX g_cSKP3(const COMPLEX *p, const COMPLEX *q);
COMPLEX g_cBIL3(const COMPLEX *p, const COMPLEX *q);

/* ---- integrals along the straight path from z0 to z1, to a relative precision of 1e-6 */

typedef COMPLEX (*COMPLEX_FUNCTION)(COMPLEX z);
typedef COMPLEX (*COMPLEX_INTEGRATOR)(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1);

COMPLEX integrate(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1);
COMPLEX integrate1(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1); /* f has no value at the ends */
COMPLEX integrate2(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1); /* f grows as 1/sqrt(z1 - z) */
COMPLEX integrate3(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1); /* f grows as 1/sqrt(z - z0) */
COMPLEX integrate4(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1); /* the same as integrate3 */

/* The integrator in use for the current path; integrate at first. */
ZL_VARIABLE(COMPLEX_INTEGRATOR, INTEGRATE);

/* While any of them but integrate1 evaluates f: how far along the path, from 0 at z0 to 1 at z1. */
ZL_VARIABLE(double, ROM_POSITION);

/* The value at x of the polynomial through n points, with an estimate of its error. */
void cpolint(const COMPLEX *xa, const COMPLEX *ya, int n, COMPLEX x, COMPLEX *y, COMPLEX *dy);

/* Refines s[n] from the trapezoid sum of stage n - 1 to that of stage n. Call it for n = 0, 1, 2...
 * and copy the previous stage into s[n] before. */
void ctrapzd(COMPLEX_FUNCTION f, COMPLEX z0, COMPLEX z1, COMPLEX *s, int n);

ZL_END_C
#endif
