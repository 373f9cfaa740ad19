// Memory that is set aside: a range of addresses, which is given back to the system when the heap
// needs it. When the system has none, it is a block of the heap.
#include "kernel/memory/reserve.hh"

#include <mutex>
#include <sys/mman.h>
#include <utility>

#include "kernel/memory/heap.hh"

namespace
{

std::mutex lock;
struct Reserve {
    void *start;
    size_t length;
    bool is_block;
} reserve;

// The heap may ask for the reserve itself, so that it is not locked meanwhile.
void replace(const Reserve &next)
{
    std::unique_lock<std::mutex> locked(lock);
    const Reserve old = std::exchange(reserve, next);
    locked.unlock();
    if (old.is_block)
        zl::heap::give_back(old.start);
    else if (old.start)
        munmap(old.start, old.length);
}

size_t reserved()
{
    const std::lock_guard<std::mutex> locked(lock);
    return reserve.length;
}

} // namespace

bool zl::heap::set_aside(size_t size)
{
    if (reserved() >= size) return true;
    replace({});
    void *range = mmap(nullptr, size, PROT_READ | PROT_WRITE,
                       MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    const bool is_block = range == MAP_FAILED;
    if (is_block && !(range = take(size))) return false;
    replace({range, size, is_block});
    return true;
}

// Large blocks are asked for before anything changes: they may fail, and leave the rest for later.
bool zl::heap::open_reserve(size_t size)
{
    if (size > reserved() / 8) return false;
    replace({});
    return true;
}
