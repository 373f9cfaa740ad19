/* Value bars: rulers, sliders and scroll bars. Each shows a variable of the client as a mark on a
 * bar, and most as text, too. */
#ifndef ZOLPA_BARS_H
#define ZOLPA_BARS_H

#include "zolpa/item.h"
#include "zolpa/vhdl.h"

ZL_BEGIN_C

/* The bar that is drawn. It knows the mark, but no value. */
#define PURERULER_FIELDS                                                                           \
    INTERACTIVE_FIELDS                                                                             \
    double position; /* of the mark: 0 at the left or upper end, 1 at the other; -1 for none */    \
    VEC3 bar_color;                                                                                \
    int bar_color_index;

typedef struct PURERULER {
    PURERULER_FIELDS
} PURERULER;

enum { BAR_RULER = 0, BAR_SLIDER = 1, BAR_SCROLLBAR = 4 };
enum { BAR_MIN_FIXED = 1, BAR_MAX_FIXED = 2 };

/* The variable has a value; eval_fn makes it from the value on the bar, which lies between offset
 * and offset + scale while the bar shows it. */
#define BAR1D_FIELDS                                                                               \
    GROUP_FIELDS                                                                                   \
    int edit_button; /* whether the bar has a button "E", */                                       \
    int steps;       /* two arrow buttons, */                                                      \
    int input;       /* and a field for the value */                                               \
    int vertical;                                                                                  \
    int kind;                                                                                      \
    PURERULER *pure;                                                                               \
    double (*eval_fn)(double);                                                                     \
    double (*inv_eval_fn)(double);                                                                 \
    char *value_changed; /* a method that the bar is sent after each change */                     \
    VHDL *vhdl;                                                                                    \
    double offset;                                                                                 \
    double step_size;                                                                              \
    double scale;                                                                                  \
    double min_value; /* above max_value when there is no range */                                 \
    double max_value;                                                                              \
    struct LAYER *config_layer;                                                                    \
    int fix_flags;

typedef struct BAR1D {
    BAR1D_FIELDS
} BAR1D;

ZL_DECLARE_CLASS(Bar1d)

ZL_END_C
#endif
