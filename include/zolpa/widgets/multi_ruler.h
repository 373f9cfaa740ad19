/* Rulers that show several variables as marks on one axis. One of them is the active variable: an
 * ordinary ruler below the axis shows its value.
 *
 *     MR_INTERFACE level = {"level", MRV_USUAL, &value, dfDouble, NULL, NULL, NULL};
 *     MULTIRULER *ruler = ZOLPA (MultiRuler, "new-instance") ("levels");
 *     ZOLPA (ruler, "add-variable") (&id, &level);
 *
 * The client is sent a method with two arguments: a code (MR_ACTIVATED ...) and a pointer to the
 * identifier of the variable. In a MultiEditor the user also creates and deletes variables. */
#ifndef ZOLPA_WIDGETS_MULTI_RULER_H
#define ZOLPA_WIDGETS_MULTI_RULER_H

#include "zolpa/widgets/family.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/lists.h"

ZL_BEGIN_C

/* ---- the axis that is drawn. It knows numbers, but no variables. ---- */

/* What is drawn, and what the user may do. */
enum {
    PMR_DRAW_MARKS = 0x1,
    PMR_CLICK_FOCUSES = 0x2,
    PMR_CLICK_CREATES = 0x4,
    PMR_CLICK_REMOVES = 0x8,
    PMR_CLICK_MOVES = 0x10, /* a click beside the marks brings the focused one there */
    PMR_DRAW_SCALE = 0x20,
    PMR_LABEL_TICKS = 0x40,
    PMR_DRAW_LABEL = 0x80
};

/* The flags of a value. The axis keeps the first two itself. */
enum {
    PMRV_FOCUSED = 0x1,
    PMRV_VISIBLE = 0x2,
    PMRV_DRAWABLE = 0x4,
    PMRV_FOCUSABLE = 0x8,
    PMRV_UNFOCUSABLE = 0x10,
    PMRV_REMOVABLE = 0x20,
    PMRV_CHANGABLE = 0x40,
    PMRV_MANAGED = 0x80 /* belongs to a variable of a MultiRuler */
};

/* What the user did. The target is sent these bits and a PMR_MSG, or NULL. */
enum {
    PMR_CREATED = 0x1,
    PMR_FOCUSED = 0x2,
    PMR_CHANGED = 0x4,
    PMR_REMOVED = 0x8,
    PMR_UNFOCUSED = 0x10,
    PMR_ZOOMED = 0x20,
    PMR_MOVED = 0x40,
    PMR_MODE_SWITCHED = 0x80,
    PMR_POINTER_MOVED = 0x100
};

typedef struct PMR_MSG {
    int id;
    double value;
} PMR_MSG;

/* In the first the mouse moves marks, in the second the axis. */
enum { PMR_VALUE_MODE, PMR_SCALE_MODE };

/* Ticks stand at tick_offset + k * tick_step. */
typedef struct PMR_SCALE {
    int reserved;
    double tick_offset;
    double tick_step;
    int label_distance; /* at least so many ticks from one label to the next */
    char *label_format;
} PMR_SCALE;

typedef struct PMRV_DESCR {
    int id;
    double value;
    double position; /* 0 at the lower end of the visible area, 1 at the upper one */
    VEC3 color;
    int flags;
} PMRV_DESCR;

#define PUREMULTIRULER_FIELDS                                                                      \
    INTERACTIVE_FIELDS                                                                             \
    int flags;                                                                                     \
    double visarea[2]; /* the ends of the visible area */                                          \
    PMR_SCALE *scale;                                                                              \
    int mode;                                                                                      \
    FAM *values; /* PMRV_DESCR */                                                                  \
    PMRV_DESCR *focused;                                                                           \
    int default_flags; /* of new values */

typedef struct PUREMULTIRULER {
    PUREMULTIRULER_FIELDS
} PUREMULTIRULER;

/* ---- variables ---- */

enum {
    MRV_DRAWABLE = 0x1,
    MRV_ACTIVATABLE = 0x2,
    MRV_DEACTIVATABLE = 0x4,
    MRV_CHANGABLE = 0x8,
    MRV_REMOVABLE = 0x10,
    MRV_RENAMABLE = 0x20,
    MRV_GLOBAL_RCFG = 0x40,    /* the value ruler gets the configuration of the MultiRuler, */
    MRV_LOCAL_RCFG = 0x80,     /* or that of the variable, whose range then limits the value */
    MRV_FIX_RCFG = 0x100,      /* what the user changes in that configuration is not kept */
    MRV_LOCAL_METHOD = 0x200,  /* messages go to the target of the variable, */
    MRV_GLOBAL_METHOD = 0x400, /* and to that of the MultiRuler */
    MRV_USUAL = 0x43f          /* everything is allowed, and the target of the ruler is told */
};

