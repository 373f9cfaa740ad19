// Typed arrays: allocation, free and resize counted in elements.
#include <cstring>

#include "zolpa/memory.h"

namespace
{

template <class Element> long bytes(long count)
{
    return count == MEM_UNKNOWN_SIZE ? count : count * static_cast<long>(sizeof(Element));
}

template <class Element> Element *resize(Element *array, long old_count, long new_count)
{
    return static_cast<Element *>(
        g_mem_realloc(array, bytes<Element>(old_count), new_count * sizeof(Element)));
}

template <class Pointer> Pointer *resize_cleared(Pointer *array, long old_count, long new_count)
{
    long old_bytes = bytes<Pointer>(old_count);
    if (old_count == MEM_UNKNOWN_SIZE && !g_get_mem_block_info(array, nullptr, &old_bytes))
        old_bytes = 0;
    old_count = old_bytes / static_cast<long>(sizeof(Pointer));
    Pointer *resized = resize(array, old_count, new_count);
    if (resized && new_count > old_count)
        memset(resized + old_count, 0, (new_count - old_count) * sizeof(Pointer));
    return resized;
}

} // namespace

#define VALUE_ARRAY(family, TYPE)                                                                  \
    TYPE *family##_alloc(long count)                                                               \
    {                                                                                              \
        return static_cast<TYPE *>(g_mem_alloc(count * sizeof(TYPE)));                             \
    }                                                                                              \
    TYPE *family##_free(TYPE *array, long count)                                                   \
    {                                                                                              \
        g_mem_free(array, bytes<TYPE>(count));                                                     \
        return nullptr;                                                                            \
    }                                                                                              \
    TYPE *family##_realloc(TYPE *array, long old_count, long new_count)                            \
    {                                                                                              \
        return resize(array, old_count, new_count);                                                \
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

#define POINTER_ARRAY(family, TYPE)                                                                \
    TYPE *family##_alloc(long count)                                                               \
    {                                                                                              \
        auto *array = static_cast<TYPE *>(g_mem_alloc(count * sizeof(TYPE)));                      \
        if (array) memset(array, 0, count * sizeof(TYPE));                                         \
        return array;                                                                              \
    }                                                                                              \
    TYPE *family##_free(TYPE *array, long count)                                                   \
    {                                                                                              \
        g_mem_free(array, bytes<TYPE>(count));                                                     \
        return nullptr;                                                                            \
    }                                                                                              \
    TYPE *family##_realloc(TYPE *array, long old_count, long new_count)                            \
    {                                                                                              \
        return resize_cleared(array, old_count, new_count);                                        \
    }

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
