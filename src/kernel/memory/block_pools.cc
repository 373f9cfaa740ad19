// Memory that is not given back piece by piece: the string pool, which keeps everything, and the
// stack of chunks, which gives back its newest chunk or all of them.
#include <algorithm>
#include <cstdint>
#include <cstring>

#include "zolpa/kernel/blocks.h"
#include "zolpa/kernel/memory.h"

const char *g_compressed_strdup(const char *text, int packed)
{
    static char first_pool[5120];
    static char *pool = first_pool;
    static size_t room = sizeof first_pool;
    static GVMM later_pools;
    constexpr size_t pool_size = 2048, spare = 4; // for the alignment

    if (!text || !*text) return "";
    size_t size = strlen(text) + 1;
    if (size + spare > pool_size) { // a text of this length gets a block of its own
        void *copy = g_vmm_alloc_block(&later_pools, size);
        return copy ? static_cast<char *>(memcpy(copy, text, size)) : nullptr;
    }
    if (room < size + spare) {
        void *next_pool = g_vmm_alloc_block(&later_pools, pool_size);
        if (!next_pool) return nullptr;
        pool = static_cast<char *>(next_pool);
        room = pool_size;
    }
    size_t gap = packed ? 0 : -reinterpret_cast<uintptr_t>(pool) % spare;
    char *copy = pool + gap;
    memcpy(copy, text, size);
    pool += gap + size;
    room -= gap + size;
    return copy;
}

GVMM *g_vmm_new(long min_size)
{
    auto *stack = static_cast<GVMM *>(g_mem_alloc(sizeof(GVMM)));
    if (!stack) return nullptr;
    *stack = {nullptr, min_size};
    if (!g_vmm_alloc_block(stack, 0)) {
        g_mem_free(stack, sizeof *stack);
        return nullptr;
    }
    return stack;
}

void g_vmm_destroy(GVMM *stack)
{
    while (stack->newest) g_vmm_free_block(stack);
    g_mem_free(stack, sizeof *stack);
}

void g_vmm_set_alloc_size(GVMM *stack, long min_size)
{
    stack->min_size = min_size;
}

void *g_vmm_alloc_block(GVMM *stack, long size)
{
    constexpr long header = sizeof(GVMM_CHUNK);
    long usable = std::max(stack->min_size, size);
    if (size < 0 || usable > INTPTR_MAX - header) return nullptr;
    auto *chunk = static_cast<GVMM_CHUNK *>(g_mem_alloc(header + usable));
    if (!chunk) return nullptr;
    *chunk = {header + usable, usable - size, usable, stack->newest};
    stack->newest = chunk;
    return reinterpret_cast<char *>(chunk + 1) + chunk->free;
}

void g_vmm_free_block(GVMM *stack)
{
    GVMM_CHUNK *chunk = stack->newest;
    if (!chunk) return;
    stack->newest = chunk->next;
    g_mem_free(chunk, chunk->size);
}
