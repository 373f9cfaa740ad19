// Stand-in for the kernel heap: sized blocks from the C library.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <malloc.h>

#include "kernel/startup.hh"
#include "zolpa/memory.h"

int g_mem_wait_for_mem;

void *g_mem_alloc(long size)
{
    if (size <= 0) return nullptr;
    void *block = malloc(size);
    if (block) memset(block, 0xDA, size);
    return block;
}
void g_mem_free(void *block, long)
{
    free(block);
}
void *g_mem_realloc(void *block, long, long new_size)
{
    if (new_size == 0) {
        free(block);
        return nullptr;
    }
    return realloc(block, new_size);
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
    if (base) *base = const_cast<void *>(pointer);
    if (size) *size = malloc_usable_size(const_cast<void *>(pointer));
    return 1;
}
