// Long computations that keep the control window alive.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// Whether somebody called "disable-menu" and not "enable-menu" yet.
bool is_waiting();

// Begins such a state as "disable-menu" does. The layer isn't on show yet, and empty.
LAYER *begin_waiting(MANAGER *manager);

} // namespace zl
