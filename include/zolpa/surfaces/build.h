/* Surface_Build, a surface of triangles and quadrangles between corners: the first guess for a soap
 * film. The class exists once the project "build" has been used. In its task file (*.bd) the
 * parameters are followed by
 *
 *     1; 5;               # parts, and points
 *     0; 0; 1;  1; 0; a;  # for each point: three flags, and three formulas in t and the parameters
 *     ...
 *     0; 1;               # for each part: 1 reverses its corners; and its bnd_type
 *     3;  0; 1; 2;        #   the number of corners, and their points
 *     5; 5; 1; 1;         #   lines in both directions, and points between two of these lines
 *     210; 0;             #   with bnd_type 1, for each edge: its type in octal, and a point;
 *     404; 0; 3; 4;       #     unless it is straight, two more
 *     ...
 */
#ifndef ZOLPA_SURFACES_BUILD_H
#define ZOLPA_SURFACES_BUILD_H

#include "zolpa/geom2d/surface.h"
#include "zolpa/scene/task_files.h"

ZL_BEGIN_C

/* The type of an edge is one of the first four with one of the others. Its three points are named
 * index, centre and axis; they may stand for vectors. */
enum {
    EDGE_STRAIGHT = 0200,
    EDGE_CIRCLE = 0400,  /* counter-clockwise around the axis through the centre */
    EDGE_HELIX = 01000,  /* likewise */
    EDGE_SPLINE = 02000, /* centre and axis are the derivatives at its ends */
    FIX_CIRCLE = 04,     /* its points may slide along the circle, */
    FIX_CURVE = 010,     /* not at all, */
    FIX_STRAIGHT = 020,  /* along the straight line, */
    FIX_PLANE = 040,     /* or in its plane; that of a straight edge has the normal `index` */
    FIX_THREAD = 0100    /* not available */
};

/* Files that ask for more points, parts or corners of a part are refused. */
enum { G_MAX_BUILD_COUNT = 10000 };

/* Each field has an entry for x, y and z. */
typedef struct BUILD_POINT {
    int linked[3]; /* 1: value and ruler are those of an earlier coordinate with the same flag */
    double *value[3];
    T_FUN *fun[3]; /* NULL when linked */
    int flag[3];   /* 0: no ruler. Below 0 the formula overrules the ruler. */
    FUNCTION_BAR1D *ruler[3];
} BUILD_POINT;

typedef struct BUILD_PART {
    int flag;         /* not 0: the corners are taken in reverse order */
    int bnd_type;     /* 0: straight edges; 1: those of bnd_spec; else the grid's present curves */
    int element_type; /* 40, 41 or 42 for three, four or more corners */
    int num_of_vertices;
    int *vertex;
    int ulines, vlines, usub, vsub; /* a triangle has those of u in both directions */
    int **bnd_spec;                 /* for the edge from each corner: type, index, centre, axis */
} BUILD_PART;

#define BUILD_PARM_FIELDS                                                                          \
    INSTANCE_FIELDS                                                                                \
    int num_of_points;                                                                             \
    BUILD_POINT *points;                                                                           \
    int num_of_parts;                                                                              \
    BUILD_PART *parts;

typedef struct BUILD_PARM {
    BUILD_PARM_FIELDS
} BUILD_PARM;

/* Its geometry has a link for each part. */
#define SURFACE_BUILD_FIELDS                                                                       \
    SURFACE_FIELDS                                                                                 \
    BUILD_PARM *build_parm;

typedef struct SURFACE_BUILD {
    SURFACE_BUILD_FIELDS
} SURFACE_BUILD;

ZL_DECLARE_CLASS(Build_Parm)
ZL_DECLARE_CLASS(Surface_Build)

/* Reads the points and the parts, and makes the rulers. Curves in the files directory + name +
 * "_p0.x.sp" and so on take the place of their formulas. Answers 1, or 0 with a message. */
int g_build_parm_get_data(FILE *input, SURFACE_BUILD *surface, const char *name,
                          const char *directory, double *time);

ZL_END_C
#endif
