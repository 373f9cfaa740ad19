// How functions end that clients call without a message, when there is no memory. Nothing is thrown
// through the client's own functions:
//
//     extern "C" int g_make_room(int count)
//     try {
//         room.resize(count);
//         return 1;
//     } catch (...) {
//         return zl::without_memory(__func__);
//     }
//
// Methods that clients add to a class themselves end in the same way. Call-backs have no such end:
// painters, projections and the functions of a mesh. What they throw ends the display or the walk
// that calls them, and not each of its elements.
#pragma once

#include "kernel/objects/entry.hh"

namespace zl
{

// Reports the lack of memory that was caught. Other exceptions go on.
inline Failure without_memory(const char *function)
{
    guarded(function, []() -> bool { throw; });
    return {};
}

} // namespace zl
