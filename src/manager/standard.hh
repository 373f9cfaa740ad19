// What every item needs to reach: the standard manager, the standard control device, and methods
// that are stored by their names.
#pragma once

#include "kernel/objects/held.hh"
#include "zolpa/manager/manager.h"

namespace zl
{

// NULL while nobody has asked for one. Items look here, because "get-stdmgr" would open windows.
extern MANAGER *standard_manager;

// Opens the control window when it is needed first, but not in batch mode: there it may be NULL.
inline CONTROLDEVICE *control_device()
{
    if (g_batch_mode && !(standard_manager && standard_manager->control)) return nullptr;
    return send(ControlDevice, "get-stddev");
}

// Sends a method whose name an object keeps. Such methods take the arguments or leave them, so that
// they aren't checked against what it declares; what it reads beyond them is NULL.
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

} // namespace zl
