// What a time series answers about a time: the step at it, the objects that are valid around it,
// and the object as it is right then.
#include <cmath>

#include "kernel/memory/reserve.hh"
#include "scene/time/time_step.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::time;

// ---- steps

/// Returns the step that has exactly this time, or NULL.
extern "C" void *timestep_get(double time)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get : can't handle class timestep");
    auto is_meant = [=](const TIMESTEP *step) { return std::abs(step->time - time) <= 1e-10; };
    TIMESTEP *step = self;
    const bool back = step->time > time;
    while (step && !is_meant(step)) step = back ? earlier(step) : later(step);
    return self.done(step);
}
ZL_METHOD(TimeStep, "get", timestep_get, METHOD_UPDATES);

namespace
{

// The last step that doesn't lie behind the time, or the first one.
TIMESTEP *step_at(TIMESTEP *step, double time)
{
    for (TIMESTEP *before; time < step->time - close_by && (before = earlier(step));) step = before;
    for (TIMESTEP *after; (after = later(step)) && after->time - close_by <= time;) step = after;
    return step;
}

} // namespace

/// Returns the last step that doesn't lie behind the time, or else the first one.
extern "C" void *timestep_get_step(double time)
{
    ZL_RECEIVER(TIMESTEP);
    return self.done(step_at(self, time));
}
ZL_METHOD(TimeStep, "get-step", timestep_get_step, METHOD_UPDATES);

/// Returns the step that comes `number` steps after this one, or NULL.
extern "C" void *timestep_get_frame(int number)
{
    ZL_RECEIVER(TIMESTEP);
    if (number < 0) return self.done(nullptr);
    const TIMESTEP *step = self;
    for (; step && number > 0; number--) step = later(step);
    return self.done(step);
}
ZL_METHOD(TimeStep, "get-frame", timestep_get_frame, METHOD_UPDATES);

/// Writes the times of the first and the last step of the series.
extern "C" void *timestep_get_times(double *first, double *last)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("timestep_get_times : can't manage classes");
    *first = first_step(self)->time;
    *last = last_step(self)->time;
    return self.done();
}
ZL_METHOD(TimeStep, "get-times", timestep_get_times, METHOD_UPDATES);

// ---- stored objects

/// Returns the object that is valid just before a time: between two steps, the one in which the
/// interval ends. No reference is taken.
extern "C" void *timestep_get_pre_obj(double time)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get_pre_obj : no instance passed");
    const TIMESTEP *step = step_at(self, time);
    const TIMESTEP *after = std::abs(step->time - time) > close_by ? later(step) : nullptr;
    return self.done((after ? after : step)->pre_object);
}
ZL_METHOD(TimeStep, "get-pre-obj", timestep_get_pre_obj, METHOD_UPDATES);

/// Returns the object from which the interval around a time begins, or that of the step at that
/// time. No reference is taken.
extern "C" void *timestep_get_post_obj(double time)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get_post_obj : no instance passed");
    return self.done(step_at(self, time)->post_object);
}
ZL_METHOD(TimeStep, "get-post-obj", timestep_get_post_obj, METHOD_UPDATES);

/// Returns the `pre_object` of the step that comes `number` steps after this one, or NULL.
extern "C" void *timestep_get_frame_pre_obj(int number)
{
    ZL_RECEIVER(TIMESTEP);
    const TIMESTEP *step = send(self, "get-frame", number);
    return self.done(step ? step->pre_object : nullptr);
}
ZL_METHOD(TimeStep, "get-frame-pre-obj", timestep_get_frame_pre_obj, METHOD_UPDATES);

/// Returns the `post_object` of the step that comes `number` steps after this one, or NULL.
extern "C" void *timestep_get_frame_post_obj(int number)
{
    ZL_RECEIVER(TIMESTEP);
    const TIMESTEP *step = send(self, "get-frame", number);
    return self.done(step ? step->post_object : nullptr);
}
ZL_METHOD(TimeStep, "get-frame-post-obj", timestep_get_frame_post_obj, METHOD_UPDATES);

namespace
{

bool has(const TIMESTEP *step, const INSTANCE *object)
{
    return step->pre_object == object || step->post_object == object;
}

// Whether an object appears in the series before a step.
bool came_before(const TIMESTEP *start, const TIMESTEP *step, const INSTANCE *object)
{
    for (; start != step; start = start->post_step)
        if (has(start, object)) return true;
    return false;
}

INSTANCE *object_after(const TIMESTEP *start, const INSTANCE *object)
{
    const TIMESTEP *step = start;
    while (step && !has(step, object)) step = next_from(start, step);
    if (!step) return nullptr;
    INSTANCE *other = step->post_object;
    if (other && other != object && !came_before(start, step, other)) return other;
    while ((step = later(step)))
        for (INSTANCE *next : {step->pre_object, step->post_object})
            if (next && !came_before(start, step, next)) return next;
    return nullptr;
}

} // namespace

