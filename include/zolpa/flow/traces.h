/* Particles in the time-dependent vector field of a call-back mesh. The project "mesh-move" lets
 * the user start them; a client carries one along like this:
 *
 *     MM_TRACE_INFO particle = g_mm_trace_info;
 *     particle.time = 0, particle.span = 1;
 *     g_vec3_assign (start, particle.position);
 *     ZOLPA (mesh, "search") (particle.position, coord, &element);
 *     g_element3d_trace (&element, &particle);
 *     ZOLPA (mesh, "remove-element-tree") (element);
 *
 * The velocity is the function that the slot "vector" or "default" shows. When that has too few
 * components, it is the first one in f_data that has enough. */
#ifndef ZOLPA_FLOW_TRACES_H
#define ZOLPA_FLOW_TRACES_H

#include "zolpa/mesh/element.h"
#include "zolpa/scene/tracks.h"

ZL_BEGIN_C

/* The integration schemes. */
enum {
    G_SCHEME_ADAPTIVE = 1, /* second order, with steps from 0.1 to 10 times the step size */
    G_SCHEME_FIRST = 2,    /* Euler */
    G_SCHEME_SECOND = 4    /* Heun */
};

typedef struct MM_TRACE_INFO {
    TRACE *trace;           /* the one that "mm-trace" is filling */
    double step_size;       /* of the integration; negative to go back in time, in the plane */
    double span;            /* the time between two points of a trace, with the same sign */
    double error_indicator; /* tolerance of the adaptive scheme */
    double end_time;
    double start_time;
    double time;          /* at which the next call of an integrator begins */
    double object_refine; /* the argument of "refine-moving-object" */
    int scheme;
    int steps; /* of the present run */
    int number_of_steps;
    VEC3 position; /* of the particle */
} MM_TRACE_INFO;

ZL_VARIABLE(MM_TRACE_INFO, g_mm_trace_info);

/* Move `position` from `time` to `time` + `span`. *element is what "search" found for it. It
 * becomes the element of the end point, or NULL, with its records released, when the particle
 * leaves the mesh or outlives its data. The mesh is left at another time. Nothing happens when the
 * scheme is unknown, or the step size is 0 or leads the other way; in space also when the span is
 * negative. */
void g_element2d_trace(HELEMENT2D **element, MM_TRACE_INFO *info);
void g_element3d_trace(HELEMENT3D **element, MM_TRACE_INFO *info);

ZL_END_C
#endif
