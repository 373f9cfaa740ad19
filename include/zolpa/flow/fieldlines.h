/* Field lines of the vector field on a plane call-back mesh, at one time. With the project "magnet"
 * the user picks them, or the display method "magnet-disp" of a scene draws those through the
 * points of the next scene's object. flow/traces.h says which function is the field. */
#ifndef ZOLPA_FLOW_FIELDLINES_H
#define ZOLPA_FLOW_FIELDLINES_H

#include "zolpa/devices/graphicdev.h"
#include "zolpa/flow/traces.h"

ZL_BEGIN_C

/* Why a line ends, and its colour. */
enum {
    FIELDLINE_NONE,   /* grey: it is not computed yet */
    FIELDLINE_OPEN,   /* red: all steps were made */
    FIELDLINE_CLOSED, /* green */
    FIELDLINE_LEFT    /* blue: it has reached the boundary */
};

typedef struct FIELDLINE {
    TRIANG1D_FIELDS
    int end_code;
} FIELDLINE;

ZL_DECLARE_CLASS(Fieldline)

typedef struct MAGNET_LINE_INFO {
    FIELDLINE *line;        /* the one that is being computed */
    double step_size;       /* of the integration; negative to go against the field */
    double span;            /* between two points of a line, with the same sign */
    double error_indicator; /* tolerance of the adaptive scheme */
    double parameter;       /* of the present point; 0 at the seed */
    double max_time;        /* of a whole line */
    double eps;             /* a line that comes back this near to its seed is closed */
    int scheme;
    int number_of_steps;
    VEC3 start;    /* the seed, with z = 0 */
    VEC3 position; /* the present point */
    /* These are 0 at the seed. */
    int end_code;                       /* FIELDLINE_CLOSED or FIELDLINE_LEFT */
    int stop;                           /* set with it */
    int armed;                          /* the line has turned back towards its seed */
    double distance, previous_distance; /* of the last two steps from the seed */
} MAGNET_LINE_INFO;

ZL_VARIABLE(MAGNET_LINE_INFO, g_magnet_line_info);

/* Moves `position` on by one span, or until the line ends. *element is what "search" found for it,
 * and follows it; it becomes NULL when the line leaves the mesh. */
void g_element2d_magnet_line(HELEMENT2D **element, MAGNET_LINE_INFO *info);

/* Draws a line as the device's mode asks: as a polygon, a tube, or a tube in its colour. */
void visualize_fieldline(FIELDLINE *line, GRAPHICDEVICE *device);

/* A tube of so many sides with round ends; with fewer than two sides a polygon. */
void render_fieldline(TRIANG1D *line, int sides, double radius, GRAPHICDEVICE *device);

ZL_END_C
#endif
