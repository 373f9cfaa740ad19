#include "record.h"

#include <zolpa/triang/algorithms.h>
#include <zolpa/triang/triang.h>

FIELD(TRIANG0D, z)
FIELD(TRIANG1D, z)
FIELD(TRIANG2D, max_number_of_elements)
FIELD(TRIANG2D, neighbour)
FIELD(TRIANG2D, borrowed)
FIELD(TRIANG3D, neighbour)
FIELD(TRIANG3D, borrowed)
FIELD(OPTI_PARAM, tolerance)
