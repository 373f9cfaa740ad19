/* Finite-element functions: triangulations that carry a function. The library reads the values only
 * by calling the client's evaluation function. */
#ifndef ZOLPA_FE_FUNCTIONS_H
#define ZOLPA_FE_FUNCTIONS_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

typedef struct FE2D FE2D;
typedef struct FE3D FE3D;

/* Fills the values at a point of an element. coord has one coordinate for each corner of the
 * element; they sum to 1. */
typedef void (*FE2D_FUNCTION)(FE2D *self, int element, const double *coord, double *values);
typedef void (*FE3D_FUNCTION)(FE3D *self, int element, const double *coord, double *values);

#define FE_FIELDS(FUNCTION)                                                                        \
    int dimension_of_value; /* doubles for a point: 1 for a scalar function */                     \
    int polynomial_order;   /* on each element; 0: constant there */                               \
    FUNCTION f;             /* or NULL */                                                          \
    int size_of_data;       /* in bytes */                                                         \
    void *data;             /* for the function alone, from g_mem_alloc; freed with the object */

#define FE2D_FIELDS                                                                                \
    TRIANG2D_FIELDS                                                                                \
    FE_FIELDS(FE2D_FUNCTION)

struct FE2D {
    FE2D_FIELDS
};

#define FE3D_FIELDS                                                                                \
    TRIANG3D_FIELDS                                                                                \
    FE_FIELDS(FE3D_FUNCTION)

struct FE3D {
    FE3D_FIELDS
};

ZL_DECLARE_CLASS(Fe2d)
ZL_DECLARE_CLASS(Fe3d)

/* Evaluation functions for a data block with dimension_of_value doubles for each point, point after
 * point: linear on each element. Such values go along when the mesh changes, is copied or stored. */
void fe2d_function(FE2D *self, int element, const double *coord, double *values);
void fe3d_function(FE3D *self, int element, const double *coord, double *values);

/* What "read" gives an Fe3d whose data only the client understands: it asks him for a function. */
void tunix(FE3D *self, int element, const double *coord, double *values);

ZL_END_C
#endif
