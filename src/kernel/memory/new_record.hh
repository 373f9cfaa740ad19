// Records and texts of the kernel's heap that an object keeps. Lack of memory ends the method that
// asked for them, as it does in the standard library, so that nobody uses what is not there.
#pragma once

#include <new>

#include "zolpa/kernel/memory.h"

namespace zl
{

template <class Record> Record *new_record(const Record &content = {})
{
    void *room = g_mem_alloc(sizeof(Record));
    if (!room) throw std::bad_alloc();
    return new (room) Record(content);
}

template <class Record> void free_record(Record *record)
{
    g_mem_free(record, sizeof(Record));
}

// A copy; an empty text for NULL.
inline char *new_text(const char *text)
{
    char *copy = g_strdup(text);
    if (!copy) throw std::bad_alloc();
    return copy;
}

// A copy, or NULL for NULL.
inline char *new_optional_text(const char *text)
{
    return text ? new_text(text) : nullptr;
}

} // namespace zl
