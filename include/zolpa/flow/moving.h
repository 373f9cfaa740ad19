/* Points, streak lines and whole objects in the velocity field of an Fe2d or Fe3d, or of a time
 * series of them. The scene that shows the field answers "point-moving", "streak-moving",
 * "first-moving" and "continue-moving"; their parameters stand in g_moving_info, which the project
 * "move-trace" edits.
 *
 * Whatever answers these three can be moved, as Triang1d, Triang2d and Cloud do:
 *
 *     "copy-moving-object" ()                   a new copy
 *     "order-moving-points" (MOVING_INFO *)     enters its points into the record
 *     "refine-moving-object" (double fraction)  a new, finer copy, or NULL */
#ifndef ZOLPA_FLOW_MOVING_H
#define ZOLPA_FLOW_MOVING_H

#include "zolpa/devices/suprop.h"

ZL_BEGIN_C

typedef struct MOVING_POINT {
    double *x, *y, *z; /* where the object keeps the coordinates */
    int element;       /* that contains the point; -1: it is not located yet */
    int last_element;  /* where the next search begins */
    VEC4 coordinates;  /* barycentric, in `element` */
} MOVING_POINT;

typedef struct MOVING_INFO MOVING_INFO;
struct MOVING_INFO {
    /* The steps of the field that a run passes, from "build-moving-info". The arrays come from
     * g_mem_alloc and belong to the record; it holds no references to the objects. */
    int steps_capacity;
    int step_count;
    int step_index; /* the step at or before `time` */
    INSTANCE **pre_objects;
    INSTANCE **post_objects;
    int *new_discretisation; /* 1 where the mesh changes */
    double *times;
    int dimension; /* components of the function */
    int kind;      /* 2: triangles; 3: tetrahedra */

    /* The user's parameters. */
    int number_of_steps; /* intervals of a run, or in the life of a particle of a streak */
    double start_time;
    double end_time;
    double runge_delta; /* length of an integration step */
    double streak_time; /* how long a particle of a streak lives */

    double time;         /* of the points */
    double stop_time;    /* the end of the run */
    double runge_end;    /* of the present integration step */
    double interval_end; /* of the present interval */
    double interval;     /* its length */

    int points_capacity;
    int point_count;
    MOVING_POINT *points; /* from g_mem_alloc */

    /* They answer 1 for a point in the mesh, 0 for one outside, which gets a place on the boundary,
     * and -1 when they fail. The second walks from the last_element of the reference. */
    int (*search_global)(MOVING_POINT *point, MOVING_INFO *info);
    int (*search_local)(MOVING_POINT *point, MOVING_POINT *reference, MOVING_INFO *info);

    double fraction_start; /* where `time` lies between two steps of the field, from 0 to 1 */
    double fraction_end;   /* the same for runge_end */
    /* The velocity at a fraction of the present integration step. */
    void (*value_function)(MOVING_INFO *info, int element, const double *coordinates,
                           double fraction, double *values);

    double refine_percent; /* the argument of "refine-moving-object", from 0 to 1 */
    double texture_width;  /* in time, of the stripes of a swept surface */
};

ZL_VARIABLE(MOVING_INFO, g_moving_info);

/* The materials of the stripes that "tracing-disp" draws for a series of polygons, or NULL. */
ZL_VARIABLE(SUPROP *, g_tsuprop1);
ZL_VARIABLE(SUPROP *, g_tsuprop2);

ZL_END_C
#endif
