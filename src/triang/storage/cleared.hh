// Arrays that begin with all entries 0.
#pragma once

#include "triang/storage/storage.hh"

namespace zl::triang
{

// NULL for no entries. Answers false when there is no memory.
template <class Value> bool make_cleared(Value *&array, int count)
{
    if (count < 1) return true;
    if (!resize_array(array, 0, 0, count)) return false;
    std::fill_n(array, count, Value());
    return true;
}

} // namespace zl::triang
