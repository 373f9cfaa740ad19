// What is asked or told to a whole time series: the objects of all its steps get the message. Two
// series are merged step by step, and a step is added at any time.
#include <cmath>
#include <cstdio>
#include <unordered_set>

#include "kernel/objects/sending.hh"
#include "scene/time/time_step.hh"
#include "triang/algorithms/loans.hh"

using namespace zl;
using namespace zl::time;

std::vector<INSTANCE *> zl::time::objects_from(const TIMESTEP *step)
{
    std::vector<INSTANCE *> objects;
    std::unordered_set<const INSTANCE *> seen = {nullptr};
    for (; step; step = later(step))
        for (INSTANCE *object : {step->pre_object, step->post_object})
            if (seen.insert(object).second) objects.push_back(object);
    return objects;
}

namespace
{

// Calls function (object) for the objects of all steps, until one answers false.
template <class Function> bool for_series(TIMESTEP *step, Function function)
{
    return std::ranges::all_of(objects_from(first_step(step)), function);
}

// The same for those of one step.
template <class Function> bool for_objects(const TIMESTEP *step, Function function)
{
    INSTANCE *pre = step->pre_object, *post = step->post_object;
    return (!pre || function(pre)) && (!post || post == pre || function(post));
}

} // namespace

// ---- any message

/// Sends a message without arguments to the objects of all steps. Returns NULL at the first that
/// fails.
extern "C" void *timestep_send_method(const char *method)
{
    ZL_RECEIVER(TIMESTEP);
    auto tell = [=](INSTANCE *object) { return bool(send_stored(object, method)); };
    return self.done_if(for_series(self, tell));
}
ZL_METHOD(TimeStep, "send-method", timestep_send_method, changes);

/// Sends a message with a whole number as its argument to the objects of all steps. Returns NULL at
/// the first that fails.
extern "C" void *timestep_call_method(const char *method, int argument)
{
    ZL_RECEIVER(TIMESTEP);
    auto tell = [=](INSTANCE *object) { return bool(send_stored(object, method, argument)); };
    return self.done_if(for_series(self, tell));
}
ZL_METHOD(TimeStep, "call-method", timestep_call_method, changes);

// What a step does not answer itself. Display methods draw this step, all others go on to its end
// of the series.
extern "C" void *timestep_universal(const char *message)
{
    ZL_RECEIVER(TIMESTEP);
    if (!message) return self.fail("tst_universal : no method passed");
    auto tell = [=](INSTANCE *object) { return bool(send_stored(object, message)); };
    if (g_is_display_method(message)) return self.done_if(for_objects(self, tell));
    for (INSTANCE *object : objects_from(self)) tell(object);
    return self.done();
}
ZL_METHOD(TimeStep, "universal", timestep_universal, changes);

// ---- ranges

/// Asks the objects of all steps for the range of their function values.
extern "C" void *timestep_get_min_max(double *min, double *max)
{
    ZL_RECEIVER(TIMESTEP);
    for_series(self, [=](INSTANCE *object) { return send(object, "get-min-max", min, max), true; });
    return self.done();
}
ZL_METHOD(TimeStep, "get-min-max", timestep_get_min_max, METHOD_UPDATES);

/// Widens the box so that it holds the objects of this step alone.
extern "C" void *timestep_get_bnd_box(double *x_min, double *x_max, double *y_min, double *y_max,
                                      double *z_min, double *z_max)
{
    ZL_RECEIVER(TIMESTEP);
    for_objects(self, [=](INSTANCE *object) {
        send(object, "get-bnd-box", x_min, x_max, y_min, y_max, z_min, z_max);
        return true;
    });
    return self.done();
}
ZL_METHOD(TimeStep, "get-bnd-box", timestep_get_bnd_box, METHOD_UPDATES);

// ---- the shown component of finite-element functions

namespace
{

bool has_functions(const TIMESTEP *step)
{
    auto are = [=](const CLASS *isa) {
        return g_has_superclass(step->pre_object, isa) && g_has_superclass(step->post_object, isa);
    };
    return are(class_named("Fe2d")) || are(class_named("Fe3d"));
}

} // namespace

