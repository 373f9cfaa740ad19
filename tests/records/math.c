#include "record.h"

#include <zolpa/math.h>

FIELD(T_FUN, eval)
FIELD(SPLINE1D, degree)
FIELD(SPLINE1D, flags)
FIELD(BEZIER1D, ctl)
