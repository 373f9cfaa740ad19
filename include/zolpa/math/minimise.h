/* Minima of functions of one and of many variables. Points, directions and gradients are arrays of
 * n doubles. */
#ifndef ZOLPA_MINIMISE_H
#define ZOLPA_MINIMISE_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

typedef double (*MIN_FUNCTION)(double *point);
typedef void (*MIN_GRADIENT)(double *point, double *gradient);

/* A function, or its slope, along the line p + x xi. The one-dimensional searches hand n, p, xi and
 * func on as they get them: any function of x can use them for itself. */
typedef double (*MIN_LINE_FUNCTION)(double x, int n, double *p, double *xi, MIN_FUNCTION func);
typedef double (*MIN_LINE_SLOPE)(double x, int n, double *p, double *xi, MIN_GRADIENT dfunc);

double f1dim(double x, int n, double *p, double *xi, MIN_FUNCTION func);
double df1dim(double x, int n, double *p, double *xi, MIN_GRADIENT dfunc);

/* From two abscissae, goes downhill until ax, bx, cx bracket a minimum. */
void mnbrak(double *ax, double *bx, double *cx, double *fa, double *fb, double *fc,
            MIN_LINE_FUNCTION f, int n, double *p, double *xi, MIN_FUNCTION func);

/* The minimum inside a bracket, without and with the derivative. */
double brent(double ax, double bx, double cx, MIN_LINE_FUNCTION f, double tol, double *xmin, int n,
             double *p, double *xi, MIN_FUNCTION func);
double dbrent(double ax, double bx, double cx, MIN_LINE_FUNCTION f, MIN_LINE_SLOPE df, double tol,
              double *xmin, int n, double *p, double *xi, MIN_FUNCTION func, MIN_GRADIENT dfunc);

/* Moves p to the minimum along xi, which becomes the way gone. */
void linmin(double *p, double *xi, int n, double *fret, MIN_FUNCTION func);
void dlinmin(double *p, double *xi, int n, double *fret, MIN_FUNCTION func, MIN_GRADIENT dfunc);

/* Direction sets: needs no gradient. The columns of xi are the first directions. */
void powell(double *p, double **xi, int n, double ftol, int *iter, double *fret, MIN_FUNCTION func);
ZL_VARIABLE(int, debug_powell); /* print every iteration */

/* Conjugate gradients. They report to the class MinInfo, which may stop them. */
void dfrprmn(double *p, int n, double ftol, int *iter, double *fret, MIN_FUNCTION func,
             MIN_GRADIENT dfunc);

/* For quadratic functions whose gradient is linear: dfunc also multiplies directions by the matrix
 * of the system. No line search. */
void sparse(double *p, int n, double ftol, int *iter, MIN_FUNCTION func, MIN_GRADIENT dfunc);

/* 1 while dfrprmn and sparse evaluate a point that may be drawn. */
ZL_VARIABLE(int, dfrprmndisp);

ZL_END_C
#endif
