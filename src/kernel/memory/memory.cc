// Sized allocation: every free and resize is held against the heap's record of the block. What does
// not fit is reported with the method that was running, and refused.
#include <climits>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <sys/resource.h>

#include "kernel/memory/heap.hh"
#include "kernel/system/terminal.hh"
#include "zolpa/kernel/error.h"
#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/object.h"

using zl::heap::Block;

int g_mem_ogl_hack;

namespace
{

// Reports allocate memory themselves: they are made while no lock of the heap is held.
[[gnu::format(printf, 1, 2)]] void report_misuse(const char *format, ...)
{
    fflush(nullptr);
    fprintf(stderr, "ZOLPA: Bad usage of memory manager.\n\t");
    va_list arguments;
    va_start(arguments, format);
    vfprintf(stderr, format, arguments);
    va_end(arguments);
    fprintf(stderr, "%s", g_active_method_info(0));
    fflush(stderr);
}

void report_internal_error(const char *text)
{
    fflush(nullptr);
    fprintf(stderr, "ZOLPA: Internal error in memory manager:\n\t%s\n%s", text,
            g_active_method_info(0));
    fflush(stderr);
}

// Negative sizes mostly come from ints, and are shown as such.
unsigned long as_unsigned(long size)
{
    return size < 0 && size >= INT_MIN ? static_cast<unsigned>(size) : size;
}

void ask_for_corefile()
{
    printf("Do you want a corefile? ");
    if (zl::read_typed_answer() != 'y') return;
    rlimit limit;
    getrlimit(RLIMIT_CORE, &limit);
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_CORE, &limit);
    fprintf(stderr, "Please wait...");
    g_raise(G_SIGQUIT);
}

bool is_invalid(long size)
{
    return size < 0 && size != MEM_UNKNOWN_SIZE;
}

// Frees a part of a block, or reports why not.
void free_range(char *from, long size)
{
    Block block = zl::heap::find(from);
    if (!block.start) {
        report_misuse("Try to free unallocated block addr=%p, size=%ld.\n", from, size);
        return;
    }
    size_t length = size == MEM_UNKNOWN_SIZE ? block.size : size;
    if (length > static_cast<size_t>(block.start + block.size - from))
        report_misuse("Freed block (addr=%p, size=%zu) bigger than\n"
                      "\tallocated block (addr=%p, size=%zu).\n",
                      from, length, block.start, block.size);
    else if (!zl::heap::free_part(block, from, length))
        report_internal_error("Can't insert right fragment.");
}

// Whether the block may be resized; otherwise it is reported why not.
bool check_resize(const void *pointer, Block block, long old_size, long new_size)
{
    long size = static_cast<long>(block.size);
    if (pointer && !block.start)
        report_misuse("Try to realloc unallocated block addr=%p size=%ld.\n", pointer, new_size);
    else if (pointer != block.start)
        report_misuse("Try to realloc %p newsize=%ld, real addr=%p size=%ld.\n", pointer, new_size,
                      block.start, size);
    else if (old_size != size && old_size != MEM_UNKNOWN_SIZE)
        report_misuse("Size check failed: ptr %p, given=%ld, real=%ld, newsize=%ld.\n", pointer,
                      old_size, size, new_size);
    else
        return true;
    return false;
}

} // namespace

void zl::heap::report_overwritten(const void *address)
{
    report_misuse("free memory has been overwritten since last access at %p\n", address);
}

void *g_mem_alloc(long size)
{
    if (size > 0) return zl::heap::take(size);
    if (size < 0) {
        report_misuse("g_mem_alloc: invalid size %lu\n", as_unsigned(size));
    } else {
        report_misuse("Try to allocate 0 bytes.\n");
        ask_for_corefile();
    }
    return nullptr;
}

void g_mem_free(void *pointer, long size)
{
    if (!pointer) {
        fprintf(stderr, "Trying to free NULL pointer with size %ld.\n", size);
        ask_for_corefile();
    } else if (is_invalid(size)) {
        report_misuse("g_mem_free: invalid size %lu for block %p\n", as_unsigned(size), pointer);
    } else if (size == 0) {
        report_misuse("Try to free 0 bytes.\n");
        ask_for_corefile();
    } else if (!zl::heap::give_back(pointer, size)) {
        free_range(static_cast<char *>(pointer), size);
    }
}

void *g_mem_realloc(void *pointer, long old_size, long new_size)
{
    if (is_invalid(old_size)) {
        report_misuse("mem_realloc: invalid size %lu for block %p\n", as_unsigned(old_size),
                      pointer);
        return nullptr;
    }
    if (new_size < 0) {
        report_misuse("mem_realloc: invalid new size %lu for block %p\n", as_unsigned(new_size),
                      pointer);
        return nullptr;
    }
    Block block = pointer ? zl::heap::find(pointer) : Block{};
    if (!check_resize(pointer, block, old_size, new_size)) return nullptr;
    if (!pointer) return new_size ? g_mem_alloc(new_size) : nullptr;
    if (new_size) return zl::heap::resize(block, new_size);
    g_mem_free(pointer, MEM_UNKNOWN_SIZE);
    return nullptr;
}

void *g_mem_alloc_raw(long size)
{
    return g_mem_alloc(size);
}

void g_mem_free_raw(void *block, long size)
{
    g_mem_free(block, size);
}

int g_get_mem_block_info(const void *pointer, void **base, long *size)
{
    Block block = zl::heap::find(pointer);
    if (base) *base = block.start;
    if (size) *size = static_cast<long>(block.size);
    return block.start != nullptr;
}

int g_mem_init_threads(void)
{
    return 0;
}
void g_print_lost_blocks(void) {}
void g_mem_error_hook(void) {}
