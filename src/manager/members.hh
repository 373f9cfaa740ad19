// The chain of a group's members.
//
//     for (ITEM *member : members(group)) ...
//
// The member at hand may leave the group on the way.
#pragma once

#include "zolpa/item.h"

namespace zl
{

class Members
{
public:
    class Position
    {
    public:
        explicit Position(ITEM *item) : item(item), next(item ? item->next_item : nullptr) {}
        ITEM *operator*() const { return item; }
        Position &operator++() { return *this = Position(next); }
        bool operator!=(const Position &other) const { return item != other.item; }

    private:
        ITEM *item;
        ITEM *next;
    };
    explicit Members(const GROUP *group) : first(group->first_item) {}
    Position begin() const { return Position(first); }
    Position end() const { return Position(nullptr); }

private:
    ITEM *first;
};

inline Members members(const GROUP *group)
{
    return Members(group);
}

// NULL for an item that is in no group.
inline GROUP *outermost_group(const ITEM *item)
{
    GROUP *group = item->group;
    while (group && group->group) group = group->group;
    return group;
}

// An item is freed although groups still know it.
void forget_member(ITEM *item);

} // namespace zl
