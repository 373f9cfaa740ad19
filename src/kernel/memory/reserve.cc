// Memory that is set aside: a range of addresses, which is given back to the system when the heap
// needs it. Nothing here allocates.
#include "kernel/memory/reserve.hh"

#include <mutex>
#include <sys/mman.h>

namespace
{

std::mutex lock;
void *start;
size_t length;

void give_back()
{
    if (start) munmap(start, length);
    start = nullptr;
    length = 0;
}

} // namespace

bool zl::heap::set_aside(size_t size)
{
    const std::lock_guard<std::mutex> locked(lock);
    if (length >= size) return true;
    give_back();
    void *memory = mmap(nullptr, size, PROT_READ | PROT_WRITE,
                        MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (memory == MAP_FAILED) return false;
    start = memory;
    length = size;
    return true;
}

// Large blocks are asked for before anything changes: they may fail, and leave the rest for later.
bool zl::heap::open_reserve(size_t size)
{
    const std::lock_guard<std::mutex> locked(lock);
    if (size > length / 8) return false;
    give_back();
    return true;
}