/// Chooses the component that the finite-element functions of all steps show. Returns NULL, and
/// changes nothing, when there are other objects.
extern "C" void *timestep_set_dim_of_value(int dimension)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("timestep_set_dim_of_value : can't manage classes");
    for (const TIMESTEP *step = first_step(self); step; step = later(step))
        if (!has_functions(step))
            return self.fail(
                "timestep_set_dim_of_value : superclass of object must be Fe3d or Fe2d");
    for_series(self,
               [=](INSTANCE *object) { return send(object, "set-dim-of-value", dimension), true; });
    return self.done();
}
ZL_METHOD(TimeStep, "set-dim-of-value", timestep_set_dim_of_value, changes);

/// Writes the component that the function of this step shows.
extern "C" void *timestep_get_dim_of_value(int *dimension)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get-dim-of-value (TimeStep): ...\a");
    if (dimension) send(self->post_object, "get-dim-of-value", dimension);
    return self.done();
}
ZL_METHOD(TimeStep, "get-dim-of-value", timestep_get_dim_of_value, METHOD_UPDATES);

// ---- merging

namespace
{

bool merge_objects(INSTANCE *object, const INSTANCE *other)
{
    return !object || !other || object->isa != other->isa || send(object, "merge", other);
}

bool jumps(const TIMESTEP *step)
{
    return step->pre_object != step->post_object;
}

} // namespace

/// Adds the objects of another series to those of this one, step by step from the two on, as long
/// as the other one does not stay behind. Returns NULL when that fails; what it returns otherwise
/// is no object.
extern "C" void *timestep_merge(const TIMESTEP *other)
{
    static int OK = 1;
    ZL_RECEIVER(TIMESTEP);
    if (!other) return self.fail("");
    if (other->isa != self->isa) {
        printf("timestep_merge: objects have different classes\n");
        return self.done(nullptr);
    }
    const TIMESTEP *step = self;
    do {
        if (!merge_objects(step->pre_object, other->pre_object)) return self.done(nullptr);
        if (jumps(step) && jumps(other) && !merge_objects(step->post_object, other->post_object))
            return self.done(nullptr);
        step = later(step);
        other = other->post_step;
    } while (step && other && step->time - other->time < close_by);
    return self.done(&OK);
}
ZL_METHOD(TimeStep, "merge", timestep_merge, changes);

// ---- a new step

namespace
{

// Moves the steps of a series that ends at 1 closer together, so that another one finds room there.
// Answers false when there is none.
bool make_room_at_end(TIMESTEP *first, const TIMESTEP *last)
{
    if (last->time < 1 - close_by) return true;
    if (last->time > 1 + close_by || first == last) return false;
    int intervals = 0;
    for (const TIMESTEP *step = first; step != last; step = later(step)) intervals++;
    const double stretch = 1 + (1 - first->time) / intervals;
    std::vector<TIMESTEP *> steps; // they are in order only when all are moved
    for (TIMESTEP *step = first; step; step = later(step)) steps.push_back(step);
    for (TIMESTEP *step : steps) step->time /= stretch;
    return true;
}

// The object of a new step, which changes independently of its neighbours.
INSTANCE *object_at(TIMESTEP *series, double time)
{
    INSTANCE *object = send(series, "get-object", nullptr, time);
    if (object) triang::end_loan(object);
    return object;
}

} // namespace

/// Adds a step with the object of that time, and returns it. At the end of the series it repeats
/// the last object at time 1, and the steps before it move closer together. Returns NULL at any
/// other step.
extern "C" void *timestep_insert_step(double time)
{
    ZL_RECEIVER(TIMESTEP);
    if (std::isnan(time)) return self.fail("timestep_insert_step: the time is not a number");
    TIMESTEP *neighbour = send(self, "get-step", time);
    const bool at_step = std::abs(neighbour->time - time) < close_by;
    if (at_step && later(neighbour)) {
        printf("time_step_insert_frame: time too close to existing frame\n");
        return self.done(nullptr);
    }
    INSTANCE *object = !at_step                 ? object_at(self, time)
                       : neighbour->post_object ? send(neighbour->post_object, "hardcopy")
                                                : nullptr;
    TIMESTEP *step = object ? send(TimeStep, "new-instance", "insert") : nullptr;
    if (!step || (at_step && !make_room_at_end(first_step(self), neighbour))) {
        if (object) send(object, "delete");
        if (step) send(step, "delete");
        return self.fail("timestep_insert_step: can't add a step there");
    }
    step->time = at_step ? 1 : time;
    hold_objects(step, object, object);
    send(object, "delete");
    insert(step, neighbour);
    return self.done(step);
}
ZL_METHOD(TimeStep, "insert-step", timestep_insert_step, changes);