/* The codes of the messages. */
enum { MR_ACTIVATED = 1, MR_DEACTIVATED = 2, MR_CHANGED = 4, MR_CREATED = 8, MR_DELETED = 16 };

/* The mode of "change-flags" and its kin. */
enum { MR_SET_BITS = 1, MR_CLEAR_BITS = 2, MR_TOGGLE_BITS = 3 };

/* How the client describes a variable. An array of them ends with a NULL value. */
typedef struct MR_INTERFACE {
    const char *name; /* or NULL */
    int flags;
    void *value;
    int declaration_format;
    INSTANCE *notify_target; /* NULL stands for the ruler */
    const char *notify_method;
    const RULERCONFIG *config; /* or NULL */
} MR_INTERFACE;

/* The ruler's record of a variable. It owns everything but the target. */
typedef struct MR_DESCR {
    char *name;
    int id;
    int pmr_id; /* of its mark */
    VHDL *vhdl;
    int flags;
    double (*inv_eval_fn)(double); /* kept for subclasses */
    double (*eval_fn)(double);
    INSTANCE *notify_target;
    char *notify_method;
    RULERCONFIG *config;
    INPUT_VALUE *storage; /* the variable itself, when an editor made it */
} MR_DESCR;

/* The flags of the ruler. */
enum {
    MR_FOLLOW_FOCUS = 0x1, /* the visible area moves when the active variable is outside */
    MR_CENTER_FOCUS = 0x2, /* the active variable stays in its middle */
    MR_CLAMP = 0x40        /* values stay in the range of the ruler's configuration */
};

/* The visible area is config->scale / zoom wide, around config->offset + position. */
#define MULTIRULER_FIELDS                                                                          \
    GROUP_FIELDS                                                                                   \
    FAM *family; /* MR_DESCR */                                                                    \
    MR_DESCR *active_variable;                                                                     \
    int message_id; /* what the messages point to */                                               \
    PUREMULTIRULER *pure;                                                                          \
    int flags;                                                                                     \
    GROUP *values_group;                                                                           \
    GROUP *general_group;                                                                          \
    GROUP *zoom_group;                                                                             \
    BAR1D *position_ruler;                                                                         \
    BAR1D *value_ruler;                                                                            \
    XLIST *value_list; /* this list and the layers are made when they are first opened */          \
    LAYER *value_list_layer;                                                                       \
    LAYER *config_layer;                                                                           \
    double zoom;                                                                                   \
    double position;                                                                               \
    RULERCONFIG *config;

typedef struct MULTIRULER {
    MULTIRULER_FIELDS
} MULTIRULER;

/* What the variables are like that the user creates. */
typedef struct ME_CONSTRUCTOR {
    const char *name; /* used when the editor has the flag MR_CENTER_FOCUS */
    int declaration_format;
    int flags;
    double (*inv_eval_fn)(double);
    double (*eval_fn)(double);
    INSTANCE *notify_target;
    const char *notify_method;
} ME_CONSTRUCTOR;

#define MULTIEDITOR_FIELDS                                                                         \
    MULTIRULER_FIELDS                                                                              \
    INPUT *name_field;                                                                             \
    BUTTON *delete_button;                                                                         \
    char name_buffer[256];                                                                         \
    const ME_CONSTRUCTOR *constructor; /* not owned */

typedef struct MULTIEDITOR {
    MULTIEDITOR_FIELDS
} MULTIEDITOR;

ZL_DECLARE_CLASS(PureMultiRuler)
ZL_DECLARE_CLASS(MultiRuler)
ZL_DECLARE_CLASS(MultiEditor)

/* For subclasses. */
MR_DESCR *g_mr_descr_new(void);
void g_mr_descr_free(MR_DESCR *variable);
void g_mr_descr_print(const MR_DESCR *variable); /* on the standard error stream */
MR_DESCR *g_mr_descr_get_by_pmr(const MULTIRULER *ruler, int pmr_id);
void g_mr_descr_set_pmr_flags(MULTIRULER *ruler, const MR_DESCR *variable);
void g_mr_set_labels(MULTIRULER *ruler, const char *name);
void g_mr_set_rulerconfig(MULTIRULER *ruler, const MR_DESCR *variable);
/* A record as the editor's constructor describes it, without identifiers. NULL on failure. */
MR_DESCR *g_me_descr_derive(MULTIEDITOR *editor);

ZL_END_C
#endif
