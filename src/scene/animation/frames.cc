// The time and the frames of computed animations, and the computation of all frames. All objects
// have the same time.
#include <cmath>
#include <numbers>
#include <numeric>

#include "kernel/objects/free_hook.hh"
#include "scene/animation/time_object.hh"
#include "scene/time/time_step.hh"
#include "zolpa/triang/triang.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;
using namespace zl::animation;

namespace
{
double to_time;
BAR1D *timeruler;
} // namespace

// ---- time

/// Returns the address of the time of all computed animations.
extern "C" void *time_object_get_time()
{
    Self<CLASS> self(on_both);
    return self ? self.done(&to_time) : self.refuse();
}
ZL_METHOD(Time_Object, "get-time", time_object_get_time, 0);

/// Returns the ruler for the time of all computed animations. It belongs to the class.
extern "C" void *time_object_get_time_ruler()
{
    ZL_RECEIVER(CLASS, on_both);
    if (!timeruler) // a manager takes it with it when it is freed
        watch(timeruler, new_item(Ruler, I_Name, "time_ruler", I_Var, &to_time, dfDouble, I_MinMax,
                                  0.0, 1.0, I_Scale, 1.0, I_Offset, 0.0, I_End));
    return timeruler ? self.done(timeruler)
                     : self.fail("time_object_get_time_ruler: can't create ruler");
}
ZL_METHOD(Time_Object, "get-time-ruler", time_object_get_time_ruler, 0);

/// Sets the time of all computed animations. Their real parameters follow it.
extern "C" void *time_object_set_time(double time)
{
    ZL_RECEIVER(TIME_OBJECT);
    *self->time = time;
    send(self, "update-time");
    return self.done();
}
ZL_METHOD(Time_Object, "set-time", time_object_set_time, changes);

extern "C" void *time_object_update_time()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (timeruler) {
        send(timeruler, "update");
        send(timeruler, "mark-side-effect");
    }
    return self.done();
}
ZL_METHOD(Time_Object, "update-time", time_object_update_time, 0);

/// Sets the time of all computed animations.
extern "C" void *time_object_syncronize(double time)
{
    Self<TIME_OBJECT> self(on_instance);
    return self ? self.done(send(self, "set-time", time)) : self.refuse();
}
ZL_METHOD(Time_Object, "syncronize", time_object_syncronize, changes);

extern "C" void *time_object_is_time_dependent()
{
    Self<TIME_OBJECT> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Time_Object, "is-time-dependent", time_object_is_time_dependent, 0);

/// Returns the address of the time of all computed animations.
extern "C" void *time_object_get_time_var()
{
    Self<TIME_OBJECT> self(on_instance);
    return self ? self.done(self->time) : self.refuse();
}
ZL_METHOD(Time_Object, "get-time-var", time_object_get_time_var, 0);

// ---- frames

/// Goes to a frame and its time. The first frame follows the last.
extern "C" void *time_object_set_frame(int frame)
{
    ZL_RECEIVER(TIME_OBJECT);
    const int frames = std::max(self->num_of_frames, 1);
    self->frame = frame = (frame % frames + frames) % frames;
    const TIMESTEP *step = series_of(self);
    if (step) step = send(step, "get-frame", frame);
    send(self, "set-time", frames == 1 ? 0.0 : step ? step->time : frame / (frames - 1.0));
    send(self, "update-frame");
    return self.done();
}
ZL_METHOD(Time_Object, "set-frame", time_object_set_frame, changes);

/// Returns the receiver when the time is that of its current frame, and otherwise NULL.
extern "C" void *time_object_is_on_frame()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!series_of(self)) return self.done(nullptr);
    const TIMESTEP *step = send(series_of(self), "get-frame", self->frame);
    if (!step) return self.fail("time_object_is_on_frame: step not found");
    return self.done_if(step->time == *self->time);
}
ZL_METHOD(Time_Object, "is-on-frame", time_object_is_on_frame, METHOD_UPDATES);

/// Returns the step of the geometry that lies exactly at the time, or NULL.
extern "C" void *time_object_is_on_step()
{
    ZL_RECEIVER(TIME_OBJECT);
    const TIMESTEP *start = series_of(self), *step = start;
    while (step && step->time != *self->time) step = time::next_from(start, step);
    return self.done(step);
}
ZL_METHOD(Time_Object, "is-on-step", time_object_is_on_step, METHOD_UPDATES);

