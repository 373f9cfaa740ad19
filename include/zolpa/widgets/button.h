/* Buttons: a click sends a method to a target. */
#ifndef ZOLPA_BUTTON_H
#define ZOLPA_BUTTON_H

#include "zolpa/manager/item.h"

ZL_BEGIN_C

#define BUTTON_FIELDS                                                                              \
    INTERACTIVE_FIELDS                                                                             \
    int state; /* 1 at rest, 0 while held down */                                                  \
    char *draw_method;

typedef struct BUTTON {
    BUTTON_FIELDS
} BUTTON;

ZL_DECLARE_CLASS(Button)
ZL_DECLARE_CLASS(Bigbutton)
ZL_DECLARE_CLASS(Step_Button)

ZL_END_C
#endif
