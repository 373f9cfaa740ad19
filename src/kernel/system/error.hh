// How the library reports a failure, and what a function answers then:
//
//     if (!mesh) return error("refine: no mesh");
#pragma once

#include "zolpa/kernel/object.h"

namespace zl
{

// A place in a source file, by default the one where a function is called.
struct Place {
    const char *file;
    int line;
    static constexpr Place here(const char *file = __builtin_FILE(), int line = __builtin_LINE())
    {
        return {file, line};
    }
};

// What failed functions answer: false, 0, NULL or an empty reply, as the caller's type has it.
struct Failure {
    template <class Record> operator Record *() const { return nullptr; }
    operator bool() const { return false; }
    operator Reply() const { return nullptr; }
};

// Reports an internal error with the caller's source position.
[[gnu::nothrow]] Failure error(const char *message, Place where = Place::here());

} // namespace zl
