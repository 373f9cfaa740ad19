#include "record.h"

#include <zolpa/widgets.h>

FIELD(BUTTON, draw_method)
FIELD(TEXTMESSAGE, border)
FIELD(PROMPT, region)
FIELD(VHDL, text_size)
FIELD(CHECKBOX, mask)
FIELD(CHECKFIELD, dependencies)
FIELD(CYCLE_BUTTON, labels)
FIELD(SELECTOR, page)
FIELD(PURELIST, row_height)
