#include "record.h"

#include <zolpa/geom2d.h>

FIELD(GEOM2D, flag)
FIELD(GEOM2D, ver)
FIELD(BND_CURVE, restriction_data)
FIELD(CONS, flags)
FIELD(G2PERIOD, period)
FIELD(G2PERIODS, periods)
FIELD(SURFACE, model)
FIELD(SURFACE, reflection)
FIELD(REFLECTION_CONTROL, orientation)
