// Being told when an object is freed. Whoever keeps a pointer to an object without holding a
// reference asks for it, and drops the pointer when it is told:
//
//     when_freed(object, forget_target, button);
//
// The object is still whole at that time, but must not be sent messages that change it. Whoever
// ends before the object calls `forget`.
#pragma once

#include <climits>

#include "zolpa/object.h"

namespace zl
{

using FreeCallback = void (*)(INSTANCE *object, void *data);

void when_freed(const void *object, FreeCallback callback, void *data);

// Takes back one request made with the same callback and data.
void forget(const void *object, FreeCallback callback, void *data);

// While an object is being freed its reference count holds this mark.
constexpr int deletion_mark = INT_MIN / 2;

// The kernel calls this when it frees an object.
void tell_watchers(INSTANCE *object);

} // namespace zl
