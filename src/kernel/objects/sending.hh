// The less common ways to send: a method whose name an object keeps, and a method of a superclass.
#pragma once

#include "zolpa/kernel/object.h"

namespace zl
{

// Sends a method whose name an object keeps. The arguments are not checked: a stored method may
// declare fewer, or more, which are NULL then.
template <class... Arguments>
Reply send_stored(const void *receiver, const char *method, const Arguments &...arguments)
{
    using Function = void *(*)(decltype(as_word(arguments))..., const void *, const void *,
                               const void *, const void *);
    auto function = reinterpret_cast<Function>(zolpa(receiver, method, 0));
    return Reply(function(as_word(arguments)..., nullptr, nullptr, nullptr, nullptr));
}

// Whether an object keeps the name of a method, and not NULL or an empty text.
inline bool names_method(const char *stored)
{
    return !g_strempty(g_strip_method(stored));
}

// Stores the name of a method that an object keeps.
inline void store_method(char *&stored, const char *method)
{
    char *converted = g_convert_method(method);
    g_strfree(stored);
    stored = converted;
}

// Sends to the object as if it were an instance of its superclass `isa`, whatever its own class
// answers.
template <class... Arguments>
Reply send_as(CLASS *isa, void *object, Name method, const Arguments &...arguments)
{
    g_class_cast_descriptor = {isa, static_cast<INSTANCE *>(object)};
    return send(&g_class_cast_descriptor, method, arguments...);
}

} // namespace zl
