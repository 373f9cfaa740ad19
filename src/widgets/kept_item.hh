// The body of a method that returns an item which its class makes once and keeps.
#pragma once

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "zolpa/manager/item.h"

namespace zl
{

// A manager takes its items with it when it is freed; the next call makes a new one.
template <class Make>
void *kept_item(ITEM *&item, const char *complaint, Make make, ReceiverKind receiver = on_both,
                Place where = Place::here())
{
    Self<CLASS> self(receiver, where);
    if (!self) return self.refuse();
    if (!item) watch(item, make());
    return item ? self.done(item) : self.fail(complaint, where);
}

} // namespace zl
