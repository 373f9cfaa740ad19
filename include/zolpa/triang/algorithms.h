/* What the methods that improve, cut and show triangulations take and share. */
#ifndef ZOLPA_TRIANG_ALGORITHMS_H
#define ZOLPA_TRIANG_ALGORITHMS_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* An edge is sharp when the normals on its two sides differ by more than this many degrees. */
ZL_VARIABLE(double, g_edge_angle);

/* The angle at a between the directions to b and c. Without one: pi, after a report. */
double vec2_angle(const VEC2 a, const VEC2 b, const VEC2 c);

/* Double the room for points or for triangles. 0 when there is no memory. */
int get_point_memory(TRIANG2D *mesh);
int get_element_memory(TRIANG2D *mesh);

/* An icosahedron for the ball (x, y, z, radius), to be sent "display". There is only one: the next
 * call moves it. */
TRIANG2D *get_icosaeder(const double ball[4]);

/* For "fit-boundary": a curve, as the zeros of a function. */
typedef double (*G_IMPLICIT_CURVE)(double x, double y, double z, void *data);

/* For "shrink": whether an element is drawn. */
typedef int (*G_ELEMENT_SELECTION)(void *mesh, int element, void *data);

/* For "level": the value at barycentric coordinates of a triangle. `values` has room for 100. */
typedef void (*G_ELEMENT_FUNCTION)(void *mesh, int element, const double *coord, double *values);

/* For "mesh-optimize". J maps the equilateral triangle of the wanted size onto a triangle, whose
 * energy is F1(|J|^2) + F2(det J). An energy of G_FORBIDDEN_ENERGY is never accepted. */
#define G_FORBIDDEN_ENERGY 1e20
typedef struct OPTI_PARAM {
    double (*F1)(double s);
    double (*DF1)(double s); /* its derivative */
    double (*F2)(double d);
    double (*DF2)(double d);
    double (*concentration)(TRIANG2D *mesh, int element); /* the wanted area, to any scale */
    int max_iterations;
    double tolerance; /* for the square of the gradient */
} OPTI_PARAM;

ZL_END_C
#endif
