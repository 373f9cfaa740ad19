#include "record.h"

#include <zolpa/colorbar.h>

FIELD(CB_VALUE, label_pos)
FIELD(CB_TEXTURE_EXTENSION, fill)
FIELD(COLORBAR, hsv_offset)
FIELD(COLORBARMODULE, colorbar)
FIELD(CBM_DESCR, get_rgba)
FIELD(CBM_HANDLER, label)
