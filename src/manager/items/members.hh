// Items and groups of every class, and the chain of a group's members.
//
//     for (ITEM *member : members(group)) ...
//
// The member at hand may leave the group on the way.
#pragma once

#include "kernel/objects/upcast.hh"
#include "manager/items/chain.hh"
#include "zolpa/manager/item.h"

namespace zl
{

// Whatever stands in a panel has a record that begins like an item's. Panels, layers and the larger
// widgets are groups, too.
ZL_UPCAST(as_item, ITEM, user_level);
ZL_UPCAST(as_group, GROUP, bg_color_index);

inline auto members(const GROUP *group)
{
    return Chained<ITEM, &ITEM::next_item>(group->first_item);
}

inline bool is_member(const GROUP *group, const ITEM *item)
{
    ITEM *member = group->first_item;
    while (member && member != item) member = member->next_item;
    return member;
}

// NULL for an item that is in no group.
inline GROUP *outermost_group(const ITEM *item)
{
    GROUP *group = item->group;
    while (group && group->group) group = group->group;
    return group;
}

// The layer that an item stands in, or NULL.
inline LAYER *layer_around(const ITEM *item)
{
    GROUP *outermost = outermost_group(item);
    return g_has_superclass(outermost, Layer) ? reinterpret_cast<LAYER *>(outermost) : nullptr;
}

} // namespace zl
