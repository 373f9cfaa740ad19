// What the user starts in a scene that shows a finite-element velocity field: traces and streak
// lines from points that he picks, and objects that drift.
#include "flow/common/runs.hh"

#include <cstdio>

#include "flow/moving/moving.hh"
#include "kernel/objects/held.hh"
#include "scene/tracks/polyline.hh"
#include "triang/topology/links.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::flow;
using triang::PickLoop;

namespace
{

MOVING_INFO &info = g_moving_info;

// ---- before a run

bool is_untransformed(const SCENE *scene, const char *advice)
{
    const std::string text = "Moving is only allowed in\nuntransformed scenes !\n";
    if (scene->matrix_flag) g_infobox(nullptr, (text + advice).c_str());
    return !scene->matrix_flag;
}

bool has_time_range()
{
    return info.end_time > info.start_time && info.number_of_steps > 0;
}

template <class Fe> bool is_velocity(INSTANCE *object, CLASS *isa)
{
    auto *function = reinterpret_cast<Fe *>(object);
    if (!g_has_superclass(object, isa) || !function->f || info.dimension < info.kind ||
        function->dimension_of_value != info.dimension)
        return error("moving : the function is no velocity field");
    return triang::is_linked(function);
}

// The integration relies on all of this.
template <class Fe> bool has_sound_steps(CLASS *isa)
{
    auto elements = [](INSTANCE *object) {
        return reinterpret_cast<Fe *>(object)->number_of_elements;
    };
    for (int i = 0; i < info.step_count; i++) {
        INSTANCE *pre = info.pre_objects[i], *post = info.post_objects[i];
        if (!is_velocity<Fe>(post, isa) || (i && pre != post && !is_velocity<Fe>(pre, isa)))
            return false;
        if (i && elements(pre) != elements(info.post_objects[i - 1]))
            return error("moving : different discretisations at the ends of a time step");
    }
    return true;
}

// Enters the field from a time on, up to the end time.
bool prepare(SCENE *scene, double time)
{
    info.time = time;
    info.stop_time = info.end_time;
    return require(info.runge_delta > shortest_step, "runge delta is zero!\n", "NULL") &&
           send(scene, "build-moving-info", &info) &&
           (info.kind == 2 ? has_sound_steps<FE2D>(Fe2d) : has_sound_steps<FE3D>(Fe3d));
}

// Back to the start time. A field of one step holds at all times.
void rewind()
{
    info.step_index = 0;
    info.time = info.start_time;
    info.stop_time = info.end_time;
    if (info.step_count == 1) return;
    info.time = std::max(info.time, info.times[0]);
    info.stop_time = std::min(info.stop_time, info.times[info.step_count - 1]);
}

// ---- during a run

// Counts the intervals of a run, and serves the user after some of them, or after a second.
class Progress
{
public:
    Progress(int steps, bool is_shown, bool is_timed)
        : period(std::max(steps / 50, 10)), is_timed(is_timed)
    {
        if (is_shown) wait.emplace(&counter, steps);
    }

    // After an interval. False when the user aborts.
    bool goes_on()
    {
        const bool is_due =
            counter++ % period == 0 || (is_timed && g_time_usec() - served > 1000000);
        if (!wait || !is_due) return true;
        served = g_time_usec();
        return wait->goes_on();
    }

private:
    int counter = 0;
    const int period;
    const bool is_timed;
    unsigned served = g_time_usec();
    std::optional<WaitLayer> wait;
};

// ---- traces and streaks

struct Source {
    Vec3 position;
    int element = -1;
    VEC4 coordinates = {};

