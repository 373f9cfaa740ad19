// What drop-down lists need to know about the rows of a list.
#pragma once

#include "zolpa/lists.h"

namespace zl
{

int visible_rows(const PURELIST *list);

// How far below the upper edge of the rows the middle of one lies.
double row_middle(const PURELIST *list, int row);

} // namespace zl
