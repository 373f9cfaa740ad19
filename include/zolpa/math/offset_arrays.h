/* Vectors and matrices whose indices start at any lower bound, for numerical code that counts from
 * 1: vector (1, n) has the elements v[1] to v[n].
 *
 * They are freed with the bounds they were made with. When memory is short, this is reported and
 * the result is NULL. math.h leaves this header to C programs, because `vector` would get in the
 * way of `using namespace std`; C++ programs that want it include it themselves. */
#ifndef ZOLPA_OFFSET_ARRAYS_H
#define ZOLPA_OFFSET_ARRAYS_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

float *vector(int nl, int nh);
double *dvector(int nl, int nh);
int *ivector(int nl, int nh);
void free_vector(float *v, int nl, int nh);
void free_dvector(double *v, int nl, int nh);
void free_ivector(int *v, int nl, int nh);

/* Rows nrl to nrh, columns ncl to nch. */
float **matrix(int nrl, int nrh, int ncl, int nch);
double **dmatrix(int nrl, int nrh, int ncl, int nch);
int **imatrix(int nrl, int nrh, int ncl, int nch);
void free_matrix(float **m, int nrl, int nrh, int ncl, int nch);
void free_dmatrix(double **m, int nrl, int nrh, int ncl, int nch);
void free_imatrix(int **m, int nrl, int nrh, int ncl, int nch);

/* Views, which share the elements of a: a part of the matrix a with the first indices newrl and
 * newcl, and a flat array a, row after row, as a matrix. */
float **submatrix(float **a, int oldrl, int oldrh, int oldcl, int oldch, int newrl, int newcl);
float **convert_matrix(float *a, int nrl, int nrh, int ncl, int nch);
void free_submatrix(float **b, int nrl, int nrh, int ncl, int nch);
void free_convert_matrix(float **b, int nrl, int nrh, int ncl, int nch);

/* Prints the report of a failure in numerical code and returns. */
void nrerror(const char *text);

ZL_END_C
#endif
