/* Sized allocation, strings and typed arrays.
 *
 * A block is given back together with its size. A free or resize whose size does not fit the block
 * is reported and refused. New memory reads 0xDA, freed memory 0xDF. */
#ifndef ZOLPA_MEMORY_H
#define ZOLPA_MEMORY_H

#include <stddef.h>

#include "zolpa/kernel/types.h"

ZL_BEGIN_C

/* Stands for "the size that was recorded for this block", also as an old count of elements. */
#define MEM_UNKNOWN_SIZE (-18)

void *g_mem_alloc(long size);
void g_mem_free(void *block, long size);
void *g_mem_realloc(void *block, long old_size, long new_size);
void *g_mem_alloc_raw(long size);
void g_mem_free_raw(void *block, long size);

/* Answers 1 when pointer lies in an allocated block, and then stores the block's start and size. */
int g_get_mem_block_info(const void *pointer, void **base, long *size);

/* Kernel strings occupy exactly their length plus one byte. Every function that returns a string
 * returns the one that replaces its argument. */
char *g_strdup(const char *text);
char *g_krnl_strdup(const char *text);
char *g_strfree(char *text);
char *g_strchange(char *old, const char *text);
char *g_strcat(char *text, const char *tail);
char *g_strcut(char *text, int length);
int g_strempty(const char *text);

/* '*', '?' and character classes such as [a-z] and [^a-z]; 1 when the whole text matches. */
int g_wildcard_match(const char *pattern, const char *text);

/* Typed arrays count in elements. An allocation is not cleared; a free returns NULL, to be
 * assigned back; a resize keeps the entries that both counts share. */
#define ZL_DECLARE_ARRAY(family, TYPE)                                                             \
    TYPE *family##_alloc(long count);                                                              \
    TYPE *family##_free(TYPE *array, long count);                                                  \
    TYPE *family##_realloc(TYPE *array, long old_count, long new_count);

ZL_DECLARE_ARRAY(char, char)
ZL_DECLARE_ARRAY(int, int)
ZL_DECLARE_ARRAY(int2, INT2)
ZL_DECLARE_ARRAY(int3, INT3)
ZL_DECLARE_ARRAY(int4, INT4)
ZL_DECLARE_ARRAY(double, double)
ZL_DECLARE_ARRAY(vec2, VEC2)
ZL_DECLARE_ARRAY(vec3, VEC3)
ZL_DECLARE_ARRAY(vec4, VEC4)

/* Arrays of pointers are handed out, and grow, with every slot NULL. */
ZL_DECLARE_ARRAY(char_p, char *)
ZL_DECLARE_ARRAY(int_p, int *)
ZL_DECLARE_ARRAY(int2_p, INT2 *)
ZL_DECLARE_ARRAY(int3_p, INT3 *)
ZL_DECLARE_ARRAY(int4_p, INT4 *)
ZL_DECLARE_ARRAY(double_p, double *)
ZL_DECLARE_ARRAY(vec2_p, VEC2 *)
ZL_DECLARE_ARRAY(vec3_p, VEC3 *)
ZL_DECLARE_ARRAY(vec4_p, VEC4 *)
ZL_DECLARE_ARRAY(instance_p, struct INSTANCE *)
ZL_DECLARE_ARRAY(chain_p, struct CHAIN *)
ZL_DECLARE_ARRAY(spline1d_p, struct SPLINE1D *)
ZL_DECLARE_ARRAY(triang1d_p, struct TRIANG1D *)
ZL_DECLARE_ARRAY(triang1d_pp, struct TRIANG1D **)
ZL_DECLARE_ARRAY(triang1d_ppp, struct TRIANG1D ***)
ZL_DECLARE_ARRAY(triang2d_p, struct TRIANG2D *)
ZL_DECLARE_ARRAY(triang2d_pp, struct TRIANG2D **)
ZL_DECLARE_ARRAY(triang2d_ppp, struct TRIANG2D ***)
ZL_DECLARE_ARRAY(function_ruler_p, struct FUNCTION_RULER *)
ZL_DECLARE_ARRAY(bounded_ruler_p, struct BOUNDED_RULER *)
ZL_DECLARE_ARRAY(ruler_p, struct RULER *)
ZL_DECLARE_ARRAY(list_of_inst_p, struct LIST_OF_INST *)

/* Arrays of functions grow uncleared. */
typedef double (*DFNP)(void);
ZL_DECLARE_ARRAY(dfnp, DFNP)

/* Resizes an array of which only the first number of max_number entries are in use: only these are
 * kept when it grows. */
#define ZL_DECLARE_SMART_REALLOC(family, TYPE)                                                     \
    TYPE *g_smart_##family##_realloc(TYPE *array, long number, long max_number,                    \
                                     long new_max_number);

void *g_smart_mem_realloc(void *array, long number, long max_number, long new_max_number);
ZL_DECLARE_SMART_REALLOC(char, char)
ZL_DECLARE_SMART_REALLOC(int, int)
ZL_DECLARE_SMART_REALLOC(int2, INT2)
ZL_DECLARE_SMART_REALLOC(int3, INT3)
ZL_DECLARE_SMART_REALLOC(int4, INT4)
ZL_DECLARE_SMART_REALLOC(double, double)
ZL_DECLARE_SMART_REALLOC(vec2, VEC2)
ZL_DECLARE_SMART_REALLOC(vec3, VEC3)
ZL_DECLARE_SMART_REALLOC(vec4, VEC4)

/* What the heap holds. The sizes are sums over all blocks and over all free ranges. */
long g_get_memory_manager_used_size(void);
long g_get_memory_manager_free_size(void);
long g_get_memory_manager_used_max(void); /* not recorded: -1 */
void g_print_memory_manager_info(void);

/* The usage map: its own length in bytes at address 0, then the marker {0, 1} and all allocated
 * blocks, the marker {0, 2} and all free ranges, each in the order of the addresses, and {0, 0}.
 * The caller frees it with its length. */
typedef struct MEM_USAGE {
    unsigned long address;
    unsigned long size;
} MEM_USAGE;

MEM_USAGE *g_mem_usage_map(void);
void g_mem_log_usage_map(void); /* writes the files "memory.dump" and "sizes.dump" */

/* When not 0, a lack of memory is discussed with the user on the terminal. */
ZL_VARIABLE(int, g_mem_wait_for_mem);
/* Set while a device frees its X and OpenGL resources. */
ZL_VARIABLE(int, g_mem_ogl_hack);

int g_mem_init_threads(void); /* the heap is always ready for threads: 0 */
void g_print_lost_blocks(void);
void g_mem_error_hook(void);

/* The heap answers malloc and its kin for the whole process, and also these two: a resize that
 * clears what it adds, and another name of free. Builds that leave malloc alone lack them. */
void *recalloc(void *block, size_t count, size_t size);
void cfree(void *block);

ZL_END_C
#endif
