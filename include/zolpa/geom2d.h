/* Discrete surfaces with their boundary curves and parameter lines. */
#ifndef ZOLPA_GEOM2D_H
#define ZOLPA_GEOM2D_H

#include "zolpa/geom2d/areas.h"
#include "zolpa/geom2d/boundary_values.h"
#include "zolpa/geom2d/curves.h"
#include "zolpa/geom2d/editing.h"
#include "zolpa/geom2d/geom2d.h"
#include "zolpa/geom2d/surface.h"
#include "zolpa/geom2d/symmetry.h"

#endif
