// What both window devices do to have their picture read back: they give the window a known size
// and place, and put it back in the end.
#pragma once

#include "devices/common/x_display.hh"
#include "zolpa/devices/readdisplay.h"

namespace zl
{

// Measures the window, and what of it fits on the screen.
void measure_for_reading(Display *display, Window window, READDISPLAY_INFO &info);
// The window gets the size of one piece with its border. Pieces become smaller when the window
// manager does not allow it.
void begin_reading(Display *display, Window window, READDISPLAY_INFO &info);
void end_reading(Display *display, Window window, const READDISPLAY_INFO &info);

// Between the two. The window may show a tile of a larger picture then, into which texts reach from
// outside: they must not be left out.
extern bool is_reading_back;

} // namespace zl
