#include "record.h"

#include <zolpa/manager/ctldev.h>

FIELD(CONTROLDEVICE, info)
FIELD(CONTROLDEVICE, copy_string)

FIELD(CTL_EVENT, x)
FIELD(CTL_EVENT, window)
FIELD(CTL_EVENT, layer)

FIELD(GRECT_LIST, mark)
