// Being told when an object is freed. Whoever keeps a pointer to an object without holding a
// reference asks for it, and drops the pointer when it is told:
//
//     when_freed(object, forget_target, button);
//
// The object is still whole at that time, but must not be sent messages that change it. Whoever
// ends before the object calls `forget`. A pointer that only has to become NULL is set with
// `watch`.
#pragma once

#include <climits>
#include <type_traits>

#include "zolpa/kernel/object.h"

namespace zl
{

using FreeCallback = void (*)(INSTANCE *object, void *data);

void when_freed(const void *object, FreeCallback callback, void *data);

// Takes back one request made with the same callback and data.
void forget(const void *object, FreeCallback callback, void *data);

void clear_pointer(INSTANCE *object, void *place);

// Puts an object, or NULL, into the place of the one that is there. When the object is freed the
// place becomes NULL. Whoever ends before the object puts NULL there himself.
template <class Record> void watch(Record *&place, std::type_identity_t<Record> *object)
{
    forget(place, clear_pointer, &place);
    place = object;
    when_freed(object, clear_pointer, &place);
}

// Hands the caller's reference to `part` over: it is given back when the owner is freed.
void ends_with(const void *owner, const void *part);

// While an object is being freed its reference count holds this mark.
constexpr int deletion_mark = INT_MIN / 2;

// The kernel calls this when it frees an object.
void tell_watchers(INSTANCE *object);

} // namespace zl
