// Kernel strings that may be missing: g_strchange would make an empty text of NULL.
#pragma once

#include "zolpa/kernel/memory.h"

namespace zl
{

inline void store_optional(char *&stored, const char *text)
{
    stored = text ? g_strchange(stored, text) : g_strfree(stored);
}

} // namespace zl
