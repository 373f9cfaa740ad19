// Drawing an item without touching the layers that cover it.
#pragma once

#include "zolpa/manager/grect.h"

namespace zl
{

// Whether an item is being drawn by the refresh protocol at this moment.
bool is_refreshing();

// Puts a copy of the rectangle in front of the list, unless it is empty.
inline GRECT_LIST *add_rect(GRECT_LIST *list, const GRECT &rect)
{
    return grect_list_append(list, grect_alloc(rect.x0, rect.y0, rect.x1, rect.y1));
}

} // namespace zl
