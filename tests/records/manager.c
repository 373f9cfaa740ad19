#include "record.h"

#include <zolpa/manager/manager.h>

FIELD(MANAGER, display_quality)
FIELD(MANAGER, menu_changed)
FIELD(INSTANCE_NODE, kind)
FIELD(CROSS_NODE, done)
FIELD(HANDLE_NODE, items)
