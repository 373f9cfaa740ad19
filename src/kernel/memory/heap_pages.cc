// Where the heap gets its memory from: pages of the system, kept in spans. Free runs of pages join
// their neighbours; the shortest run that suffices is used first, at the lowest address.
#if ZL_OWN_MALLOC
#    include "kernel/memory/heap_pages.hh"
#    include "kernel/memory/heap.hh"

#    include <bit>
#    include <cerrno>
#    include <cstddef>
#    include <new>
#    include <sys/mman.h>
#    include <utility>

namespace zl::heap
{

[[gnu::tls_model("initial-exec")]] constinit thread_local bool holds_all_locks = false;
Lock record_lock, page_lock;
std::atomic<MapLeaf *> span_map[1 << level_bits];

const void *find_damage(const void *start)
{
    const PatternPart pattern = free_pattern(start);
    auto *memory = static_cast<const char *>(start),
         *expected = reinterpret_cast<const char *>(&pattern);
    for (size_t i = 0; i < pattern_length; i++)
        if (memory[i] != *expected) return memory + i;
    return nullptr;
}

namespace
{

constexpr size_t growth = (4 << 20) / page_size;       // pages asked from the system at once
constexpr size_t returned_run = (1 << 20) / page_size; // free runs from here on may go back

AVL_NODE *free_runs;                      // by length, then by address
size_t free_pages, all_pages, most_pages; // the most that there have been
size_t lowest_page = SIZE_MAX, highest_page;

void count_pages(size_t added)
{
    all_pages += added;
    most_pages = std::max(most_pages, all_pages);
}

void *map_memory(size_t size)
{
    void *memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return memory == MAP_FAILED ? nullptr : memory;
}

// Mappings grow downwards: cutting the surplus off below lets the next one join.
char *map_pages(size_t count)
{
    size_t length = count * page_size;
    char *memory = static_cast<char *>(map_memory(length + page_size));
    if (!memory) return nullptr;
    size_t above = reinterpret_cast<uintptr_t>(memory) % page_size, below = page_size - above;
    munmap(memory, below);
    if (above) munmap(memory + below + length, above);
    return memory + below;
}

// ---- the map

bool prepare_map(const char *start, const char *end)
{
    size_t first = page_number(start), last = page_number(end - 1);
    for (size_t leaf = first >> level_bits; leaf <= last >> level_bits; leaf++) {
        if (span_map[leaf]) continue;
        void *memory = map_memory(sizeof(MapLeaf) << level_bits);
        if (!memory) return false;
        span_map[leaf] = static_cast<MapLeaf *>(memory);
    }
    lowest_page = std::min(lowest_page, first);
    highest_page = std::max(highest_page, last);
    return true;
}

void enter(size_t page, Span *span)
{
    span_map[page >> level_bits][page % (1 << level_bits)].store(span, std::memory_order_release);
}

void enter_all(const Span *pages, Span *span)
{
    size_t first = page_number(pages->start);
    for (size_t page = first; page < first + pages->pages; page++) enter(page, span);
}

void enter_ends(const Span *run, Span *span)
{
    size_t first = page_number(run->start);
    enter(first, span);
    enter(first + run->pages - 1, span);
}

// ---- free runs. All this happens under the page lock, where nothing can be reported: damage is
// noted, and reported by those who took the lock.

const void *damage;

void make_single_slot(Span *span, int size_class)
{
    span->size_class = size_class;
    span->slot_size = span->length();
    span->reciprocal = 0;
    span->states = &span->only_state;
    span->only_state = free_slot;
    span->slot_count = 1;
}

Span *new_run(char *start, size_t pages, bool clean)
{
    void *record = take_record(sizeof(Span));
    if (!record) return nullptr;
    Span *run = new (record) Span();
    run->start = start;
    run->pages = pages;
    run->clean = clean;
    return run;
}

void hold(Span *run)
{
    make_single_slot(run, free_run);
    run->node.key = run->pages << 2 * level_bits | page_number(run->start);
    g_insert_node(&free_runs, &run->node);
    enter_ends(run, run);
    free_pages += run->pages;
    if (!run->clean) mark_free(run->start);
}

void let_go(Span *run)
{
    g_remove_node(&free_runs, &run->node);
    enter_ends(run, nullptr);
    free_pages -= run->pages;
    if (!run->clean && is_damaged(run->start)) damage = find_damage(run->start);
}

void join_neighbours(Span *run)
{
    for (Span *other : {span_at(run->start - 1), span_at(run->end())}) {
        if (!other || other->size_class != free_run) continue;
        let_go(other);
        run->start = std::min(run->start, other->start);
        run->pages += other->pages;
        run->clean = run->clean && other->clean;
        give_record(other, sizeof *other);
    }
}

bool grow(size_t count)
{
    for (size_t pages : {std::max(count, growth), count}) {
        char *start = map_pages(pages);
        if (!start) continue;
        Span *run = new_run(start, pages, true);
        if (run && prepare_map(start, run->end())) {
            count_pages(pages);
            join_neighbours(run);
            hold(run);
            return true;
        }
        if (run) give_record(run, sizeof *run);
        munmap(start, pages * page_size);
    }
    return false;
}

// Ends the span behind this many pages. The rest becomes a free run.
Span *cut(Span *span, size_t pages)
{
    Span *rest = new_run(span->start + pages * page_size, span->pages - pages, span->clean);
    if (rest) span->pages = pages;
    return rest;
}

// Keeps this many pages of a run that was let go. Without memory for records, the run goes back.
bool cut_surplus(Span *run, size_t pages)
{
    if (run->pages == pages) return true;
    Span *rest = cut(run, pages);
    hold(rest ? rest : run);
    return rest;
}

Span *shortest_run(size_t pages)
{
    AVL_NODE *node = g_search_node(&free_runs, pages << 2 * level_bits, 1);
    if (!node) return nullptr;
    return reinterpret_cast<Span *>(reinterpret_cast<char *>(node) - offsetof(Span, node));
}

Span *carve(size_t count, size_t alignment)
{
    size_t enough = count + alignment - 1;
    Span *run = shortest_run(enough);
    if (!run && grow(enough)) run = shortest_run(enough);
    if (!run) return nullptr;
    let_go(run);
    if (size_t skipped = -page_number(run->start) % alignment) {
        Span *aligned = cut(run, skipped);
        hold(run);
        if (!aligned) return nullptr;
        run = aligned;
    }
    return cut_surplus(run, count) ? run : nullptr;
}

// Programs take and free much memory again and again, for every picture for instance, and each time
// the system would have to find and clear it anew.
size_t kept_pages()
{
    return std::max((size_t(64) << 20) / page_size, most_pages / 2);
}

void release(Span *run)
{
    run->clean = false;
    join_neighbours(run);
    const bool returned = run->pages >= returned_run && free_pages + run->pages > kept_pages();
    if (!returned || munmap(run->start, run->length()) != 0) return hold(run);
    all_pages -= run->pages;
    give_record(run, sizeof *run);
}

// Runs under the page lock, and reports afterwards what was found damaged.
template <class Work> auto with_pages(Work work)
{
    int error = errno;
    std::unique_lock<Lock> locked(page_lock);
    auto result = work();
    const void *found = std::exchange(damage, nullptr);
    locked.unlock();
    errno = error;
    if (found) report_overwritten(found);
    return result;
}

} // namespace

Span *take_pages(size_t count, size_t alignment)
{
    if (count + alignment >= size_t(1) << (64 - 2 * level_bits)) return nullptr;
    for (bool waiting = false;;) {
        Span *span = with_pages([&] {
            Span *carved = carve(count, alignment);
            if (carved) {
                make_single_slot(carved, no_class);
                enter_all(carved, carved);
            }
            return carved;
        });
        if (span || !ask_for_memory(count * page_size, waiting)) return span;
    }
}

void give_pages(Span *span)
{
    with_pages([&] {
        enter_all(span, nullptr);
        release(span);
        return true;
    });
}

bool extend_span(Span *span, size_t pages)
{
    return with_pages([&] {
        Span *behind = span_at(span->end());
        size_t missing = pages - span->pages;
        if (!behind || behind->size_class != free_run || behind->pages < missing) return false;
        let_go(behind);
        if (!cut_surplus(behind, missing)) return false;
        span->pages += behind->pages;
        give_record(behind, sizeof *behind);
        span->slot_size = span->length();
        enter_all(span, span);
        return true;
    });
}

// The system moves the pages, which takes much less time than to copy what they hold.
bool move_span(Span *span, size_t pages)
{
    return with_pages([&] {
        char *place = map_pages(pages);
        if (!place) return false;
        if (!prepare_map(place, place + pages * page_size) ||
            mremap(span->start, span->length(), span->length(), MREMAP_MAYMOVE | MREMAP_FIXED,
                   place) == MAP_FAILED) {
            munmap(place, pages * page_size);
            return false;
        }
        enter_all(span, nullptr);
        count_pages(pages - span->pages);
        span->start = place;
        span->pages = pages;
        span->slot_size = span->length();
        enter_all(span, span);
        return true;
    });
}

void trim_span(Span *span, size_t pages)
{
    with_pages([&] {
        Span *rest = cut(span, pages);
        if (!rest) return false;
        span->slot_size = span->length();
        enter_all(rest, nullptr);
        release(rest);
        return true;
    });
}

Span *next_span(const char *from)
{
    for (size_t page = std::max(page_number(from), lowest_page); page <= highest_page; page++) {
        if (Span *span = span_of_page(page)) return span;
        if (!span_map[page >> level_bits]) page |= (1 << level_bits) - 1;
    }
    return nullptr;
}

// ---- records: sizes are rounded up to powers of two, and each has its list of spare ones

static void *spare_records[24];

static int record_list(size_t size)
{
    return std::bit_width(std::max(size, size_t(64)) - 1);
}

void *take_record(size_t size)
{
    static char *pool;
    static size_t room;
    constexpr size_t pool_size = 256 << 10;
    Locked locked(record_lock);
    int list = record_list(size);
    void *&spare = spare_records[list];
    if (void *record = spare) {
        spare = *static_cast<void **>(record);
        return record;
    }
    size = size_t(1) << list;
    if (room < size) {
        void *memory = map_memory(pool_size);
        if (!memory) return nullptr;
        pool = static_cast<char *>(memory);
        room = pool_size;
    }
    room -= size;
    return pool + room;
}

void give_record(void *record, size_t size)
{
    Locked locked(record_lock);
    void *&spare = spare_records[record_list(size)];
    *static_cast<void **>(record) = spare;
    spare = record;
}

} // namespace zl::heap
#endif
