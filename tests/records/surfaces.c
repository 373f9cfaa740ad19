#include "record.h"

#include <zolpa/surfaces.h>

FIELD(DOMAIN_PARM, v_max)
FIELD(EXPLICIT, z_fun)
FIELD(WEIER_NODE, last_index)
FIELD(DEDEVEZ, node_save)
FIELD(CURVE_PARM, max)
FIELD(TIME_CURVE, z_fun)
FIELD(BUILD_POINT, ruler)
FIELD(BUILD_PART, bnd_spec)
FIELD(BUILD_PARM, parts)
FIELD(SURFACE_BUILD, build_parm)
