// For items that get events from the manager.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{

// Called in "cause-action": the item goes on getting all that the mouse does, although its last
// button was released.
void keep_mouse(const ITEM *item);

} // namespace zl
