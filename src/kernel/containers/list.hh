// Walking a G_List without moving its current position:
//
//     for (PORT *port : entries<PORT>(inode->dependents)) ...
//
// The entry at hand may be taken out of the list on the way.
#pragma once

#include "zolpa/kernel/list.h"

namespace zl
{

template <class Entry> class Entries
{
public:
    class Position
    {
    public:
        explicit Position(G_LIST_NODE *node) : node(node), next(node ? node->next : nullptr) {}
        Entry *operator*() const { return static_cast<Entry *>(node->data); }
        Position &operator++() { return *this = Position(next); }
        bool operator!=(const Position &other) const { return node != other.node; }

    private:
        G_LIST_NODE *node;
        G_LIST_NODE *next;
    };
    explicit Entries(const G_LIST *list) : first(list ? list->head : nullptr) {}
    Position begin() const { return Position(first); }
    Position end() const { return Position(nullptr); }

private:
    G_LIST_NODE *first;
};

// No entries when there is no list.
template <class Entry> Entries<Entry> entries(const G_LIST *list)
{
    return Entries<Entry>(list);
}

} // namespace zl
