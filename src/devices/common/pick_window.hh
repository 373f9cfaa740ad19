// Waiting for the user to point at something in the window of a graphic device.
#pragma once

#include <X11/Xlib.h>

namespace zl
{

// Waits for a key or a mouse button in the window. Stores the position, from -1 to 1 with y growing
// upwards, and the code of picking.h. Answers an int that holds the code, or 0 when the pointer was
// outside the window. The devices' "get-pick-pos" call it.
int *wait_for_pick(Display *display, Window window, double *x, double *y, int *code);

// Called whenever an event has come that is no pick. The control window is drawn then where it was
// uncovered, since it may tell the user what to do. Answers whether there was anything to do.
extern bool (*serve_while_picking)();

} // namespace zl
