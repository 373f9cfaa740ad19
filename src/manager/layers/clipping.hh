// What is seen of an item, and drawing it without touching the layers that cover it.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{

// Whether the item and all groups around it have a place in the window. An item that stands in no
// layer doesn't need any.
bool has_place(const ITEM *item);

// Whether nothing is seen of it, since it lies behind other layers or outside the window.
bool is_covered(ITEM *item);

// Whether an item is being drawn by the refresh protocol at this moment.
bool is_refreshing();

// Puts a copy of the rectangle in front of the list, unless it is empty.
inline GRECT_LIST *add_rect(GRECT_LIST *list, const GRECT &rect)
{
    return grect_list_append(list, grect_alloc(rect.x0, rect.y0, rect.x1, rect.y1));
}

} // namespace zl
