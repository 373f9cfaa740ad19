// The classical Runge-Kutta step of fourth order, in single and double precision.
#include <algorithm>

#include "zolpa/math/offset_arrays.h"
#include "zolpa/math/solvers.h"

namespace
{

// work holds three vectors of n numbers, one after the other, and is indexed from 1 as well.
template <class Real>
void step(const Real *y, const Real *dydx, int n, Real x, Real h, Real *yout,
          void (*derivs)(Real, Real *, Real *), Real *work)
{
    if (!work) { // already reported: the state stays where it is
        std::copy_n(y + 1, n, yout + 1);
        return;
    }
    Real *state = work, *slope = work + n, *middle_slope = work + 2 * n;
    Real half = h / 2;
    for (int i = 1; i <= n; i++) state[i] = y[i] + half * dydx[i];
    derivs(x + half, state, slope);
    for (int i = 1; i <= n; i++) state[i] = y[i] + half * slope[i];
    derivs(x + half, state, middle_slope);
    for (int i = 1; i <= n; i++) {
        state[i] = y[i] + h * middle_slope[i];
        middle_slope[i] += slope[i];
    }
    derivs(x + h, state, slope);
    for (int i = 1; i <= n; i++)
        yout[i] = y[i] + h / 6 * (dydx[i] + slope[i] + 2 * middle_slope[i]);
}

} // namespace

void rk4(const float *y, const float *dydx, int n, float x, float h, float *yout,
         void (*derivs)(float x, float *y, float *dydx))
{
    float *work = vector(1, 3 * n);
    step(y, dydx, n, x, h, yout, derivs, work);
    free_vector(work, 1, 3 * n);
}

void drk4(double *y, double *dydx, int n, double x, double h, double *yout,
          void (*derivs)(double x, double *y, double *dydx))
{
    derivs(x, y, dydx);
    double *work = dvector(1, 3 * n);
    step<double>(y, dydx, n, x, h, yout, derivs, work);
    free_dvector(work, 1, 3 * n);
}
