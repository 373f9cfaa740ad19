// Block managers: blocks of one size from chunks that hold many. In front of every block stands a
// link to its chunk, so that a block is given back without a search.
#include <algorithm>
#include <cstdint>
#include <cstdio>

#include "kernel/system/error.hh"
#include "zolpa/kernel/blocks.h"
#include "zolpa/kernel/memory.h"

namespace
{

// What the first word of a record says about it.
enum Identity : unsigned {
    live_manager = 0x5A4C4D01,
    dead_manager = 0x5A4C4D02,
    live_chunk = 0x5A4C4303,
    dead_chunk = 0x5A4C4304
};

struct Chunk {
    Identity identity;
    unsigned free_count;
    unsigned block_count;
    void **first_free; // free blocks are chained through their first word
    size_t size;
    BMM *owner;
    Chunk *next;
    Chunk *previous;
};

constexpr size_t alignment = 16;
static_assert((sizeof(Chunk) + sizeof(Chunk *)) % alignment == 0);

struct ChunkList {
    Chunk *first;
    Chunk *last;
};

void append(ChunkList &list, Chunk *chunk)
{
    chunk->next = nullptr;
    chunk->previous = list.last;
    (list.last ? list.last->next : list.first) = chunk;
    list.last = chunk;
}

void unlink(ChunkList &list, Chunk *chunk)
{
    (chunk->previous ? chunk->previous->next : list.first) = chunk->next;
    (chunk->next ? chunk->next->previous : list.last) = chunk->previous;
}

} // namespace

struct BMM {
    Identity identity;
    ChunkList open; // chunks with free blocks
    ChunkList full;
    unsigned block_size;
    unsigned blocks_per_chunk;
    size_t chunk_size;
    size_t largest_chunk;
    BMM *previous;
    BMM *next;
    bool standard; // shared by everybody: never destroyed or emptied
    bool indexed;  // its chunks are found by address
};

namespace
{

BMM *managers; // the newest first

AVL_NODE *chunk_index;
uintptr_t lowest_block = UINTPTR_MAX, highest_block; // of all indexed chunks

size_t stride(const BMM *manager)
{
    return (sizeof(Chunk *) + manager->block_size + alignment - 1) & ~(alignment - 1);
}

Chunk *&link_of(void *block)
{
    return static_cast<Chunk **>(block)[-1];
}

void **block_at(Chunk *chunk, unsigned index)
{
    char *first = reinterpret_cast<char *>(chunk + 1) + sizeof(Chunk *);
    return reinterpret_cast<void **>(first + index * stride(chunk->owner));
}

// A free block has no link, so that nobody can free it twice.
void push(Chunk *chunk, void **block)
{
    link_of(block) = nullptr;
    *block = chunk->first_free;
    chunk->first_free = block;
}

bool check(const BMM *manager)
{
    return (manager && manager->identity == live_manager) || zl::error("g_bmm: main magic failed");
}

unsigned set_blocks_per_chunk(BMM *manager, unsigned count)
{
    manager->blocks_per_chunk = count;
    manager->chunk_size = sizeof(Chunk) + count * stride(manager);
    manager->largest_chunk = std::max(manager->largest_chunk, manager->chunk_size);
    return static_cast<unsigned>(manager->largest_chunk);
}

// ---- the index of chunks by address

bool enter_in_index(Chunk *chunk)
{
    auto *node = static_cast<AVL_NODE *>(g_mem_alloc_raw(sizeof(AVL_NODE)));
    if (!node) return false;
    node->key = reinterpret_cast<uintptr_t>(chunk);
    g_insert_node(&chunk_index, node);
    lowest_block = std::min(lowest_block, reinterpret_cast<uintptr_t>(block_at(chunk, 0)));
    highest_block = std::max(highest_block, node->key + chunk->size - chunk->owner->block_size);
    return true;
}

void remove_from_index(const Chunk *chunk)
{
    AVL_NODE *node = g_search_node(&chunk_index, reinterpret_cast<uintptr_t>(chunk), 0);
    if (!node) {
        zl::error("remove_fb: can't remove since nonexistent");
        return;
    }
    g_remove_node(&chunk_index, node);
    g_mem_free_raw(node, sizeof *node);
}

// ---- chunks

// A new chunk keeps its last block for the caller.
void *new_chunk(BMM *manager)
{
    auto *chunk = static_cast<Chunk *>(g_mem_alloc_raw(manager->chunk_size));
    if (!chunk) return nullptr;
    unsigned last = manager->blocks_per_chunk - 1;
    *chunk = {live_chunk, last, last + 1, nullptr, manager->chunk_size, manager, nullptr, nullptr};
    if (manager->indexed && !enter_in_index(chunk)) {
        g_mem_free_raw(chunk, chunk->size);
        return nullptr;
    }
    link_of(block_at(chunk, last)) = chunk;
    for (unsigned index = last; index-- > 0;) push(chunk, block_at(chunk, index));
    append(manager->open, chunk);
    return block_at(chunk, last);
}

void free_chunk(ChunkList &list, Chunk *chunk)
{
    unlink(list, chunk);
    if (chunk->owner->indexed) remove_from_index(chunk);
    chunk->identity = dead_chunk;
    g_mem_free_raw(chunk, chunk->size);
}

void free_chunks(BMM *manager)
{
    while (manager->open.first) free_chunk(manager->open, manager->open.first);
    while (manager->full.first) free_chunk(manager->full, manager->full.first);
}

} // namespace

