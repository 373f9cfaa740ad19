#include "record.h"

#include <zolpa/fe.h>

FIELD(FE2D, f)
FIELD(FE2D, data)
FIELD(FE3D, data)
FIELD(BND_FUNCTION, data)
FIELD(REFINE2D, vertex_level)
FIELD(REFINE3D, face_edge)
FIELD(ADAPT2D, move_point)
FIELD(ADAPT3D, move_point)
FIELD(REFMAP, gradient)
FIELD(CLIP_SECTION, mode)
FIELD(CLIP_ISOLINE_SCALE, max)
FIELD(CLIP_VECT_SCALE, length)
FIELD(LEVEL_POLY, coord)
