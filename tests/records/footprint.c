#include "record.h"

#include <zolpa/mesh3d/footprint.h>

FIELD(PRJ_ELEMENT, edge_number)
FIELD(PRJ_ANCESTOR, tag)
FIELD(PRJ_VERTEX, ancestor)
FIELD(PRJ_RESULT, polygon)