/// Visits the objects of the series one by one: returns the first for NULL, the next one for the
/// object that came last, and NULL at the end. What stands in several places comes once.
extern "C" void *timestep_get_next_obj(const INSTANCE *object)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get_next_obj : no instance passed");
    if (object) return self.done(object_after(self, object));
    return self.done(self->pre_object ? self->pre_object : self->post_object);
}
ZL_METHOD(TimeStep, "get-next-obj", timestep_get_next_obj, METHOD_UPDATES);

// ---- the object at any time

namespace
{

// The steps around a time: both are the same at a step, and outside the series.
struct Interval {
    const TIMESTEP *left, *right;

    bool is_open() const { return left != right; }
    double factor(double time) const
    {
        return is_open() ? (time - left->time) / (right->time - left->time) : 0;
    }
};

Interval interval_around(const TIMESTEP *step, double time)
{
    for (const TIMESTEP *before; step->time > time && (before = earlier(step));) step = before;
    for (const TIMESTEP *after; step->time < time && (after = later(step));) step = after;
    const TIMESTEP *before = earlier(step);
    return {before && before->time < time && time < step->time ? before : step, step};
}

struct Mixture {
    INSTANCE *first, *second;
    double factor;
};

INSTANCE *either(INSTANCE *object, INSTANCE *otherwise)
{
    return object ? object : otherwise;
}

Mixture mixture_at(const Interval &interval, double time)
{
    constexpr double at_once = 1e-10;
    const auto [left, right] = interval;
    if (!interval.is_open())
        return {time < right->time ? either(right->pre_object, right->post_object)
                                   : either(right->post_object, right->pre_object),
                nullptr, 0};
    INSTANCE *before = left->post_object, *after = right->pre_object;
    if (!before || (after && right->time - time < at_once)) return {after, nullptr, 0};
    if (!after || after == before || time - left->time < at_once) return {before, nullptr, 0};
    return {before, after, interval.factor(time)};
}

// "interpol" reads the fields of its own class.
bool is_like(const CLASS *isa, const INSTANCE *object)
{
    return !object || g_has_superclass(object, isa);
}

} // namespace

/// Makes `target` what the objects of the series are at a time, and returns it. It must be of their
/// class, and none of them. For NULL a new one is made, which the caller owns and passes on with
/// the next call.
extern "C" void *timestep_get_object(INSTANCE *target, double time)
{
    ZL_RECEIVER(TIMESTEP);
    const char *nothing = "get-object : no pre_object and no post_object found";
    if (!has_objects(self)) return self.fail(nothing);
    const Mixture mixture = mixture_at(interval_around(self, time), time);
    if (!mixture.first) return self.fail(nothing);
    const CLASS *isa = target ? target->isa : either(self->post_object, self->pre_object)->isa;
    if (!is_like(isa, mixture.first) || !is_like(isa, mixture.second))
        return self.fail("timestep_get_object: objects of different classes");
    const bool is_new = !target;
    if (is_new) target = send(isa, "new-instance", state_name);
    if (!target || target == mixture.first || target == mixture.second)
        return self.fail("timestep_get_object: cannot interpolate from interpolate object");
    // The methods of clients need not answer anything.
    const heap::Shortage shortage;
    send(target, "interpol", mixture.first, mixture.second, mixture.factor);
    if (!shortage) return self.done(target);
    if (is_new) send(target, "delete");
    return self.fail("timestep_get_object: not enough memory");
}
ZL_METHOD(TimeStep, "get-object", timestep_get_object, METHOD_UPDATES);

/// Writes what "get-object" would mix at a time: the objects around it, the weight of the right
/// one, and their times. Returns the left step.
extern "C" void *timestep_get_objects(double time, INSTANCE **left, INSTANCE **right,
                                      double *factor, double *left_time, double *right_time)
{
    ZL_RECEIVER(TIMESTEP);
    const Interval interval = interval_around(self, time);
    *left = interval.left->post_object;
    *right = interval.right->pre_object;
    *factor = interval.factor(time);
    *left_time = interval.left->time;
    *right_time = interval.right->time;
    return self.done(interval.left);
}
ZL_METHOD(TimeStep, "get-objects", timestep_get_objects, METHOD_UPDATES);

// ---- in the manager

/// Makes the step nearest to a time the manager's current object.
extern "C" void *timestep_goto_time(double time)
{
    ZL_RECEIVER(TIMESTEP);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("timestep_goto_time: Can't get manager");
    const Interval interval = interval_around(self, time);
    const bool left_is_nearer = interval.factor(time) < 0.5;
    send(manager, "goto-instance", left_is_nearer ? interval.left : interval.right);
    return self.done();
}
ZL_METHOD(TimeStep, "goto-time", timestep_goto_time, METHOD_UPDATES);
