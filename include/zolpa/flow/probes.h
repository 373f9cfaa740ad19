/* Probes: the values of a function at points, along curves and over time, as plots in a second
 * graphic window and as tables in the working directory. The project "probe" adds their methods;
 * these functions serve a client's own probes, too. */
#ifndef ZOLPA_FLOW_PROBES_H
#define ZOLPA_FLOW_PROBES_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* The number of points on the line of a probe, and of intervals in its range of time. */
ZL_VARIABLE(int, g_probe_fineness);

enum {
    G_PROBE_CURVES = 10, /* the most curves in one plot */
    /* The text of "show-picked-point" needs this many characters, and as many more as the names of
     * the mesh and of its function have. */
    G_PICKED_POINT_TEXT = 1024
};

/* Writes the header as it is, and then steps + 1 lines with a time from t0 to t1 and its value. A
 * file that cannot be written is reported. */
void time_array_to_file(const double *values, double t0, double t1, int steps, const char *header,
                        const char *path);

/* Opens a graphic window with the curves values[0] to values[last], each of steps + 1 numbers and
 * in a colour of its own. The caller deletes *window, which is NULL after a failure. */
void time_array_to_graph(double *const *values, int last, double t0, double t1, int steps,
                         GRAPHICDEVICE **window);

/* Scales a table for a plot in space: the n numbers a into [-0.6, 0.8], the `count` numbers b into
 * [-0.8, 0.7], and the n rows of `count` values into [-0.8, 0.6]. Each range is first widened to
 * contain 0. *min and *max become the extremes of the values. */
void tr_pbe_scale(double *const *values, double **scaled_values, int count, int n,
                  const void *unused, const double *a, double *scaled_a, const double *b,
                  double *scaled_b, double *min, double *max);

ZL_END_C
#endif
