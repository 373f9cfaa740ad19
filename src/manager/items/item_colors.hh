// The colour cells of the control device that items with colours of their own use.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{
// The item is freed: its cells may be used for other colours.
void forget_colors_of(const ITEM *item);
} // namespace zl
