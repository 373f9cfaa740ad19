// The kernel heap, which answers all allocations of the process.
//
// Most blocks lie in slots of fixed sizes, the largest have pages of their own. What a block is and
// how long, is written in the state of its slot, apart from the blocks: nobody who runs over the
// end of one can harm the records, and a wrong free is always noticed.
#if ZL_OWN_MALLOC
#    include <cstring>
#    include <sys/mman.h>

#    include "kernel/memory/heap_slots.hh"

namespace zl::heap
{

namespace
{

// Room behind every block. Some libraries write a little over the end of theirs, and have never
// noticed, since the C library leaves as much.
constexpr size_t margin = 8;

constexpr bool fits_slot(size_t size)
{
    return size <= largest_slot - margin;
}

// The C library fills long ranges by an instruction that takes twice as long as plain stores when
// the range exceeds the cache of a core. It uses plain stores for short pieces.
void *fill_in_pieces(char *start, unsigned char byte, size_t size)
{
    constexpr size_t piece = 1920;
    for (size_t done = 0; done < size; done += piece)
        memset(start + done, byte, std::min(piece, size - done));
    return start;
}

inline void *fill(char *start, unsigned char byte, size_t size)
{
    constexpr size_t long_range = 2 << 20;
    return size < long_range ? memset(start, byte, size) : fill_in_pieces(start, byte, size);
}

[[gnu::cold]] void report_damage(const void *start)
{
    report_overwritten(find_damage(start));
}

// A block that is filled with this byte.
inline void *take_small(size_t size, int size_class, unsigned char byte)
{
    const Slot slot = take_slot(size_class);
    if (!slot.start) [[unlikely]]
        return nullptr;
    slot.state->store(uint32_t(slot_sizes[size_class] - size), std::memory_order_relaxed);
    if (is_damaged(slot.start)) [[unlikely]]
        report_damage(slot.start);
    return memset(slot.start, byte, size);
}

size_t pages_for(size_t size)
{
    return (size + margin + page_size - 1) / page_size;
}

// A reserve lets the block grow in place.
Span *take_large(size_t size, size_t alignment = page_size, size_t reserve = 0)
{
    if (size > PTRDIFF_MAX) return nullptr;
    Span *span = take_pages(pages_for(size + reserve), alignment / page_size);
    if (span) span->only_state = span->slot_size - size;
    return span;
}

// Long ranges that were never filled go back to the system at once and then read 0: to write to
// them could take more memory than there is.
void return_to_system(char *start, size_t size)
{
    size_t before = -reinterpret_cast<uintptr_t>(start) % page_size;
    size_t behind = (size - before) % page_size;
    memset(start, freed_byte, before);
    madvise(start + before, size - before - behind, MADV_DONTNEED);
    memset(start + size - behind, freed_byte, behind);
}

inline void wipe(const Span *span, char *start, size_t size)
{
    constexpr size_t returned = 64 << 20;
    if (size >= returned && span->clean) [[unlikely]]
        return_to_system(start, size);
    else
        fill(start, freed_byte, size);
}

void *fill_large(Span *span, unsigned char byte, size_t size)
{
    if (!span) return nullptr;
    span->clean = false;
    return fill(span->start, byte, size);
}

// Frees what has the state of a free slot already.
inline void free_slot_of(Span *span, Slot slot)
{
    if (span->size_class < 0) return give_pages(span);
    mark_free(slot.start);
    give_slot(slot, span->size_class);
}

} // namespace

void *take(size_t size)
{
    if (fails_now(size)) [[unlikely]]
        return nullptr;
    if (fits_slot(size)) [[likely]]
        return take_small(size, class_for(size + margin), new_byte);
    return fill_large(take_large(size), new_byte, size);
}

void *take_cleared(size_t size)
{
    if (fails_now(size)) [[unlikely]]
        return nullptr;
    if (fits_slot(size)) return take_small(size, class_for(size + margin), 0);
    Span *span = take_large(size);
    return span && span->clean ? span->start : fill_large(span, 0, size);
}

void *take_aligned(size_t alignment, size_t size)
{
    if (alignment <= 4096 && size <= largest_slot / 8) { // slots of a fitting size are aligned
        int size_class = class_for(std::max(size + margin, alignment));
        while (slot_sizes[size_class] % alignment) size_class++;
        return take_small(size, size_class, new_byte);
    }
    return fill_large(take_large(size, std::max(alignment, page_size)), new_byte, size);
}

bool give_back(void *start, size_t size)
{
    Span *span = span_at(start);
    if (!span) return false;
    Slot slot = slot_at(span, start);
    uint32_t unused = slot.state->load(std::memory_order_relaxed);
    if (slot.start != start || unused >= split) return false;
    size_t actual = span->slot_size - unused;
    if (size != actual && size != recorded_size) return false;
    // Only two threads that free a block at the same instant get past this. To exchange the state
    // would take a fifth of the time of all small blocks.
    slot.state->store(free_slot, std::memory_order_relaxed);
    wipe(span, slot.start, actual);
    free_slot_of(span, slot);
    return true;
}

Block find(const void *pointer)
{
    Span *span = span_at(pointer);
    if (!span) return {};
    Slot slot = slot_at(span, pointer);
    uint32_t unused = *slot.state;
    if (unused == split) return find_fragment(pointer);
    if (unused >= free_slot) return {};
    size_t size = span->slot_size - unused;
    size_t offset = static_cast<const char *>(pointer) - slot.start;
    return offset < size || offset == 0 ? Block{slot.start, size} : Block{};
}

namespace
{

void set_size(Span *span, Slot slot, size_t size)
{
    if (span->size_class == no_class && pages_for(size) < span->pages)
        trim_span(span, pages_for(size));
    *slot.state = span->slot_size - size;
}

bool extend(Span *span, Slot slot, size_t size)
{
    if (*slot.state == split) return false;
    if (size + margin > span->slot_size &&
        (span->size_class >= 0 || !extend_span(span, pages_for(size))))
        return false;
    *slot.state = span->slot_size - size;
    return true;
}

// A long block that had to move once is likely to grow again.
size_t reserve_for(size_t size)
{
    return fits_slot(size) ? 0 : std::min(size / 2, size_t(1) << 30);
}

// To move pages takes less time than to copy what they hold, when there are many.
char *grow_by_moving_pages(Block block, size_t size)
{
    constexpr size_t many = 1 << 20;
    Span *span = span_at(block.start);
    if (span->size_class != no_class || span->only_state == split || block.size < many ||
        size < block.size || !move_span(span, pages_for(size + reserve_for(size))))
        return nullptr;
    span->only_state = span->slot_size - size;
    return span->start;
}

char *copy(Block block, size_t size)
{
    char *copied;
    if (const size_t reserve = reserve_for(size)) {
        Span *span = take_large(size, page_size, reserve);
        copied = span ? span->start : nullptr;
        if (span) span->clean = false;
    } else {
        copied = static_cast<char *>(take(size));
    }
    if (!copied) return nullptr;
    memcpy(copied, block.start, std::min(size, block.size));
    if (!give_back(block.start, block.size)) free_part(block, block.start, block.size);
    return copied;
}

void *move(Block block, size_t size)
{
    char *moved = grow_by_moving_pages(block, size);
    if (!moved) moved = copy(block, size);
    if (moved && size > block.size) fill(moved + block.size, new_byte, size - block.size);
    return moved;
}

// Whether a block that shrinks would keep much more memory than it needs.
bool wastes(const Span *span, size_t size)
{
    return span->slot_size >= 1024 && fits_slot(size) &&
           2 * slot_sizes[class_for(size + margin)] <= span->slot_size;
}

} // namespace

void *resize(Block block, size_t size)
{
    if (size == block.size) return block.start;
    if (size > block.size && fails_now(size)) [[unlikely]]
        return nullptr;
    Span *span = span_at(block.start);
    Slot slot = slot_at(span, block.start);
    if (size > block.size) {
        if (!extend(span, slot, size)) return move(block, size);
        fill(block.start + block.size, new_byte, size - block.size);
        return block.start;
    }
    if (*slot.state != split && wastes(span, size))
        if (void *moved = move(block, size)) return moved;
    free_part(block, block.start + size, block.size - size);
    return block.start;
}

bool free_part(Block block, char *from, size_t size)
{
    Span *span = span_at(block.start);
    Slot slot = slot_at(span, block.start);
    char *to = from + size;
    if (from > block.start && to == block.start + block.size) {
        wipe(span, from, size);
        if (*slot.state == split)
            shorten_fragment(block, from - block.start);
        else
            set_size(span, slot, from - block.start);
        return true;
    }
    if (!split_block(block, slot, from, to)) return false;
    wipe(span, from, size);
    if (first_fragment(slot.start, slot.start + span->slot_size).start) return true;
    *slot.state = free_slot;
    free_slot_of(span, slot);
    return true;
}

namespace
{

// Free ranges are what lies between the blocks.
class Gaps
{
public:
    explicit Gaps(Visitor &visitor) : visitor(visitor) {}
    void meet_block(Block block)
    {
        close(block.start);
        visitor.block(block.start, block.size);
        free_from = block.start + block.size;
    }
    void meet_span(const Span *span)
    {
        if (span->start != end) {
            close(end);
            free_from = span->start;
        }
        end = span->end();
    }
    void finish() { close(end); }

private:
    void close(const char *to)
    {
        if (to > free_from) visitor.free_range(free_from, to - free_from);
    }
    Visitor &visitor;
    const char *free_from = nullptr;
    const char *end = nullptr; // of the last span
};

void visit_slot(const Span *span, Slot slot, Gaps &gaps)
{
    uint32_t unused = *slot.state;
    if (unused < split) gaps.meet_block({slot.start, span->slot_size - unused});
    if (unused != split) return;
    const char *end = slot.start + span->slot_size;
    Block part = first_fragment(slot.start, end);
    for (; part.start; part = first_fragment(part.start + part.size, end)) gaps.meet_block(part);
}

} // namespace

void visit(Visitor &visitor)
{
    lock_all();
    Gaps gaps(visitor);
    for (Span *span = next_span(nullptr); span; span = next_span(span->end())) {
        gaps.meet_span(span);
        for (uint32_t i = 0; i < span->slot_count; i++)
            visit_slot(span, {span->start + i * span->slot_size, span->states + i}, gaps);
    }
    gaps.finish();
    unlock_all();
}

} // namespace zl::heap
#endif
