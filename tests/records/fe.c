#include "record.h"

#include <zolpa/fe/functions.h>

FIELD(FE2D, f)
FIELD(FE2D, data)
FIELD(FE3D, data)
