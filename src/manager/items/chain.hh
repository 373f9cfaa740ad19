// Chains of records: members of a group, layers of the window, and small ones with a field `next`,
// in which items keep what they know of each other.
#pragma once

#include "zolpa/kernel/memory.h"

namespace zl
{

// For range loops over a chain that is linked by this field. The record at hand may leave it on the
// way.
template <class Node, Node *Node::*link> class Chained
{
public:
    class Position
    {
    public:
        explicit Position(Node *node) : node(node), next(node ? node->*link : nullptr) {}
        Node *operator*() const { return node; }
        Position &operator++() { return *this = Position(next); }
        bool operator!=(const Position &other) const { return node != other.node; }

    private:
        Node *node;
        Node *next;
    };
    explicit Chained(Node *first) : first(first) {}
    Position begin() const { return Position(first); }
    Position end() const { return Position(nullptr); }

private:
    Node *first;
};

// Adds a copy of the record at the end. Answers false without memory for it.
template <class Node> bool add_last(Node *&chain, const Node &record)
{
    auto *node = static_cast<Node *>(g_mem_alloc(sizeof(Node)));
    if (!node) return false;
    *node = record;
    Node **end = &chain;
    while (*end) end = &(*end)->next;
    *end = node;
    return true;
}

// Takes out the first record that is meant. Answers whether there was one.
template <class Node, class Test> bool drop_first(Node *&chain, Test is_meant)
{
    Node **link = &chain;
    while (*link && !is_meant(**link)) link = &(*link)->next;
    Node *node = *link;
    if (!node) return false;
    *link = node->next;
    g_mem_free(node, sizeof *node);
    return true;
}

} // namespace zl
