#include "record.h"

#include <zolpa/scene.h>

FIELD(SUPROP, line_color)
FIELD(SUPROP, enable)
FIELD(SCENE, matrix)
FIELD(SCENE, suprop)
FIELD(CHAIN, flags)
FIELD(TIME_PARM, double_parm)
FIELD(TIME_OBJECT, tree)
FIELD(MULTIDISP_PARAM, dist_y)
