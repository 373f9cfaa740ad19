/* A clock shows how far a time has run, as a bar and as a dial. It is drawn in screen coordinates,
 * whatever the matrices of the device are. The project "clock" adds one to the scenes. */
#ifndef ZOLPA_SCENE_CLOCK_H
#define ZOLPA_SCENE_CLOCK_H

#include "zolpa/kernel/tree_object.h"

ZL_BEGIN_C

enum { CLOCK_BAR = 1, CLOCK_DIAL = 2, CLOCK_SYNC = 4 /* it follows "syncronize" */ };

#define CLOCK_FIELDS                                                                               \
    INSTANCE_FIELDS                                                                                \
    double time; /* is shown as a fraction of t_end - t_start */                                   \
    double t_start;                                                                                \
    double t_end;                                                                                  \
    int turns;    /* of the hand, over that range */                                               \
    int segments; /* of the dial; the table has one point more */                                  \
    int flags;                                                                                     \
    VEC3 position; /* the upper left corner of the bar */                                          \
    VEC3 centre;   /* of the dial */                                                               \
    VEC3 *table;   /* its rim, clockwise from twelve o'clock */                                    \
    double width;  /* of the bar */                                                                \
    double height;                                                                                 \
    double radius;                                                                                 \
    VEC3 color;

typedef struct CLOCK {
    CLOCK_FIELDS
} CLOCK;

ZL_DECLARE_CLASS(Clock)

/* A method body that a client may add to the class: puts the dial on the bar, as wide as that. */
void *clock_new_coords(void);

ZL_END_C
#endif
