/* The settings of the tools that work on a scene. */
#ifndef ZOLPA_SCENE_TOOLS_H
#define ZOLPA_SCENE_TOOLS_H

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* How "shift-send" extrudes a 2d triangulation. */
extern int g_number_of_shift_layers ZL_SYMBOL(g_number_of_shift_layers);
extern double g_shift_layer_height ZL_SYMBOL(g_shift_layer_height);

ZL_END_C
#endif
