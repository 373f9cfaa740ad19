/* Picking: what lies under a position in the graphic window.
 *
 * The message "get-pick-pos" (double *x, double *y, int *code) waits for a key or a mouse button in
 * the window. x and y run from -1 (left, bottom) to 1. */
#ifndef ZOLPA_PICKING_H
#define ZOLPA_PICKING_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* The codes of "get-pick-pos"; a key gives its character. */
enum {
    G_PICK_LEFT = 1001,
    G_PICK_RIGHT = 1002,
    G_PICK_MIDDLE = 1003,
    G_PICK_LEFT_UP = 2001,
    G_PICK_RIGHT_UP = 2002,
    G_PICK_MIDDLE_UP = 2003
};

/* The line under a position: its points are point + u * direction, u = 0 at depth 1 and u = 1 at
 * depth -1. Answers 0 when the device's matrix cannot be inverted. */
int g_grdev_transform_pickpos(GRAPHICDEVICE *dev, double x, double y, VEC3 point, VEC3 direction);

/* Where a line meets the plane of three points: result is (s, t, u) with the common point
 * p0 + s * (p1 - p0) + t * (p2 - p0) = line_point + u * line_direction. Answers 0 when the line is
 * parallel to the plane, or the points lie on a line. */
int g_get_line_plane_intersection(const VEC3 line_point, const VEC3 line_direction, const VEC3 p0,
                                  const VEC3 p1, const VEC3 p2, VEC3 result);

ZL_END_C
#endif
