/* Polygonal lines that run through the points of a triangulation: boundary curves, which have
 * coordinates of their own, too, and parameter lines, which have none. Both are attached with
 * "set-geom", which takes a reference to the triangulation. */
#ifndef ZOLPA_GEOM2D_CURVES_H
#define ZOLPA_GEOM2D_CURVES_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* What "compute" builds and, up to BND_S3LINE, what a curve is restricted to. */
enum {
    BND_NONE = -1,
    BND_CIRCLE = 0,   /* data: centre, unit axis and radius, 7 doubles */
    BND_PLANE = 1,    /* data: the unit normal */
    BND_S3PLANE = 2,  /* not available */
    BND_STRAIGHT = 3, /* the line through the curve's ends; no data */
    BND_S3LINE = 4,   /* a great circle; data: its unit direction in the frame of the first point */
    BND_HELIX = 1000,
    BND_SPLINE = 1001
};

/* The bit of `flags` without which a boundary curve holds no points and is not drawn. */
enum { BND_ACTIVE = 1 };

#define BND_CURVE_FIELDS                                                                           \
    TRIANG1D_FIELDS                                                                                \
    int flags;                                                                                     \
    TRIANG2D *geom;       /* or NULL */                                                            \
    int *vertex;          /* for each point: its number in geom */                                 \
    int *neighbour;       /* for the segment from each point to the next: its triangle, or -1 */   \
    int restriction;      /* BND_NONE to BND_S3LINE */                                             \
    int restriction_size; /* in doubles */                                                         \
    double *restriction_data;

typedef struct BND_CURVE {
    BND_CURVE_FIELDS
} BND_CURVE;

#define CONS_FIELDS                                                                                \
    INSTANCE_FIELDS                                                                                \
    TRIANG2D *geom; /* or NULL */                                                                  \
    int number_of_points;                                                                          \
    int max_number_of_points;                                                                      \
    int *vertex; /* the numbers of the points in geom */                                           \
    int flags;

typedef struct CONS {
    CONS_FIELDS
} CONS;

ZL_DECLARE_CLASS(Bnd_Curve)
ZL_DECLARE_CLASS(Cons)

/* Attaches a line to a triangulation and gives it n points, for the caller to fill in. Returns the
 * line, or NULL. */
CONS *g_cons_check(CONS *line, void *geom, int n);

/* Point i of a Cons, as g_draw_tube asks for it. 0 after a report when there is none. */
int vec3_assign_index_node(VEC3 out, void *line, int i);

/* A display method for Bnd_Curve that clients may add: the tube is lifted along the normals. */
void *bnd_curve_offset_disp(void);

/* ---- Comparing two curves of one triangulation ----
 *
 * Points are equal when they are at most eps apart. Curves that are missing, too short or of
 * different triangulations are reported and give 0. */

/* 1 when the curves have the same points, -1 when one runs backwards, otherwise 0. Only the ends
 * and one more point are looked at. */
int bndcmp(const BND_CURVE *a, const BND_CURVE *b, double eps);

/* The same for curves with any numbers of points: they have the same ends, and leave the first
 * point of a within 20 degrees of each other. */
int bnd_cmp_logic(const BND_CURVE *a, const BND_CURVE *b, double eps);

/* Where one curve continues the other, within 50 degrees: 11, 12, 21 or 22 for the end of a and the
 * end of b, 1 being the first point. Otherwise 0. */
int bnd_cmp_paste(const BND_CURVE *a, const BND_CURVE *b, double eps);

/* The largest distance of corresponding points, and whether b runs like a (1) or backwards (-1).
 * Answers 1. */
int bnd_dist(const BND_CURVE *a, const BND_CURVE *b, double *dist, int *dir);

/* 1 when all points equal the first, 0 when some do, -1 when none does or after a report. */
int bndtst(const BND_CURVE *curve, double eps);

/* ---- Changing curves ---- */

/* Reverses the order of the points. Answers 1. */
int g_bnd_curve_invert(BND_CURVE *curve);

/* Appends b to a at the ends that bnd_cmp_paste has found; either may be reversed for it. */
int bnd_paste(BND_CURVE *a, BND_CURVE *b, int type);

/* Closes a hole that has become a point: the triangles along the curve are cut out of the surface,
 * and keep that point as all their corners. The curve becomes inactive. */
void bnd_shrink(BND_CURVE *curve);

/* Sews the surface together along two curves with the same number of points; b runs backwards when
 * dir is negative. The points of b are not used any more, and both curves become inactive. */
void bnd_id(BND_CURVE *a, BND_CURVE *b, int dir);

/* ---- Filling `vertex` and `neighbour`. The caller has made the room. ---- */

/* Moves the entries up by k. number_of_points includes the new ones already. */
void bndsh(int k, BND_CURVE *curve);

/* Copies count segments with both their ends; bndcpy leaves out the last point. */
void bndcp(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst);
void bndcpy(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst);

/* Copies count points backwards: entry from + i goes to entry to - i. */
void bndinv(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst);

/* ---- The shape of any Triang1d ---- */

/* Open, and no bend of a degree or more. */
int g_triang1d_linear(const TRIANG1D *line);

/* In a plane, up to a thousandth of its length. Straight lines of more than 3 points are not. */
int g_triang1d_planar(const TRIANG1D *line);

/* Planar, and the circles through each three consecutive points have their centres within the
 * first of them. */
int g_triang1d_circle(const TRIANG1D *line);

ZL_END_C
#endif
