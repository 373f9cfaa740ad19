/* Colorbar: turns values into colours and opacities. Every display method has a standard bar, which
 * it finds by its own address:
 *
 *     COLORBAR *bar = ZOLPA (Colorbar, "get-stdcolorbar") (hill_display, "hill");
 *     g_get_color_for_value (bar, height, rgb);
 *     ZOLPA (bar, "display") ();
 *
 * "display" has the bar drawn beside the picture when the frame ends; "get-button" answers the
 * button that opens its editor. */
#ifndef ZOLPA_COLORBAR_COLORBAR_H
#define ZOLPA_COLORBAR_COLORBAR_H

#include "zolpa/devices/graphicdev.h"

ZL_BEGIN_C

/* What becomes of values outside the range. With the first three a module maps them as they are;
 * these differ only in the texture. */
enum {
    CB_OOR_NONE_CLAMP,
    CB_OOR_NONE_REPEAT,
    CB_OOR_NONE_MINMAX,
    CB_OOR_CLAMP,
    CB_OOR_REPEAT,
    CB_OOR_MINMAX /* they get min_color and max_color, whatever the module is */
};

/* The bits of `flags`, and the modes of "change-flags". */
enum { CB_MODULE_LOCKED = 1, CB_SETTINGS_LOCKED = 2 };
enum { CB_SET_BITS = 1, CB_CLEAR_BITS = 2, CB_TOGGLE_BITS = 3 };

/* The bits of `texture_flags`. */
enum {
    CB_TEXTURE_OUTDATED = 1,
    CB_TMATRIX_OUTDATED = 2,
    CB_TEXTURE_NEAREST = 4,
    CB_TEXTURE_NO_BORDER = 8
};

/* The bits of `display`. */
enum { CB_SHOWN = 1, CB_OPAQUE = 2 };

/* The direction of the bands of colour: with horizontal ones the values grow upwards. */
enum { CB_HORIZONTAL, CB_VERTICAL };

enum { CB_BOX_OFF, CB_BOX_IN_GRID, CB_BOX_ON };

/* The bits of `scale_modes`. */
enum {
    CB_SCALE_MINMAX = 1,
    CB_SCALE_MARKS = 2,
    CB_SCALE_LABELS = 4,
    CB_SCALE_COLORED_TEXT = 8 /* labels have the colour of their value */
};

/* The flags of a distinguished value. */
enum {
    CB_VALUE_OWN_COLOR = 1,
    CB_VALUE_ARROW = 2,
    CB_VALUE_NAME = 4,
    CB_VALUE_COLORED_LABEL = 8 /* arrow and label have its own colour, too */
};

/* How a distinguished value is shown. */
typedef struct CB_VALUE {
    int id; /* of its variable in the bar's editor; -1 while it has none */
    VEC3 color;
    double opacity;
    unsigned int flags;
    double arrow_length;
    double label_pos;
} CB_VALUE;

/* One or two more dimensions of the colour texture. `fill` is called for every texel of the first
 * coordinate, which holds the bar's colour and opacity as four floats, and writes the texels behind
 * it along the new dimensions; these lie `stride` texels apart. */
enum { CB_EXTENSION_PLAIN = 1, CB_EXTENSION_WITH_VALUE = 2 };

typedef struct CB_TEXTURE_EXTENSION CB_TEXTURE_EXTENSION;
/* A function of the kind CB_EXTENSION_PLAIN lacks the last argument, and is cast to this type. */
typedef void (*CB_TEXTURE_FILL)(float *texel, int stride, CB_TEXTURE_EXTENSION *extension,
                                double value);
struct CB_TEXTURE_EXTENSION {
    int kind;
    int first_coord; /* set by the bar */
    int dims;
    int size[2];  /* texels, without border */
    double lo[2]; /* the coordinates from lo to lo + range are mapped onto them */
    double range[2];
    CB_TEXTURE_FILL fill; /* tells the extensions apart, too */
};

typedef struct COLORBARMODULE COLORBARMODULE;
typedef struct CBM_DESCR CBM_DESCR;

