// The kernel heap, which answers all allocations of the process.
//
// Blocks up to 32 KB lie in slots of 40 sizes. Every thread keeps some free slots of each size at
// hand, so that it seldom meets another one. What a block is and how long, is written in the state
// of its slot, apart from the blocks: nobody who runs over the end of one can harm the records, and
// a wrong free is always noticed. Larger blocks have pages of their own.
#if ZL_OWN_MALLOC
#    include <array>
#    include <bit>
#    include <cstring>
#    include <new>
#    include <pthread.h>
#    include <sys/mman.h>
#    include <utility>

#    include "kernel/memory/heap_pages.hh"

namespace zl::heap
{

namespace
{

// ---- sizes: multiples of 16 up to 128, then four steps for every doubling

constexpr size_t largest_slot = 32768;
constexpr int class_count = 40;

constexpr int class_of(size_t size)
{
    if (size <= 128) return size ? (size - 1) / 16 : 0;
    int top = std::bit_width(size - 1) - 1;
    return 4 * (top - 5) + ((size - 1) >> (top - 2) & 3);
}

constexpr std::array<size_t, class_count> slot_sizes = [] {
    std::array<size_t, class_count> sizes{};
    for (int index = 0; index < class_count; index++)
        sizes[index] = index < 8 ? 16 * (index + 1) : size_t(5 + index % 4) << (index / 4 + 3);
    return sizes;
}();
static_assert(slot_sizes[class_of(129)] == 160 && slot_sizes[class_of(160)] == 160);
static_assert(slot_sizes[class_of(largest_slot)] == largest_slot);

constexpr size_t pages_per_span(int size_class)
{
    return slot_sizes[size_class] <= 4096 ? 4 : 8;
}

// ---- the free slots that a thread has at hand

constexpr uint32_t most_slots = 64;

constexpr std::array<uint32_t, class_count> capacities = [] {
    std::array<uint32_t, class_count> counts{};
    for (int index = 0; index < class_count; index++)
        counts[index] = std::min<size_t>(65536 / slot_sizes[index], most_slots);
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

[[gnu::tls_model("initial-exec")]] constinit thread_local Magazines *magazines = nullptr;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool thread_ended = false;

// ---- the spans of each size

struct SizeClass {
    Lock lock;
    Span *open; // spans with free slots
};
SizeClass size_classes[class_count];

// The last state may belong to the rest behind the slots, which is never taken.
size_t states_size(const Span *span)
{
    return (span->length() + span->slot_size - 1) / span->slot_size * sizeof(State);
}

Span *new_span(int size_class)
{
    Span *span = take_pages(pages_per_span(size_class));
    if (!span) return nullptr;
    size_t slot_size = span->slot_size = slot_sizes[size_class];
    auto *states = static_cast<State *>(take_record(states_size(span)));
    if (!states) {
        give_pages(span);
        return nullptr;
    }
    std::fill_n(reinterpret_cast<uint32_t *>(states), states_size(span) / sizeof(State), free_slot);
    span->states = states;
    span->size_class = size_class;
    span->slot_count = span->fresh_slots = span->length() / slot_size;
    span->taken_slots = 0;
    span->reciprocal = ((uint64_t(1) << 32) + slot_size - 1) / slot_size;
    return span;
}

void free_span(Span *span)
{
    State *states = span->states;
    size_t size = states_size(span);
    give_pages(span);
    give_record(states, size);
}

void open_span(SizeClass &sizes, Span *span)
{
    span->previous = nullptr;
    span->next = sizes.open;
    if (sizes.open) sizes.open->previous = span;
    sizes.open = span;
}

void close_span(SizeClass &sizes, Span *span)
{
    (span->previous ? span->previous->next : sizes.open) = span->next;
    if (span->next) span->next->previous = span->previous;
}

// The states of free slots that were used before chain them; the others follow in order.
Slot take_from_span(Span *span)
{
    uint32_t index = span->first_free;
    bool fresh = span->taken_slots + span->fresh_slots == span->slot_count;
    if (fresh)
        index = span->slot_count - span->fresh_slots--;
    else
        span->first_free = span->states[index] - free_slot;
    span->taken_slots++;
    Slot slot = {span->start + index * span->slot_size, span->states + index};
    if (fresh) mark_free(slot.start, span->slot_size);
    return slot;
}

void return_to_span(Span *span, Slot slot)
{
    slot.state->store(free_slot + span->first_free, std::memory_order_relaxed);
    span->first_free = slot.state - span->states;
    span->taken_slots--;
}

// ---- between the threads and the spans

// Begins with a single slot, so that sizes that are seldom used take little memory.
bool fill(Magazine &magazine, int size_class)
{
    SizeClass &sizes = size_classes[size_class];
    uint32_t wanted = std::clamp(2 * magazine.last_fill, 1u, capacities[size_class] / 2);
    magazine.last_fill = wanted;
    for (Span *added = nullptr;;) {
        {
            Locked locked(sizes.lock);
            if (added) open_span(sizes, added);
            while (magazine.count < wanted && sizes.open) {
                Span *span = sizes.open;
                magazine.slots[magazine.count++] = take_from_span(span);
                if (span->taken_slots == span->slot_count) close_span(sizes, span);
            }
        }
        if (magazine.count) return true;
        added = new_span(size_class);
        if (!added) return false;
    }
}

// Returns the slots that were idle the longest.
void empty(Magazine &magazine, int size_class, uint32_t returned)
{
    SizeClass &sizes = size_classes[size_class];
    Span *unused = nullptr;
    {
        Locked locked(sizes.lock);
        for (uint32_t i = 0; i < returned; i++) {
            Slot slot = magazine.slots[i];
            Span *span = span_at(slot.start);
            if (span->taken_slots == span->slot_count) open_span(sizes, span);
            return_to_span(span, slot);
            if (span->taken_slots || (sizes.open == span && !span->next)) continue;
            close_span(sizes, span);
            span->next = unused;
            unused = span;
        }
    }
    magazine.count -= returned;
    memmove(magazine.slots, magazine.slots + returned, magazine.count * sizeof(Slot));
    while (unused) free_span(std::exchange(unused, unused->next));
}

// ---- threads and forks

pthread_key_t thread_key;

void end_thread(void *)
{
    Magazines *own = std::exchange(magazines, nullptr);
    thread_ended = true; // what the C library still frees goes straight to the spans
    for (int size_class = 0; size_class < class_count; size_class++)
        empty(own->of_class[size_class], size_class, own->of_class[size_class].count);
    give_record(own, sizeof *own);
}

template <class Work> void for_all_locks(Work work)
{
    for (SizeClass &sizes : size_classes) work(sizes.lock);
    for (Lock *lock : {&fragment_lock, &page_lock, &record_lock}) work(*lock);
}

void lock_all()
{
    for_all_locks([](Lock &lock) { lock.lock(); });
    holds_all_locks = true;
}

void unlock_all()
{
    holds_all_locks = false;
    for_all_locks([](Lock &lock) { lock.unlock(); });
}

void begin_process()
{
    pthread_key_create(&thread_key, end_thread);
    pthread_atfork(lock_all, unlock_all, unlock_all);
}

bool begin_thread()
{
    static pthread_once_t once = PTHREAD_ONCE_INIT;
    if (thread_ended) return false;
    void *record = take_record(sizeof(Magazines));
    if (!record) return false;
    magazines = new (record) Magazines;
    pthread_once(&once, begin_process);
    pthread_setspecific(thread_key, record); // may allocate
    return true;
}

Slot take_slot(int size_class)
{
    if (!magazines && !begin_thread()) {
        Magazine single;
        return fill(single, size_class) ? single.slots[0] : Slot{};
    }
    Magazine &magazine = magazines->of_class[size_class];
    if (!magazine.count && !fill(magazine, size_class)) return {};
    return magazine.slots[--magazine.count];
}

void give_slot(Slot slot, int size_class)
{
    if (!magazines && !begin_thread()) {
        Magazine single;
        single.slots[0] = slot;
        single.count = 1;
        empty(single, size_class, 1);
        return;
    }
    Magazine &magazine = magazines->of_class[size_class];
    if (magazine.count == capacities[size_class])
        empty(magazine, size_class, capacities[size_class] / 2);
    magazine.slots[magazine.count++] = slot;
}

// ---- blocks

void *take_small(size_t size, int size_class)
{
    Slot slot = take_slot(size_class);
    if (!slot.start) return nullptr;
    slot.state->store(slot_sizes[size_class] - size, std::memory_order_relaxed);
    if (const void *address = find_damage(slot.start, slot_sizes[size_class]))
        report_overwritten(address);
    return slot.start;
}

size_t pages_for(size_t size)
{
    return (size + page_size - 1) / page_size;
}

// A reserve lets the block grow in place.
Span *take_large(size_t size, size_t alignment = page_size, size_t reserve = 0)
{
    if (size > PTRDIFF_MAX) return nullptr;
    Span *span = take_pages(pages_for(std::max(size + reserve, size_t(1))), alignment / page_size);
    if (span) span->only_state = span->slot_size - size;
    return span;
}

void *fill_block(void *block, unsigned char byte, size_t size)
{
    return block ? memset(block, byte, size) : nullptr;
}

// The slot of a block that is no longer allocated.
void free_slot_of(Span *span, Slot slot)
{
    if (span->size_class < 0) {
        give_pages(span);
        return;
    }
    mark_free(slot.start, span->slot_size);
    give_slot(slot, span->size_class);
}

// Long ranges go back to the system at once and then read 0.
void wipe(char *start, size_t size)
{
    constexpr size_t returned = 1 << 20;
    if (size < returned) {
        memset(start, freed_byte, size);
        return;
    }
    size_t before = -reinterpret_cast<uintptr_t>(start) % page_size;
    size_t behind = (size - before) % page_size;
    memset(start, freed_byte, before);
    madvise(start + before, size - before - behind, MADV_DONTNEED);
    memset(start + size - behind, freed_byte, behind);
}

} // namespace

void *take(size_t size)
{
    if (size <= largest_slot) return fill_block(take_small(size, class_of(size)), new_byte, size);
    Span *span = take_large(size);
    return span ? memset(span->start, new_byte, size) : nullptr;
}

void *take_cleared(size_t size)
{
    if (size <= largest_slot) return fill_block(take_small(size, class_of(size)), 0, size);
    Span *span = take_large(size);
    if (!span) return nullptr;
    return span->clean ? span->start : memset(span->start, 0, size);
}

void *take_aligned(size_t alignment, size_t size)
{
    if (alignment <= 4096 && size <= largest_slot) { // slots of a fitting size are aligned
        int size_class = class_of(std::max(size, alignment));
        while (slot_sizes[size_class] % alignment) size_class++;
        return fill_block(take_small(size, size_class), new_byte, size);
    }
    Span *span = take_large(size, std::max(alignment, page_size));
    return span ? memset(span->start, new_byte, size) : nullptr;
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
    if (!slot.state->compare_exchange_strong(unused, free_slot)) return false;
    wipe(slot.start, actual);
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
    if (size > span->slot_size && (span->size_class >= 0 || !extend_span(span, pages_for(size))))
        return false;
    *slot.state = span->slot_size - size;
    return true;
}

// A large block that had to move once is likely to grow again.
void *move(Block block, size_t size)
{
    char *moved;
    if (size <= largest_slot) {
        moved = static_cast<char *>(take_small(size, class_of(size)));
    } else {
        Span *span = take_large(size, page_size, std::min(size / 8, size_t(1) << 30));
        moved = span ? span->start : nullptr;
    }
    if (!moved) return nullptr;
    size_t kept = std::min(size, block.size);
    memcpy(moved, block.start, kept);
    memset(moved + kept, new_byte, size - kept);
    if (!give_back(block.start, block.size)) free_part(block, block.start, block.size);
    return moved;
}

// Whether a block that shrinks would keep much more memory than it needs.
bool wastes(const Span *span, size_t size)
{
    return span->slot_size >= 1024 && size <= largest_slot &&
           2 * slot_sizes[class_of(size)] <= span->slot_size;
}

} // namespace

void *resize(Block block, size_t size)
{
    if (size == block.size) return block.start;
    Span *span = span_at(block.start);
    Slot slot = slot_at(span, block.start);
    if (size > block.size) {
        if (!extend(span, slot, size)) return move(block, size);
        memset(block.start + block.size, new_byte, size - block.size);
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
        wipe(from, size);
        if (*slot.state == split)
            shorten_fragment(block, from - block.start);
        else
            set_size(span, slot, from - block.start);
        return true;
    }
    if (!split_block(block, slot, from, to)) return false;
    wipe(from, size);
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
