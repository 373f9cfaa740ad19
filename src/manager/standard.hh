// What every item needs to reach: the standard manager, the standard control device, and methods
// that are stored by their names.
#pragma once

#include <algorithm>
#include <vector>

#include "zolpa/manager.h"

namespace zl
{

// NULL while nobody has asked for one. Items look here, because "get-stdmgr" would open windows.
extern MANAGER *standard_manager;

// Classes that stand above the manager are reached by their names; NULL when there is none.
inline CLASS *class_named(const char *name)
{
    return send(Root, "find-class", name);
}

inline CONTROLDEVICE *control_device()
{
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

// Stores the name of a method that an object keeps.
inline void store_method(char *&stored, const char *method)
{
    char *converted = g_convert_method(method);
    g_strfree(stored);
    stored = converted;
}

// Keeps an object alive while it acts, since what it sends may delete it.
class Held
{
public:
    explicit Held(INSTANCE *object) : object(object)
    {
        object->refcount++;
        all.push_back(object);
    }
    template <class Record>
    explicit Held(Record *object) : Held(reinterpret_cast<INSTANCE *>(object))
    {
    }
    ~Held()
    {
        all.pop_back();
        send(object, "delete");
    }
    Held(const Held &) = delete;
    Held &operator=(const Held &) = delete;

    // How many references of an object are only held while it acts.
    static int count(const void *object) { return int(std::count(all.begin(), all.end(), object)); }

private:
    INSTANCE *object;
    static inline std::vector<const void *> all;
};

} // namespace zl
