/* Displays that a Mesh2d does not answer by itself, since it inherits others of these names from
 * GenMesh2d. They follow curved elements and functions of higher degree. A client that wants one
 * adds it to the class:
 *
 *     ZOLPA (Mesh2d, "add-method") ("display", mesh2d_display);
 *
 * All other displays of meshes are methods, and need no header. */
#ifndef ZOLPA_MESHDISP_H
#define ZOLPA_MESHDISP_H

#include "zolpa/colorbar/colorbar.h"

ZL_BEGIN_C

/* "display": the elements, refined according to their parametric degree. */
void *mesh2d_display(void);

/* "shrink-disp": every element shrunken towards its centre. */
void *mesh2d_shrink_disp(void);

/* "isoline-disp" and "isoline-select-disp": a scalar function by its colours and its isolines, at
 * the multiples of the colour bar's line distance or at its distinguished values. Both send
 * "isoline", which has to be added, too. That lifts a plane mesh to `height` times the function. */
void *mesh2d_isoline_disp(void);
void *mesh2d_isoline_select_disp(void);
void *mesh2d_isoline(int select, double height, COLORBAR *bar);

/* For debugging: prints the basis functions of a degree from 1 to 4, with which "hp disp" shows
 * polynomials in a triangle. Each is 1 at its own node, and 0 at the others. */
void fe_func_test(int degree);

ZL_END_C
#endif
