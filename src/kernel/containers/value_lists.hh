// The two arrays of a value list: the entries and their flags.
#pragma once

#include <cstring>

#include "zolpa/kernel/value_lists.h"

namespace zl
{

template <class Value> Value *resized(const Value *array, int number, int maximum)
{
    auto *copy = static_cast<Value *>(g_mem_alloc(maximum * long(sizeof(Value))));
    if (copy && number) memcpy(copy, array, number * sizeof(Value));
    return copy;
}

template <class Value> void free_array(Value *&array, int maximum)
{
    if (array) g_mem_free(array, maximum * long(sizeof(Value)));
    array = nullptr;
}

// Gives both arrays `maximum` slots, of which those in use keep their values. Answers false, and
// leaves everything as it was, when there is no room.
template <class List, class Value> bool resize(List *list, Value *&data, int maximum)
{
    Value *new_data = nullptr;
    int *new_flags = nullptr;
    if (maximum > 0) {
        new_data = resized(data, list->number, maximum);
        new_flags = resized(list->flags, list->number, maximum);
        if (!new_data || !new_flags) {
            free_array(new_data, maximum);
            free_array(new_flags, maximum);
            return false;
        }
    }
    free_array(data, list->maximum);
    free_array(list->flags, list->maximum);
    data = new_data;
    list->flags = new_flags;
    list->maximum = maximum;
    return true;
}

} // namespace zl
