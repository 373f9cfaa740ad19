// The control panels that display methods attach to the manager.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// A new frame begins: display methods ask for their panels again.
void begin_panels();

// Notes an item in the panel that was made last, if there is room for it.
void add_to_panel(const MANAGER *manager, ITEM *item);

// An item of the panel that was made last will not come.
void shorten_panel(const MANAGER *manager);

// The end of a manager.
void release_panels(MANAGER *manager);

// Sends every cross dependency its method, with the object on show.
void tell_cross_dependencies(MANAGER *manager);

} // namespace zl
