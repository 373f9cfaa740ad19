/* The classes of the project "help", which exist once it has been used. */
#ifndef ZOLPA_PROJECTS_HELP_H
#define ZOLPA_PROJECTS_HELP_H

#include "zolpa/manager/item.h"

ZL_BEGIN_C

/* The viewer that shows every help text, and remembers those that it has shown. */
#define HELP_LAYER_FIELDS                                                                          \
    LAYER_FIELDS                                                                                   \
    const char *text; /* in view; one of `texts` */                                                \
    int scroll;       /* the first line in view, from 0 */                                         \
    int line_count;                                                                                \
    int visible_lines;                                                                             \
    int history_position;                                                                          \
    G_LIST *history; /* its current entry is in view */                                            \
    G_LIST *texts;   /* one copy of each text and title */

typedef struct HELP_LAYER {
    HELP_LAYER_FIELDS
} HELP_LAYER;

ZL_VARIABLE(CLASS *, Help_Layer);
ZL_VARIABLE(CLASS *, Help_Scan_Button);
ZL_VARIABLE(CLASS *, Help_Text);

ZL_END_C
#endif
