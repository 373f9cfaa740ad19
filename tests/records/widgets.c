#include "record.h"

#include <zolpa/widgets.h>

FIELD(BUTTON, draw_method)
FIELD(TEXTMESSAGE, border)
FIELD(PROMPT, region)
FIELD(VHDL, text_size)
FIELD(INPUT, default_value)
FIELD(INPUT, unchanged)
FIELD(CHECKBOX, mask)
FIELD(CHECKFIELD, dependencies)
FIELD(CYCLE_BUTTON, labels)
FIELD(SELECTOR, page)
FIELD(PURELIST, index)
FIELD(BAR1D, shown_value)
FIELD(SCROLLBAR, total_size)
FIELD(PURESCROLLBAR, thumb_fraction)
FIELD(RULERCONFIG, fix_max)
FIELD(XLIST, sorting_mode)
FIELD(BUTTON_DESCR, option)
FIELD(RULER_DESCR, option)