BMM *g_bmm_new(unsigned block_size, unsigned blocks_per_chunk)
{
    if (blocks_per_chunk <= 1 || block_size == 0) {
        zl::error(block_size ? "g_bmm_new: num > 1 required" : "g_bmm_new: size > 0 required");
        return nullptr;
    }
    auto *manager = static_cast<BMM *>(g_mem_alloc_raw(sizeof(BMM)));
    if (!manager) return nullptr;
    *manager = {};
    manager->identity = live_manager;
    manager->block_size = block_size;
    set_blocks_per_chunk(manager, blocks_per_chunk);
    manager->next = managers;
    if (managers) managers->previous = manager;
    managers = manager;
    return manager;
}

void *g_bmm_alloc(BMM *manager)
{
    if (!check(manager)) return nullptr;
    Chunk *chunk = manager->open.first;
    if (!chunk) return new_chunk(manager);
    void **block = chunk->first_free;
    chunk->first_free = static_cast<void **>(*block);
    link_of(block) = chunk;
    if (--chunk->free_count == 0) {
        unlink(manager->open, chunk);
        append(manager->full, chunk);
    }
    return block;
}

// The chunk of a block that is to be given back, or NULL after a report.
static Chunk *chunk_of(const BMM *manager, void *block)
{
    auto address = reinterpret_cast<uintptr_t>(block);
    auto misaligned = [](uintptr_t number) { return number % alignment != 0; };
    if (!block) {
        fprintf(stderr, "g_bmm_free: can't free NULL ptr\n");
    } else if (misaligned(address)) {
        fprintf(stderr, "g_bmm_free: ptr %p not aligned\n", block);
    } else {
        Chunk *chunk = link_of(block);
        auto base = reinterpret_cast<uintptr_t>(chunk);
        if (misaligned(base) || base >= address || address - base > manager->largest_chunk) {
            fprintf(stderr, "g_bmm_free: can't find base node for %p\n", block);
        } else if (chunk->identity != live_chunk) {
            zl::error("g_bmm: magic failed");
            return nullptr;
        } else if (chunk->owner != manager) {
            fprintf(stderr,
                    "g_bmm_free: base node mcb error for %p\n"
                    "\tpossible reason: wrong free() size\n",
                    block);
        } else {
            return chunk;
        }
    }
    zl::error("ERROR");
    return nullptr;
}

void g_bmm_free(BMM *manager, void *block)
{
    if (!check(manager)) return;
    Chunk *chunk = chunk_of(manager, block);
    if (!chunk) return;
    bool was_full = chunk->free_count++ == 0;
    bool only_one = manager->open.first == chunk && manager->open.last == chunk;
    if (chunk->free_count == chunk->block_count && !only_one) {
        free_chunk(manager->open, chunk);
        return;
    }
    push(chunk, static_cast<void **>(block));
    if (!was_full) return;
    unlink(manager->full, chunk);
    append(manager->open, chunk);
}

int g_bmm_safe_free(BMM *manager, void *block)
{
    g_bmm_free(manager, block);
    return -1;
}

void g_bmm_shrink(BMM *manager)
{
    if (!check(manager)) return;
    for (Chunk *chunk = manager->open.first, *next; chunk; chunk = next) {
        next = chunk->next;
        if (chunk->free_count == chunk->block_count) free_chunk(manager->open, chunk);
    }
}

void g_bmm_shrink_all_bmms(void)
{
    for (BMM *manager = managers; manager; manager = manager->next) g_bmm_shrink(manager);
}

void g_bmm_free_all(BMM *manager)
{
    if (!check(manager)) return;
    if (manager->standard)
        zl::error("g_bmm_free_all: can't handle standard mm");
    else
        free_chunks(manager);
}

void g_bmm_destroy(BMM *manager)
{
    if (!check(manager)) return;
    if (manager->standard) {
        zl::error("g_bmm_destroy: can't destroy standard mm");
        return;
    }
    free_chunks(manager);
    BMM *&link = manager->previous ? manager->previous->next : managers;
    if (link != manager) {
        zl::error("g_bmm_destroy: error in list");
        return;
    }
    link = manager->next;
    if (manager->next) manager->next->previous = manager->previous;
    manager->identity = dead_manager;
    g_mem_free_raw(manager, sizeof *manager);
}

