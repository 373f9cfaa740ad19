// Copies of time series: soft ones share the objects, hard ones have their own. Both begin with the
// receiver, and lead back to their first step when the series does.
#include "kernel/objects/sending.hh"
#include "scene/time/time_step.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::time;

namespace
{

void copy_content(const TIMESTEP *from, TIMESTEP *to)
{
    to->time = from->time;
    hold_objects(to, from->pre_object, from->post_object);
}

// A step without content, named as a copy.
TIMESTEP *new_copy(TIMESTEP *step)
{
    return send_as(Root, step, "softcopy", nullptr);
}

bool is_cycle(const TIMESTEP *start, const TIMESTEP *last)
{
    return last->post_step == start;
}

// An object of its own for each of the two, or one for both.
struct ObjectCopies {
    INSTANCE *pre_object = nullptr, *post_object = nullptr;

    explicit ObjectCopies(const TIMESTEP *step)
    {
        const INSTANCE *pre = step->pre_object, *post = step->post_object;
        if (pre) pre_object = send(pre, "hardcopy");
        if (post && post != pre) post_object = send(post, "hardcopy");
        if (pre_object && post == pre) refer(post_object, pre_object);
    }
    ~ObjectCopies()
    {
        refer(pre_object, nullptr);
        refer(post_object, nullptr);
    }
    ObjectCopies(const ObjectCopies &) = delete;
    ObjectCopies &operator=(const ObjectCopies &) = delete;

    bool exist() const { return pre_object || post_object; }
    // "put" takes references of its own.
    TIMESTEP *put(const void *where, double time) const
    {
        return send(where, "put", pre_object, post_object, time);
    }
};

} // namespace

/// Returns the first step of a series that shares the objects of this one. The steps of `target`, a
/// series or NULL, are used first. The copy begins with the receiver, and the caller owns it.
extern "C" void *timestep_softcopy(TIMESTEP *target)
{
    ZL_RECEIVER(TIMESTEP);
    if (target == self) return self.done();
    const char *failure = "timestep_softcopy: can't create copy";
    TIMESTEP *first = send(self, "^softcopy", target), *copy = first;
    if (!first) return self.fail(failure);
    copy_content(self, first);
    leave_earlier(first);
    TIMESTEP *step = self;
    while (TIMESTEP *next = next_from(self, step)) {
        if (!copy->post_step) {
            TIMESTEP *added = new_copy(next);
            if (!added) return self.fail(failure);
            append(copy, added);
        }
        copy = copy->post_step;
        copy_content(next, copy);
        step = next;
    }
    drop_later(copy);
    if (is_cycle(self, step)) close_cycle(first, copy);
    return self.done(first);
}
ZL_METHOD(TimeStep, "softcopy", timestep_softcopy, METHOD_UPDATES);

/// Returns the first step of a series with copies of the objects, from the receiver on. Steps
/// without objects are left out. The caller owns it.
extern "C" void *timestep_hardcopy()
{
    ZL_RECEIVER(TIMESTEP);
    const ObjectCopies objects(self);
    if (!objects.exist()) {
        g_errorbox("hardcopy: copies of pre/post_object are NULL", __FILE__, __LINE__,
                   "obj_copy[0] || obj_copy[1]");
        return self.done(nullptr);
    }
    TIMESTEP *copy = objects.put(self->isa, self->time);
    if (!copy) {
        g_errorbox("hardcopy: initial \"put\" failed", __FILE__, __LINE__, "copy");
        return self.done(nullptr);
    }
    TIMESTEP *step = self;
    while (TIMESTEP *next = next_from(self, step)) {
        const ObjectCopies more(next);
        if (more.exist()) more.put(copy, next->time);
        step = next;
    }
    if (is_cycle(self, step)) close_cycle(first_step(copy), last_step(copy));
    return self.done(copy);
}
ZL_METHOD(TimeStep, "hardcopy", timestep_hardcopy, METHOD_UPDATES);
