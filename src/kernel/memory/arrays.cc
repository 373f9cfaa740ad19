// Typed arrays: allocation, free and resize counted in elements.
#include <cstdint>
#include <cstdio>
#include <cstring>

#include "kernel/memory/heap.hh"
#include "zolpa/kernel/memory.h"
#include "zolpa/kernel/object.h"

namespace
{

// A count whose bytes do not fit a long becomes a size that no memory suffices for.
long bytes(long count, size_t element_size)
{
    long size;
    if (count == MEM_UNKNOWN_SIZE) return count;
    return __builtin_mul_overflow(count, static_cast<long>(element_size), &size) ? INT64_MAX : size;
}

void *clear(void *pointers, long from, long to)
{
    if (pointers && to > from)
        memset(static_cast<void **>(pointers) + from, 0, (to - from) * sizeof(void *));
    return pointers;
}

void *resize_pointers(void *array, long old_count, long new_count)
{
    constexpr long slot = sizeof(void *);
    if (old_count == MEM_UNKNOWN_SIZE) {
        long size;
        g_get_mem_block_info(array, nullptr, &size);
        old_count = size / slot;
    }
    void *resized = g_mem_realloc(array, bytes(old_count, slot), bytes(new_count, slot));
    return clear(resized, old_count, new_count);
}

} // namespace

#define ARRAY_FREE(family, TYPE)                                                                   \
    TYPE *family##_free(TYPE *array, long count)                                                   \
    {                                                                                              \
        g_mem_free(array, bytes(count, sizeof(TYPE)));                                             \
        return nullptr;                                                                            \
    }

#define ARRAY_REALLOC(family, TYPE)                                                                \
    TYPE *family##_realloc(TYPE *array, long old_count, long new_count)                            \
    {                                                                                              \
        return static_cast<TYPE *>(                                                                \
            g_mem_realloc(array, bytes(old_count, sizeof(TYPE)), bytes(new_count, sizeof(TYPE)))); \
    }

#define VALUE_ARRAY(family, TYPE)                                                                  \
    TYPE *family##_alloc(long count)                                                               \
    {                                                                                              \
        return static_cast<TYPE *>(g_mem_alloc(bytes(count, sizeof(TYPE))));                       \
    }                                                                                              \
    ARRAY_FREE(family, TYPE)                                                                       \
    ARRAY_REALLOC(family, TYPE)                                                                    \
    TYPE *g_smart_##family##_realloc(TYPE *array, long number, long max_number,                    \
                                     long new_max_number)                                          \
    {                                                                                              \
        return static_cast<TYPE *>(g_smart_mem_realloc(array, bytes(number, sizeof(TYPE)),         \
                                                       bytes(max_number, sizeof(TYPE)),            \
                                                       bytes(new_max_number, sizeof(TYPE))));      \
    }

#define CLEARED_ALLOC(family, TYPE)                                                                \
    TYPE *family##_alloc(long count)                                                               \
    {                                                                                              \
        return static_cast<TYPE *>(clear(g_mem_alloc(bytes(count, sizeof(TYPE))), 0, count));      \
    }

#define POINTER_ARRAY(family, TYPE)                                                                \
    CLEARED_ALLOC(family, TYPE)                                                                    \
    ARRAY_FREE(family, TYPE)                                                                       \
    TYPE *family##_realloc(TYPE *array, long old_count, long new_count)                            \
    {                                                                                              \
        return static_cast<TYPE *>(resize_pointers(array, old_count, new_count));                  \
    }

VALUE_ARRAY(char, char)
VALUE_ARRAY(int, int)
VALUE_ARRAY(int2, INT2)
VALUE_ARRAY(int3, INT3)
VALUE_ARRAY(int4, INT4)
VALUE_ARRAY(double, double)
VALUE_ARRAY(vec2, VEC2)
VALUE_ARRAY(vec3, VEC3)
VALUE_ARRAY(vec4, VEC4)

POINTER_ARRAY(char_p, char *)
POINTER_ARRAY(int_p, int *)
POINTER_ARRAY(int2_p, INT2 *)
POINTER_ARRAY(int3_p, INT3 *)
POINTER_ARRAY(int4_p, INT4 *)
POINTER_ARRAY(double_p, double *)
POINTER_ARRAY(vec2_p, VEC2 *)
POINTER_ARRAY(vec3_p, VEC3 *)
POINTER_ARRAY(vec4_p, VEC4 *)
POINTER_ARRAY(instance_p, struct INSTANCE *)
POINTER_ARRAY(chain_p, struct CHAIN *)
POINTER_ARRAY(spline1d_p, struct SPLINE1D *)
POINTER_ARRAY(triang1d_p, struct TRIANG1D *)
POINTER_ARRAY(triang1d_pp, struct TRIANG1D **)
POINTER_ARRAY(triang1d_ppp, struct TRIANG1D ***)
POINTER_ARRAY(triang2d_p, struct TRIANG2D *)
POINTER_ARRAY(triang2d_pp, struct TRIANG2D **)
POINTER_ARRAY(triang2d_ppp, struct TRIANG2D ***)
POINTER_ARRAY(function_ruler_p, struct FUNCTION_RULER *)
POINTER_ARRAY(bounded_ruler_p, struct BOUNDED_RULER *)
POINTER_ARRAY(ruler_p, struct RULER *)
POINTER_ARRAY(list_of_inst_p, struct LIST_OF_INST *)

CLEARED_ALLOC(dfnp, DFNP)
ARRAY_FREE(dfnp, DFNP)
ARRAY_REALLOC(dfnp, DFNP)

static void warn(const char *text)
{
    fprintf(stderr, "g_smart_mem_realloc: %s\n%s", text, g_active_method_info(0));
}

// The unused entries are given up only after the resize, whose failure leaves the array as it was.
void *g_smart_mem_realloc(void *array, long number, long max_number, long new_max_number)
{
    size_t used = number, size = max_number, new_size = new_max_number;
    bool known = number != MEM_UNKNOWN_SIZE;
    bool grows = known && max_number != MEM_UNKNOWN_SIZE && size < new_size;
    if (grows && used > size) warn("number > max_number");
    if (known && used > new_size) warn("number > new_max_number");
    auto *resized = static_cast<char *>(g_mem_realloc(array, max_number, new_max_number));
    if (resized && grows && used < size) memset(resized + used, zl::heap::new_byte, size - used);
    return resized;
}
