// What choice lists do with their list besides sending it messages.
#pragma once

#include <functional>

#include "zolpa/widgets/lists.h"

namespace zl
{

// Takes the first entry out that is meant. Answers whether there was one.
bool remove_first(PURELIST *list, const std::function<bool(const STRING_LIST *)> &is_meant);

} // namespace zl
