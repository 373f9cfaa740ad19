// TimeStep: how time series are made, how they are given back, and what the object browser sees of
// a step. What series answer about a time stands in time_lookup.cc.
#include "scene/time/time_step.hh"

#include <cmath>

#include "kernel/objects/info.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::time;

/// One step of a time series, and the way to the whole series: its objects, and all states between
/// them.
ZL_CLASS(TimeStep, TreeObject, TIMESTEP);

// ---- all steps at once

/// Returns the first of `number` empty steps at equal distances, whose last one leads back to it,
/// or NULL for fewer than 1. The caller owns the series.
extern "C" void *timestep_alloc(int number, double first_time, double last_time, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    if (number < 1) return self.done(nullptr);
    TIMESTEP *first = send(self, "new-instance", name), *last = first;
    if (!first) return self.done(nullptr);
    first->time = first_time;
    for (int i = 2; i <= number; i++) {
        const std::string step_name =
            number > 999 ? "step >= 1000" : format("step %d/%d", i, number);
        TIMESTEP *step = send(self, "new-instance", step_name.c_str());
        if (!step) return self.done(send(first, "delete"));
        step->time = last->time + (last_time - first_time) / (number - 1);
        append(last, step);
        last = step;
    }
    if (number > 1) last->time = last_time;
    close_cycle(first, last);
    return self.done(first);
}
ZL_METHOD(TimeStep, "alloc", timestep_alloc, 0);

/// Gives every step from the receiver on a new object of the class, for both sides. Ends at the
/// first step that has one already.
extern "C" void *timestep_create_objects(CLASS *isa, const char *name)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("timestep_create_objects: no inst passed");
    for (TIMESTEP *step = self; step && !has_objects(step); step = later(step)) {
        INSTANCE *object = send(isa, "new-instance", name);
        if (!object) return self.done(nullptr);
        refer(step->post_object, object);
        step->pre_object = object; // with the reference of its maker
    }
    return self.done();
}
ZL_METHOD(TimeStep, "create-objects", timestep_create_objects, changes);

/// Makes a series of the objects and their rising times, and returns its last step, which the
/// caller owns. The steps take over the caller's references to the objects.
extern "C" void *timestep_assign_vec(INSTANCE **objects, const double *times, int number)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("timestep_assign_vec: no subclass available");
    TIMESTEP *last = nullptr;
    for (int i = 0; i < number; i++) {
        TIMESTEP *step = send(TimeStep, "new-instance", format("time = %10.5f", times[i]).c_str());
        if (!step) return self.done(nullptr);
        step->time = times[i];
        refer(step->post_object, objects[i]);
        step->pre_object = objects[i];
        if (last) {
            link(last, step);
            step->refcount++;
        }
        last = step;
    }
    return self.done(last);
}
ZL_METHOD(TimeStep, "assign-vec", timestep_assign_vec, 0);

// ---- step by step

namespace
{

// The step beside which a new one belongs, or the one that has this very time.
TIMESTEP *neighbour_of(double time, TIMESTEP *step)
{
    if (step->time < time)
        for (TIMESTEP *after; (after = later(step)) && after->time <= time;) step = after;
    else
        for (TIMESTEP *before; (before = earlier(step)) && before->time >= time;) step = before;
    return step;
}

} // namespace

/// Adds a step with the objects that are valid up to a time and from it on, and returns it. One of
/// them may be NULL, where the data don't jump. The step takes references to them. Sent to the
/// class, it begins a series, which the caller owns.
extern "C" void *timestep_put(INSTANCE *pre_object, INSTANCE *post_object, double time)
{
    ZL_RECEIVER(TIMESTEP, on_both);
    if (!pre_object && !post_object) {
        error("put: can't eat NULL NULL\a");
        return self.done();
    }
    if (std::isnan(time)) return self.fail("put: the time is not a number");
    TIMESTEP *neighbour = self.is_class() ? nullptr : neighbour_of(time, self);
    if (neighbour && neighbour->time == time) {
        error("put : timestep already exists");
        return self.done();
    }
    TIMESTEP *step = send(TimeStep, "new-instance", format("t=%6.3f", time).c_str());
    if (!step) return self.fail("put: new-instance failed\a");
    step->time = time;
    hold_objects(step, pre_object ? pre_object : post_object,
                 post_object ? post_object : pre_object);
    if (neighbour) insert(step, neighbour);
    return self.done(step);
}
ZL_METHOD(TimeStep, "put", timestep_put, changes);

// ---- giving a series back

