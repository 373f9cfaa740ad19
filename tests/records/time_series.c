#include "record.h"

#include <zolpa.h>

FIELD(TIMESTEP, pre_step)
FIELD(TIMESTEP, post_object)
FIELD(TIMESCENE, time)
FIELD(TIMESCENE, sync)
