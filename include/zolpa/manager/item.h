/* Items: what occupies a rectangle of the control window.
 *
 * An item's position is its left and lower edge: it covers x .. x + width and y - height .. y in
 * its group's coordinates. Items never draw by themselves: they ask for it with "set-refresh". */
#ifndef ZOLPA_ITEM_H
#define ZOLPA_ITEM_H

#include "zolpa/kernel/list.h"
#include "zolpa/manager/ctldev.h"

ZL_BEGIN_C

struct GROUP;
struct MANAGER;

/* What an item may ask for instead of a size or a position. */
#define MENU_MAX_SIZE      (-100.0)
#define MENU_AUTO_POSITION (-100.0)

/* Where an item without a position goes. The first two are for layers only. */
enum {
    mfMouseRelative,
    mfCreatorRelative,
    mfNorthWest, /* topmost first, then leftmost */
    mfNorthEast,
    mfEastNorth,
    mfEastSouth,
    mfSouthEast,
    mfSouthWest,
    mfWestSouth,
    mfWestNorth
};

enum { ITEM_RELATIVE_WIDTH = 1, ITEM_RELATIVE_HEIGHT = 2, ITEM_PLACED = 4 };

/* The colour index of an item that has a colour of its own. */
#define RGB_COLOR 12078081

#define ITEM_FIELDS                                                                                \
    INSTANCE_FIELDS                                                                                \
    struct ITEM *next_item; /* the next member of the group */                                     \
    struct GROUP *group;    /* NULL for a layer */                                                 \
    VEC2 pref_size;         /* what the item asks for, */                                          \
    VEC2 pref_pos;                                                                                 \
    VEC2 constr_pos; /* and what the layout grants: -1 no place, -100 not placed yet */            \
    VEC2 constr_size;                                                                              \
    int refresh; /* to be drawn again */                                                           \
    int item_flags;                                                                                \
    int fill_mode;                                                                                 \
    VEC3 color;                                                                                    \
    int color_index;                                                                               \
    int textcolor_index;                                                                           \
    char *add_action;    /* sent to the item when it enters a visible group, */                    \
    char *remove_action; /* and when it leaves it */                                               \
    char *help_text;                                                                               \
    int user_level;

typedef struct ITEM {
    ITEM_FIELDS
} ITEM;

typedef struct ITEM_LIST ITEM_LIST;
struct ITEM_LIST {
    ITEM_LIST *next;
    ITEM *item;
};

typedef struct LAYER_LIST LAYER_LIST;
struct LAYER_LIST {
    struct LAYER *layer;
    LAYER_LIST *next;
};

enum { ACTIVE = 1, INACTIVE = 2 };

/* Whether the graphic window is drawn again after an action. */
enum { rfOff, rfOn, rfDisplist };

/* What a click with another mouse button, or with modifier keys held, sends to the target. */
typedef struct EXTRA_METHOD {
    int buttons;
    int modifiers;
    char *method;
    int redraw_flag;
} EXTRA_METHOD;

/* An item that reacts to the user. */
#define INTERACTIVE_FIELDS                                                                         \
    ITEM_FIELDS                                                                                    \
    ITEM_LIST *side_effects;     /* items that are updated after this one acted */                 \
    char *action;                /* sent to the item itself when it is used; */                    \
    char *method;                /* "default-action" sends this one to the target */               \
    int state_mask;              /* the modifier keys that ask for another method */               \
    struct G_LIST *more_methods; /* EXTRA_METHOD, by mouse button and modifier keys */             \
    INSTANCE *target;            /* NULL stands for the item itself */                             \
    char *label;                                                                                   \
    LAYER_LIST *layers; /* the layers that this item opened */                                     \
    int active;         /* ACTIVE or INACTIVE */                                                   \
    int redraw_flag;    /* whether the graphic window is drawn again after the action */

typedef struct INTERACTIVE {
    INTERACTIVE_FIELDS
} INTERACTIVE;

typedef struct GROUP_LIST GROUP_LIST;
struct GROUP_LIST {
    GROUP_LIST *next;
    struct GROUP *group;
};

typedef struct REPLACED_LIST REPLACED_LIST;
struct REPLACED_LIST {
    REPLACED_LIST *next;
    ITEM *item;
    struct GROUP *group;
};

enum { bfNoBorder, bfBorder, bfTitle };

/* An item that lays out other items inside its own rectangle. */
#define GROUP_FIELDS                                                                               \
    INTERACTIVE_FIELDS                                                                             \
    struct MANAGER *manager; /* of an outermost group */                                           \
    ITEM *first_item;                                                                              \
    ITEM *dirty;              /* the one member to be drawn, or the group itself for several */    \
    GROUP_LIST *replacements; /* groups that take members which don't fit here */                  \
    GROUP_LIST *replaced_by;  /* groups that this one takes members from */                        \
    REPLACED_LIST *replaced_items;                                                                 \
    GRECT_LIST *free_place;                                                                        \
    int border;                                                                                    \
    int bg_color_index;

