// What the user starts in a call-back mesh: traces from points that he picks, and objects that
// drift through it.
#include "flow/common/runs.hh"

#include <cstdio>

#include "flow/traces/integration.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "scene/tracks/cloud.hh"
#include "scene/tracks/polyline.hh"
#include "triang/storage/storage.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/fe/adapt.h"

using namespace zl;
using namespace zl::flow;

namespace
{

MM_TRACE_INFO &info = g_mm_trace_info;

void divide_time_range()
{
    info.steps = info.number_of_steps;
    info.span = (info.end_time - info.start_time) / std::max(info.steps, 1);
}

// ---- traces

// From info.position on, which lies in the element.
template <class Element> void fill_trace(TRACE *trace, Element *&element)
{
    constexpr bool is_plane = dimension_of<Element> == 2;
    const SavedTime saved(element->mesh);
    info.time = info.start_time;
    std::optional<WaitLayer> wait;
    if (!is_plane) wait.emplace(&info.time, info.start_time, info.end_time);

    int &count = trace->number_of_points;
    auto append = [&] {
        const double *at = info.position;
        tracks::set_point(trace, count, {at[0], at[1], is_plane ? 0 : at[2]});
        trace->t[count++] = info.time;
    };
    count = 0;
    append();
    while (count < trace->max_number_of_points) {
        if (is_plane) printf("tracing step %d of %d\n", count, trace->max_number_of_points);
        carry(element, info);
        if (!element) return;
        info.time += info.span;
        append();
        if (wait && !wait->goes_on()) return;
    }
}

bool place_trace(TRACE *trace, SCENE *scene)
{
    send(trace, "shorting", 0.001);
    return require(add_time_scene(scene, "trace", trace, "tracing-disp"),
                   "scene_trace_send : can't manage classes", "nsc");
}

template <class Mesh> void *pick_traces(SCENE *scene)
{
    constexpr bool is_plane = dimension_of<Mesh> == 2;
    Self<Mesh> self(on_instance);
    if (!require_mesh_to_pick<Mesh>(self)) return self.done(nullptr);
    if (!g_has_superclass(scene, Scene)) return self.fail("mm-trace: no scene");
    divide_time_range();
    // In space an end before the start is let pass, as one at the start is: nothing moves.
    if (!require_step_size(info.step_size, is_plane ? info.span : std::max(info.span, 0.0)))
        return self.done(nullptr);
    if (info.steps < 2) {
        printf(is_plane ? "too little number of steps\n" : "wrong time-intervals\n");
        return self.done();
    }

    const Held held(scene);
    const triang::PickLoop picks(self, "left   : mark the points ",
                                 "middle : put the trace in the scene ", "right  : end of method ");
    Made<TRACE> trace;
    for (int key = 0; key != G_PICK_RIGHT;) {
        Located<ElementOf<Mesh>> at;
        key = pick_in_mesh(scene, self, &at.element, at.coord, info.position);
        if (key == G_PICK_LEFT && at.element) {
            if (!trace) trace = new_path(Trace, "", info.steps);
            if (!trace) return self.done(nullptr);
            watch(info.trace, trace);
            fill_trace(trace, at.element);
            show_path(picks, scene, trace);
        } else if (key == G_PICK_MIDDLE && trace) {
            if (!place_trace(trace, scene)) return self.done(nullptr);
            trace = {};
        }
    }
    watch(info.trace, nullptr);
    return self.done();
}

// ---- objects

// Gives every point to `put` where it is a span after the start time. Those that lie outside, or
// get there, stay.
template <class Mesh, class Get, class Put>
void carry_points(Mesh *mesh, int count, Get get, Put put)
{
    const SavedTime saved(mesh);
    Located<ElementOf<Mesh>> at;
    for (int i = 0; i < count; i++) {
        saved.change(info.time = info.start_time);
        get(i).copy_to(info.position);
        if (at.search(mesh, info.position)) carry(at.element, info);
        if (at.element) put(i, info.position);
    }
}

template <class Get, class Put> bool carry_points_in(void *mesh, int count, Get get, Put put)
{
    if (g_has_superclass(mesh, GenMesh3d))
        carry_points(static_cast<GENMESH3D *>(mesh), count, get, put);
    else if (require(g_has_superclass(mesh, GenMesh2d), "no mesh found !",
                     "g_has_superclass((INSTANCE *)mesh,Mesh2d)||is3dmesh"))
        carry_points(static_cast<GENMESH2D *>(mesh), count, get, put);
    else
        return false;
    return true;
}

bool carry_vertices(void *mesh, TRIANG1D *object)
{
    return carry_points_in(
        mesh, object->number_of_points, [=](int i) { return point_at(object, i); },
        [=](int i, const Vec3 &point) { tracks::set_point(object, i, point); });
}

bool can_drift(SCENE *scene, void *mesh, const char *mesh_expression)
{
    const bool is_solid = g_has_superclass(mesh, GenMesh3d);
    divide_time_range();
    return require(scene && scene->next_scene, "no object to move or to move in",
                   "sc && sc->next_scene") &&
           require(is_solid || g_has_superclass(mesh, GenMesh2d), "Mesh needed", mesh_expression) &&
           require(!scene->matrix_flag, "Moving is only allowed on untransformed scenes",
                   "!sc->matrix_flag") &&
           require(info.number_of_steps >= 2, "number of steps < 2 !",
                   "( g_mm_trace_info.nb >= 2 )") &&
           require(present_object(scene->next_scene), " no object to trace ! ", "obj") &&
           require(info.span != 0, "start time and end time are equal!\n", "NULL") &&
           require_step_size(info.step_size, info.span) &&
           (is_solid ? require_velocity(static_cast<GENMESH3D *>(mesh))
                     : require_velocity(static_cast<GENMESH2D *>(mesh)));
}

void let_drift(SCENE *scene, void *mesh, bool synchronised)
{
    const Held held_scene(scene), held_mesh(mesh);
    const double start = info.start_time;
    Drift drift(scene, start, synchronised);
    if (!drift.object()) return;
    const WaitLayer wait(&info.start_time, start, info.end_time);
    for (int step = 0; step < info.steps; step++) {
        if (!require(bool(send(drift.object(), "trace-object", mesh)),
                     "tracing stopped: points out of area", "obj"))
            break;
        info.start_time += info.span;
        drift.record(info.start_time, info.object_refine);
        if (!wait.goes_on()) break;
    }
    info.start_time = start;
}

} // namespace

