// The spans that slots are cut from, and what goes on between them and the threads.
#if ZL_OWN_MALLOC
#    include <cstring>
#    include <new>
#    include <pthread.h>
#    include <utility>

#    include "kernel/memory/heap_slots.hh"

namespace zl::heap
{

[[gnu::tls_model("initial-exec")]] constinit thread_local Magazines *magazines = nullptr;

namespace
{

[[gnu::tls_model("initial-exec")]] constinit thread_local bool thread_ended = false;

constexpr size_t pages_per_span(int size_class)
{
    const size_t size = slot_sizes[size_class];
    return size <= 4096 ? 4 : size <= 32768 ? 8 : (size + page_size - 1) / page_size;
}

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
    if (fresh) mark_free(slot.start);
    return slot;
}

void return_to_span(Span *span, Slot slot)
{
    slot.state->store(free_slot + span->first_free, std::memory_order_relaxed);
    span->first_free = slot.state - span->states;
    span->taken_slots--;
}

// ---- between the threads and the spans

// Sizes that are seldom used should take little memory. But neighbours are best in one hand:
// threads that write to the same line of the processor's cache wait for each other, all the time.
uint32_t first_fill(int size_class)
{
    return std::clamp<uint32_t>(8192 / slot_sizes[size_class], 1, 16);
}

bool fill(Magazine &magazine, int size_class)
{
    SizeClass &sizes = size_classes[size_class];
    uint32_t wanted = magazine.last_fill ? 2 * magazine.last_fill : first_fill(size_class);
    wanted = std::min(wanted, capacities[size_class] / 2);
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

} // namespace

Slot take_slot_from_spans(int size_class)
{
    if (!magazines && !begin_thread()) {
        Magazine single;
        return fill(single, size_class) ? single.slots[0] : Slot{};
    }
    Magazine &magazine = magazines->of_class[size_class];
    return fill(magazine, size_class) ? magazine.slots[--magazine.count] : Slot{};
}

void give_slot_to_spans(Slot slot, int size_class)
{
    if (!magazines && !begin_thread()) {
        Magazine single;
        single.slots[0] = slot;
        single.count = 1;
        empty(single, size_class, 1);
        return;
    }
    Magazine &magazine = magazines->of_class[size_class];
    if (magazine.count) empty(magazine, size_class, magazine.count / 2);
    magazine.slots[magazine.count++] = slot;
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

} // namespace zl::heap
#endif