namespace
{

int count_links(const TIMESTEP *step)
{
    return (step->pre_step != nullptr) + (step->post_step != nullptr);
}

// One end of the series may have a holder outside, the one that gives it back now.
bool is_held_by_itself(const TIMESTEP *end, TIMESTEP *(*next)(const TIMESTEP *))
{
    if (end->refcount > count_links(end)) return false;
    for (const TIMESTEP *step = next(end); step; step = next(step))
        if (step->refcount >= count_links(step)) return false;
    return true;
}

// Classes whose objects share memory with their neighbours separate them with this method.
bool share_memory(const TIMESTEP *step)
{
    const INSTANCE *object = step->pre_object ? step->pre_object : step->post_object;
    return object && send(object->isa, "find-method", "unshare");
}

void release_objects(TIMESTEP *step, const TIMESTEP *next, bool unshare)
{
    if (unshare && step->pre_object && step->post_object)
        send(step->pre_object, "unshare", step->post_object);
    refer(step->pre_object, nullptr);
    if (unshare && step->post_object && next && next->pre_object)
        send(step->post_object, "unshare", next->pre_object);
    refer(step->post_object, nullptr);
}

} // namespace

// Whether the series may be freed, whichever of its steps is given back.
extern "C" void *timestep_zero_refs()
{
    ZL_RECEIVER(TIMESTEP);
    if (self->refcount > most_links) return self.done(nullptr);
    const TIMESTEP *first = first_step(self), *last = last_step(self);
    bool unheld = first->refcount >= last->refcount ? is_held_by_itself(first, later)
                                                    : is_held_by_itself(last, earlier);
    // Steps whose times do not rise any more would be freed, too.
    for (const TIMESTEP *step = last; unheld && (step = step->post_step) && step != first;)
        unheld = step->refcount < count_links(step);
    return self.done_if(unheld);
}
ZL_METHOD(TimeStep, "zero-refs", timestep_zero_refs, METHOD_UPDATES);

// Frees the whole series.
extern "C" void *timestep_free()
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("free: ...\a");
    const bool unshare = share_memory(self);
    TIMESTEP *step = first_step(self);
    if (step->pre_step) step->pre_step->post_step = nullptr;
    while (step) {
        TIMESTEP *next = step->post_step;
        release_objects(step, next, unshare);
        step->pre_step = step->post_step = nullptr;
        if (step != self) {
            step->refcount = 0;
            send(step, "delete");
        }
        step = next;
    }
    return self.done(send(self, "^free"));
}
ZL_METHOD(TimeStep, "free", timestep_free, METHOD_UPDATES);

// ---- in the object browser

/// Draws the objects of this step.
extern "C" void *timestep_display()
{
    ZL_RECEIVER(TIMESTEP);
    const INSTANCE *pre = self->pre_object, *post = self->post_object;
    if (pre) send(pre, "display");
    if (post && post != pre) send(post, "display");
    return self.done();
}
ZL_METHOD(TimeStep, "display", timestep_display, METHOD_UPDATES);

// Up leads forward in time, right to the objects. 'c' marks steps, 'd' objects.
extern "C" void *timestep_follow(INSTANCE **links, char *marks)
{
    ZL_RECEIVER(TIMESTEP);
    constexpr int up = 1, upper_right = 2, down = 7, lower_right = 8;
    send(self, "^follow", links, marks);
    auto lead = [=](int where, void *target, char mark) {
        links[where] = static_cast<INSTANCE *>(target);
        if (target) marks[where] = mark;
    };
    lead(up, self->post_step, 'c');
    lead(down, self->pre_step, 'c');
    lead(upper_right, self->post_object, 'd');
    lead(lower_right, self->pre_object, 'd');
    return self.done();
}
ZL_METHOD(TimeStep, "follow", timestep_follow, METHOD_UPDATES);

extern "C" void *timestep_get_info(INSTANCE *list)
{
    ZL_RECEIVER(TIMESTEP);
    send(self, "^get-info", list);
    InfoLines add(list);
    auto add_step = [&](const char *title, const TIMESTEP *step) {
        add(step ? format("%-14s: %f", format("%s time", title).c_str(), step->time)
                 : format("%-14s: NULL", title));
    };
    auto add_object = [&](const char *title, const INSTANCE *object) {
        add(format("%-14s: %s", title, object ? object->name : "NULL"));
        if (object) add(format("     class    : %s", object->isa->name));
    };
    add_step("pre_step", self->pre_step);
    add_step("post_step", self->post_step);
    add_object("pre_object", self->pre_object);
    add_object("post_object", self->post_object);
    add(format("time          : %f", self->time));
    return self.done();
}
ZL_METHOD(TimeStep, "get-info", timestep_get_info, METHOD_UPDATES);
