/* The settings of the tools that work on a scene. */
#ifndef ZOLPA_SCENE_TOOLS_H
#define ZOLPA_SCENE_TOOLS_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* How "shift-send" extrudes a 2d triangulation. */
ZL_VARIABLE(int, g_number_of_shift_layers);
ZL_VARIABLE(double, g_shift_layer_height);

ZL_END_C
#endif
