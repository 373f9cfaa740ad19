// Vectors and matrices whose indices start at any lower bound.
#include <cstdio>
#include <cstdlib>

#include "zolpa/math/offset_arrays.h"

namespace
{

template <class Element> Element *make_vector(long low, long high, const char *failure)
{
    long count = high - low + 1;
    auto *block = count < 0 ? nullptr : static_cast<Element *>(malloc(count * sizeof(Element)));
    if (!block) {
        nrerror(failure);
        return nullptr;
    }
    return block - low;
}

template <class Element> void release_vector(Element *v, int low)
{
    if (v) free(v + low);
}

template <class Element> void release_matrix(Element **m, int first_row, int last_row, int column)
{
    if (!m) return;
    for (int i = last_row; i >= first_row; i--) release_vector(m[i], column);
    release_vector(m, first_row);
}

template <class Element>
Element **make_matrix(int first_row, int last_row, int first_column, int last_column,
                      const char *no_rows, const char *no_elements)
{
    auto **m = make_vector<Element *>(first_row, last_row, no_rows);
    if (!m) return nullptr;
    for (int i = first_row; i <= last_row; i++) {
        m[i] = make_vector<Element>(first_column, last_column, no_elements);
        if (!m[i]) {
            release_matrix(m, first_row, i - 1, first_column);
            return nullptr;
        }
    }
    return m;
}

} // namespace

void nrerror(const char *text)
{
    fprintf(stderr, "Numerical Routine run-time error...\n%s\n...still continuing...\n", text);
}

float *vector(int nl, int nh)
{
    return make_vector<float>(nl, nh, "allocation failure in vector()");
}

double *dvector(int nl, int nh)
{
    return make_vector<double>(nl, nh, "allocation failure in dvector()");
}

int *ivector(int nl, int nh)
{
    return make_vector<int>(nl, nh, "allocation failure in ivector()");
}

void free_vector(float *v, int nl, int)
{
    release_vector(v, nl);
}

void free_dvector(double *v, int nl, int)
{
    release_vector(v, nl);
}

void free_ivector(int *v, int nl, int)
{
    release_vector(v, nl);
}

float **matrix(int nrl, int nrh, int ncl, int nch)
{
    return make_matrix<float>(nrl, nrh, ncl, nch, "allocation failure 1 in matrix()",
                              "allocation failure 2 in matrix()");
}

double **dmatrix(int nrl, int nrh, int ncl, int nch)
{
    return make_matrix<double>(nrl, nrh, ncl, nch, "allocation failure 1 in dmatrix()",
                               "allocation failure 2 in dmatrix()");
}

int **imatrix(int nrl, int nrh, int ncl, int nch)
{
    return make_matrix<int>(nrl, nrh, ncl, nch, "allocation failure 1 in imatrix()",
                            "allocation failure 2 in imatrix()");
}

void free_matrix(float **m, int nrl, int nrh, int ncl, int)
{
    release_matrix(m, nrl, nrh, ncl);
}

void free_dmatrix(double **m, int nrl, int nrh, int ncl, int)
{
    release_matrix(m, nrl, nrh, ncl);
}

void free_imatrix(int **m, int nrl, int nrh, int ncl, int)
{
    release_matrix(m, nrl, nrh, ncl);
}

float **submatrix(float **a, int oldrl, int oldrh, int oldcl, int, int newrl, int newcl)
{
    int last_row = newrl + oldrh - oldrl;
    auto **view = make_vector<float *>(newrl, last_row, "allocation failure in submatrix()");
    if (!view) return nullptr;
    for (int i = newrl; i <= last_row; i++) view[i] = a[oldrl + i - newrl] + oldcl - newcl;
    return view;
}

float **convert_matrix(float *a, int nrl, int nrh, int ncl, int nch)
{
    auto **view = make_vector<float *>(nrl, nrh, "allocation failure in convert_matrix()");
    if (!view) return nullptr;
    long columns = nch - ncl + 1;
    for (int i = nrl; i <= nrh; i++) view[i] = a + (i - nrl) * columns - ncl;
    return view;
}

void free_submatrix(float **b, int nrl, int, int, int)
{
    release_vector(b, nrl);
}

void free_convert_matrix(float **b, int nrl, int, int, int)
{
    release_vector(b, nrl);
}
