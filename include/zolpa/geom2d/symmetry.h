/* Continuing surfaces by reflection, and the translations that come of it. */
#ifndef ZOLPA_GEOM2D_SYMMETRY_H
#define ZOLPA_GEOM2D_SYMMETRY_H

#include "zolpa/geom2d/geom2d.h"

ZL_BEGIN_C

/* The kinds of reflection. From REFLECT_CIRCLE on they are the maps of "reflect-non-linear". */
enum {
    REFLECT_AUTOMATIC = 1, /* whichever suits the curve */
    REFLECT_PLANE = 2,
    REFLECT_LINE = 4,
    REFLECT_POINT = 8,
    REFLECT_NORMAL = 16, /* the half-turn about the normal at a corner */
    REFLECT_CIRCLE = 32, /* inversion in the sphere whose great circle runs through three points */
    REFLECT_H3_PLANE = 64,
    REFLECT_H3_LINE = 128,
    REFLECT_H3_POINT = 256,
    REFLECT_H3_NORMAL = 512, /* not available */
    REFLECT_S3_PLANE = 1024,
    REFLECT_S3_LINE = 2048
};

/* Two boundary curves in parallel planes, by their places in bnd_curve, and how far the first plane
 * lies above the second. */
typedef struct G2PERIOD {
    int first, second;
    double period;
} G2PERIOD;

/* The answer to "compute-periods". */
#define G2PERIODS_FIELDS                                                                           \
    INSTANCE_FIELDS                                                                                \
    GEOM2D *geom;                                                                                  \
    int number_of_periods;                                                                         \
    G2PERIOD *periods;

typedef struct G2PERIODS {
    G2PERIODS_FIELDS
} G2PERIODS;

ZL_DECLARE_CLASS(G2Periods)

ZL_END_C
#endif
