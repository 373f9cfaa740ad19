/* Looking into triangulations: clipping by a surface, and the level sets of a function.
 *
 * A clip surface is the set of zeros of a function of space. What lies where that is negative is
 * cut away:
 *
 *     static double above (double x, double y, double z, void *height)
 *     {
 *         return z - *(double *) height;
 *     }
 *
 *     ZOLPA (solid, "clip") (above, &height, NULL, NULL, G_CLIP_SINGLE, NULL);
 *     TRIANG3D *top = ZOLPA (solid, "fix-clip") (above, &height);
 *
 * The display methods "clip-plane-disp", "clip-isoline-disp" and their kin cut with the planes that
 * the user has set; the current one is g_plane_parm. */
#ifndef ZOLPA_FE_CLIP_H
#define ZOLPA_FE_CLIP_H

#include "zolpa/colorbar/colorbar.h"
#include "zolpa/fe/adapt.h"
#include "zolpa/triang/triang_queries.h"

ZL_BEGIN_C

typedef double (*CLIP_FUNCTION)(double x, double y, double z, void *parameters);

/* The clipping modes: each plane of a list; three planes through a point; parallel planes. */
enum { G_CLIP_SINGLE, G_CLIP_OCTANT, G_CLIP_MULTI };

/* Where the surface cuts one tetrahedron. */
typedef struct CLIP_SECTION {
    TRIANG3D *mesh;
    int element;
    int n;              /* 3 or 4 */
    VEC3 point[5];      /* 0: a corner that is kept; 1 to n: the polygon */
    double coord[5][4]; /* 1 to n: barycentric coordinates in the element */
    CLIP_FUNCTION function;
    void *parameters;
    void *data; /* for the callback */
    int mode;
} CLIP_SECTION;

typedef int (*CLIP_CALLBACK)(CLIP_SECTION *section, COLORBAR *colorbar);

/* The data of the callbacks that show isolines. */
typedef struct CLIP_ISOLINE_SCALE {
    double range;       /* of the colour map */
    double ln_distance; /* of the isolines */
    double height;      /* of the graph over the section */
    double position;    /* of the colour map */
    double min, max;    /* the range of the values */
} CLIP_ISOLINE_SCALE;

/* The data of the one that shows arrows. */
typedef struct CLIP_VECT_SCALE {
    double ln_width; /* of the meshes of their lattice */
    double length;   /* a factor */
} CLIP_VECT_SCALE;

/* Callbacks for "clip", which work only while that runs. They draw the section shaded, or in the
 * colour of the logarithm of its tetrahedron's size. */
int draw_clip_normal(CLIP_SECTION *section, COLORBAR *colorbar);
int draw_clip_deg_fine(CLIP_SECTION *section, COLORBAR *colorbar);

/* The function of an Fe3d, or its length, by colours or isolines; by colours with the lines of the
 * colour bar of "clip-isoline-disp". */
int draw_clip_isoline(CLIP_SECTION *section, COLORBAR *colorbar);
int draw_clip_iso_select(CLIP_SECTION *section, COLORBAR *colorbar);

/* A vector field: its flow through the section; the cosine of its angle with the normal; arrows of
 * its tangential part. They answer 0 when it has fewer than three components. */
int draw_clip_in_out(CLIP_SECTION *section, COLORBAR *colorbar);
int draw_clip_in_out_rel(CLIP_SECTION *section, COLORBAR *colorbar);
int draw_clip_vect(CLIP_SECTION *section, COLORBAR *colorbar);

/* The ball of "clip-ball-disp": its centre, and the square of its radius. When that is negative the
 * inside is kept. */
ZL_VARIABLE(VEC4, ball_parm);

/* How often the triangles of sections and of the boundary are quartered for their isolines. */
ZL_VARIABLE(int, g_ref_degree);

/* Cut away a part of a surface for good. The new boundary gets a code below all others; the second
 * form makes the clip surface its boundary function, with a copy of the parameters: of a client's
 * own ones the first 400 bytes count. */
void fix_clip_t2(TRIANG2D *mesh, CLIP_FUNCTION function, void *parameters);
void fix_clip_a2(ADAPT2D *mesh, CLIP_FUNCTION function, void *parameters);

/* ---- level surfaces ---- */

/* From 2 on, level surfaces of an Fe3d are found in eighths of its tetrahedra, and shaded smoothly.
 */
ZL_VARIABLE(int, g_level_ref_degree);

/* While a level surface is drawn: the value that is compared with the level. Otherwise 0. */
double mm_get_value(int element, double barycentric[4]);

/* Appends the neighbour across a face to a list of elements, unless it has been there. `next` holds
 * the successor of each element: -1 for the tail and for those not listed, -2 for those that are
 * done. Head and tail of an empty list are -1. */
void partition_check(TRIANG3D *mesh, int *next, int element, int face, int *head, int *tail);

/* Where a level surface cuts one tetrahedron. */
typedef struct LEVEL_POLY {
    TRIANG3D *mesh;
    int element;
    int n;              /* of the polygon's corners */
    VEC3 point[5];      /* 0: a corner of the tetrahedron above the level; 1 to n: the polygon */
    double coord[5][4]; /* 1 to n: barycentric coordinates in the element */
} LEVEL_POLY;

/* Draws the part of a level surface in one element, cut in eighths, and lists the neighbours into
 * which it may go on. The element then counts as done, and leaves the list. `above_level` says for
 * each point by how much its value exceeds the level. `poly` is not read. This does nothing unless
 * a level surface is being drawn. */
void clipping(TRIANG3D *mesh, int element, LEVEL_POLY poly, double *above_level, int *next,
              int *head, int *tail);

ZL_END_C
#endif
