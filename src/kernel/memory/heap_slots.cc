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

// What a thread takes its slots from, and the next one when it has ended. Neighbouring slots are
// in one hand: threads that write to the same line of the processor's cache wait for each other.
struct Stock : Magazines {
    Lock lock;                    // for the spans
    Span *open[class_count] = {}; // with free slots
    Stock *next = nullptr;
    bool taken = false;
};

namespace
{

[[gnu::tls_model("initial-exec")]] constinit thread_local bool thread_ended = false;

Lock stocks_lock; // for their list
constinit Stock first_stock{};

// Threads that have ended, or find no memory for a stock, take from the first one.
Stock &own_stock()
{
    return magazines ? static_cast<Stock &>(*magazines) : first_stock;
}

constexpr size_t pages_per_span(int size_class)
{
    const size_t size = slot_sizes[size_class];
    return size <= 4096 ? 4 : size <= 32768 ? 8 : (size + page_size - 1) / page_size;
}

// ---- the spans of each size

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
    span->stock = &own_stock();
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

void open_span(Span *span)
{
    Span *&first = span->stock->open[span->size_class];
    span->previous = nullptr;
    span->next = first;
    if (first) first->previous = span;
    first = span;
}

void close_span(Span *span)
{
    (span->previous ? span->previous->next : span->stock->open[span->size_class]) = span->next;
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

// ---- between the magazines and the spans

// Sizes that are seldom used take little memory.
bool fill(Magazine &magazine, int size_class)
{
    Stock &stock = own_stock();
    Span *&open = stock.open[size_class];
    const uint32_t wanted = std::clamp(2 * magazine.last_fill, 1u, capacities[size_class] / 2);
    magazine.last_fill = wanted;
    for (Span *added = nullptr;;) {
        {
            Locked locked(stock.lock);
            if (added) open_span(added);
            while (magazine.count < wanted && open) {
                Span *span = open;
                magazine.slots[magazine.count++] = take_from_span(span);
                if (span->taken_slots == span->slot_count) close_span(span);
            }
        }
        if (magazine.count) return true;
        added = new_span(size_class);
        if (!added) return false;
    }
}

// Whether the span has no blocks left, and there are others with free slots.
bool return_slot(Span *span, Slot slot)
{
    if (span->taken_slots == span->slot_count) open_span(span);
    return_to_span(span, slot);
    if (span->taken_slots || (!span->previous && !span->next)) return false;
    close_span(span);
    return true;
}

// Returns the slots that were idle the longest. Some come from other threads, whose blocks were
// freed here.
void empty(Magazine &magazine, uint32_t returned)
{
    Span *unused = nullptr;
    std::unique_lock<Lock> locked;
    for (uint32_t i = 0; i < returned; i++) {
        Span *span = span_at(magazine.slots[i].start);
        if (locked.mutex() != &span->stock->lock) {
            locked = {}; // never two at a time
            locked = std::unique_lock(span->stock->lock);
        }
        if (return_slot(span, magazine.slots[i])) span->next = std::exchange(unused, span);
    }
    locked = {};
    magazine.count -= returned;
    memmove(magazine.slots, magazine.slots + returned, magazine.count * sizeof(Slot));
    while (unused) free_span(std::exchange(unused, unused->next));
}

// ---- threads and forks

pthread_key_t thread_key;

Stock *take_stock()
{
    Locked locked(stocks_lock);
    Stock *stock = &first_stock;
    while (stock && stock->taken) stock = stock->next;
    if (!stock) {
        void *record = take_record(sizeof(Stock));
        if (!record) return nullptr;
        stock = new (record) Stock;
        stock->next = std::exchange(first_stock.next, stock);
    }
    stock->taken = true;
    return stock;
}

void end_thread(void *)
{
    Stock &own = own_stock();
    magazines = nullptr;
    thread_ended = true; // what the C library still frees goes straight to the spans
    for (Magazine &magazine : own.of_class) empty(magazine, magazine.count);
    Locked locked(stocks_lock);
    own.taken = false;
}

template <class Work> void for_all_locks(Work work)
{
    for (Stock *stock = &first_stock; stock; stock = stock->next) work(stock->lock);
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
    magazines = take_stock();
    if (!magazines) return false;
    pthread_once(&once, begin_process);
    pthread_setspecific(thread_key, magazines); // may allocate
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
        empty(single, 1);
        return;
    }
    Magazine &magazine = magazines->of_class[size_class];
    if (magazine.count) empty(magazine, magazine.count / 2);
    magazine.slots[magazine.count++] = slot;
}

void lock_all()
{
    stocks_lock.lock();
    for_all_locks([](Lock &lock) { lock.lock(); });
    holds_all_locks = true;
}

void unlock_all()
{
    holds_all_locks = false;
    for_all_locks([](Lock &lock) { lock.unlock(); });
    stocks_lock.unlock();
}

} // namespace zl::heap
#endif
