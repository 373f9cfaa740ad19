/* Computed animations: objects that compute their geometry for a number of frames between the times
 * 0 and 1, from parameters that the user can change.
 *
 *     TIME_OBJECT *knot = ZOLPA (Time_Object, "new-instance") ("torus_knot");
 *     ZOLPA (knot, "read-data") ("tasks/"); // tasks/torus_knot.to
 *     ZOLPA (knot, "set-frame") (3);
 *
 * The class itself computes that knot. Subclasses answer "read-data", "compute-send" and
 * "get-extension". What an object does not answer goes to its geometry. */
#ifndef ZOLPA_SCENE_TIME_OBJECT_H
#define ZOLPA_SCENE_TIME_OBJECT_H

#include "zolpa/scene/time_series.h"
#include "zolpa/widgets/function_bars.h"

ZL_BEGIN_C

/* What an object computes and shows. Files name them without the prefix. */
enum {
    G_TASK_GEOMETRY = 1,
    G_TASK_GAUSS = 2,
    G_TASK_CONJUGATE = 4,
    G_TASK_DOMAIN = 8,
    G_TASK_NEWTON = 16,
    G_TASK_EXPLICIT = 32
};

/* "None" for what is no task. */
const char *g_task_name(int task);

/* Files that ask for more are refused. */
enum { G_MAX_FRAMES = 10000, G_MAX_TIME_PARMS = 1000 };

/* The parameters, each with a ruler or NULL. The real ones are functions of time. */
#define TIME_PARM_FIELDS                                                                           \
    INSTANCE_FIELDS                                                                                \
    BAR1D **int_ruler;                                                                             \
    FUNCTION_BAR1D **double_ruler;                                                                 \
    int n_int;                                                                                     \
    int n_double;                                                                                  \
    int *int_parm;                                                                                 \
    double *double_parm;

typedef struct TIME_PARM {
    TIME_PARM_FIELDS
} TIME_PARM;

#define TIME_OBJECT_FIELDS                                                                         \
    INSTANCE_FIELDS                                                                                \
    int task;             /* or 0 */                                                               \
    int allowed_tasks;    /* a set of them */                                                      \
    int frame;            /* from 0 */                                                             \
    int num_of_frames;    /* 0 while there is nothing to compute */                                \
    double *time;         /* one variable for all objects */                                       \
    TIME_PARM *time_parm; /* shared with copies */                                                 \
    CHAIN *geometry;      /* of time series with a step for each frame, or NULL */                 \
    CHAIN *object;        /* what the geometry was when it was last drawn, or NULL */              \
    TIMESCENE *tree;      /* of "make-tree-send", or NULL */

typedef struct TIME_OBJECT {
    TIME_OBJECT_FIELDS
} TIME_OBJECT;

/* The panel of "multi-disp". Offsets and distances are measured in a window 2 wide and 2 high. */
#define MULTIDISP_PARAM_FIELDS                                                                     \
    GROUP_FIELDS                                                                                   \
    int hor_num, ver_num;                                                                          \
    double min_time, max_time;                                                                     \
    double offset_x, offset_y;                                                                     \
    double dist_x, dist_y;

typedef struct MULTIDISP_PARAM {
    MULTIDISP_PARAM_FIELDS
} MULTIDISP_PARAM;

ZL_DECLARE_CLASS(Time_Object)
ZL_DECLARE_CLASS(Time_Parm)
ZL_DECLARE_CLASS(MultiDisp_Param)

/* How formulas see the parameters: "t", then i to p for the whole ones and a to h for the real
 * ones, then i0 or a0 and so on. The list has room for 256 characters, and `values` for
 * 1 + n_int + n_double numbers. */
int g_time_parm_get_var_list(const TIME_PARM *parm, char *list);
void g_time_parm_get_var_values(const TIME_PARM *parm, double t, double *values);

/* Shows a ruler on the first page of the options that has room. As a side effect of the time ruler
 * it follows the time. */
void add_ruler_to_mgr(void *ruler, int side_effect);

/* Takes that back for an array of rulers and NULLs, deletes them, and frees the array. `rulers` is
 * the address of the pointer to it, which becomes NULL. */
void delete_function_rulers(void *rulers, int count, void *time_ruler);

ZL_END_C
#endif
