// What the files of the project "build" share.
#pragma once

#include <span>

#include "geom2d/build/grids.hh"
#include "projects/new_object.hh"
#include "surfaces/explicit/explicit.hh"
#include "zolpa/surfaces/build.h"

namespace zl::build
{

// Whether there are points and parts, all complete, with cells, and not too many. Clients fill the
// records, and a file may have ended in the middle: the rest may be used after this has been asked.
bool is_usable(const BUILD_PARM *parm);

inline parametric::Shape shape_of(const BUILD_PART &part)
{
    const parametric::Axis u = {part.ulines, part.usub + 1};
    if (part.num_of_vertices == 3) return {u, u, true};
    return {u, {part.vlines, part.vsub + 1}, false};
}

// Gives the grid of a part its parameter lines, if it has been computed.
void assign_lines(GEOM2D *grid, const BUILD_PART &part);

} // namespace zl::build
