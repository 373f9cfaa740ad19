// The texts at the vertices of one element, which may be smaller in the window than its texts.
#pragma once

#include <string>
#include <vector>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

namespace zl::display
{

struct TextAt {
    Vec3 position;
    std::string text;
};

// Moves those that would run into each other to lines of their own, and those that would be cut off
// into the window.
void write_apart(GRAPHICDEVICE *dev, std::vector<TextAt> texts);

} // namespace zl::display