/* Whoever writes these fields himself sends the bar "outdate". */
#define COLORBAR_FIELDS                                                                            \
    INSTANCE_FIELDS                                                                                \
    const void *key; /* the display function whose standard bar this is, or NULL */                \
    INSTANCE *attached_instance;                                                                   \
    char *title;                                                                                   \
    int flags;                                                                                     \
    G_LIST *modules;        /* CBM_HANDLER; shared with copies of the bar */                       \
    COLORBARMODULE *module; /* NULL blends min_color into max_color */                             \
    CBM_DESCR *descr;                                                                              \
    int oor_mode;                                                                                  \
    int texture;            /* 0 while there is none */                                            \
    int texture_resolution; /* 2 to this power texels */                                           \
    int texture_flags;                                                                             \
    int extension_count;                                                                           \
    CB_TEXTURE_EXTENSION *extensions;                                                              \
    char command[256]; /* what "parse-command" reads */                                            \
    double min;                                                                                    \
    double max;                                                                                    \
    VEC3 max_color;                                                                                \
    VEC3 min_color;                                                                                \
    double max_opacity;                                                                            \
    double min_opacity;                                                                            \
    int display;                                                                                   \
    VEC3 position; /* of the lower left corner, in a window from -1 to 1 */                        \
    double display_opacity;                                                                        \
    double height;                                                                                 \
    double width;                                                                                  \
    int resolution; /* patches of the drawn bar */                                                 \
    int orientation;                                                                               \
    int box_mode;                                                                                  \
    double superarea; /* so much more is drawn above max, as a fraction of the range, */           \
    double subarea;   /* and below min */                                                          \
    char value_format[256];                                                                        \
    double scale_label_pos;                                                                        \
    double scale_line_width; /* the length of the marks */                                         \
    double scale_start;                                                                            \
    double scale_step;                                                                             \
    int scale_label_distance; /* every n-th mark has a label */                                    \
    char scale_format[256];                                                                        \
    unsigned int scale_modes;                                                                      \
    VEC3 scale_text_color;                                                                         \
    VEC3 box_color;                                                                                \
    VEC3 text_color;                                                                               \
    double line_start;    /* isolines stand at (i + line_start) * line_distance above min */       \
    double line_distance; /* in values; in ranges for finite elements, for the                     \
                           * g_get_..._line functions, and for all until somebody sets it */       \
    int value_count;      /* distinguished values: see g_colorbar_value_alloc */                   \
    double *values;                                                                                \
    CB_VALUE *value_entries;                                                                       \
    VEC3 arrow_color;                                                                              \
    VEC3 line_color;                                                                               \
    double line_opacity;                                                                           \
    int line_editing; /* what the editor offers */                                                 \
    int opacity_editing;                                                                           \
    struct BUTTON *button; /* NULL until the editor is made, like the next ten */                  \
    struct GROUP *button_group;                                                                    \
    struct LAYER *modify_layer;                                                                    \
    struct LAYER *values_layer;                                                                    \
    struct LAYER *modules_layer;                                                                   \
    struct MULTIEDITOR *values_editor;                                                             \
    struct COLOR_SEL *value_color_sel;                                                             \
    struct BAR1D *value_opacity_sel;                                                               \
    struct CHECKFIELD *value_props_sel;                                                            \
    struct BAR1D *value_arrow_length_sel;                                                          \
    struct BAR1D *value_label_pos_sel;                                                             \
    struct ITEM *module_interactives;                                                              \
    struct GROUP *module_group;                                                                    \
    struct CYCLE_BUTTON *module_choice;                                                            \
    double hsv_range; /* the settings of a CbmHsvOld */                                            \
    double hsv_offset;                                                                             \
    struct CYCLE_BUTTON *choices[3]; /* in the editor: orientation, box_mode and oor_mode */

typedef struct COLORBAR {
    COLORBAR_FIELDS
} COLORBAR;

ZL_DECLARE_CLASS(Colorbar)

