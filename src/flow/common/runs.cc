// Checks, scenes and the wait layer of the runs, and the series of an object that drifts.
#include "flow/common/runs.hh"
#include "kernel/memory/new_record.hh"

#include "devices/common/device_state.hh"
#include "manager/standard.hh"
#include "scene/time/time_step.hh"
#include "triang/storage/storage.hh"
#include "zolpa/widgets/vhdl.h"

namespace zl::flow
{

// ---- checks

bool require(bool condition, const char *message, const char *expression, Place where)
{
    if (!condition) g_errorbox(message, where.file, where.line, expression);
    return condition;
}

bool require_step_size(double step_size, double span)
{
    return require(std::abs(step_size) > shortest_step, "integration step size is zero!\n",
                   "NULL") &&
           require(span * step_size >= 0, "integration step size has wrong sign!\n", "NULL");
}

// ---- objects

Reply new_path(CLASS *isa, const char *name, int steps)
{
    if (steps == INT_MAX) return error("too many steps");
    Reply path = send(isa, "new-instance", name);
    if (!path || send(path, "list-alloc", steps + 1)) return path;
    send(path, "delete");
    return nullptr;
}

// ---- scenes

INSTANCE *present_object(SCENE *scene)
{
    auto *timed = reinterpret_cast<TIMESCENE *>(scene);
    if (!g_has_superclass(scene, TimeScene) || !timed->dynamic) return scene->object;
    time::fetch_object(timed, timed->time);
    return scene->object;
}

TIMESCENE *add_time_scene(SCENE *before, const char *name, void *source, const char *method)
{
    auto *scene = reinterpret_cast<TIMESCENE *>(add_scene_behind(before, name, TimeScene));
    if (!scene) return nullptr;
    refer(scene->dynamic, static_cast<INSTANCE *>(source));
    if (method) scene->dynamic_method = new_text(method);
    scene->sync = 1;
    return scene;
}

// ---- the user

int pick_in_mesh(const SCENE *scene, const void *mesh, void *element, double *coord, VEC3 point)
{
    const SceneSettings settings(scene);
    int key = G_PICK_RIGHT;
    send(mesh, "get-picked-point", element, coord, point, &key);
    return key;
}

void show_path(const triang::PickLoop &picks, SCENE *scene, const void *path)
{
    picks.show([&] {
        send(scene, "display");
        const SceneSettings settings(scene);
        const SavedAttribute pink(picks.device, G_LINE_COLOR, Vec3(1, 0.3, 1));
        send(path, "display");
    });
}

WaitLayer::WaitLayer(void *variable, double from, double to, int type)
    : manager(g_batch_mode ? nullptr : standard_manager)
{
    if (!manager) return;
    if (LAYER *layer = send(manager, "disable-menu", variable, from, to, type))
        send(layer, "set-redraw-flag", 0);
}

WaitLayer::WaitLayer(double *time, double from, double to)
    : WaitLayer(time, std::min(from, to), std::max(from, to), dfDouble)
{
}

WaitLayer::WaitLayer(int *counter, int steps) : WaitLayer(counter, 0, steps, dfInt) {}

WaitLayer::~WaitLayer()
{
    if (manager) send(manager, "enable-menu");
}

bool WaitLayer::goes_on() const
{
    return !manager || send(manager, "process-events", nullptr);
}

// ---- objects that drift

namespace
{

Reply copy_of(const INSTANCE *object)
{
    return send(object, "copy-moving-object");
}

} // namespace

Drift::Drift(SCENE *scene, double time, bool synchronised)
{
    SCENE *next = scene->next_scene;
    if (!require(send(next->object, "find-method", "copy-moving-object").operator bool(),
                 "only clouds, polygons and triangulations can be moved", "obj"))
        return;
    Made<INSTANCE> copy = copy_of(next->object);
    if (!copy) return;
    // The steps share their triangles, but not with an object that the user goes on editing.
    if (g_has_superclass(copy, Triang2d) &&
        !triang::own_arrays(reinterpret_cast<TRIANG2D *>(copy.get())))
        return;
    if (next->matrix_flag == G_MATRIX_MODEL) send(copy, "matrix-mult", &next->matrix[0][0]);

    const Made<INSTANCE> first = copy_of(copy);
    if (!first) return;
    const Made<TIMESTEP> series = send(TimeStep, "put", first.get(), first.get(), time);
    TIMESCENE *shown = series ? add_time_scene(scene, "", series, nullptr) : nullptr;
    if (!shown) return;
    shown->sync = synchronised;
    last = series;
    moved = std::move(copy);
}

bool Drift::record(double time, double refinement)
{
    const Made<INSTANCE> state = copy_of(moved);
    if (!state) return false;
    const Made<INSTANCE> finer = send(moved, "refine-moving-object", refinement);
    INSTANCE *before = state, *after = finer;
    if (time < last->time) std::swap(before, after); // the drift goes back in time
    if (TIMESTEP *step = send(last, "put", before, after, time)) last = step;
    Made<INSTANCE> next = finer ? copy_of(finer) : nullptr;
    if (!next) return false;
    moved = std::move(next);
    return true;
}

} // namespace zl::flow
