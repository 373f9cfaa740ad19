#include "record.h"

#include <zolpa/surfaces.h>

FIELD(DOMAIN_PARM, v_max)
FIELD(EXPLICIT, z_fun)
FIELD(WEIER_NODE, last_index)
FIELD(DEDEVEZ, node_save)
