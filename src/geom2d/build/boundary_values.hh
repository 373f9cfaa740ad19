// The button that chooses a value for boundary edges.
#pragma once

#include "zolpa/geom2d/boundary_values.h"

namespace zl::geom2d
{

// g_set_bnd_button, which is made for whoever needs it first. NULL has been reported.
CYCLE_BUTTON *boundary_value_button();

} // namespace zl::geom2d