/* The section "/Colorbar" of the resource files. The enable switches show parts of the editor to
 * users who are no experts. */
typedef struct COLORBAR_SETTINGS {
    int auto_display;
    int traditional_look; /* of the editor: 1, 4 or 5 */
    int user_level;
    int enable_commandline;
    int enable_modules;
    int enable_values;
    int enable_scaling;
    int enable_box;
    int enable_resolution;
    int enable_minmaxcolor;
    int disable_displaylists;
    int disable_predefined_maps;
} COLORBAR_SETTINGS;

ZL_VARIABLE(COLORBAR_SETTINGS, g_colorbar_settings);
ZL_VARIABLE(int, g_colorbar_settings_read);

/* ---- lookup ---- */

/* These answer 1 for a value in the range, else 0, and always write a result: what is not a number
 * counts as far below the range. Without a bar, 0 is red and 1 is blue. */
int g_get_color_for_value(const COLORBAR *bar, double value, double rgb[3]);
int g_get_opacity_for_value(const COLORBAR *bar, double value, double *opacity);
int g_get_rgba_for_value(const COLORBAR *bar, double value, double rgba[4]);

/* Distinguished values; 0 and no result when there is none with the index. One that has no colour
 * of its own gets that of its value when use_value is set, else line_color. */
int g_get_colorbar_value(const COLORBAR *bar, int index, double *value);
int g_get_color_for_index(const COLORBAR *bar, int index, int use_value, double rgb[3]);
int g_get_opacity_for_index(const COLORBAR *bar, int index, int use_value, double *opacity);
int g_get_rgba_for_index(const COLORBAR *bar, int index, int use_value, double rgba[4]);

/* Isolines and the marks of the scale. They answer whether it lies in the range. */
int g_get_colorbar_line_value(const COLORBAR *bar, int index, double *value);
int g_get_color_for_line(const COLORBAR *bar, int index, double rgb[3]);
int g_get_opacity_for_line(const COLORBAR *bar, int index, double *opacity);
int g_get_rgba_for_line(const COLORBAR *bar, int index, double rgba[4]);
int g_get_colorbar_scale_value(const COLORBAR *bar, int index, double *value);
int g_get_color_for_scale(const COLORBAR *bar, int index, double rgb[3]);
int g_get_opacity_for_scale(const COLORBAR *bar, int index, double *opacity);
int g_get_rgba_for_scale(const COLORBAR *bar, int index, double rgba[4]);

/* Changes the number of distinguished values and answers it. New ones are 0 and show an arrow. */
int g_colorbar_value_alloc(COLORBAR *bar, int count);

/* ---- the colour texture ---- */

/* The handle for the device's begin_texture, brought up to date; 0 when the device has no textures.
 * The texture coordinate of a value is (value, 0, 0): the texture's matrix does the rest. */
int g_colorbar_get_texture(COLORBAR *bar, GRAPHICDEVICE *dev);
int g_colorbar_get_texture_coord(COLORBAR *bar, GRAPHICDEVICE *dev, double value,
                                 double coordinate[3]);
void g_colorbar_get_texture_matrix(const COLORBAR *bar, GRAPHICDEVICE *dev, double matrix[16]);
void g_colorbar_update_texture(COLORBAR *bar, GRAPHICDEVICE *dev);
void g_colorbar_update_tmatrix(COLORBAR *bar, GRAPHICDEVICE *dev);

/* ---- settings ---- */

/* Each stores its value, outdates the texture, updates the editor and asks for a new picture. Each
 * is a method as well, with a getter that takes the address of a variable: g_colorbar_set_min is
 * "set-min", read by "get-min". */
