/* Solid shapes that display methods draw: cylinders, arrows, circles, tubes.
 *
 * They follow the device's drawing mode: outlines in G_GRID, otherwise patches with normals. The
 * device's attributes stay as they were. Coordinates are those of the current model matrix. */
#ifndef ZOLPA_SOLIDS_H
#define ZOLPA_SOLIDS_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* A unit vector at right angles to v. Answers 0 when v is shorter than 1e-5. */
int g_vec3_get_arbitr_normal(VEC3 normal, const VEC3 v);

/* The n quadrilaterals between two rings of n points with their normals. reverse turns the faces
 * round. colour may be NULL; with unlit it is drawn as it is, otherwise it glows by itself. Without
 * a device the standard one is used. Answers 1, or 0 when there is no device. */
int g_draw_cyl(VEC3 *bottom, VEC3 *top, VEC3 *bottom_normals, VEC3 *top_normals, int n, int reverse,
               int unlit, const double *colour, GRAPHICDEVICE *dev);

/* An arrow. sides 1: a line. 2: a flat arrow, whose head is a part of its length. 3 to 1000: a
 * solid one, whose shaft has the radius `head`; its tip lies 2 * head behind `to`, and `to` is
 * moved there. Answers 1, or 0 when nothing is drawn. */
int g_draw_arrow(const VEC3 from, VEC3 to, double head, int sides, int reverse, int unlit,
                 const double *colour, GRAPHICDEVICE *dev);

/* A circle as a polyline of n parts, in the plane z = centre[2] or at right angles to an axis. */
void g_draw_circle(const VEC3 centre, double radius, const void *unused, int n, GRAPHICDEVICE *dev);
void g_draw_circle_orient(const VEC3 centre, double radius, const VEC3 axis, int n,
                          GRAPHICDEVICE *dev);

/* A tube along the polyline whose points get_point (out, data, 0) to get_point (out, data, n - 1)
 * deliver; they answer 0 on failure. `segments` is the number of sides; below 2 the polyline itself
 * is drawn. The ends are domes, unless the polyline is closed. */
void g_draw_tube(void *data, int n, int (*get_point)(VEC3 out, void *data, int i), int segments,
                 double radius);

ZL_END_C
#endif
