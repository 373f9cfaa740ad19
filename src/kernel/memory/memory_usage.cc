// What the heap holds: sums, the usage map, and the two dump files.
#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>

#include "kernel/memory/heap.hh"
#include "zolpa/kernel/blocks.h"
#include "zolpa/kernel/memory.h"

namespace
{

struct Sums final : zl::heap::Visitor {
    Sums() { visit(*this); }
    void block(const char *, size_t size) override
    {
        used += size;
        blocks++;
    }
    void free_range(const char *, size_t size) override
    {
        free += size;
        ranges++;
    }
    size_t used = 0, blocks = 0, free = 0, ranges = 0;
};

constexpr MEM_USAGE blocks_marker = {0, 1}, ranges_marker = {0, 2}, end_marker = {0, 0};
constexpr size_t spare_entries = 1024; // for what others allocate meanwhile

// Writes the blocks and the free ranges to two sections, up to the end of each.
class MapWriter final : public zl::heap::Visitor
{
public:
    MapWriter(MEM_USAGE *blocks, MEM_USAGE *ranges, MEM_USAGE *end, const void *left_out)
        : next_block(blocks), last_block(ranges - 1), next_range(ranges), last_range(end),
          left_out(left_out)
    {
        visit(*this);
    }
    void block(const char *start, size_t size) override
    {
        if (start != left_out && next_block < last_block) *next_block++ = entry(start, size);
    }
    void free_range(const char *start, size_t size) override
    {
        if (next_range < last_range) *next_range++ = entry(start, size);
    }
    static MEM_USAGE entry(const char *start, size_t size)
    {
        return {reinterpret_cast<uintptr_t>(start), size};
    }
    MEM_USAGE *next_block, *last_block, *next_range, *last_range;
    const void *left_out;
};

} // namespace

long g_get_memory_manager_used_size(void)
{
    return static_cast<long>(Sums().used);
}

long g_get_memory_manager_free_size(void)
{
    return static_cast<long>(Sums().free);
}

long g_get_memory_manager_used_max(void)
{
    return -1;
}

void g_print_memory_manager_info(void)
{
    g_bmm_shrink_all_bmms();
    Sums sums;
    fprintf(stderr,
            "Memory state:\n"
            "\tAllocated: %08zu byte in %08zu blocks\n"
            "\tFree     : %08zu byte in %08zu blocks\n",
            sums.used, sums.blocks, sums.free, sums.ranges);
}

MEM_USAGE *g_mem_usage_map(void)
{
    Sums sums;
    size_t count = sums.blocks + sums.ranges + spare_entries, size = count * sizeof(MEM_USAGE);
    auto *map = static_cast<MEM_USAGE *>(g_mem_alloc(static_cast<long>(size)));
    if (!map) return nullptr;
    memset(map, 0, size);
    map[0].size = size;
    map[1] = blocks_marker;
    MEM_USAGE *ranges = map + 2 + sums.blocks + spare_entries / 2;
    MapWriter written(map + 2, ranges, map + count - 1, map);
    *written.next_block++ = ranges_marker;
    MEM_USAGE *end = std::copy(ranges, written.next_range, written.next_block);
    std::fill(end, map + count, end_marker);
    return map;
}

// ---- the dump files

namespace
{

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

void write_line(FILE *file, const MEM_USAGE &entry, const char *kind)
{
    fprintf(file, "%p-%p %8lu%s\n", reinterpret_cast<void *>(entry.address),
            reinterpret_cast<void *>(entry.address + entry.size), entry.size, kind);
}

const MEM_USAGE *section_end(const MEM_USAGE *entry)
{
    while (entry->address) entry++;
    return entry;
}

void write_ranges(FILE *file, const MEM_USAGE *block, const MEM_USAGE *range)
{
    while (block->address || range->address) {
        bool block_next = block->address && (!range->address || block->address < range->address);
        write_line(file, block_next ? *block++ : *range++, block_next ? "" : " F");
    }
}

// A block could begin at the next multiple of 16.
unsigned long usable_size(const MEM_USAGE &range)
{
    unsigned long gap = -range.address % 16;
    return range.size > gap ? range.size - gap : 0;
}

void write_sizes(FILE *file, MEM_USAGE *first, MEM_USAGE *last)
{
    std::stable_sort(first, last, [](const MEM_USAGE &a, const MEM_USAGE &b) {
        return usable_size(a) < usable_size(b);
    });
    for (unsigned long size = 0; first != last; first++) {
        if (usable_size(*first) == 0) continue;
        if (usable_size(*first) != size) {
            if (size) fprintf(file, "\n");
            size = usable_size(*first);
            fprintf(file, "%lu\n", size);
        }
        fprintf(file, "\t%p\n", reinterpret_cast<void *>(first->address));
    }
    fprintf(file, "\n");
}

} // namespace

void g_mem_log_usage_map(void)
{
    File dump(fopen("memory.dump", "w"), fclose);
    if (!dump) return;
    File sizes(fopen("sizes.dump", "w"), fclose);
    fprintf(dump.get(), "\n");
    if (sizes) fprintf(sizes.get(), "\n");
    MEM_USAGE *map = g_mem_usage_map();
    if (!map) return;
    MEM_USAGE *ranges = const_cast<MEM_USAGE *>(section_end(map + 2)) + 1;
    auto *end = const_cast<MEM_USAGE *>(section_end(ranges));
    write_ranges(dump.get(), map + 2, ranges);
    write_line(dump.get(), {reinterpret_cast<uintptr_t>(map), map->size}, " M");
    unsigned long top = 0;
    for (const MEM_USAGE *entry = map + 2; entry != end; entry++)
        top = std::max(top, entry->address + entry->size);
    fprintf(dump.get(), "%p=mem_top\n", reinterpret_cast<void *>(top));
    if (sizes) write_sizes(sizes.get(), ranges, end);
    g_mem_free(map, static_cast<long>(map->size));
}
