// For tests without a manager: as if one drew a frame, until the end of the scope. Only then can
// the user interrupt a display.
#pragma once

#include <utility>

#include "manager/standard.hh"

namespace zl::test
{

class DrawingFrame
{
public:
    DrawingFrame() { manager.drawing = 1; }
    ~DrawingFrame() { standard_manager = before; }

private:
    MANAGER manager = {};
    MANAGER *const before = std::exchange(standard_manager, &manager);
};

} // namespace zl::test
