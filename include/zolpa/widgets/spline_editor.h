/* Editing a Spline1d with the mouse. */
#ifndef ZOLPA_WIDGETS_SPLINE_EDITOR_H
#define ZOLPA_WIDGETS_SPLINE_EDITOR_H

#include "zolpa/manager/item.h"
#include "zolpa/math/spline.h"

ZL_BEGIN_C

/* What is selected at a node: the node itself, or the handle of its slope to the right or left. */
enum { SE_NODE = 13, SE_TANG_OUT = 23, SE_TANG_IN = 24 };
/* The state: nothing is selected, something is, or the window is being moved. */
enum { SE_IDLE = 0, SE_ACTIVE = 12, SE_SHIFT = 23 };
/* The bits of the mode. */
enum { SE_FIX_X = 1, SE_FIX_Y = 2, SE_LINEAR = 4, SE_SHOW_NODES = 8 };

/* The item that shows the curve. A window of the curve's plane is mapped onto a box inside it. */
#define PURESPLINEEDITOR_FIELDS                                                                    \
    INTERACTIVE_FIELDS                                                                             \
    double edit_x, edit_y; /* the selected node, or the direction of the selected handle */        \
    double xmin, xmax, ymin, ymax; /* the box in control units; ymin is its lower edge */          \
    double umin, umax, bmin, bmax; /* the window */                                                \
    double pick_radius;            /* in pixels */                                                 \
    int discr;                     /* lines for a segment of the curve, before zooming */          \
    double unit_per_pixel;                                                                         \
    double node_size;   /* half the side of a node, in pixels */                                   \
    double tang_length; /* of a handle, in pixels */                                               \
    SPLINE1D *spline;   /* the editor holds a reference */                                         \
    int active_index;                                                                              \
    int active_kind;                                                                               \
    int state;                                                                                     \
    int window_outdated; /* it is fitted to the curve before it is used again */                   \
    int mode;                                                                                      \
    double zoom;                                                                                   \
    double zoom_request;                                                                           \
    VEC2 shown_edit; /* edit_x and edit_y as the editor left them: others were typed */

typedef struct PURESPLINEEDITOR {
    PURESPLINEEDITOR_FIELDS
} PURESPLINEEDITOR;

/* The whole panel. It performs its action when the user has changed the curve. */
#define SPLINE_EDITOR_FIELDS                                                                       \
    GROUP_FIELDS                                                                                   \
    PURESPLINEEDITOR *pure;                                                                        \
    size_t reported; /* a hash of the curve that the client knows of */

typedef struct SPLINE_EDITOR {
    SPLINE_EDITOR_FIELDS
} SPLINE_EDITOR;

ZL_DECLARE_CLASS(PureSplineEditor)
ZL_DECLARE_CLASS(Spline_Editor)

/* An editor that all callers share. */
SPLINE_EDITOR *spline_editor_get_std(void);

ZL_END_C
#endif
