// Curved arrows: a tube along a polyline, with a dome at its tail and a cone at its head.
#pragma once

#include <span>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

namespace zl
{

// The head begins at the last point; it is twice as wide as the tube, and as long as the tube is
// thick. With fewer than two sides only the polyline is drawn. A path that never gets
// `shortest_step` away from its start is reported, and not drawn.
void render_arrow(std::span<const Vec3> path, int sides, double radius, GRAPHICDEVICE *dev,
                  double shortest_step = 1e-14);

} // namespace zl
