// New instances for those who use them at once. Lack of memory ends the method that asks for one,
// as it does for records (kernel/memory/new_record.hh), so that nobody uses what is not there:
//
//     GROUP *group = new_object(Group, "buttons");
#pragma once

#include <new>

#include "zolpa/kernel/object.h"

namespace zl
{

template <class... Arguments> Reply new_object(const CLASS *isa, const Arguments &...arguments)
{
    const Reply object = send(isa, "new-instance", arguments...);
    if (!object) throw std::bad_alloc();
    return object;
}

} // namespace zl
