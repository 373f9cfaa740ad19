/* Triangulations: points, polygonal lines, triangle and tetrahedral meshes. */
#ifndef ZOLPA_TRIANG_H
#define ZOLPA_TRIANG_H

#include "zolpa/object.h"

ZL_BEGIN_C

#define TRIANG0D_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    double x, y, z;

typedef struct TRIANG0D {
    TRIANG0D_FIELDS
} TRIANG0D;

/* Point i is (x[i], y[i], z[i]). The arrays have max_number_of_points entries. Without the array z,
 * the object is planar: z is 0 everywhere. */
#define TRIANG1D_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    int number_of_points;                                                                          \
    int max_number_of_points;                                                                      \
    double *x;                                                                                     \
    double *y;                                                                                     \
    double *z;

typedef struct TRIANG1D {
    TRIANG1D_FIELDS
} TRIANG1D;

/* Triangle e has the points vertex[e][0..2]. neighbour[e][k] is the triangle across the edge
 * opposite corner k, or negative at the boundary; the array is NULL until it is built. */
#define TRIANG2D_FIELDS                                                                            \
    TRIANG1D_FIELDS                                                                                \
    int number_of_elements;                                                                        \
    int max_number_of_elements;                                                                    \
    INT3 *vertex;                                                                                  \
    INT3 *neighbour;                                                                               \
    int borrowed; /* 1: all arrays belong to another instance; 2: vertex and neighbour do */

typedef struct TRIANG2D {
    TRIANG2D_FIELDS
} TRIANG2D;

/* The same for tetrahedra: neighbour[e][k] is the one across the face opposite corner k. A planar
 * Triang3d does not exist. */
#define TRIANG3D_FIELDS                                                                            \
    TRIANG1D_FIELDS                                                                                \
    int number_of_elements;                                                                        \
    int max_number_of_elements;                                                                    \
    INT4 *vertex;                                                                                  \
    INT4 *neighbour;                                                                               \
    int borrowed; /* not 0: all arrays belong to another instance */

typedef struct TRIANG3D {
    TRIANG3D_FIELDS
} TRIANG3D;

ZL_END_C
#endif
