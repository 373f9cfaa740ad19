// The recorders that stand in for the operations of a device without a depth buffer while it draws
// patches: they keep the frame so that it can be drawn from back to front.
#pragma once

#include "zolpa/devices/graphicdev.h"

extern "C" {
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

// Draws what is recorded, in the order of its depth, and empties the record. The bits of `flags`
// choose among the ways of the full sort.
enum { DEPTH_SORT_FULL, DEPTH_SORT_SHADED, DEPTH_SORT_PLAIN };
void g_patch_depthsort(int action, int flags);

// Forgets a device that is no longer the standard one. Answers the device recorded for before.
GRAPHICDEVICE *g_zbuff_release_dev(GRAPHICDEVICE *dev);
// Frees what hangs at the device's zbuff_info.
void g_zbuff_free_info(GRAPHICDEVICE *dev);
}