typedef struct GROUP {
    GROUP_FIELDS
} GROUP;

enum {
    LAYER_FIXED_WIDTH = 1,
    LAYER_FIXED_HEIGHT = 2,
    LAYER_FIXED_POSITION = 4,
    LAYER_ON_TOP = 8,
    LAYER_OUT_OF_SIGHT = 16,
    LAYER_ALWAYS_VISIBLE = 32,
    LAYER_SHAPED = 64
};

/* A window inside the control window. The manager stacks them. */
#define LAYER_FIELDS                                                                               \
    GROUP_FIELDS                                                                                   \
    struct LAYER *below;                                                                           \
    struct LAYER *above;                                                                           \
    INTERACTIVE *creator;                                                                          \
    int user_placement; /* the next "add-layer" places it by its fill mode */                      \
    int layer_flags;                                                                               \
    VEC2 saved_size; /* while the layer is minimized */                                            \
    GROUP *head;     /* the title bar, which is no member */

typedef struct LAYER {
    LAYER_FIELDS
} LAYER;

enum { LINE_FLAT, LINE_ELEVATED };

#define LINE_FIELDS                                                                                \
    ITEM_FIELDS                                                                                    \
    int line_type;

typedef struct LINE {
    LINE_FIELDS
} LINE;

ZL_DECLARE_CLASS(Item)
ZL_DECLARE_CLASS(Interactive)
ZL_DECLARE_CLASS(Group)
ZL_DECLARE_CLASS(Layer)
ZL_DECLARE_CLASS(Line)

/* Colours of items: only to be called while the item is drawn. */
int g_item_realize_color(ITEM *item);
int g_item_realize_color_from_vec(int index, VEC3 *rgb, ITEM *item);
void *g_item_free_color(VEC3 *key);
void g_item_free_all_colors(void);
int g_item_get_background_color_index(const ITEM *item);

/* Sends the item a drawing method for every part of it that no layer above covers. */
void g_item_clip_draw(ITEM *item, const char *method);

/* What g_get_clip_rects answers for an item that is not covered at all. */
ZL_VARIABLE(GRECT_LIST, no_clipping_needed);
GRECT_LIST *g_get_clip_rects(CONTROLDEVICE *device, ITEM *item, int kind, GRECT_LIST *list);

/* Geometry. A rectangle is passed as left, bottom, right, top, where bottom is the larger y.
 * The functions answer the outermost group when it is a layer. state is INACTIVE when the item or a
 * group around it is. */
LAYER *g_get_abs_pos(ITEM *item, double *left, double *bottom, double *right, double *top,
                     int *state);
LAYER *g_get_offset(ITEM *item, double *x, double *y, int *state);
int g_is_inside_event(ITEM *item, const CTL_EVENT *event);
int g_get_intersect_of_item_with_rect(ITEM *item, double left, double bottom, double right,
                                      double top, double *l, double *b, double *r, double *t);
int g_get_items_intersect(ITEM *a, ITEM *b, double *l, double *bottom, double *r, double *t);
int g_get_rects_intersect(double l1, double b1, double r1, double t1, double l2, double b2,
                          double r2, double t2, double *l, double *b, double *r, double *t);
void g_group_get_border_diff(const GROUP *group, double *x, double *y, double *z);
int g_has_to_be_drawn(const ITEM *item);
int g_user_level_match(ITEM *item, struct MANAGER *manager);
INSTANCE *g_get_creator(ITEM *item);
void g_hide_layer(ITEM *item);
int g_layer_is_visible(LAYER *layer);
int g_layer_is_shaped(const LAYER *layer);
int g_strcmpr(const char *a, const char *b);

/* Drawing. u is the size of a pixel in control units. */
void g_filled_rect(CONTROLDEVICE *device, int color, double left, double bottom, double right,
                   double top);
void g_3d_rect_single_line(CONTROLDEVICE *device, int upper, int lower, double left, double bottom,
                           double right, double top);
void g_3d_rect(CONTROLDEVICE *device, double u, int upper, int lower, double left, double bottom,
               double right, double top);
void g_filled_3d_rect(CONTROLDEVICE *device, double u, int fill, int upper, int lower, double left,
                      double bottom, double right, double top);
void g_standard_border(CONTROLDEVICE *device, double u, int inner_upper, int inner_lower, int outer,
                       double left, double bottom, double right, double top);
void g_button(CONTROLDEVICE *device, double u, const char *label, int fill, int inner_upper,
              int inner_lower, int outer, double left, double bottom, double right, double top);

/* horizontal: 0 centred, 1 right, else left. vertical: 0 spread evenly, 2 bottom, else top. */
void g_print_label(CONTROLDEVICE *device, double u, const char *text, int horizontal, int vertical,
                   double left, double bottom, double right, double top);
char *g_format_string(CONTROLDEVICE *device, double unused, double width, const char *text);
const char *g_format_string_line(CONTROLDEVICE *device, double unused, double width,
                                 const char **cursor, char *buffer, unsigned size);

ZL_END_C
#endif
