/* What particles leave behind, and where they are: traces, streak lines, clouds, and orbits along
 * which a ball travels. The first two and an orbit can be the source of a TimeScene. */
#ifndef ZOLPA_SCENE_TRACKS_H
#define ZOLPA_SCENE_TRACKS_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* The path of one particle. "list-alloc" (points) makes room for the times, too. */
#define TRACE_FIELDS                                                                               \
    TRIANG1D_FIELDS                                                                                \
    double *t; /* at each point; rising or falling */

typedef struct TRACE {
    TRACE_FIELDS
} TRACE;

/* Particles that start one after the other. "list-alloc" (particles, steps) makes room. t[s] is the
 * time of level s, and particle k is then at the entry k + number_of_points * (s - k) of x, y and
 * z. */
#define STREAKLINE_FIELDS                                                                          \
    TRACE_FIELDS                                                                                   \
    int steps; /* the last level in use */                                                         \
    int max_steps;

typedef struct STREAKLINE {
    STREAKLINE_FIELDS
} STREAKLINE;

#define CLOUD_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    int number_of_points;                                                                          \
    VEC3 *position; /* from vec3_alloc, for exactly these */

typedef struct CLOUD {
    CLOUD_FIELDS
} CLOUD;

typedef struct PARCLOUD {
    CLOUD_FIELDS
    double parameter; /* the time to which the points belong */
} PARCLOUD;

typedef struct UFO {
    INSTANCE_FIELDS
    VEC3 position;
} UFO;

/* A polygon that a Ufo runs through while the time goes from 0 to 1. */
typedef struct ORBIT {
    TRIANG1D_FIELDS
    double fraction; /* of the length, where it was placed last */
    double length;
    int segment; /* on which that is, or -1 */
    double arc;  /* the length up to that segment */
} ORBIT;

ZL_DECLARE_CLASS(Trace)
ZL_DECLARE_CLASS(StreakLine)
ZL_DECLARE_CLASS(Cloud)
ZL_DECLARE_CLASS(Parcloud)
ZL_DECLARE_CLASS(Ufo)
ZL_DECLARE_CLASS(Orbit)

/* The times between which "tracing-disp" draws. */
ZL_VARIABLE(double, g_tracing_disp_stime);
ZL_VARIABLE(double, g_tracing_disp_etime);

ZL_END_C
#endif
