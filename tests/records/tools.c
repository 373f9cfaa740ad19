#include "record.h"

#include <zolpa.h>

FIELD(CLOCK, color)
FIELD(COORDSYS, text_offset)
FIELD(DAT, usr_func_count)
FIELD(DSO_INFO, user_version)
FIELD(HELP_LAYER, texts)
FIELD(CONTROLPS, write_header)
FIELD(INSTANCEFINDER, chooser)
FIELD(INODEEDITOR, connection_chooser)
FIELD(BNDMESH2D, client_functions)
FIELD(FLOATDATA, values)
FIELD(FUNCTINFO, f)
FIELD(STREAKLINE, max_steps)
FIELD(PARCLOUD, parameter)
FIELD(ORBIT, arc)
