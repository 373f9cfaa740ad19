/* Widgets for a choice of one out of several: buttons that show the choice, buttons that exclude
 * each other, and pages. */
#ifndef ZOLPA_CHOICES_H
#define ZOLPA_CHOICES_H

#include "zolpa/widgets/button.h"
#include "zolpa/widgets/lists.h"

ZL_BEGIN_C

/* One of the choices of a button. An array of them ends with a NULL label. */
typedef struct BUTTON_LABEL {
    int value;
    const char *label;
} BUTTON_LABEL;

/* The value with which "add-label" takes the next free one. */
#define NEXT_FREE_VALUE 32000

/* Each click shows the next label. The target is sent its value and the button, and answers NULL to
 * refuse it. A ComboButton opens a list of all labels instead. */
#define CYCLE_BUTTON_FIELDS                                                                        \
    BUTTON_FIELDS                                                                                  \
    int selected; /* the index of the label on show */                                             \
    int count;                                                                                     \
    BUTTON_LABEL *labels; /* owned */

typedef struct CYCLE_BUTTON {
    CYCLE_BUTTON_FIELDS
} CYCLE_BUTTON;

/* The smallest value from 0 upwards that no label has. */
int g_cyclebutton_next_value(const CYCLE_BUTTON *button);

/* A group of buttons. The chosen one can't be clicked again until another one is. */
#define RADIO_FIELDS                                                                               \
    GROUP_FIELDS                                                                                   \
    BUTTON *current; /* or NULL */

typedef struct RADIO {
    RADIO_FIELDS
} RADIO;

/* Radio buttons that choose pages. The selector shows the page of its current button beside itself,
 * in the group that it stands in. The hidden ones end with the selector, unless somebody holds
 * them. */
#define SELECTOR_FIELDS                                                                            \
    RADIO_FIELDS                                                                                   \
    GROUP *page; /* the one on show, or NULL */

typedef struct SELECTOR {
    SELECTOR_FIELDS
} SELECTOR;

ZL_DECLARE_CLASS(Cycle_Button)
ZL_DECLARE_CLASS(ComboButton)
ZL_DECLARE_CLASS(ComboList)
ZL_DECLARE_CLASS(Radio)
ZL_DECLARE_CLASS(Selector)

ZL_END_C
#endif