    // A particle that starts here, as entry i of a path.
    template <class Path> MOVING_POINT emit(Path *path, long i) const
    {
        tracks::set_point(path, i, position);
        MOVING_POINT point = moving_point(path, i);
        point.last_element = element;
        return point;
    }
};

std::optional<Source> source_at(const PickLoop &picks)
{
    Source source;
    send(info.post_objects[0], "find-pick-intersec", source.position.v, picks.x, picks.y,
         &source.element, &source.coordinates[0]);
    if (source.element < 0) return std::nullopt;
    // The picked point is the one under the model matrix.
    source.position =
        info.kind == 2
            ? point_in(present_mesh<TRIANG2D>(&info), source.element, source.coordinates)
            : point_in(present_mesh<TRIANG3D>(&info), source.element, source.coordinates);
    return source;
}

// The point leaves its position behind, and goes on in the next entry of the arrays.
void leave_mark(MOVING_POINT &point)
{
    for (double **place : {&point.x, &point.y, &point.z}) {
        (*place)[1] = **place;
        ++*place;
    }
}

Reply new_trace(const Source &source)
{
    const int steps = info.number_of_steps;
    TRACE *trace = set_point_count(&info, 1) ? new_path(Trace, "trace", steps) : nullptr;
    if (!trace) return nullptr;
    info.interval = (info.stop_time - info.time) / steps;
    info.points[0] = source.emit(trace, 0);
    int &count = trace->number_of_points;
    trace->t[count++] = info.time;
    Progress progress(steps, steps >= 2000, false);
    do {
        leave_mark(info.points[0]);
        if (!moving(&info)) break;
        trace->t[count++] = info.time;
    } while (progress.goes_on() && count <= steps);
    return Reply(trace);
}

// Row r of its arrays is the way of the particle that starts at level r.
Reply new_streak(const Source &source)
{
    const int ages = info.number_of_steps;
    const double range = info.stop_time - info.time, life = std::min(info.streak_time, range);
    const double levels = std::floor(range * ages / life + 1e-9);
    if (!(life > 0 && (levels + 1) * (ages + 1.0) < INT_MAX))
        return error("streak-moving : the streak time is too short");
    STREAKLINE *streak = send(StreakLine, "new-instance", "streak");
    if (!streak) return nullptr;
    if (!send(streak, "list-alloc", ages + 1, int(levels)) || !set_point_count(&info, ages))
        return send(streak, "delete"), nullptr;
    const long row = streak->number_of_points = ages + 1;
    info.interval = life / ages;
    streak->t[0] = info.time;

    MOVING_POINT *points = info.points, youngest = source.emit(streak, 0);
    int &count = info.point_count = 0;
    Progress progress(int(levels), true, true);
    do {
        if (count == ages) std::copy(points + 1, points + count--, points); // the oldest one dies
        points[count++] = youngest;
        std::for_each(points, points + count, leave_mark);
        if (!moving(&info)) break;
        streak->t[++streak->steps] = info.time;
        youngest = source.emit(streak, streak->steps * row);
    } while (progress.goes_on() && streak->steps < levels);
    return Reply(streak);
}

struct PathKind {
    const char *right_button;
    Reply (*compute)(const Source &);
    void (*show)(const PickLoop &, SCENE *, const void *path);
    void (*place)(SCENE *, TRACE *path);
};

constexpr PathKind traces = {"right  : put the trace in the scene ", new_trace, show_path,
                             [](SCENE *scene, TRACE *trace) {
                                 send(trace, "shorting", 0.001);
                                 add_time_scene(scene, "", trace, "tracing-disp");
                             }};

constexpr PathKind streaks = {"right  : put the streak in the scene ", new_streak,
                              [](const PickLoop &picks, SCENE *scene, const void *streak) {
                                  const Made<TRIANG1D> at_end =
                                      send(streak, "get-object", nullptr, info.time);
                                  if (at_end) show_path(picks, scene, at_end);
                              },
                              [](SCENE *scene, TRACE *streak) {
                                  if (TIMESCENE *added = add_time_scene(scene, "", streak, nullptr))
                                      send(added, "set-method", "display");
                              }};

void *pick_paths(const PathKind &kind)
{
    Self<SCENE> self(on_instance);
    if (!self || !present_object(self)) return self.fail("point-moving : can't handle object");
    if (!is_untransformed(self, "Please rearrange !") || !has_time_range() ||
        !prepare(self, info.start_time))
        return self.done(nullptr);

    PickLoop picks(self, "left   : mark the points ", "middle : end of method ", kind.right_button);
    picks.redraw();
    Made<TRACE> path;
    while (picks.wait() && picks.key != G_PICK_MIDDLE) {
        if (picks.key == G_PICK_LEFT) {
            rewind();
            const std::optional<Source> source = source_at(picks);
            if (!source) continue;
            path = kind.compute(*source);
            if (!path) return self.done(nullptr);
            kind.show(picks, self, path);
        } else if (picks.key == G_PICK_RIGHT && path) {
            kind.place(self, path);
            path = {};
        }
    }
    return self.done();
}

} // namespace

