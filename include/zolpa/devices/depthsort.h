/* Hidden surfaces for devices without a depth buffer.
 *
 * Such a device records a whole frame and draws it afterwards from back to front. There are two
 * stages. The record keeps what a display draws, projected into the cube from -1 to 1. The depth
 * sort lights it, cuts it where no order would be right, and paints it through the direct
 * operations of the device. Larger z is nearer to the viewer. */
#ifndef ZOLPA_DEPTHSORT_H
#define ZOLPA_DEPTHSORT_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* ---- The record of the standard device */

/* The recorders take the place of the device's operations of the same names. */
int g_attribute(int mode, int type, void *data);
int g_transform(int mode, int matrix, void *data);
int g_point(const VEC3 p);
int g_point_color(const VEC3 rgb);
int g_move(const VEC3 p);
int g_draw(const VEC3 p);
int g_line_color(const VEC3 rgb);
int g_begin_patch(void);
int g_begin_patch3(void);
int g_begin_patch4(void);
int g_patch_color(const double *rgb);
int g_patch_normal(const VEC3 n);
int g_patch_vertex(const VEC3 p);
int g_end_patch(void);
int g_text(const VEC3 p, const char *text);

/* The actions of g_patch_depthsort. */
enum {
    DEPTH_SORT_FULL,   /* through g_do_depthsort */
    DEPTH_SORT_SHADED, /* by mean depth; each patch is lit here and gets one colour */
    DEPTH_SORT_PLAIN   /* by mean depth; the device lights the patches */
};
/* The flags of the full sort: see g_do_depthsort and g_depthsort_raw_clipping. */
enum {
    DEPTH_SORT_INTERSECTIONS = 1,
    DEPTH_SORT_EXACT = 2,
    DEPTH_SORT_SMOOTH = 4,
    DEPTH_SORT_DROP_HIDDEN = 8,
    DEPTH_SORT_RAW_CLIPPING = 16
};
/* Draws what is recorded, and empties the record. */
void g_patch_depthsort(int action, int flags);

/* Draws the list of "open-displist" in its own order, and keeps it. */
void g_zbuff_draw_unsorted(void);
/* Empties the record. */
void g_zbuff_delete(void);

/* The box around all that is recorded. Answers 0, or -1 when there is nothing. */
int g_zsort_boundingbox(VEC3 min, VEC3 max);
/* Moves and scales the record, the positional lights and the box itself, so that the box begins at
 * (-1, -1, -1) and its longest side ends at 1. */
void g_zsort_transform_boundingbox(VEC3 min, VEC3 max);
void g_zbuff_save_lightsources(GRAPHICDEVICE *dev);
void g_zbuff_restore_lightsources(GRAPHICDEVICE *dev);

/* Forgets a device that is no longer the standard one. Answers the device recorded for before. */
GRAPHICDEVICE *g_zbuff_release_dev(GRAPHICDEVICE *dev);
/* Frees what hangs at the device's zbuff_info. */
void g_zbuff_free_info(GRAPHICDEVICE *dev);

/* ---- The depth sort: g_zbuff_init, the primitives, g_do_depthsort, g_zbuff_done */

/* Begins a collection of about `count` primitives under the lights of the standard device. Answers
 * 1, or 0 on failure. */
int g_zbuff_init(int count, MATRIX44 projection);
void g_zbuff_get_lightsources(GRAPHICDEVICE *dev, MATRIX44 projection);

/* Gets or sets colours, line width, point size, surface or light model; -1 for other types. */
int g_zbuff_attribute(int mode, int type, void *data);

/* A line is a patch of two vertices that is never lit. */
void g_zbuff_begin_patch(void);
void g_zbuff_begin_line(void);
void g_zbuff_patch_color(const VEC3 rgb);
void g_zbuff_patch_normal(const VEC3 n);
void g_zbuff_patch_vertex(const VEC3 p);
void g_zbuff_end_patch(void);
/* Draws the patch at once in its mean colour, instead of collecting it. */
void g_zbuff_end_patch_direct(GRAPHICDEVICE *dev);
void g_zbuff_text(const VEC3 p, const char *text);
void g_zbuff_point(const VEC3 p);

/* Paints the collection on a device whose matrices are the identity.
 *   intersections: adds black lines where patches pierce each other
 *   exact:         finds the right order; otherwise the farthest corner of a patch decides
 *   smooth:        a colour for each corner, instead of their mean
 *   drop_hidden:   leaves out what is covered altogether
 * Meanwhile the terminal is asked for keys: 'q' stops, 'f' gives up exactness, 's' reports. */
void g_do_depthsort(GRAPHICDEVICE *dev, int intersections, int exact, int smooth, int drop_hidden);
void g_zbuff_done(void);

/* How deep the scene is. */
ZL_VARIABLE(double, g_depthsort_z_interval);
/* What is collected gets the depth (z - magic_1) * magic_2, until g_zbuff_done. */
ZL_VARIABLE(double, g_depthsort_z_magic_1);
ZL_VARIABLE(double, g_depthsort_z_magic_2);
/* What leaves the cube is dropped as a whole, instead of being cut. */
ZL_VARIABLE(int, g_depthsort_raw_clipping);
/* Below 1 the sort is finer and slower, above 1 coarser and faster. */
ZL_VARIABLE(double, g_depthsort_tolerance_factor);

ZL_END_C
#endif
