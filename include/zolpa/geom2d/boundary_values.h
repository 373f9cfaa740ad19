/* The values of boundary edges: the negative entries of a triangulation's `neighbour`. -1 is the
 * plain boundary; clients give others the meaning of boundary conditions. A value has two parts
 * that can be set apart: a multiple of 65536, and the remainder. */
#ifndef ZOLPA_GEOM2D_BOUNDARY_VALUES_H
#define ZOLPA_GEOM2D_BOUNDARY_VALUES_H

#include "zolpa/widgets/choices.h"

ZL_BEGIN_C

/* The value of the editor's slider, and its button for choosing a value, which is NULL until it is
 * needed. */
ZL_VARIABLE(int, g_gridedit_border);
ZL_VARIABLE(CYCLE_BUTTON *, g_set_bnd_button);

/* Gives a value a name of up to 19 characters, for that button and for the legend of
 * "show-bnd-prop-disp", and takes it away. They answer 1, or 0 after a report. */
int g_add_bnd_descrition(int id, const char *name);
int g_del_bnd_descrition(int id);

ZL_END_C
#endif
