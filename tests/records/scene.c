#include "record.h"

#include <zolpa/scene/scene.h>

FIELD(SUPROP, line_color)
FIELD(SUPROP, enable)
FIELD(SCENE, matrix)
FIELD(SCENE, suprop)
FIELD(CHAIN, flags)
