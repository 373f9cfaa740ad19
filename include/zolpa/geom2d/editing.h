/* Changing triangulations by hand: the steps of "regenerate-send", what the editors of the project
 * "tr2d-edit" share, and the pieces of "export-evolver-send". */
#ifndef ZOLPA_GEOM2D_EDITING_H
#define ZOLPA_GEOM2D_EDITING_H

#include <stdio.h>

#include "zolpa/devices/graphicdev.h"
#include "zolpa/geom2d/geom2d.h"

ZL_BEGIN_C

/* ---- Removing triangles. The curves, lines and colours of a Geom2d follow; points stay. ---- */

/* Contracts the edge from a to b onto a, and removes the caps that come of it. `triangle` has this
 * edge and the third corner c, at the given places 0 to 2. What is -1 of these four is looked up.
 * Answers 1, or 0 when there is no such edge. */
int g_triang2d_delete_edge(TRIANG2D *mesh, int a, int b, int c, int triangle, int pos_a, int pos_b,
                           int pos_c);

/* The last triangle takes its place, and its sides become boundary. Answers 1, or 0 when there is
 * no such triangle. */
int g_triang2d_delete_triangle(TRIANG2D *mesh, int triangle);

/* Removes triangles that are their own neighbours, and caps: two triangles that are folded onto
 * each other and share two sides. Answers the number of caps. The numbers are not used. */
int g_triangle_del_cap(TRIANG2D *mesh, int ignored, int pos);

/* The number of defects: triangles that are their own neighbours, caps (not for mode 2), and
 * boundary edges that a Geom2d with curves has on none of them. */
int g_triang2d_check_degeneracy(TRIANG2D *mesh, int mode);

/* Whether a and b follow each other on a curve, active or not. Its ends count as such a pair. */
int g_geom2d_find_bnd_edge(const GEOM2D *geom, int a, int b);

/* For debugging: outlines a triangle at once in both buffers. Lines are white afterwards. */
void g_triang2d_draw_triangle(const TRIANG2D *mesh, int triangle, const VEC3 color,
                              GRAPHICDEVICE *dev);

/* ---- The editors ---- */

/* A click that passes a point nearer than this means that point, and makes no new one. */
ZL_VARIABLE(double, g_gridedit_eps);

/* Stores the combined matrix of the standard device in m. The inverse of its upper left 3 by 3
 * block goes into that block of `inverse`, if there is one. */
void pvm_update(MATRIX44 inverse, MATRIX44 m);

/* Draws the nodes to which new points snap, if the user has chosen any. */
void draw_grid(void);

/* ---- Data files for the Evolver ---- */

/* Writes the equation of a curve's plane as a line of text. Answers 0 when it has none. */
int write_planar_constraint(FILE *file, const BND_CURVE *curve);

/* The number in the file of the edge between two corners (0 to 2) of a triangle; negative when it
 * runs the other way there, and 0 when there is none. */
int find_interior_edge(const GEOM2D *geom, int triangle, int pos_a, int pos_b);

ZL_END_C
#endif
