// What the runs that the user starts have in common: their checks, the wait layer, and how their
// results get into the picture.
#pragma once

#include <functional>

#include "flow/common/particle.hh"
#include "kernel/system/error.hh"
#include "scene/tree/scene.hh"
#include "triang/picking/pick_loop.hh"
#include "zolpa/scene/time_series.h"

namespace zl::flow
{

// ---- checks

// Answers the condition. When it fails, an error box shows the message and the expression.
bool require(bool condition, const char *message, const char *expression,
             Place where = Place::here());

bool require_step_size(double step_size, double span);

template <class Mesh> bool require_velocity(Mesh *mesh)
{
    return require(velocity_of(mesh), "no vector field in mesh", "mesh->f_data");
}

// For runs whose start points are picked.
template <class Mesh> bool require_mesh_to_pick(Mesh *mesh)
{
    if (!require(mesh, "no mesh found", "mesh") ||
        !require(mesh->set_time, "no time dependency in mesh", "mesh->set_time") ||
        !require(mesh->get_time, "no time dependency in mesh", "mesh->get_time"))
        return false;
    if constexpr (dimension_of<Mesh> == 2)
        if (!require(mesh->dimension_of_world == 2, "Dimension of World not equal 2",
                     "(mesh->dimension_of_world==2)"))
            return false;
    return require_velocity(mesh);
}

// ---- objects

// Holds the reference of an object's maker.
template <class Record> class Made
{
public:
    Made() = default;
    Made(Reply made) : record(made) {}
    Made(Made &&other) noexcept : record(std::exchange(other.record, nullptr)) {}
    Made &operator=(Made other) noexcept
    {
        std::swap(record, other.record);
        return *this;
    }
    ~Made()
    {
        if (record) send(record, "delete");
    }

    operator Record *() const { return record; }
    Record *operator->() const { return record; }
    Record *get() const { return record; }

private:
    Record *record = nullptr;
};

// A polygon of any class with room for the ends of so many steps, and no points. NULL has been
// reported.
Reply new_path(CLASS *isa, const char *name, int steps);

// ---- scenes

// Makes a scene show what its source has for its time. Answers the object; that of a plain scene is
// as it was.
INSTANCE *present_object(SCENE *scene);

// As add_scene_behind: a time scene that follows the main time and takes a reference to its source.
// The method, which may be NULL, draws the source itself.
TIMESCENE *add_time_scene(SCENE *before, const char *name, void *source, const char *method);

// ---- the user

// Waits for a mouse button, and answers it. The left one chooses a point of the mesh, as the scene
// shows it.
int pick_in_mesh(const SCENE *scene, const void *mesh, void *element, double *coord, VEC3 point);

// A new picture of the scene, with a path that is not part of it yet.
void show_path(const triang::PickLoop &picks, SCENE *scene, const void *path);

// The wait layer, until the end of the block. Its slider shows a variable of the caller.
class WaitLayer
{
public:
    WaitLayer(double *time, double from, double to);
    WaitLayer(int *counter, int steps);
    ~WaitLayer();
    WaitLayer(const WaitLayer &) = delete;
    WaitLayer &operator=(const WaitLayer &) = delete;

    // Serves the user, and answers false when he aborts.
    bool goes_on() const;

private:
    WaitLayer(void *variable, double from, double to, int type);
    void *manager; // NULL when nobody is there to wait
};

// ---- objects that drift

// Records the way of the next scene's object in a new time scene between the two.
class Drift
{
public:
    Drift(SCENE *scene, double time, bool synchronised);

    // The copy that the caller moves. NULL, after a report, when the object cannot be moved.
    INSTANCE *object() const { return moved; }

    // Adds its state to the series. True when it has been replaced by a finer one.
    bool record(double time, double refinement);

private:
    Made<INSTANCE> moved;
    TIMESTEP *last = nullptr;
};

} // namespace zl::flow
