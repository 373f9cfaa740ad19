// Making clouds.
#pragma once

#include "zolpa/scene/tracks.h"

namespace zl::tracks
{

// A Cloud or Parcloud of the points of a polygon or triangulation; NULL without memory.
CLOUD *new_cloud(CLASS *isa, const TRIANG1D *points);

} // namespace zl::tracks
