#include "record.h"

#include <zolpa/colorbar.h>

FIELD(CB_VALUE, label_pos)
FIELD(CB_TEXTURE_EXTENSION, fill)
FIELD(COLORBAR, hsv_offset)
FIELD(COLORBARMODULE, colorbar)
FIELD(CBM_DESCR, get_rgba)
FIELD(CBM_HANDLER, label)
FIELD(CBM1C, opacity)
FIELD(CBM2CI, max_opacity)
FIELD(ICOLOR, opacity)
FIELD(CBMXCI, interactives)
FIELD(CBMHSV, value)
FIELD(CBMHSVOLD, value)
FIELD(CBM_AREA, item)
FIELD(CBMPART, interactives)
FIELD(CBMPARTN, interactives)
