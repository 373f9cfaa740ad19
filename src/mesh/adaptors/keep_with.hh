// What an adaptor's mesh needs for as long as it lives, although its record has no field for it.
#pragma once

#include "kernel/objects/free_hook.hh"

namespace zl
{

template <class Value> Value *keep_with(const void *mesh, Value value)
{
    auto *kept = new Value(std::move(value));
    when_freed(
        mesh, [](INSTANCE *, void *data) { delete static_cast<Value *>(data); }, kept);
    return kept;
}

} // namespace zl
