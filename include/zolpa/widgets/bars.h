/* Value bars: rulers, sliders and scroll bars. Each shows a variable of the client as a mark on a
 * bar, and most as text, too. */
#ifndef ZOLPA_BARS_H
#define ZOLPA_BARS_H

#include "zolpa/manager/item.h"
#include "zolpa/widgets/vhdl.h"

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

#define PURESCROLLBAR_FIELDS                                                                       \
    PURERULER_FIELDS                                                                               \
    double thumb_fraction; /* the thumb's share of the track */

typedef struct PURESCROLLBAR {
    PURESCROLLBAR_FIELDS
} PURESCROLLBAR;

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
    int fix_flags;                                                                                 \
    double shown_value; /* the variable when the mark was placed */

typedef struct BAR1D {
    BAR1D_FIELDS
} BAR1D;

/* A list that shows bar_size of its total_size rows binds the first one that is visible. */
#define SCROLLBAR_FIELDS                                                                           \
    BAR1D_FIELDS                                                                                   \
    double bar_size;                                                                               \
    double total_size;

typedef struct SCROLLBAR {
    SCROLLBAR_FIELDS
} SCROLLBAR;

ZL_DECLARE_CLASS(Bar1d)
ZL_DECLARE_CLASS(Ruler)
ZL_DECLARE_CLASS(Bounded_Ruler)
ZL_DECLARE_CLASS(Slider)
ZL_DECLARE_CLASS(Scrollbar)
ZL_DECLARE_CLASS(PureRuler)
ZL_DECLARE_CLASS(PureSlider)
ZL_DECLARE_CLASS(PureScrollbar)

/* What a bar does with its variable. Values on the bar are those before eval_fn. */
double g_bar1d_get_bar_value(BAR1D *bar);
void g_bar1d_put_bar_value(BAR1D *bar, double value);
double g_bar1d_valid_bar_value(BAR1D *bar, double value); /* the nearest one in the range */
double g_bar1d_add_value(BAR1D *bar, double step);        /* answers the variable's new value */

/* Places the mark. Answers 1 when the bar had to move on to show the value, else 0. */
int g_bar1d_recalc_position(BAR1D *bar, double value);

/* Pairs of an eval_fn and its inverse: each function of the first two is its own. */
double g_eval_ident_fn(double value);
double g_eval_angle_fn(double degrees); /* from -180 up to 180 */
double g_eval_exp_fn(double value);
double g_eval_log_fn(double value); /* 0 for what has no logarithm */
double g_eval_exp10_fn(double value);
double g_eval_log10_fn(double value);

/* The settings of a ruler. */
typedef struct RULERCONFIG {
    double offset;
    double scale;
    double min_value;
    double max_value;
    double step_size;
    int fix_min;
    int fix_max;
} RULERCONFIG;

ZL_VARIABLE(const RULERCONFIG, DEFAULT_INT_RULERCONFIG);
ZL_VARIABLE(const RULERCONFIG, DEFAULT_FLOAT_RULERCONFIG);
ZL_VARIABLE(const RULERCONFIG, DEFAULT_DOUBLE_RULERCONFIG);

RULERCONFIG *g_rulerconfig_new(void);
void g_rulerconfig_free(RULERCONFIG *config);
RULERCONFIG *g_rulerconfig_hardcopy(const RULERCONFIG *config);
RULERCONFIG *g_rulerconfig_softcopy(const RULERCONFIG *config, RULERCONFIG *target);
RULERCONFIG *g_rulerconfig_set_default(RULERCONFIG *config, int declaration_format);

ZL_END_C
#endif
