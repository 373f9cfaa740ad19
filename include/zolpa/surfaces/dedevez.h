/* Dedevez, a minimal surface that is computed from its Weierstrass data, together with its
 * conjugate and its Gauss image. Its name chooses the task file and the member of the catalogue.
 *
 *     g_project_use ("dedevez", 0);
 *     DEDEVEZ *costa = ZOLPA (Dedevez, "new-instance") ("costa");
 *     ZOLPA (costa, "read-data") ("examples/tasks/"); // costa.am
 *     ZOLPA (costa, "compute-video-send") ();
 *
 * A frame is computed once: after a parameter has changed, "reset-send" comes first. A pole on the
 * path or a parameter out of its range is reported, and leaves the frame empty.
 * docs/minimal_surfaces.md lists the catalogue. */
#ifndef ZOLPA_SURFACES_DEDEVEZ_H
#define ZOLPA_SURFACES_DEDEVEZ_H

#include "zolpa/surfaces/explicit.h"

ZL_BEGIN_C

/* The kinds of data. The surface is the real part of the integral of
 *     f (1 - g^2), i f (1 + g^2), 2 f g           for KARL, with g(z) and f(z);
 *     (1/g - g) dh, i (1/g + g) dh, 2 dh          for HERMANN, with g(z, w) and dh(z, w),
 * where w follows a root of a polynomial P(z, w). The conjugate is the imaginary part. */
enum { WEIER_KARL = '%', WEIER_HERMANN = '&' };

/* A function on the curve P(z, w) = 0. */
typedef COMPLEX (*CURVE_FUNCTION)(COMPLEX z, COMPLEX w);

/* The state of the integration at a point of the grid. */
typedef struct WEIER_NODE {
    VEC3 point; /* the last one that was written, to whichever family */
    COMPLEX z, w, g;
    COMPLEX sum_x, sum_y, sum_z;
    int u_index;    /* the column of cells; -1 on the first line of a part */
    int v_index;    /* the cell; -1 at the bottom of a column */
    int last_index; /* of the last point in the grids, or -1 */
} WEIER_NODE;

struct DEDEVEZ;

/* For HERMANN, weier_g and weier_f are CURVE_FUNCTIONs, stored with a cast. */
#define DEDEVEZ_FIELDS                                                                             \
    EXPLICIT_FIELDS                                                                                \
    CHAIN *newton;                              /* the family of the roots w */                    \
    int weier_type;                             /* or 0 */                                         \
    COMPLEX_FUNCTION coord_x, coord_y, coord_z; /* the integrands */                               \
    COMPLEX_FUNCTION weier_g, weier_f;                                                             \
    COMPLEX_FUNCTION weier_dg;                             /* for the curvature, or NULL */        \
    CURVE_FUNCTION weier_poly, weier_dwpoly, weier_dzpoly; /* P and its derivatives */             \
    COMPLEX_FUNCTION weier_newton_init;                    /* w at the first point, or NULL */     \
    void (*weier_correct)(struct DEDEVEZ * surface);       /* mends a computed frame, or NULL */   \
    WEIER_NODE *node;                                                                              \
    WEIER_NODE *node_save; /* at the bottom of the column */

typedef struct DEDEVEZ {
    DEDEVEZ_FIELDS
} DEDEVEZ;

ZL_DECLARE_CLASS(Dedevez)

/* The method "set-weier-f", which is sent for names that are not in the catalogue. This one does
 * nothing; a client that defines a function of this name sets weier_g, weier_f and the like there.
 */
void *dedevez_set_weier_f(void);

/* c + r e^(i phi) */
COMPLEX get_circle(COMPLEX c, double r, double phi);

/* The root of P(z1, w) that continues the root w0 at z0. Pz may be NULL. Not a number, after a
 * report, where Pw is 0. */
COMPLEX cnewton(COMPLEX z0, COMPLEX w0, COMPLEX z1, CURVE_FUNCTION P, CURVE_FUNCTION Pw,
                CURVE_FUNCTION Pz);

/* Makes the polynomial of a surface the one whose root is followed. */
void newton_init(DEDEVEZ *surface);

/* For integrands: that root at the point z of the path, which lies at ROM_POSITION. */
COMPLEX get_newton(COMPLEX z);

/* Fills a closed polygon with a fan of triangles around a new point, in the grids of those tasks at
 * the present time. polygon->neighbour has the triangles outside, or -1, and gets the new ones. */
void petri(DEDEVEZ *surface, BND_CURVE *polygon, int part, int tasks);

/* Writes that fan into one grid, as `count` triangles from `first` on. */
void compute_vertex_and_neighbour(DEDEVEZ *surface, GEOM2D *grid, BND_CURVE *polygon, int centre,
                                  int first, int count, int part);

ZL_END_C
#endif