/// Lets the user pick start points in the scene's Fe2d or Fe3d, or series of them. The left button
/// traces a particle as g_moving_info says, the right one puts the trace into a time scene behind
/// this one, and the middle one ends. Returns the receiver, or NULL when nothing can be moved.
extern "C" void *scene_point_moving()
{
    return pick_paths(traces);
}
ZL_METHOD(Scene, "point-moving", scene_point_moving, changes);

/// Lets the user pick sources of particles in the scene's Fe2d or Fe3d, or series of them. The left
/// button computes the streak line of a source as g_moving_info says, the right one puts it into a
/// time scene behind this one, and the middle one ends. Returns the receiver, or NULL when nothing
/// can be moved.
extern "C" void *scene_streak_moving()
{
    return pick_paths(streaks);
}
ZL_METHOD(Scene, "streak-moving", scene_streak_moving, changes);

/// Carries a copy of the next scene's cloud, polygon or triangulation through the field of this
/// scene, and refines it on its way. A new time scene between the two plays its states. Returns the
/// receiver, or NULL when nothing can be moved.
extern "C" void *scene_first_moving()
{
    Self<SCENE> self(on_instance);
    if (!self || !self->next_scene || !present_object(self->next_scene))
        return self.fail("first-moving : no object to move or to move in");
    if (!is_untransformed(self, "Please Rearrange !") || !has_time_range() ||
        !prepare(self, info.start_time))
        return self.done(nullptr);
    rewind();
    const int steps = info.number_of_steps;
    info.interval = (info.stop_time - info.time) / steps;

    const Held held(as_scene(self));
    Drift drift(self, info.time, true);
    if (!drift.object()) return self.done(nullptr);
    Progress progress(steps, true, true);
    bool is_new = true;
    for (int step = 0; step < steps; step++) {
        if ((is_new && !send(drift.object(), "order-moving-points", &info)) || !moving(&info))
            break;
        printf("insert object(%lf)\n", info.time);
        is_new = drift.record(info.time, info.refine_percent);
        if (!progress.goes_on()) break;
    }
    return self.done();
}
ZL_METHOD(Scene, "first-moving", scene_first_moving, changes);

/// Adds one step at the end time to the series in the next scene, which "first-moving" has made.
/// Returns the receiver, or NULL when the series or the field does not leave room for one.
extern "C" void *scene_continue_moving()
{
    Self<SCENE> self(on_instance);
    auto *next = reinterpret_cast<TIMESCENE *>(self ? self->next_scene : nullptr);
    if (!g_has_superclass(next, TimeScene) || !g_has_superclass(next->dynamic, TimeStep))
        return self.fail("continue-moving : no object to move or to move in");
    if (!is_untransformed(self, "Please Rearrange !")) return self.done(nullptr);
    TIMESTEP *last = send(next->dynamic, "get-nearest-step", info.end_time);
    if (!last || !last->pre_object || !last->post_object)
        return self.fail("continue-moving : no nearest timestep");
    if (last->time >= info.end_time || !prepare(self, last->time) || info.time >= info.stop_time)
        return self.done(nullptr);

    info.interval = info.stop_time - info.time;
    const Made<INSTANCE> state = send(last->post_object, "copy-moving-object");
    if (state && send(state, "order-moving-points", &info) && moving(&info))
        send(last, "put", state.get(), state.get(), info.time);
    next->object_time = NAN; // its object is to be fetched again
    return self.done();
}
ZL_METHOD(Scene, "continue-moving", scene_continue_moving, changes);
