// What the classes of buttons share: how they look, and what a completed click does.
#pragma once

#include "kernel/objects/upcast.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/button.h"

namespace zl
{

ZL_UPCAST(as_button, BUTTON, draw_method);

// Where a button's method goes: to its target, or to the object on show when it has none. NULL when
// there is neither.
INSTANCE *receiver_of(const BUTTON *button);

// Sunken while the button is held, flat when it can't be used.
Bevel bevel_of(const BUTTON *button, const Face &face);

// Sends the button its action with the event of the press, and updates its side effects. While the
// user chooses buttons for the display switches, the manager takes it instead.
void act(BUTTON *button, const CTL_EVENT &press);

} // namespace zl
