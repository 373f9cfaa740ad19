// Keeping an object alive while it acts, since what it sends may delete it:
//
//     Held held(item);
//     send(item->target, item->action);
//
// An object that was deleted meanwhile is freed at the end of the block.
#pragma once

#include <algorithm>
#include <vector>

#include "zolpa/kernel/object.h"

namespace zl
{

// Does what "delete" does, but does not bring the object up to date before it goes.
void give_back_reference(INSTANCE *object);

class Held
{
public:
    template <class Record> explicit Held(Record *record) : Held(static_cast<void *>(record)) {}
    explicit Held(void *record) : object(static_cast<INSTANCE *>(record))
    {
        if (object->refcount < 0) object = nullptr; // it is being freed already
        if (!object) return;
        all.push_back(object); // may throw
        object->refcount++;
    }
    ~Held()
    {
        if (!object) return;
        all.erase(std::find(all.rbegin(), all.rend(), object).base() - 1);
        give_back_reference(object);
    }
    Held(const Held &) = delete;
    Held &operator=(const Held &) = delete;

    operator INSTANCE *() const { return object; } // NULL when it was being freed already
    bool was_deleted() const { return object && object->refcount == 0; }

    // How many references of an object are only held while it acts.
    static int count(const void *object) { return int(std::count(all.begin(), all.end(), object)); }

private:
    INSTANCE *object;
    static inline std::vector<const void *> all;
};

} // namespace zl
