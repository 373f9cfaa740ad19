#include "record.h"

#include <zolpa.h>

FIELD(GRAPHICDEVICE, dev_info)
FIELD(GRAPHICDEVICE, attribute_direct)
FIELD(GRAPHICDEVICE, noop)
FIELD(GRAPHICDEVICE, user_break)
FIELD(GRAPHICDEVICE, global_grid_patch)
FIELD(GRAPHICDEVICE, state)

FIELD(DEPTHCUE_TYPE, minimum)
FIELD(SUPROP_DEV, opacity)
FIELD(LIGHTSOURCE_DEV, color)
FIELD(LIGHTSOURCE_DEV, spot_cutoff)
FIELD(STEREO_DEV, automatic)
FIELD(OGL_CLIPPLANE, index)