int g_bmm_is_empty(BMM *manager)
{
    if (!check(manager) || manager->full.first) return 0;
    for (Chunk *chunk = manager->open.first; chunk; chunk = chunk->next)
        if (chunk->free_count != chunk->block_count) return 0;
    return 1;
}

unsigned g_bmm_new_num(BMM *manager, unsigned blocks_per_chunk)
{
    if (!check(manager)) return 0;
    if (blocks_per_chunk <= 1) return zl::error("g_bmm_new_num: num > 1 required");
    return set_blocks_per_chunk(manager, blocks_per_chunk);
}

unsigned g_bmm_raise_num(BMM *manager, unsigned blocks_per_chunk)
{
    if (!check(manager)) return 0;
    if (blocks_per_chunk <= manager->blocks_per_chunk)
        return static_cast<unsigned>(manager->largest_chunk);
    return set_blocks_per_chunk(manager, blocks_per_chunk);
}

// ---- the managers that everybody shares

namespace
{

constexpr unsigned small_sizes = 192; // sizes below have their managers in a table

struct SizeNode {
    AVL_NODE node;
    BMM *manager;
};
AVL_NODE *large_managers;

BMM *new_standard(unsigned size, unsigned blocks_per_chunk)
{
    BMM *manager = g_bmm_new(size, blocks_per_chunk);
    if (manager) manager->standard = true;
    return manager;
}

BMM *large_standard(unsigned size, unsigned blocks_per_chunk)
{
    if (AVL_NODE *found = g_search_node(&large_managers, size, 0))
        return reinterpret_cast<SizeNode *>(found)->manager;
    auto *entry = static_cast<SizeNode *>(g_mem_alloc_raw(sizeof(SizeNode)));
    if (!entry) return nullptr;
    entry->manager = new_standard(size, blocks_per_chunk);
    if (!entry->manager) {
        g_mem_free_raw(entry, sizeof *entry);
        return nullptr;
    }
    entry->node.key = size;
    g_insert_node(&large_managers, &entry->node);
    return entry->manager;
}

} // namespace

BMM *g_bmm_get_std(unsigned size)
{
    constexpr unsigned word = sizeof(void *);
    static BMM *small_managers[small_sizes / word];
    if (size == 0 || size > INT32_MAX) {
        zl::error("g_bmm_get_std: size <= 0 not allowed");
        return nullptr;
    }
    unsigned rounded = (size + word - 1) / word * word;
    unsigned blocks_per_chunk = 10240 / (rounded + word);
    if (rounded >= small_sizes) return large_standard(rounded, std::max(blocks_per_chunk, 32u));
    BMM *&manager = small_managers[rounded / word];
    if (!manager) manager = new_standard(rounded, blocks_per_chunk);
    return manager;
}

BMM *g_bmm_get_ma_std(unsigned size)
{
    static BMM *indexed_managers[small_sizes];
    if (size == 0 || size >= small_sizes) return nullptr;
    BMM *&manager = indexed_managers[size];
    if (!manager) manager = new_standard(size, std::max(1024 / ((size + 7) & ~3u), 32u));
    if (manager) g_bmm_mark_ma_std(manager);
    return manager;
}

void g_bmm_mark_ma_std(BMM *manager)
{
    if (!check(manager) || manager->indexed) return;
    manager->indexed = true;
    for (const ChunkList *list : {&manager->open, &manager->full})
        for (Chunk *chunk = list->first; chunk; chunk = chunk->next) enter_in_index(chunk);
}

int g_bmm_get_ma_std_size(const void *block, unsigned limit)
{
    if (limit >= small_sizes) return zl::error("g_bmm_get_ma_std_size: max >= NUM_SMALL");
    auto address = reinterpret_cast<uintptr_t>(block);
    if (!block || address % alignment || address < lowest_block || address > highest_block)
        return 0;
    AVL_NODE *node = g_search_node(&chunk_index, address, -1);
    if (!node) return 0;
    auto *chunk = reinterpret_cast<Chunk *>(node->key);
    if (address >= node->key + chunk->size || address < node->key + sizeof(Chunk)) return 0;
    Chunk *const &link = link_of(const_cast<void *>(block));
    if (link == chunk || !link) return static_cast<int>(chunk->owner->block_size);
    fprintf(stderr,
            "g_bmm_get_ma_std_size: superblock link in %p of block %p\n"
            "                       overwritten by application\n",
            static_cast<const void *>(&link), block);
    return -1;
}

void g_bmm_grab(void) {}
void g_bmm_ungrab(void) {}
