#include "record.h"

#include <zolpa/flow.h>

FIELD(MM_TRACE_INFO, position)
FIELD(FIELDLINE, end_code)
FIELD(MAGNET_LINE_INFO, previous_distance)
FIELD(MOVING_POINT, coordinates)
FIELD(MOVING_INFO, texture_width)
