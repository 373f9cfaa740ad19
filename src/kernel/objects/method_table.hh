// Methods, their names and codes: how a class finds the method that answers a name.
#pragma once

#include "zolpa/kernel/object.h"

extern "C" {
// The tree of a class's own methods, ordered by the length of the name and then by its letters.
METHOD *m_insert(METHOD **root, METHOD *method); // NULL, or the method of that name already there
int m_delete(METHOD **root, METHOD *method);
METHOD *m_find(METHOD *root, const char *name, int length);

// The same methods by the codes of their names.
void g_create_mhtable(CLASS *isa);
void g_method_insert_htable(METHOD *method, METHOD **table, int size);
void g_method_remove_htable(METHOD *method, METHOD **table, int size);

METHOD *g_find_method(CLASS *start, const char *name);
void g_clear_method_cache_by_methp(METHOD *method, CLASS *isa);
void g_clear_method_cache_by_name(const char *name, CLASS *isa);
}

namespace zl
{
// Every name has a code of 21 bits; a stored name carries it in front as '#' and three bytes.
constexpr int code_length = 4;
inline bool has_code(const char *name)
{
    return name[0] == '#' && name[1] & 0x80 && name[2] & 0x80 && name[3] & 0x80;
}
inline int read_code(const char *name)
{
    return (name[1] & 0x7F) << 14 | (name[2] & 0x7F) << 7 | (name[3] & 0x7F);
}

// The code of a name with or without one. It may take memory, and throws.
int code_of(const char *name);

// The name behind "@Class:", "^", "=" and "~".
const char *skip_prefixes(const char *name);

// A method may be deleted while it runs: its frames then do without it.
void forget_running(const METHOD *method);

METHOD *search_by_code(CLASS *start, int code, const char *name);

inline METHOD *find_by_code(CLASS *start, int code, const char *name)
{
    METHOD *cached = start->cached_method;
    return cached && cached->code == code && code ? cached : search_by_code(start, code, name);
}
} // namespace zl
