// Long computations that keep the control window alive.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// Whether somebody called "disable-menu" and not "enable-menu" yet.
bool is_waiting();

// Whether the layer belongs to such a state: it has the switches, or asks a question.
bool is_wait_layer(const LAYER *layer);

// Begins such a state as "disable-menu" does. The layer isn't on show yet, and empty.
LAYER *begin_waiting(MANAGER *manager);

} // namespace zl
