/* Value bars whose value can follow a curve, usually of the main time. The button "E" opens the
 * editor of the curve, with a check box "Use".
 *
 *     new_item (Function_Ruler, I_Name, "level", I_Var, &level, dfDouble, I_End); */
#ifndef ZOLPA_WIDGETS_FUNCTION_BARS_H
#define ZOLPA_WIDGETS_FUNCTION_BARS_H

#include "zolpa/math/spline.h"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

ZL_BEGIN_C

#define FUNCTION_BAR1D_FIELDS                                                                      \
    BAR1D_FIELDS                                                                                   \
    SPLINE1D *spline;    /* the bar holds a reference */                                           \
    LAYER *editor_layer; /* while it is open */                                                    \
    BUTTON *e_button;                                                                              \
    double *function_arg;                                                                          \
    int use_spline;  /* 1: the value follows the curve */                                          \
    int last_use;    /* use_spline at the last "update", */                                        \
    double last_arg; /* and the argument at the last evaluation */

typedef struct FUNCTION_BAR1D {
    FUNCTION_BAR1D_FIELDS
} FUNCTION_BAR1D;

ZL_DECLARE_CLASS(Function_Bar1d)
ZL_DECLARE_CLASS(Function_Ruler)
ZL_DECLARE_CLASS(Function_Slider)

/* The time of all animations, from 0 to 1, and the ruler of the standard menu that shows it; NULL
 * without that menu. Bars that use their curve are side effects of this ruler. */
ZL_VARIABLE(double, g_maintime);
ZL_VARIABLE(BAR1D *, g_main_time_ruler);

ZL_END_C
#endif
