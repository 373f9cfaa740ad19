// The allocation functions of the process: the program, the C library and all others share the
// kernel heap. A request for 0 bytes gets a block without bytes: programs, and even the C library's
// regular expressions, take NULL for a lack of memory.
#if ZL_OWN_MALLOC
#    include <cerrno>
#    include <cstdint>
#    include <cstdlib>
#    include <cstring>
#    include <malloc.h>
#    include <unistd.h>

#    include "kernel/memory/heap.hh"
#    include "zolpa/kernel/memory.h"

namespace heap = zl::heap;

namespace
{

void *or_no_memory(void *block)
{
    if (!block) errno = ENOMEM;
    return block;
}

bool is_power_of_two(size_t number)
{
    return number && !(number & (number - 1));
}

// Answers the old size as well.
void *resize(void *block, size_t size, size_t &old_size)
{
    old_size = 0;
    if (!block) return malloc(size);
    if (!size) {
        free(block);
        return nullptr;
    }
    heap::Block found = heap::find(block);
    old_size = found.size;
    if (found.start == block) return or_no_memory(heap::resize(found, size));
    return g_mem_realloc(block, MEM_UNKNOWN_SIZE, static_cast<long>(size)); // reports it
}

} // namespace

extern "C" {

void *malloc(size_t size) noexcept
{
    return or_no_memory(heap::take(size));
}

void *calloc(size_t count, size_t size) noexcept
{
    size_t product;
    if (__builtin_mul_overflow(count, size, &product)) return or_no_memory(nullptr);
    return or_no_memory(heap::take_cleared(product));
}

void free(void *block) noexcept
{
    if (block && !heap::give_back(block)) g_mem_free(block, MEM_UNKNOWN_SIZE);
}

void cfree(void *block)
{
    free(block);
}

void *realloc(void *block, size_t size) noexcept
{
    size_t old_size;
    return resize(block, size, old_size);
}

void *reallocarray(void *block, size_t count, size_t size) noexcept
{
    size_t product;
    if (__builtin_mul_overflow(count, size, &product)) return or_no_memory(nullptr);
    return realloc(block, product);
}

void *recalloc(void *block, size_t count, size_t size)
{
    size_t product, old_size;
    if (__builtin_mul_overflow(count, size, &product)) return or_no_memory(nullptr);
    char *resized = static_cast<char *>(resize(block, product, old_size));
    if (resized && product > old_size) memset(resized + old_size, 0, product - old_size);
    return resized;
}

void *memalign(size_t alignment, size_t size) noexcept
{
    if (!is_power_of_two(alignment) || alignment < 4) {
        errno = EINVAL;
        return nullptr;
    }
    return or_no_memory(heap::take_aligned(alignment, size));
}

void *aligned_alloc(size_t alignment, size_t size) noexcept
{
    return memalign(alignment < 4 && is_power_of_two(alignment) ? 4 : alignment, size);
}

int posix_memalign(void **block, size_t alignment, size_t size) noexcept
{
    if (!is_power_of_two(alignment) || alignment % sizeof(void *)) return EINVAL;
    void *aligned = heap::take_aligned(alignment, size);
    if (!aligned) return ENOMEM;
    *block = aligned;
    return 0;
}

void *valloc(size_t size) noexcept
{
    return memalign(getpagesize(), size);
}

void *pvalloc(size_t size) noexcept
{
    size_t page = getpagesize();
    if (size > SIZE_MAX - page) return or_no_memory(nullptr);
    return memalign(page, (size + page - 1) / page * page);
}

size_t malloc_usable_size(void *block) noexcept
{
    return heap::find(block).size;
}
}
#endif