/// Lets the user pick start points in the mesh, which the scene shows. The left button traces a
/// particle as g_mm_trace_info says, the middle one puts the trace into a time scene behind the
/// scene, and the right one ends. Returns the mesh, or NULL after an error box.
extern "C" void *genmesh2d_mm_trace(SCENE *scene)
{
    return pick_traces<GENMESH2D>(scene);
}
ZL_PROJECT_METHOD("mesh-move", GenMesh2d, "mm-trace", genmesh2d_mm_trace, METHOD_UPDATES);

/// Lets the user pick start points on the clip plane of the mesh, which the scene shows. The left
/// button traces a particle as g_mm_trace_info says, the middle one puts the trace into a time
/// scene behind the scene, and the right one ends. Returns the mesh, or NULL after an error box.
extern "C" void *genmesh3d_mm_trace(SCENE *scene)
{
    return pick_traces<GENMESH3D>(scene);
}
ZL_PROJECT_METHOD("mesh-move", GenMesh3d, "mm-trace", genmesh3d_mm_trace, METHOD_UPDATES);

/// Sends "mm-trace" to the scene's object.
extern "C" void *scene_trace_send()
{
    ZL_RECEIVER(SCENE);
    if (self->object) send(self->object, "mm-trace", as_scene(self));
    return self.done();
}
ZL_PROJECT_METHOD("mesh-move", Scene, "trace-send", scene_trace_send, changes);

/// Sends "mm-trace" to the scene's source.
extern "C" void *timescene_trace_send()
{
    ZL_RECEIVER(TIMESCENE);
    if (!self->dynamic) return self.done();
    present_object(as_scene(self));
    send(self->dynamic, "mm-trace", as_scene(self));
    return self.done();
}
ZL_PROJECT_METHOD("mesh-move", TimeScene, "trace-send", timescene_trace_send, changes);

