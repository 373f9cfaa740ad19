// Pointers that hold a reference to an object.
#pragma once

#include <type_traits>

#include "zolpa/kernel/object.h"

namespace zl
{

// Puts an object, or NULL, into the place of the one that is there. Takes a reference to it.
template <class Record> void refer(Record *&place, std::type_identity_t<Record> *object)
{
    if (place == object) return;
    if (object) object->refcount++;
    Record *previous = place;
    place = object;
    if (previous) send(previous, "delete");
}

// Sends "delete" to a part, or NULL, which may be the first of any number of objects that hold one
// another. Those far down the chain are deleted after their holders, before the outermost call
// ends.
void give_back_part(void *part);

} // namespace zl
