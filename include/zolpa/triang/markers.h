/* Markers: lines that show the user what he has picked. They are drawn at once on the standard
 * graphic device, whose line colour stays as it was. */
#ifndef ZOLPA_TRIANG_MARKERS_H
#define ZOLPA_TRIANG_MARKERS_H

#include "zolpa/triang/triang.h"

ZL_BEGIN_C

/* A smaller outline of the triangle. */
void g_mark_triangle(const TRIANG2D *mesh, int element, const VEC3 color);
/* A band along the edge that lies opposite the triangle's vertex `edge`: 0, 1 or 2. */
void g_mark_boundary(const TRIANG2D *mesh, int element, int edge, const VEC3 color);
/* A small square. */
void g_mark_point(const VEC3 point, const VEC3 color);

ZL_END_C
#endif
