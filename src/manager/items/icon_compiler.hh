// Reads the text of a small drawing into a list of operations.
#pragma once

#include "zolpa/manager/icon_description.h"

namespace zl
{
// Answers a block of the kernel heap that ends with ICON_END. A text with an error is reported and
// gives NULL.
ICON_OP *compile_icon(const char *text);
} // namespace zl
