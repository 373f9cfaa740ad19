// The layers that an item opened and owns.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{
// Gives all of them up; they are freed when nobody else holds them.
void release_layers(INTERACTIVE *item);
} // namespace zl
