/* The manager: owns the control window and the graphic window, shows an object, and runs the main
 * loop "handle". */
#ifndef ZOLPA_MANAGER_MANAGER_H
#define ZOLPA_MANAGER_MANAGER_H

#include "zolpa/devices/graphicdev.h"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/manager/item.h"

ZL_BEGIN_C

/* The object on show stands on top of a stack; popping it brings the one below back. */
typedef struct INSTANCE_NODE INSTANCE_NODE;
struct INSTANCE_NODE {
    INSTANCE *object;
    INSTANCE_NODE *next;
    int kind; /* ' ', 'd', 'n' or 'c' */
};

/* A method that an object is sent whenever the object on show changes. */
typedef struct CROSS_NODE CROSS_NODE;
struct CROSS_NODE {
    CROSS_NODE *next;
    INSTANCE *object;
    char *method;
    int done; /* in the walk that is in progress */
};

/* The control panel that a display method attached while a frame was drawn. */
typedef struct HANDLE_NODE HANDLE_NODE;
struct HANDLE_NODE {
    const void *key; /* by convention the display function; NULL in the last node */
    int count;
    HANDLE_NODE *next;
    ITEM **items;
};

#define MANAGER_FIELDS                                                                             \
    INSTANCE_FIELDS                                                                                \
    LAYER *menu; /* the lowest layer of the stack, which fills the window */                       \
    GRAPHICDEVICE *graphic;                                                                        \
    CONTROLDEVICE *control;                                                                        \
    HANDLE_NODE *handles;                                                                          \
    INSTANCE_NODE *instances;                                                                      \
    INSTANCE *current;                                                                             \
    char *display_method;                                                                          \
    CROSS_NODE *cross;                                                                             \
    int cross_changed;                                                                             \
    int graphic_valid;   /* 0: the graphic window is to be drawn after this event */               \
    int graphic_enabled; /* 0: it is never drawn */                                                \
    int drawing;         /* a frame is being drawn */                                              \
    ITEM *mouse_active;  /* gets the pointer's events while a button is held */                    \
    ITEM *key_active;                                                                              \
    G_LIST *hotkeys;                                                                               \
    int ask_on_exit;                                                                               \
    int hidden_layers;                                                                             \
    double display_quality; /* 0 to 1; less while something is dragged and drawing is slow */      \
    int low_quality;                                                                               \
    int auto_quality;                                                                              \
    double min_frequency; /* frames per second that the quality is adjusted to */                  \
    double max_frequency;                                                                          \
    double quality_min;                                                                            \
    double quality_max;                                                                            \
    int user_level;                                                                                \
    G_LIST *display_objects; /* drawn after each frame */                                          \
    int display_switch_mode; /* a click chooses a button instead of using it */                    \
    int menu_changed;

typedef struct MANAGER {
    MANAGER_FIELDS
} MANAGER;

ZL_DECLARE_CLASS(Manager)

ZL_VARIABLE(int, g_ctl_handle_finish_button); /* "handle" runs until this is 0 */
ZL_VARIABLE(int, g_batch_mode); /* no window is opened; questions go to the terminal */

/* Gets what the user does in the graphic window. */
ZL_VARIABLE(GROUP *, gd_sphere);
/* Shows how many frames are drawn in a second; NULL without such a panel. */
ZL_VARIABLE(ITEM *, g_disp_freq_indicator);
ZL_VARIABLE(int, lightshowmode); /* the light sources are drawn after each frame, */
ZL_VARIABLE(int, g_default_cs_enable);
ZL_VARIABLE(INSTANCE *, g_default_coordsys); /* and this coordinate system when it is enabled */

/* The lights and the material that a graphic device starts with. */
int g_ctl_init_light(void);
int g_ctl_init_surf(void);

/* Draws the graphic window now. */
void g_ctl_draw_procedure(MANAGER *manager);
/* Draws one frame on the standard graphic device. */
void g_disp_instance_on_stddev(INSTANCE *object, const char *method, int clear, int finish,
                               MANAGER *manager);

/* Dispatches an event to the window that it belongs to, as the main loop does. */
void g_manager_dispatch_event(MANAGER *manager, CTL_EVENT *event);

/* Panels of display methods: an item that its method didn't register again while a frame was drawn
 * is removed. */
int mgr_disp_item_reset(void);
int mgr_disp_item_clean(MANAGER *manager);

/* Asks for the area of a layer to be drawn again, by whoever is seen there now. */
void mark_refresh(LAYER *layer);
void mark_move_refresh(LAYER *layer, double old_x, double old_y, double old_width,
                       double old_height);
void update_restore_layer(MANAGER *manager, int change);

/* Message boxes. The answer is the flag of the button that was pressed, 0 for none. */
enum { mbfYes = 1, mbfNo = 2, mbfCancel = 4, mbfOk = 8, mbfAbort = 16, mbfRecursive = 128 };

int g_msgbox(const char *title, const char *text, int flags);
int g_dialogbox(const char *title, GROUP *group, double width, double height, int flags);
void g_infobox(const char *title, const char *text);
void g_errorbox(const char *message, const char *file, int line, const char *expression);

/* Passed to "disable-menu" for a wait layer without switches. */
ZL_VARIABLE(int *const, g_empty_layer);

ZL_END_C
#endif
