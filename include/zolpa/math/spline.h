/* Spline1d: a curve y(x) through nodes, each with a value and a slope.
 *
 *     SPLINE1D *speed = ZOLPA(Spline1d, "new-instance")("speed");
 *     ZOLPA(speed, "set-linear")(0.0, 1.0, 0.0, 1.0, 3, 16); // from (0, 0) to (1, 1), cubic
 *     ZOLPA(speed, "set-value-for")(0.5, 0.8, 0.0, 1);       // with a new node at 0.5
 *     ZOLPA(speed, "write")("speed");                        // to the file speed.sp
 *     double y = g_spline1d_eval(speed, 0.3);
 *
 * Who changes nodes by hand, or with "insert-point" and "delete-point", sends "nodes2bezier"
 * afterwards. */
#ifndef ZOLPA_SPLINE_H
#define ZOLPA_SPLINE_H

#include "zolpa/kernel/object.h"

ZL_BEGIN_C

enum { SPLINE_FROM_FILE = 1, SPLINE_CHANGED = 2, SPLINE_LINEAR = 4 };

#define SPLINE1D_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    int degree;     /* of the polynomial between two nodes */                                      \
    int ctl_stride; /* control values per node: the degree */                                      \
    int last;       /* index of the last node */                                                   \
    int last_alloc; /* index of the last node that there is room for */                            \
    double *x;      /* the nodes, from left to right; NULL while there are none */                 \
    double *y;                                                                                     \
    double *ctl;     /* control values, or the slopes of the segments of a linear curve */         \
    double *tangent; /* slope at each node */                                                      \
    int *mark;       /* bit 0: the editor does not move the node */                                \
    int flags;

typedef struct SPLINE1D {
    SPLINE1D_FIELDS
} SPLINE1D;

ZL_DECLARE_CLASS(Spline1d)

/* The value at x. Beyond the ends it is that of the last node; without nodes it is 0. */
double g_spline1d_eval(const SPLINE1D *spline, double x);
/* Where a curve reaches y whose values rise from node to node. */
double g_spline1d_inv_eval(const SPLINE1D *spline, double y);

/* One segment, as a Bezier polynomial over its part of the x axis. */
typedef struct BEZIER1D {
    int degree;
    int ctl_stride;
    const double *x;   /* its first node */
    const double *ctl; /* its degree + 1 control values */
} BEZIER1D;

/* The value at t, which runs from 0 to 1. */
double bezier_eval(const BEZIER1D *segment, double t);
/* Widens [min, max] by the extrema that a cubic segment with the control values p has inside. */
void bezier_3_get_min_max(const double *p, double *min, double *max);

/* The i-th of n points, counted from 0, that fill [a, b] with a density given by a rising curve:
 * they are close where it is flat. An interval that leaves the curve's values is cut, with a
 * message. With a > b the process ends with exit status 5, after a report. */
double dstrbn(int i, int n, double a, double b, const SPLINE1D *spline);

ZL_END_C
#endif
