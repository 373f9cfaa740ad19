/* Colour selectors: three bars that edit a colour of the client, as red, green and blue or as hue,
 * saturation and value. The selector performs its action when the colour has changed.
 *
 *     new_item (Color_Sel, I_Name, "roof", I_Var, roof_color, I_Size, 12.0, 3.5, I_End); */
#ifndef ZOLPA_WIDGETS_COLOR_SELECTORS_H
#define ZOLPA_WIDGETS_COLOR_SELECTORS_H

#include "zolpa/widgets/bars.h"

ZL_BEGIN_C

enum { COLOR_MODEL_RGB = 123, COLOR_MODEL_HSV = 456 };

#define COLOR_SEL_FIELDS                                                                           \
    GROUP_FIELDS                                                                                   \
    const char *eval_method;     /* writes `value` into the variable, */                           \
    const char *inv_eval_method; /* and reads it from there */                                     \
    double *variable;            /* red, green and blue from 0 to 1, or NULL */                    \
    VEC3 value;                  /* what the bars show; a hue is in degrees */                     \
    VEC3 last_color;             /* the one that the client was told of */                         \
    BAR1D *shown[3];             /* the bars that are members now */                               \
    BAR1D *hsv_items[3];                                                                           \
    BAR1D *rgb_items[3];                                                                           \
    int model;

typedef struct COLOR_SEL {
    COLOR_SEL_FIELDS
} COLOR_SEL;

/* The variable has a fourth double, the opacity. */
#define COLORALPHA_SEL_FIELDS                                                                      \
    COLOR_SEL_FIELDS                                                                               \
    BAR1D *alpha_slider;

typedef struct COLORALPHA_SEL {
    COLORALPHA_SEL_FIELDS
} COLORALPHA_SEL;

ZL_DECLARE_CLASS(Color_Sel)
ZL_DECLARE_CLASS(ColorAlpha_Sel)

ZL_END_C
#endif
