/* Items that only show something: texts and coloured fields. */
#ifndef ZOLPA_TEXTS_H
#define ZOLPA_TEXTS_H

#include "zolpa/widgets/button.h"

ZL_BEGIN_C

/* Where a text stands in its rectangle: the sum of a horizontal and a vertical flag. */
enum { afCenter = 0, afTop = 1, afBottom = 2, afLeft = 4, afRight = 8 };

#define TEXTMESSAGE_FIELDS                                                                         \
    ITEM_FIELDS                                                                                    \
    char *text;                                                                                    \
    int horizontal; /* 0 centred, 1 right, 2 left */                                               \
    int vertical;   /* 0 centred, 1 top, 2 bottom */                                               \
    int border;     /* bfBorder for a pressed-in frame */

typedef struct TEXTMESSAGE {
    TEXTMESSAGE_FIELDS
} TEXTMESSAGE;

/* An older way to ask for a line of text; Input does it better. */
#define PROMPT_FIELDS                                                                              \
    BUTTON_FIELDS                                                                                  \
    char *display;    /* stands in front of what the user types */                                 \
    double region[4]; /* where he types: x, lower edge, width and height in the group; -1 unset */

typedef struct PROMPT {
    PROMPT_FIELDS
} PROMPT;

ZL_DECLARE_CLASS(Textmessage)
ZL_DECLARE_CLASS(StaticText)
ZL_DECLARE_CLASS(Rectangle)
ZL_DECLARE_CLASS(Prompt)

ZL_END_C
#endif
