// Chains of small records with a field `next`, in which items keep what they know of each other.
#pragma once

#include "zolpa/kernel/memory.h"

namespace zl
{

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