/// Carries a copy of the next scene's cloud, polygon or triangulation through the mesh of this
/// scene, as g_mm_trace_info says. A new time scene between the two plays its states. Returns the
/// receiver, also after an error box.
extern "C" void *scene_first_hmmoving()
{
    Self<SCENE> self(on_instance);
    if (can_drift(self, self ? self->object : nullptr,
                  "g_has_superclass((INSTANCE *)sc->object,GenMesh)"))
        let_drift(self, self->object, false);
    return self.done();
}
ZL_PROJECT_METHOD("mesh-move", Scene, "first-hmmoving", scene_first_hmmoving, changes);

/// Carries a copy of the next scene's cloud, polygon or triangulation through the mesh that is the
/// scene's source, as g_mm_trace_info says. A new time scene between the two plays its states and
/// follows the main time. Returns the receiver, also after an error box.
extern "C" void *timescene_first_hmmoving()
{
    Self<TIMESCENE> self(on_instance);
    SCENE *scene = as_scene(self);
    if (!can_drift(scene, self ? self->dynamic : nullptr,
                   "g_has_superclass((INSTANCE *)sc->dynamic,Mesh3d) || "
                   "g_has_superclass((INSTANCE *)sc->dynamic,Mesh2d)"))
        return self.done();
    present_object(scene);
    let_drift(scene, self->dynamic, true);
    return self.done();
}
ZL_PROJECT_METHOD("mesh-move", TimeScene, "first-hmmoving", timescene_first_hmmoving, changes);

/// Moves the points through a call-back mesh, from the start time of g_mm_trace_info on for one
/// span. Points that lie outside, or would leave the mesh, stay. Returns the receiver, or NULL.
extern "C" void *cloud_trace_object(GENMESH *mesh)
{
    Self<CLOUD> self(on_instance);
    if (!require(self, "no cloud found", "cl")) return self.done(nullptr);
    VEC3 *points = self->position;
    return self.done_if(carry_points_in(
        mesh, self->number_of_points, [=](int i) { return Vec3(points[i]); },
        [=](int i, const Vec3 &point) { point.copy_to(points[i]); }));
}
ZL_PROJECT_METHOD("mesh-move", Cloud, "trace-object", cloud_trace_object, changes);

/// Moves the points through a call-back mesh, from the start time of g_mm_trace_info on for one
/// span. Points that lie outside, or would leave the mesh, stay. Returns the receiver, or NULL.
extern "C" void *triang1d_trace_object(GENMESH *mesh)
{
    Self<TRIANG1D> self(on_instance);
    return self.done_if(require(self, "no triang1d found", "tr") && carry_vertices(mesh, self));
}
ZL_PROJECT_METHOD("mesh-move", Triang1d, "trace-object", triang1d_trace_object, changes);

/// Moves the points through a call-back mesh, from the start time of g_mm_trace_info on for one
/// span. Points that lie outside, or would leave the mesh, stay. Returns the receiver, or NULL.
extern "C" void *adapt2d_trace_object(GENMESH *mesh)
{
    Self<TRIANG2D> self(on_instance);
    if (!require(self, "no adap2d found", "ad")) return self.done(nullptr);
    if (triang::borrows_points(self) && !triang::own_arrays<TRIANG2D>(self))
        return self.done(nullptr);
    return self.done_if(carry_vertices(mesh, triang::points_of(self)));
}
ZL_PROJECT_METHOD("mesh-move", Adapt2d, "trace-object", adapt2d_trace_object, changes);

/// Makes a Parcloud of the polygon's points, with the start time of g_mm_trace_info, and puts it
/// into the manager's scenes. Returns it; the scene holds it, or, where there is none, the caller.
extern "C" void *triang1d_2cloud_time_send()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("2cloud: error");
    auto *cloud = reinterpret_cast<PARCLOUD *>(tracks::new_cloud(Parcloud, self));
    if (!cloud) return self.done(nullptr);
    cloud->parameter = info.start_time;
    if (standard_manager) send(standard_manager, "insert-object", cloud, 0, 0, 0);
    if (cloud->refcount > 0) send(cloud, "delete");
    return self.done(cloud);
}
ZL_METHOD(Triang1d, "2cloud-time-send", triang1d_2cloud_time_send, METHOD_UPDATES);
