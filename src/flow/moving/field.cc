// The field through which the movers carry their points: which steps of it a run passes, and its
// value between them.
#include <vector>

#include "flow/moving/moving.hh"
#include "scene/time/time_step.hh"
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::flow;
using triang::resize_array;

MOVING_INFO g_moving_info = [] {
    MOVING_INFO info = {};
    set_defaults(info);
    return info;
}();

bool zl::flow::set_point_count(MOVING_INFO *info, int count)
{
    if (count > info->points_capacity) {
        if (!resize_array(info->points, 0, info->points_capacity, count))
            return error("order-moving-points : can't allocate memory");
        info->points_capacity = count;
    }
    info->point_count = count;
    return true;
}

namespace
{

// ---- values

template <class Fe>
void evaluate_as(INSTANCE *object, int element, const double *coordinates, double *values)
{
    auto *function = reinterpret_cast<Fe *>(object);
    function->f(function, element, coordinates, values);
}

void evaluate(const MOVING_INFO *info, INSTANCE *object, int element, const double *coordinates,
              double *values)
{
    if (info->kind == 2) evaluate_as<FE2D>(object, element, coordinates, values);
    if (info->kind == 3) evaluate_as<FE3D>(object, element, coordinates, values);
}

void steady_value(MOVING_INFO *info, int element, const double *coordinates, double, double *values)
{
    evaluate(info, info->post_objects[info->step_index], element, coordinates, values);
}

// Linear in time, from the post object of one step to the pre object of the next.
void interpolated_value(MOVING_INFO *info, int element, const double *coordinates, double fraction,
                        double *values)
{
    steady_value(info, element, coordinates, fraction, values);
    if (info->step_index + 1 >= info->step_count) return;
    static std::vector<double> later;
    later.resize(info->dimension);
    evaluate(info, info->pre_objects[info->step_index + 1], element, coordinates, later.data());
    const double weight = fraction * info->fraction_end + (1 - fraction) * info->fraction_start;
    for (int i = 0; i < info->dimension; i++)
        values[i] = (1 - weight) * values[i] + weight * later[i];
}

// ---- steps

bool set_step_count(MOVING_INFO *info, int count)
{
    info->step_index = info->step_count = 0;
    if (count > info->steps_capacity) {
        auto for_arrays = [=](auto act) {
            return act(info->pre_objects) && act(info->post_objects) &&
                   act(info->new_discretisation) && act(info->times);
        };
        for_arrays([=](auto *&array) { return resize_array(array, 0, info->steps_capacity, 0); });
        info->steps_capacity = count;
        if (!for_arrays([=](auto *&array) { return resize_array(array, 0, 0, count); })) {
            for_arrays([=](auto *&array) { return resize_array(array, 0, count, 0); });
            info->steps_capacity = 0;
            return error("build-moving-info : can't allocate memory");
        }
    }
    info->step_count = count;
    return true;
}

// One object is enough for a step.
void enter_step(MOVING_INFO *info, int i, INSTANCE *pre, INSTANCE *post, double time)
{
    info->pre_objects[i] = pre ? pre : post;
    info->post_objects[i] = post ? post : pre;
    info->times[i] = time;
    info->new_discretisation[i] =
        i == 0 || (pre && post && pre != post &&
                   !(send(post, "find-method", "discr-equal") && send(post, "discr-equal", pre)));
}

// Asks the first object for what depends on its class.
bool adopt_function(MOVING_INFO *info)
{
    const INSTANCE *first = info->post_objects[0];
    info->kind = 0;
    if (!first || !send(first, "find-method", "get-search-routines"))
        return error("build-moving-info : the field is neither an Fe2d nor an Fe3d");
    return send(first, "get-function", info) && send(first, "get-search-routines", info);
}

TIMESTEP *nearest_step(TIMESTEP *step, double time)
{
    using time::earlier, time::later;
    for (TIMESTEP *before; step->time > time && (before = earlier(step));) step = before;
    for (TIMESTEP *after; (after = later(step)) && after->time <= time;) step = after;
    return step;
}

template <class Fe> void *get_function(MOVING_INFO *info)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail("get-dimension : can't handle classes");
    info->dimension = self->dimension_of_value;
    info->kind = triang::corner_count<Fe> - 1;
    return self.done();
}

