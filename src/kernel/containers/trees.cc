// Search trees and heaps of nodes that their callers own. Both sides of a tree are handled by the
// same code: `side` is 1 for the right one and -1 for the left one.
#include <utility>

#include "zolpa/kernel/blocks.h"

namespace
{

AVL_NODE *&child(AVL_NODE *node, int side)
{
    return side > 0 ? node->right : node->left;
}

int side_of(const AVL_NODE *node)
{
    return node->parent && node->parent->right == node ? 1 : -1;
}

// Puts `heir`, which may be NULL, where the node hangs.
void replace(AVL_NODE **root, const AVL_NODE *node, AVL_NODE *heir)
{
    (node->parent ? child(node->parent, side_of(node)) : *root) = heir;
    if (heir) heir->parent = node->parent;
}

void adopt(AVL_NODE *parent, int side, AVL_NODE *node)
{
    child(parent, side) = node;
    if (node) node->parent = parent;
}

// Lifts the child on `side` into the node's place.
void rotate(AVL_NODE **root, AVL_NODE *node, int side)
{
    AVL_NODE *lifted = child(node, side);
    replace(root, node, lifted);
    adopt(node, side, child(lifted, -side));
    adopt(lifted, -side, node);
}

// Mends a node that is two levels higher on the heavy side. Answers the new top.
AVL_NODE *restore_balance(AVL_NODE **root, AVL_NODE *node, int heavy)
{
    AVL_NODE *below = child(node, heavy);
    if (below->balance != -heavy) {
        rotate(root, node, heavy);
        node->balance = heavy - below->balance;
        below->balance -= heavy;
        return below;
    }
    AVL_NODE *middle = child(below, -heavy);
    rotate(root, below, -heavy);
    rotate(root, node, heavy);
    node->balance = middle->balance == heavy ? -heavy : 0;
    below->balance = middle->balance == -heavy ? heavy : 0;
    middle->balance = 0;
    return middle;
}

// The subtree on `side` of the node has lost a level.
void lower(AVL_NODE **root, AVL_NODE *node, int side)
{
    while (node) {
        node->balance -= side;
        if (node->balance == -side) return;
        if (node->balance) node = restore_balance(root, node, -side);
        if (node->balance) return;
        side = side_of(node);
        node = node->parent;
    }
}

} // namespace

void g_insert_node(AVL_NODE **root, AVL_NODE *node)
{
    AVL_NODE *parent = nullptr, **place = root;
    while (*place) {
        parent = *place;
        place = &child(parent, node->key > parent->key ? 1 : -1);
    }
    *node = {nullptr, nullptr, parent, 0, node->key};
    *place = node;
    for (; parent; node = parent, parent = parent->parent) {
        int side = side_of(node);
        parent->balance += side;
        if (parent->balance == 0) return;
        if (parent->balance == 2 * side) {
            restore_balance(root, parent, side);
            return;
        }
    }
}

void g_remove_node(AVL_NODE **root, AVL_NODE *node)
{
    if (!node) return;
    const AVL_NODE before = *node;
    AVL_NODE *lowered = node->parent;
    int side = side_of(node);
    if (node->left && node->right) {
        int toward = node->balance > 0 ? 1 : -1;
        AVL_NODE *heir = child(node, toward);
        while (child(heir, -toward)) heir = child(heir, -toward);
        lowered = heir->parent == node ? heir : heir->parent;
        side = side_of(heir);
        replace(root, heir, child(heir, toward));
        replace(root, node, heir);
        adopt(heir, 1, node->right);
        adopt(heir, -1, node->left);
        heir->balance = node->balance;
    } else {
        replace(root, node, node->left ? node->left : node->right);
    }
    lower(root, lowered, side);
    *node = before; // whoever is walking the tree may still go on from here
}

AVL_NODE *g_search_node(AVL_NODE **root, unsigned long key, int mode)
{
    AVL_NODE *nearest[2] = {nullptr, nullptr}; // below and above the key
    for (AVL_NODE *node = *root; node;) {
        if (node->key == key) return mode >= -1 && mode <= 1 ? node : nullptr;
        nearest[node->key > key] = node;
        node = child(node, key > node->key ? 1 : -1);
    }
    return mode == -1 ? nearest[0] : mode == 1 ? nearest[1] : nullptr;
}

// In a heap `balance` counts the entries on the right minus those on the left.

void g_min_heap_insert(AVL_NODE **root, AVL_NODE *node)
{
    AVL_NODE *parent = nullptr, **place = root;
    while (AVL_NODE *present = *place) {
        if (node->key < present->key) {
            *node = {nullptr, nullptr, parent, present->balance, node->key};
            *place = node;
            adopt(node, 1, present->right);
            adopt(node, -1, present->left);
            std::swap(node, present);
        }
        int side = present->balance < 1 ? 1 : -1;
        present->balance += side;
        parent = present;
        place = &child(present, side);
    }
    *node = {nullptr, nullptr, parent, 0, node->key};
    *place = node;
}

void g_min_heap_delete(AVL_NODE **root, AVL_NODE *node)
{
    for (AVL_NODE *below = node; below->parent; below = below->parent)
        below->parent->balance -= side_of(below);
    while (node->left && node->right) { // the smaller child moves up
        int side = node->right->key < node->left->key ? 1 : -1;
        AVL_NODE *lifted = child(node, side), *other = child(node, -side);
        const AVL_NODE former = *lifted;
        replace(root, node, lifted);
        lifted->balance = node->balance - side;
        adopt(lifted, -side, other);
        adopt(lifted, side, node);
        adopt(node, 1, former.right);
        adopt(node, -1, former.left);
        node->balance = former.balance;
    }
    replace(root, node, node->left ? node->left : node->right);
}

void g_min_heap_print(const AVL_NODE *node, int depth, FILE *stream)
{
    if (!node) {
        fprintf(stream, "%*s-\n", 2 * depth, "");
        return;
    }
    g_min_heap_print(node->left, depth + 1, stream);
    fprintf(stream, "%*s%lu        %ld\n", 2 * depth, "", node->key, node->balance);
    g_min_heap_print(node->right, depth + 1, stream);
}
