/* Solvers of linear systems a x = b, and steps of differential equations. */
#ifndef ZOLPA_SOLVERS_H
#define ZOLPA_SOLVERS_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* 1, or 0 for a determinant up to 1e-11, which leaves x as it was. */
int g_solve2(const MATRIX22 a, const VEC2 b, VEC2 x);

/* Always 1: a singular matrix shows in x, which is then not finite. */
int g_solve3(const MATRIX33 a, const VEC3 b, VEC3 x);

/* 1, or 0 for a singular matrix, which leaves x undefined. */
int g_solve4(const MATRIX44 a, const VEC4 b, VEC4 x);

/* The same as g_solve3 in two steps. The first overwrites b, leaves in a its factors and in piv the
 * order of its rows; the second solves for another b, which it overwrites too. */
void g_gauss3(MATRIX33 a, VEC3 b, VEC3 x, INT3 piv);
void g_go_back3(const MATRIX33 a, VEC3 b, VEC3 x, const INT3 piv);

/* Systems of n equations: a points to n rows, indx to n ints for their order. The decomposition
 * overwrites a with its factors; it answers 0 after an error box when a row is zero or memory is
 * short, and then leaves a as it was. The substitution turns b into the solution. */
int lu_decomposition(double **a, int n, int *indx);
void lu_substitution(double *const *a, int n, const int *indx, double *b);

/* One Runge-Kutta step of fourth order for n equations, from y at x to yout at x + h. yout may be
 * y. All arrays are indexed from 1 to n; derivs writes the derivatives of y at x to dydx. The float
 * version takes the first derivatives from the caller, the double version computes them. */
void rk4(const float *y, const float *dydx, int n, float x, float h, float *yout,
         void (*derivs)(float x, float *y, float *dydx));
void drk4(double *y, double *dydx, int n, double x, double h, double *yout,
          void (*derivs)(double x, double *y, double *dydx));

ZL_END_C
#endif
