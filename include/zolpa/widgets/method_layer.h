/* MethLayer: a small layer with a button for each of some methods. A click makes a display method
 * that of the manager, or sends any other to the button's target, and hides the layer.
 *
 *     METHLAYER *layer = ZOLPA (MethLayer, "new-instance") ("styles", mltDisplay);
 *     ZOLPA (layer, "add-button") ("tube-disp", "tubes"); */
#ifndef ZOLPA_WIDGETS_METHOD_LAYER_H
#define ZOLPA_WIDGETS_METHOD_LAYER_H

#include "zolpa/manager/item.h"

ZL_BEGIN_C

/* The methods that a layer takes: those that end with "-disp", with "-send", both, or any. */
enum { mltDisplay = 1, mltSend = 2, mltAny = 4 };

#define METHLAYER_FIELDS                                                                           \
    LAYER_FIELDS                                                                                   \
    int type;

typedef struct METHLAYER {
    METHLAYER_FIELDS
} METHLAYER;

ZL_DECLARE_CLASS(MethLayer)

ZL_END_C
#endif
