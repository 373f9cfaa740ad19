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

inline bool is_member(const GROUP *group, const ITEM *item)
{
    ITEM *member = group->first_item;
    while (member && member != item) member = member->next_item;
    return member;
}

// Groups are items, too.
inline ITEM *as_item(GROUP *group)
{
    return reinterpret_cast<ITEM *>(group);
}

// NULL for an item that is in no group.
inline GROUP *outermost_group(const ITEM *item)
{
    GROUP *group = item->group;
    while (group && group->group) group = group->group;
    return group;
}

} // namespace zl
