/* Spline1d: a curve y(x) through nodes, each with a value and a slope. */
#ifndef ZOLPA_SPLINE_H
#define ZOLPA_SPLINE_H

#include "zolpa/object.h"

ZL_BEGIN_C

enum { SPLINE_FROM_FILE = 1, SPLINE_CHANGED = 2, SPLINE_LINEAR = 4 };

#define SPLINE1D_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    int degree;     /* of the polynomial between two nodes */                                      \
    int ctl_stride; /* control values per node */                                                  \
    int last;       /* index of the last node */                                                   \
    int last_alloc; /* index of the last node that there is room for */                            \
    double *x;      /* the nodes, from left to right */                                            \
    double *y;                                                                                     \
    double *ctl;     /* control values, or the slopes of the segments of a linear curve */         \
    double *tangent; /* slope at each node */                                                      \
    int *mark;       /* bit 0: the editor does not move the node */                                \
    int flags;

typedef struct SPLINE1D {
    SPLINE1D_FIELDS
} SPLINE1D;

ZL_DECLARE_CLASS(Spline1d)

/* The i-th of n points, counted from 0, that fill [a, b] with a density given by a rising curve:
 * they are close where it is flat. An interval that leaves the curve's values is cut, with a
 * message. With a > b the process ends with exit status 5, after a report. */
double dstrbn(int i, int n, double a, double b, const SPLINE1D *spline);

ZL_END_C
#endif
