// What drop-down lists and choice lists need to know about a list.
#pragma once

#include <functional>

#include "zolpa/lists.h"

namespace zl
{

// Takes the first entry out that is meant. Answers whether there was one.
bool remove_first(PURELIST *list, const std::function<bool(const STRING_LIST *)> &is_meant);

int visible_rows(const PURELIST *list);

// How far below the upper edge of the rows the middle of one lies.
double row_middle(const PURELIST *list, int row);

} // namespace zl