/// Adds a frame at the present time, and goes to it.
extern "C" void *time_object_insert_step_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (!self->geometry) return self.done(nullptr);
    const TIMESTEP *step = send(self->geometry, "insert-step", *self->time);
    if (!step) return self.fail("time_object_insert_step_send: can't insert geometry step");
    self->num_of_frames++;
    int frame = 0;
    while ((step = time::earlier(step))) frame++;
    send(self, "set-frame", frame);
    return self.done();
}
ZL_METHOD(Time_Object, "insert-step-send", time_object_insert_step_send, changes);

// ---- computing

/// Computes all frames, each with the parameters of its time. Returns NULL when there are none.
extern "C" void *time_object_compute_video_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->num_of_frames < 1) return ask_for_task_file(), self.done(nullptr);
    const int frame = self->frame;
    const double time = *self->time;
    bool computed = true;
    // What the class itself refuses in one frame, it refuses in all.
    for (int i = 0; i < self->num_of_frames && (computed || self->isa != Time_Object); i++) {
        send(self, "set-frame", i);
        computed = bool(send(self, "compute-send"));
    }
    send(self, "set-frame", frame);
    send(self, "set-time", time);
    return self.done();
}
ZL_METHOD(Time_Object, "compute-video-send", time_object_compute_video_send, changes);

namespace
{

TRIANG1D *polygon_of_frame(TIME_OBJECT *object)
{
    if (!object->geometry) object->geometry = send(Chain, "new-instance", "geom");
    if (object->geometry && !object->geometry->object)
        object->geometry->object = send(TimeStep, "alloc", object->num_of_frames, 0.0, 1.0, "geom");
    TIMESTEP *series = series_of(object);
    if (!series || !send(series, "create-objects", Triang1d, "pipe")) return nullptr;
    TRIANG1D *polygon = send(series, "get-frame-pre-obj", object->frame);
    return polygon && polygon->isa == Triang1d ? polygon : nullptr;
}

// It winds p times around the tube of the torus while it goes q times around the axis.
bool make_torus_knot(TIME_OBJECT *object)
{
    const TIME_PARM *parm = object->time_parm;
    if (!parm || parm->n_int < 2 || parm->n_double < 2)
        return error("time_object_compute_send: a torus knot needs two parameters of each kind");
    const long p = parm->int_parm[0], q = parm->int_parm[1], common = std::gcd(p, q);
    const long n = common ? (p + q) * 30 / common : 0, most_points = 20'000'000;
    if (n < 1 || n * object->num_of_frames > most_points)
        return error("time_object_compute_send: no torus knot for these winding numbers");
    TRIANG1D *knot = polygon_of_frame(object);
    if (knot && (knot->max_number_of_points <= n || !knot->z)) {
        send(knot, "list-free");
        send(knot, "list-alloc", n + 1);
    }
    if (!knot || knot->max_number_of_points <= n)
        return error("time_object_compute_send: no polygon for this frame");
    const double large = parm->double_parm[0], small = parm->double_parm[1];
    for (int k = 0; k <= n; k++) {
        const double s = k * (2 * std::numbers::pi / common) / n;
        const double radius = large + small * std::cos(p * s);
        knot->x[k] = radius * std::cos(q * s);
        knot->y[k] = radius * std::sin(q * s);
        knot->z[k] = small * std::sin(p * s);
    }
    knot->number_of_points = int(n + 1);
    return true;
}

} // namespace

/// Computes the current frame. The class itself knows one object, by the name "torus_knot": its
/// parameters are two winding numbers and the two radii of the torus.
extern "C" void *time_object_compute_send()
{
    ZL_RECEIVER(TIME_OBJECT);
    if (self->num_of_frames < 1) return ask_for_task_file(), self.done(nullptr);
    if (std::string_view(self->name) == "torus_knot") return self.done_if(make_torus_knot(self));
    printf("time_object_compute_send: unknown object %s\n", self->name);
    return self.done();
}
ZL_METHOD(Time_Object, "compute-send", time_object_compute_send, changes);
