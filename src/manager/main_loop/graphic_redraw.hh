// When the graphic window is drawn.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// Draws the graphic window when somebody asked for it. While something is dragged (adapt), the
// display quality follows the time that drawing takes; afterwards a whole frame follows.
void draw_after_event(MANAGER *manager, bool adapt);

// Draws it also when drawing is switched off.
void draw_once(MANAGER *manager);

void release_display_objects(MANAGER *manager);

} // namespace zl
