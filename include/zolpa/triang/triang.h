/* Triangulations: points, polygonal lines, triangle and tetrahedral meshes.
 *
 * "list-alloc" (points) or (points, elements) gives a mesh room. The client then fills the arrays
 * and sets the counts:
 *
 *     TRIANG2D *square = ZOLPA (Triang2d, "new-instance") ("square");
 *     ZOLPA (square, "list-alloc") (4, 2);
 *     square->x[0] = 0; ...
 *     square->vertex[0][0] = 0; ...
 *     square->number_of_points = 4;
 *     square->number_of_elements = 2;
 *     ZOLPA (square, "identify-nbs-send") ();
 */
#ifndef ZOLPA_TRIANG_TRIANG_H
#define ZOLPA_TRIANG_TRIANG_H

#include "zolpa/kernel/tree_object.h"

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
 * opposite corner k, or negative at the boundary: all are -1 in new arrays. The array may be NULL,
 * when the neighbours are not known. */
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

ZL_DECLARE_CLASS(Triang0d)
ZL_DECLARE_CLASS(SimplexGrid) /* what lines and meshes have in common */
ZL_DECLARE_CLASS(Triang1d)
ZL_DECLARE_CLASS(Triang2d)
ZL_DECLARE_CLASS(Triang3d)

/* The corner, from 0, by which the neighbour across the side opposite corner k of element e sees
 * that side. At the boundary the negative neighbour entry, INT_MIN for a side that does not exist.
 */
int tr2d_opposite_vertex(const TRIANG2D *mesh, int e, int k);
int tr3d_opposite_vertex(const TRIANG3D *mesh, int e, int k);

/* The area of a triangle. The volume of a tetrahedron, which is positive when the last three
 * corners run clockwise as seen from the first. 0 for an element that does not exist. */
double tr2d_volume(const TRIANG2D *mesh, int e);
double tr3d_volume(const TRIANG3D *mesh, int e);

/* Copies the corners and neighbours of element e of src to element d of dst. */
void tr3d_copy(const TRIANG3D *src, int e, TRIANG3D *dst, int d);

/* Print an element with its points and neighbours. */
void tr2d_print(const TRIANG2D *mesh, int e);
void tr3d_print(const TRIANG3D *mesh, int e);

ZL_END_C
#endif
