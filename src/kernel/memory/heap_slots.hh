// The slots that all but the largest blocks lie in. They have a few sizes, and every thread keeps
// some free ones of each at hand, so that it seldom meets another one.
#pragma once

#include <array>
#include <bit>

#include "kernel/memory/heap_pages.hh"

namespace zl::heap
{

// ---- sizes: multiples of 16 up to 128, then four steps for every doubling. None is too short for
// the pattern of free memory. Powers of two get 16 bytes more: blocks of these sizes are common,
// and need a little room behind them.

constexpr int short_sizes = 7, class_count = short_sizes + 4 * 11;

constexpr std::array<size_t, class_count> slot_sizes = [] {
    std::array<size_t, class_count> sizes{};
    for (int i = 0; i < short_sizes; i++) sizes[i] = 16 * (i + 2);
    for (int i = 0; i < class_count - short_sizes; i++)
        sizes[short_sizes + i] = (size_t(5 + i % 4) << (i / 4 + 5)) + (i % 4 == 3 ? 16 : 0);
    return sizes;
}();
constexpr size_t largest_slot = slot_sizes[class_count - 1];

// The smallest slots that are as long as this.
constexpr int class_for(size_t length)
{
    if (length <= 128) return int((std::max(length, pattern_length) - 1) / 16) - 1;
    const int top = std::bit_width(length - 1) - 1;
    const int next = short_sizes + 4 * (top - 7) + int((length - 1) >> (top - 2) & 3);
    return next - (length <= slot_sizes[next - 1]);
}
static_assert(class_for(0) == 0 && class_for(128) == 6 && class_for(129) == 7);
static_assert(slot_sizes[class_for(1040)] == 1040 && slot_sizes[class_for(1041)] == 1280);
static_assert(class_for(largest_slot) == class_count - 1);

// ---- the free slots that a thread has at hand

constexpr uint32_t most_slots = 64;

constexpr std::array<uint32_t, class_count> capacities = [] {
    std::array<uint32_t, class_count> counts{};
    for (int index = 0; index < class_count; index++)
        counts[index] = std::clamp<size_t>((256 << 10) / slot_sizes[index], 2, most_slots);
    return counts;
}();

struct Magazine {
    uint32_t count = 0;
    uint32_t last_fill = 0;
    Slot slots[most_slots];
};

struct Magazines {
    Magazine of_class[class_count];
};

// NULL before the thread's first block and after its end.
[[gnu::tls_model("initial-exec")]] extern constinit thread_local Magazines *magazines;

// For a magazine that is missing, empty or full.
Slot take_slot_from_spans(int size_class); // its start is NULL when there is no memory
void give_slot_to_spans(Slot slot, int size_class);

inline Slot take_slot(int size_class)
{
    if (magazines) [[likely]] {
        Magazine &magazine = magazines->of_class[size_class];
        if (magazine.count) [[likely]]
            return magazine.slots[--magazine.count];
    }
    return take_slot_from_spans(size_class);
}

inline void give_slot(Slot slot, int size_class)
{
    if (magazines) [[likely]] {
        Magazine &magazine = magazines->of_class[size_class];
        if (magazine.count < capacities[size_class]) [[likely]] {
            magazine.slots[magazine.count++] = slot;
            return;
        }
    }
    give_slot_to_spans(slot, size_class);
}

// Stops all other threads that ask the heap for more than they have at hand.
void lock_all();
void unlock_all();

} // namespace zl::heap
