/* The widgets of the control window. */
#ifndef ZOLPA_WIDGETS_H
#define ZOLPA_WIDGETS_H

#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/icon_button.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/lists.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/texts.h"
#include "zolpa/widgets/vhdl.h"

#endif
