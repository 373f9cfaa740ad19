#include "record.h"

#include <zolpa/widgets/icon_button.h>

FIELD(ITEM, constr_size)
FIELD(ITEM, color)
FIELD(ITEM, user_level)
FIELD(INTERACTIVE, redraw_flag)
FIELD(EXTRA_METHOD, redraw_flag)
FIELD(GROUP, bg_color_index)
FIELD(LAYER, saved_size)
FIELD(LAYER, head)
FIELD(LINE, line_type)
FIELD(ICONDESCR, slots)
FIELD(ICON_OP, y)
FIELD(ICONBUTTON, icon)
