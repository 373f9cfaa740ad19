/* Time_Curve, a space curve from three formulas. The class exists once the project "curve" has been
 * used. In its task file (*.cv) the parameters are followed by
 *
 *     200;                 # the number of points
 *     0; 2*pi*(1+t);       # the range of the curve's parameter x, as formulas in the time t
 *     cos(x); sin(x); a*x; # the coordinates, in x, t and the parameters
 */
#ifndef ZOLPA_SURFACES_TIME_CURVE_H
#define ZOLPA_SURFACES_TIME_CURVE_H

#include "zolpa/scene/task_files.h"

ZL_BEGIN_C

/* Files that ask for more in all frames together are refused. */
enum { G_MAX_CURVE_POINTS = 20000000 };

/* Rulers, formulas and the distribution are NULL until a file is read. */
#define CURVE_PARM_FIELDS                                                                          \
    INSTANCE_FIELDS                                                                                \
    FUNCTION_BAR1D *min_ruler, *max_ruler, *dstrbn_ruler;                                          \
    T_FUN *min_fun, *max_fun;                                                                      \
    int num_of_points; /* at least 2 */                                                            \
    SPLINE1D *dstrbn;  /* how the points are spread: see dstrbn */                                 \
    double min, max;   /* at the present time; max may lie below min */

typedef struct CURVE_PARM {
    CURVE_PARM_FIELDS
} CURVE_PARM;

/* Its geometry is a series with a Triang1d for each frame. */
#define TIME_CURVE_FIELDS                                                                          \
    TIME_OBJECT_FIELDS                                                                             \
    CURVE_PARM *curve_parm;                                                                        \
    T_FUN *x_fun, *y_fun, *z_fun;

typedef struct TIME_CURVE {
    TIME_CURVE_FIELDS
} TIME_CURVE;

ZL_DECLARE_CLASS(Curve_Parm)
ZL_DECLARE_CLASS(Time_Curve)

/* Reads the number of points and the range, and makes the rulers. Curves in the files directory +
 * name + "_min.sp", "_max.sp" and "_dstrbn.sp" take the place of the formulas and of the even
 * distribution. Answers 1, or 0 with a message. */
int g_curve_parm_get_data(FILE *input, TIME_CURVE *curve, const char *name, const char *directory,
                          double *time);

ZL_END_C
#endif
