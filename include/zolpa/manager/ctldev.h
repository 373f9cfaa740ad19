/* The control device: the window in which all panels live, and the events that come from it.
 *
 * Coordinates are control units, with the origin at the upper left corner and y growing downwards.
 * Colours are indices into the device's table. */
#ifndef ZOLPA_CTLDEV_H
#define ZOLPA_CTLDEV_H

#include "zolpa/kernel/device.h"
#include "zolpa/manager/grect.h"

ZL_BEGIN_C

enum {
    BLACK_COLOR,
    RED_COLOR,
    GREEN_COLOR,
    YELLOW_COLOR,
    BLUE_COLOR,
    MAGENTA_COLOR,
    CYAN_COLOR,
    WHITE_COLOR,
    FOREGROUND_COLOR,
    BACKGROUND_COLOR,
    PRESSED_UPPER_COLOR,
    PRESSED_LOWER_COLOR,
    TEXT_COLOR,
    LINE_COLOR,
    LIGHT_ON_COLOR
};

enum {
    EV_NONE = 0,
    EV_PRESS = 1,
    EV_RELEASE = 2,
    EV_HELD = 4, /* a button is still held: repeated about 30 times a second */
    EV_MOTION = 8,
    EV_CHAR = 16,
    EV_CTLKEY = 32,
    EV_SPACEBALL = 128,
    EV_REFRESH = 256,
    EV_RESIZE = 512,
    EV_CLOSE = 1024 /* the user closes the window */
};

/* The mouse buttons, in an event's code and state, and the modifier keys in its state. */
enum {
    EV_BUTTON1 = 256,
    EV_BUTTON2 = 512,
    EV_BUTTON3 = 1024,
    EV_BUTTON4 = 2048,
    EV_BUTTON5 = 4096,
    EV_BUTTONS = 0x1f00,
    EV_SHIFT = 1,
    EV_LOCK = 2,
    EV_CONTROL = 4,
    EV_ALT = 8
};

/* The code of an EV_CTLKEY. */
enum {
    KEY_RETURN,
    KEY_ESCAPE,
    KEY_BACKSPACE,
    KEY_TAB,
    KEY_DELETE,
    KEY_HOME,
    KEY_LEFT,
    KEY_UP,
    KEY_RIGHT,
    KEY_DOWN,
    KEY_PAGE_UP,
    KEY_PAGE_DOWN,
    KEY_END,
    KEY_BEGIN,
    KEY_F1,
    KEY_F12 = KEY_F1 + 11
};

enum { EV_CONTROL_WINDOW = 1, EV_GRAPHIC_WINDOW = 2, EV_REPLAYED = 0x10000000 };

struct LAYER;

typedef struct CTL_EVENT {
    int type;
    int code;          /* the mouse button, the character or the special key */
    int state;         /* modifier keys and held buttons */
    double x, y;       /* the pointer; the corner of a region; the place of a window */
    double dx, dy;     /* the pointer's way since the last event; a size */
    GRECT_LIST *rects; /* what to redraw, or NULL when x, y, dx, dy tell it */
    int window;        /* the window, and whether the event is replayed */
    void *text;
    struct LAYER *layer; /* the layer under the pointer, found by the manager */
} CTL_EVENT;

/* What a control device can do. The operations work on the standard device.
 *
 * handle_events stores the next event. Without one it waits, or stores EV_NONE when wait is 0. It
 * answers 0 when no event will ever come, since the window is gone: loops must end then.
 *
 * attribute may tell the window's width and height in pixels, two ints, as G_RESOLUTION.
 *
 * read_string needs 257 bytes and answers 1 when the user cancelled. */
#define CONTROLDEVICE_FIELDS                                                                       \
    DEVICE_FIELDS                                                                                  \
    void *info; /* the state of the concrete device */                                             \
    void (*update)(void);                                                                          \
    int (*attribute)(int mode, int type, int *value);                                              \
    void (*clear)(void);                                                                           \
    void (*set_color)(int index);                                                                  \
    void (*set_rgb_color)(VEC3 * rgb);                                                             \
    void (*set_text_color)(int index);                                                             \
    int (*get_color)(int *index);                                                                  \
    void (*change_color)(int index, VEC3 *rgb);                                                    \
    void (*moveto)(double x, double y);                                                            \
    void (*drawto)(double x, double y);                                                            \
    void (*relative_drawto)(double dx, double dy);                                                 \
    void (*draw_string)(double x, double y, const char *text);                                     \
    void (*get_mouse)(double *x, double *y);                                                       \
    void (*fix_mouse)(double x, double xmin, double xmax, double y, double ymax, double ymin);     \
    void (*free_mouse)(void);                                                                      \
    void (*set_mouse)(double x, double y);                                                         \
    void (*rectangle)(double x0, double y0, double x1, double y1);                                 \
    void (*circle)(double x, double y, double radius);                                             \
    void (*reinit)(void);                                                                          \
    void (*get_control_size)(double *width, double *height);                                       \
    void (*wait)(double time);                                                                     \
    void (*clear_event_queue)(void);                                                               \
    void (*spaceball)(double *time, VEC3 *translation, VEC3 *rotation, int *button);               \
    int (*handle_events)(CTL_EVENT * event, int wait);                                             \
    int (*menu_button)(void);                                                                      \
    int (*read_string)(double x, double y, char *buffer, double width);                            \
    int (*middle_button)(void);                                                                    \
    int (*get_free_color_index)(void);                                                             \
    int *(*kind_of_clipping)(void);                                                                \
    void (*set_clip_rects)(GRECT_LIST * list);                                                     \
    double (*get_unit_per_pixel)(void);                                                            \
    double (*stringwidth)(const char *text);                                                       \
    double (*stringheight)(const char *text);                                                      \
    void (*copy_string)(const char *text);

typedef struct CONTROLDEVICE {
    CONTROLDEVICE_FIELDS
} CONTROLDEVICE;

ZL_DECLARE_CLASS(ControlDevice)
ZL_DECLARE_CLASS(ControlX11)

typedef void (*CONTROLDEVICE_UNSET)(CONTROLDEVICE *device);
void controldevice_define_stddev(CONTROLDEVICE *device, CONTROLDEVICE_UNSET unset);
void g_default_controldevice(CLASS **isa, const char **name);

ZL_END_C
#endif
