// The way into the library for clients: lack of memory ends a call, and not the client's process.
//
// The records of all methods call them through method_entry<function>. An exported function that
// allocates memory does its work in `guarded`:
//
//     extern "C" int g_make_room(int count)
//     {
//         return guarded("g_make_room", [&] { room.resize(count); return 1; });
//     }
#pragma once

#include <new>
#include <stdexcept>

#include "kernel/system/error.hh"
#include "zolpa/kernel/object.h"

namespace zl
{

void report_lack_of_memory(const char *function);
void report_lack_of_memory(ZL_CODE method);

// Does the work, or reports that there was no memory for it and answers 0 or NULL. Methods that
// were interrupted have ended by themselves when the exception arrives here. Sizes that no memory
// has are std::length_error in the standard library.
template <class Function, class Work>
auto guarded(Function function, const Work &work) -> decltype(work())
{
    try {
        return work();
    } catch (const std::bad_alloc &) {
    } catch (const std::length_error &) {
    }
    report_lack_of_memory(function);
    return {};
}

template <auto function, class Type = decltype(function)> struct EntryOf;
template <auto function, class... Arguments> struct EntryOf<function, void *(*)(Arguments...)> {
    static void *call(Arguments... arguments)
    {
        return guarded(reinterpret_cast<ZL_CODE>(function), [&] { return function(arguments...); });
    }
};
// What a method gets as "..." cannot be passed on: it uses `guarded` itself.
template <auto function, class First> struct EntryOf<function, void *(*)(First, ...)> {
    static constexpr auto call = function;
};

template <auto function> constexpr auto method_entry = EntryOf<function>::call;

} // namespace zl

// What stands in the record of a method.
#define ZL_ENTRY(c_function) reinterpret_cast<ZL_CODE>(zl::method_entry<c_function>)
