/* The widgets of the control window. */
#ifndef ZOLPA_WIDGETS_H
#define ZOLPA_WIDGETS_H

#include "zolpa/bars.h"
#include "zolpa/button.h"
#include "zolpa/checkbox.h"
#include "zolpa/choices.h"
#include "zolpa/icon_button.h"
#include "zolpa/input.h"
#include "zolpa/lists.h"
#include "zolpa/new_item.h"
#include "zolpa/texts.h"
#include "zolpa/vhdl.h"

#endif
