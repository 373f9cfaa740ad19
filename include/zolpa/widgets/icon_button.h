/* Buttons that show a small drawing instead of a text. */
#ifndef ZOLPA_ICON_BUTTON_H
#define ZOLPA_ICON_BUTTON_H

#include "zolpa/manager/icon_description.h"
#include "zolpa/widgets/button.h"

ZL_BEGIN_C

/* Its drawings are shown while it is inactive, pressed and at rest. */
#define ICONBUTTON_FIELDS                                                                          \
    BUTTON_FIELDS                                                                                  \
    ICONDESCR icon;

typedef struct ICONBUTTON {
    ICONBUTTON_FIELDS
} ICONBUTTON;

ZL_DECLARE_CLASS(IconButton)

ZL_END_C
#endif
