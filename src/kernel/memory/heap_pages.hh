// What the files of the heap share: its locks, its records, and the spans of pages that all memory
// is cut from.
#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <mutex>

#include "kernel/memory/heap.hh"
#include "zolpa/kernel/blocks.h"

namespace zl::heap
{

// A fork, and a look through the whole heap, hold all locks at once. To the thread that does so
// they stay open.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local bool holds_all_locks;

class Lock
{
public:
    void lock()
    {
        if (!holds_all_locks) mutex.lock();
    }
    void unlock()
    {
        if (!holds_all_locks) mutex.unlock();
    }

private:
    std::mutex mutex;
};
using Locked = std::lock_guard<Lock>;

extern Lock record_lock, page_lock, fragment_lock;

// Memory for the heap's own records. It lies apart from all blocks and stays with the heap.
void *take_record(size_t size);
void give_record(void *record, size_t size);

// ---- spans: runs of pages with slots of one size, each for one block. A block that is larger than
// any size class has a span with a single slot, and so has a free run, whose slot is never taken.

constexpr size_t page_size = 1 << 14;
constexpr int no_class = -1, free_run = -2; // in place of a size class

// The state of a slot. Below `split` it is the number of bytes at the end of the slot that its
// block leaves unused. A free slot may hold the index of the next one.
using State = std::atomic<uint32_t>;
constexpr uint32_t split = 0x7FFFFFFF; // parts of the block were freed: see heap_fragments.cc
constexpr uint32_t free_slot = 0x80000000;

struct Stock;

struct Span {
    char *start;
    size_t slot_size;
    State *states;
    uint32_t reciprocal; // 2^32 / slot_size, or 0 for a single slot
    int size_class;
    State only_state; // of a single slot
    uint32_t slot_count;
    uint32_t taken_slots; // by blocks or threads
    uint32_t fresh_slots; // at the end, never used so far
    uint32_t first_free;  // index of the first free slot that was used before
    bool clean;           // free pages as the system gave them: all 0
    Stock *stock;         // of the thread that takes slots here
    Span *next;
    Span *previous;
    size_t pages;
    AVL_NODE node; // in the tree of free runs

    size_t length() const { return pages * page_size; }
    char *end() const { return start + length(); }
};

struct Slot {
    char *start;
    State *state;
};

inline Slot slot_at(const Span *span, const void *pointer)
{
    size_t offset = static_cast<const char *>(pointer) - span->start;
    size_t index = offset * span->reciprocal >> 32;
    return {span->start + index * span->slot_size, span->states + index};
}

// The map from pages to spans. Only the first and the last page of a free run are entered.
constexpr int level_bits = 17;
using MapLeaf = std::atomic<Span *>;
extern std::atomic<MapLeaf *> span_map[1 << level_bits];

inline size_t page_number(const void *pointer)
{
    return reinterpret_cast<uintptr_t>(pointer) / page_size;
}

inline Span *span_of_page(size_t page)
{
    if (page >> 2 * level_bits) return nullptr;
    MapLeaf *leaf = span_map[page >> level_bits].load(std::memory_order_acquire);
    return leaf ? leaf[page % (1 << level_bits)].load(std::memory_order_acquire) : nullptr;
}

inline Span *span_at(const void *pointer)
{
    return span_of_page(page_number(pointer));
}

Span *take_pages(size_t count, size_t alignment = 1); // in pages; a span with a single slot
void give_pages(Span *span);
bool extend_span(Span *span, size_t pages); // in place
bool move_span(Span *span, size_t pages);   // with what it holds, to a place for this many
void trim_span(Span *span, size_t pages);
Span *next_span(const char *from); // the first one that starts there or behind

// ---- free memory begins with a pattern that shows whether somebody has written to it. It is
// written and read in the same pieces: the processor would wait for memory that comes in others.

using PatternPart = uint64_t __attribute__((vector_size(16)));
constexpr size_t pattern_length = 2 * sizeof(PatternPart);

inline PatternPart free_pattern(const void *start)
{
    const uint64_t byte = (reinterpret_cast<uintptr_t>(start) >> 4 & 0x7F) | 0x80;
    return PatternPart{} + byte * 0x0101010101010101;
}

inline void mark_free(void *start)
{
    auto *parts = static_cast<PatternPart *>(start);
    parts[0] = parts[1] = free_pattern(start);
}

inline bool is_damaged(const void *start)
{
    auto *parts = static_cast<const PatternPart *>(start);
    const PatternPart pattern = free_pattern(start);
    const PatternPart difference = (parts[0] ^ pattern) | (parts[1] ^ pattern);
    return difference[0] | difference[1];
}

// The first byte that differs, or NULL.
const void *find_damage(const void *start);

// ---- blocks of which parts were freed

// The part that holds the pointer, and the first one that starts in a range.
Block find_fragment(const void *pointer);
Block first_fragment(const char *from, const char *to);

// Replaces a block, or a part of one, by what is left of it before `from` and behind `to`. False,
// and nothing done, when there is no memory for the records.
bool split_block(Block block, Slot slot, const char *from, const char *to);
void shorten_fragment(Block block, size_t size);

} // namespace zl::heap