void g_colorbar_set_display(COLORBAR *bar, int display);
void g_colorbar_set_resolution(COLORBAR *bar, int patches);
void g_colorbar_set_orientation(COLORBAR *bar, int orientation);
void g_colorbar_set_position(COLORBAR *bar, VEC3 *position);
void g_colorbar_set_width(COLORBAR *bar, double width);
void g_colorbar_set_height(COLORBAR *bar, double height);
void g_colorbar_set_displayopacity(COLORBAR *bar, double opacity);
void g_colorbar_set_min(COLORBAR *bar, double min);
void g_colorbar_set_max(COLORBAR *bar, double max);
void g_colorbar_set_mincolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_maxcolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_minopacity(COLORBAR *bar, double opacity);
void g_colorbar_set_maxopacity(COLORBAR *bar, double opacity);
void g_colorbar_set_arrowcolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_textcolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_boxcolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_linecolor(COLORBAR *bar, VEC3 *color);
void g_colorbar_set_lineopacity(COLORBAR *bar, double opacity);
void g_colorbar_set_line_start(COLORBAR *bar, double start);
void g_colorbar_set_line_distance(COLORBAR *bar, double distance);
void g_colorbar_set_oormode(COLORBAR *bar, int mode);
void g_colorbar_set_boxmode(COLORBAR *bar, int mode);
void g_colorbar_set_superarea(COLORBAR *bar, double fraction); /* only above 0, */
void g_colorbar_set_subarea(COLORBAR *bar, double fraction);   /* like this one */
void g_colorbar_set_texture_resolution(COLORBAR *bar, int power);

void g_colorbar_set_flags(COLORBAR *bar, int flags);
void g_colorbar_change_flags(COLORBAR *bar, int mode, int bits);
void g_colorbar_process_flags(COLORBAR *bar);

/* The module: by its place in the chooser, by the variable of its class, or an instance, which then
 * belongs to the bar. */
void g_colorbar_set_mode(COLORBAR *bar, int value);
void g_colorbar_set_module(COLORBAR *bar, CLASS **module_class);
void g_colorbar_set_module_inst(COLORBAR *bar, COLORBARMODULE *instance);

/* The tags of "setup", each with the values that follow it:
 *
 *     ZOLPA (bar, "setup") (CB_MIN_MAX, -1.0, 1.0, CB_MODULE, &CbmHsv, CB_END); */
enum {
    CB_END,
    CB_DISPLAY,            /* int */
    CB_BOX_MODE,           /* int */
    CB_BOX_MODE2,          /* the same */
    CB_RESOLUTION,         /* int */
    CB_TEXTURE_RESOLUTION, /* int */
    CB_ORIENTATION,        /* int */
    CB_POSITION,           /* 3 doubles */
    CB_SIZE,               /* double width, double height */
    CB_WIDTH,              /* double */
    CB_HEIGHT,             /* double */
    CB_DISPLAY_OPACITY,    /* double */
    CB_SUPERAREA,          /* double */
    CB_SUBAREA,            /* double */
    CB_LINE_START,         /* double */
    CB_LINE_DISTANCE,      /* double */
    CB_MIN_MAX,            /* 2 doubles */
    CB_MIN,                /* double */
    CB_MAX,                /* double */
    CB_MIN_MAX_COLOR,      /* 6 doubles */
    CB_MIN_COLOR,          /* 3 doubles */
    CB_MIN_OPACITY,        /* double */
    CB_MAX_COLOR,          /* 3 doubles */
    CB_MAX_OPACITY,        /* double */
    CB_ARROW_COLOR,        /* 3 doubles */
    CB_TEXT_COLOR,         /* 3 doubles */
    CB_LINE_COLOR,         /* 3 doubles */
    CB_LINE_OPACITY,       /* double */
    CB_BOX_COLOR,          /* 3 doubles */
    CB_ADD_MODULE,         /* CLASS ** */
    CB_ADD_MODULES,        /* CLASS ***, ending with NULL */
    CB_MODULE,             /* CLASS ** */
    CB_MODULE_INST,        /* COLORBARMODULE * */
    CB_FIX_MODULE,
    CB_FIX_MODULE_SETTINGS
};

/* Gives an item of the editor a user level, unless the resource user_level reaches it. */
void g_colorbar_item_set_user_level(struct ITEM *item, int level);

ZL_END_C
#endif
