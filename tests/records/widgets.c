#include "record.h"

#include <zolpa/widgets.h>

FIELD(BUTTON, draw_method)
FIELD(TEXTMESSAGE, border)
FIELD(PROMPT, region)
FIELD(VHDL, text_size)
