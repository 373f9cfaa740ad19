/* The widgets of the control window. */
#ifndef ZOLPA_WIDGETS_H
#define ZOLPA_WIDGETS_H

#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/color_selectors.h"
#include "zolpa/widgets/family.h"
#include "zolpa/widgets/file_list.h"
#include "zolpa/widgets/function_bars.h"
#include "zolpa/widgets/icon_button.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/lists.h"
#include "zolpa/widgets/method_layer.h"
#include "zolpa/widgets/multi_ruler.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/pickers.h"
#include "zolpa/widgets/spline_editor.h"
#include "zolpa/widgets/texts.h"
#include "zolpa/widgets/values.h"
#include "zolpa/widgets/vhdl.h"

#endif
