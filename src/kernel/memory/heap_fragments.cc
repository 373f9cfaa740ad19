// Blocks of which a part was freed. What is left of them is kept in a tree, by address, and their
// slots are free again when nothing is left.
#if ZL_OWN_MALLOC
#    include "kernel/memory/heap_pages.hh"

namespace zl::heap
{

Lock fragment_lock;

namespace
{

struct Fragment {
    AVL_NODE node; // the key is the start
    size_t size;
};

AVL_NODE *fragments;

Block block_of(const AVL_NODE *node)
{
    if (!node) return {};
    return {reinterpret_cast<char *>(node->key), reinterpret_cast<const Fragment *>(node)->size};
}

uintptr_t key_of(const void *pointer)
{
    return reinterpret_cast<uintptr_t>(pointer);
}

Fragment *new_fragment(const char *from, const char *to)
{
    auto *fragment = static_cast<Fragment *>(take_record(sizeof(Fragment)));
    if (!fragment) return nullptr;
    fragment->node.key = key_of(from);
    fragment->size = to - from;
    return fragment;
}

} // namespace

Block find_fragment(const void *pointer)
{
    Locked locked(fragment_lock);
    Block block = block_of(g_search_node(&fragments, key_of(pointer), -1));
    return pointer < block.start + block.size ? block : Block{};
}

Block first_fragment(const char *from, const char *to)
{
    Locked locked(fragment_lock);
    Block block = block_of(g_search_node(&fragments, key_of(from), 1));
    return block.start < to ? block : Block{};
}

bool split_block(Block block, Slot slot, const char *from, const char *to)
{
    const char *end = block.start + block.size;
    Fragment *before = from > block.start ? new_fragment(block.start, from) : nullptr;
    Fragment *behind = to < end ? new_fragment(to, end) : nullptr;
    if ((from > block.start && !before) || (to < end && !behind)) {
        if (before) give_record(before, sizeof *before);
        if (behind) give_record(behind, sizeof *behind);
        return false;
    }
    Locked locked(fragment_lock);
    if (AVL_NODE *old = g_search_node(&fragments, key_of(block.start), 0)) {
        g_remove_node(&fragments, old);
        give_record(old, sizeof(Fragment));
    }
    if (before) g_insert_node(&fragments, &before->node);
    if (behind) g_insert_node(&fragments, &behind->node);
    *slot.state = split;
    return true;
}

void shorten_fragment(Block block, size_t size)
{
    Locked locked(fragment_lock);
    if (AVL_NODE *node = g_search_node(&fragments, key_of(block.start), 0))
        reinterpret_cast<Fragment *>(node)->size = size;
}

} // namespace zl::heap
#endif
