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
