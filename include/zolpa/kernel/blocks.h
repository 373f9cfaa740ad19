/* Allocators for many small records, and the search trees that keep them in order.
 *
 * A BMM hands out blocks of one size, a GVMM gives back all its memory at once, and texts in the
 * string pool stay for ever. */
#ifndef ZOLPA_BLOCKS_H
#define ZOLPA_BLOCKS_H

#include <stdio.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* ---- trees: the caller owns the nodes and puts this header first in them. A tree is named by the
 * address of the pointer to its root, NULL at first. Nothing here allocates memory. */

typedef struct AVL_NODE AVL_NODE;
struct AVL_NODE {
    AVL_NODE *left;
    AVL_NODE *right;
    AVL_NODE *parent;
    long balance;      /* height on the right minus the left; in a heap the number of entries */
    unsigned long key; /* an address, a size or a code */
};

/* Equal keys may occur. */
void g_insert_node(AVL_NODE **root, AVL_NODE *node);
void g_remove_node(AVL_NODE **root, AVL_NODE *node);
/* mode 0 finds the key itself, -1 the greatest key up to it, 1 the smallest key from it on. */
AVL_NODE *g_search_node(AVL_NODE **root, unsigned long key, int mode);

/* A heap keeps only its smallest key in reach: the root. */
void g_min_heap_insert(AVL_NODE **root, AVL_NODE *node);
void g_min_heap_delete(AVL_NODE **root, AVL_NODE *node);
void g_min_heap_print(const AVL_NODE *node, int depth, FILE *stream);

/* ---- block managers: blocks of one size from chunks that hold many */

typedef struct BMM BMM;

BMM *g_bmm_new(unsigned block_size, unsigned blocks_per_chunk);
void g_bmm_destroy(BMM *manager);

/* A new block is not cleared. */
void *g_bmm_alloc(BMM *manager);
void g_bmm_free(BMM *manager, void *block);
int g_bmm_safe_free(BMM *manager, void *block); /* answers -1 */
void g_bmm_free_all(BMM *manager);
int g_bmm_is_empty(BMM *manager);

/* Gives unused chunks back. */
void g_bmm_shrink(BMM *manager);
void g_bmm_shrink_all_bmms(void);

/* The number of blocks in new chunks. Answer the size of the largest chunk so far. */
unsigned g_bmm_new_num(BMM *manager, unsigned blocks_per_chunk);
unsigned g_bmm_raise_num(BMM *manager, unsigned blocks_per_chunk);

/* The manager that everybody shares for blocks of this size. */
BMM *g_bmm_get_std(unsigned size);

/* Indexed managers, for 1 to 191 bytes: the size of a block is found by its address alone. */
BMM *g_bmm_get_ma_std(unsigned size);
void g_bmm_mark_ma_std(BMM *manager);
int g_bmm_get_ma_std_size(const void *block, unsigned limit);

void g_bmm_grab(void);
void g_bmm_ungrab(void);

/* ---- the string pool: copies that are never freed. With packed 0 a copy starts at a multiple of
 * 4, otherwise right behind the previous one. */

const char *g_compressed_strdup(const char *text, int packed);

/* ---- a stack of chunks. The usable bytes follow the chunk's header; the first `free` of them are
 * free, and callers may take memory from their end. */

typedef struct GVMM_CHUNK GVMM_CHUNK;
struct GVMM_CHUNK {
    long size; /* with this header */
    long free;
    long usable;
    GVMM_CHUNK *next; /* the older one */
};

typedef struct GVMM {
    GVMM_CHUNK *newest;
    long min_size; /* usable bytes of a new chunk, at least */
} GVMM;

GVMM *g_vmm_new(long min_size);
void g_vmm_destroy(GVMM *stack);
void g_vmm_set_alloc_size(GVMM *stack, long min_size);
void *g_vmm_alloc_block(GVMM *stack, long size);
void g_vmm_free_block(GVMM *stack);

ZL_END_C
#endif