template <class Fe> void *discr_equal(const Fe *other, const char *missing)
{
    Self<Fe> self(on_instance);
    if (!self || !other) return self.fail(missing);
    const bool equal = other->isa == self->isa && other->x == self->x && other->y == self->y &&
                       other->z == self->z && other->vertex == self->vertex &&
                       other->neighbour == self->neighbour;
    return self.done(reinterpret_cast<void *>(intptr_t(equal)));
}

} // namespace

/// Enters the scene's Fe2d or Fe3d into the record, as a field that does not change.
extern "C" void *scene_build_moving_info(MOVING_INFO *info)
{
    Self<SCENE> self(on_instance);
    if (!self || !self->object) return self.fail("no object found");
    if (!info) return self.fail("g_moving_info == NIL");
    if (!set_step_count(info, 1)) return self.done(nullptr);
    info->value_function = steady_value;
    enter_step(info, 0, self->object, self->object, 0);
    return self.done_if(adopt_function(info));
}
ZL_METHOD(Scene, "build-moving-info", scene_build_moving_info, METHOD_UPDATES);

/// Has the scene's series enter itself into the record.
extern "C" void *timescene_build_moving_info(MOVING_INFO *info)
{
    Self<TIMESCENE> self(on_instance);
    if (!self || !self->dynamic) return self.fail(" no dynamic instance");
    if (!info) return self.fail("g_moving_info == NIL");
    const bool built = bool(send(self->dynamic, "build-moving-info", info));
    info->value_function = interpolated_value;
    return self.done_if(built);
}
ZL_METHOD(TimeScene, "build-moving-info", timescene_build_moving_info, METHOD_UPDATES);

/// Enters the steps that cover the record's `time` to `stop_time`, and narrows these two to what
/// the series has. Returns the first of them, or NULL.
extern "C" void *timestep_build_moving_info(MOVING_INFO *info)
{
    Self<TIMESTEP> self(on_instance);
    if (!self || !time::has_objects(self))
        return self.fail("build-moving-info : no pre_object and no post_object found");
    if (!info) return self.fail("g_moving_info == NIL");
    std::vector<TIMESTEP *> steps = {nearest_step(self, info->time)};
    while (steps.back()->time < info->stop_time && time::later(steps.back()))
        steps.push_back(steps.back()->post_step);
    if (!set_step_count(info, int(steps.size()))) return self.done(nullptr);
    for (int i = 0; i < info->step_count; i++)
        enter_step(info, i, steps[i]->pre_object, steps[i]->post_object, steps[i]->time);
    info->time = std::max(info->time, steps.front()->time);
    info->stop_time = std::min(info->stop_time, steps.back()->time);
    return self.done(adopt_function(info) ? steps.front() : nullptr);
}
ZL_METHOD(TimeStep, "build-moving-info", timestep_build_moving_info, METHOD_UPDATES);

/// Returns the last step that does not lie behind the time, or else the first one.
extern "C" void *timestep_get_nearest_step(double time)
{
    Self<TIMESTEP> self(on_instance);
    if (!self) return self.fail("get-nearest-step : can't handle classes");
    return self.done(nearest_step(self, time));
}
ZL_METHOD(TimeStep, "get-nearest-step", timestep_get_nearest_step, METHOD_UPDATES);

/// Sets `dimension` and `kind` of the record.
extern "C" void *fe2d_get_function(MOVING_INFO *info)
{
    return get_function<FE2D>(info);
}
ZL_METHOD(Fe2d, "get-function", fe2d_get_function, METHOD_UPDATES);

/// Sets `dimension` and `kind` of the record.
extern "C" void *fe3d_get_function(MOVING_INFO *info)
{
    return get_function<FE3D>(info);
}
ZL_METHOD(Fe3d, "get-function", fe3d_get_function, METHOD_UPDATES);

/// Returns 1 when the other function has the receiver's class and the very same arrays of points
/// and elements, and otherwise 0.
extern "C" void *fe2d_discr_equal(const FE2D *other)
{
    return discr_equal(other, "discr-equal : missing fe2d instance");
}
ZL_METHOD(Fe2d, "discr-equal", fe2d_discr_equal, METHOD_UPDATES);

/// Returns 1 when the other function has the receiver's class and the very same arrays of points
/// and elements, and otherwise 0.
extern "C" void *fe3d_discr_equal(const FE3D *other)
{
    return discr_equal(other, "discr-equal : missing fe3d instance");
}
ZL_METHOD(Fe3d, "discr-equal", fe3d_discr_equal, METHOD_UPDATES);
