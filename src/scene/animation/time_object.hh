// What the files about computed animations share.
#pragma once

#include <string>
#include <vector>

#include "kernel/objects/upcast.hh"
#include "kernel/system/kept_report.hh"
#include "manager/standard.hh"
#include "zolpa/scene/task_files.h"

namespace zl::animation
{

ZL_UPCAST(as_animation, TIME_OBJECT, tree);

struct Task {
    int bit;
    const char *name, *label;
};

inline constexpr Task tasks[] = {{G_TASK_GEOMETRY, "GEOMETRY", "TASK: GEOMETRY"},
                                 {G_TASK_GAUSS, "GAUSS", "TASK: GAUSS"},
                                 {G_TASK_CONJUGATE, "CONJUGATE", "TASK: CONJUGATE"},
                                 {G_TASK_DOMAIN, "DOMAIN", "TASK: DOMAIN"},
                                 {G_TASK_NEWTON, "NEWTON", "TASK: NEWTON"},
                                 {G_TASK_EXPLICIT, "EXPLICIT", "TASK: EXPLICIT"}};

// What the manager shows, or NULL.
inline INSTANCE *current_object()
{
    return standard_manager ? send(standard_manager, "get-current-object") : nullptr;
}

// What the panel is about: the first computed animation in the tree that the manager shows, or
// NULL.
inline TIME_OBJECT *object_on_show()
{
    INSTANCE *tree = current_object();
    if (!tree || !send(tree, "find-method", "find-object")) return nullptr;
    return send(tree, "find-object", Time_Object);
}

// The series in the first link of the geometry, or NULL.
inline TIMESTEP *series_of(const TIME_OBJECT *object)
{
    INSTANCE *member = object->geometry ? object->geometry->object : nullptr;
    return g_has_superclass(member, TimeStep) ? reinterpret_cast<TIMESTEP *>(member) : nullptr;
}

// Tells the user of the panel what an object without frames needs.
inline void ask_for_task_file()
{
    keep_report("Nothing to compute: press \"read *.in\" first");
}

// Makes `object` the state of a geometry at a time. Answers it, or NULL.
inline CHAIN *fetch_state(TIME_OBJECT *owner, const CHAIN *geometry, double time)
{
    CHAIN *state = send(geometry, "get-object", owner->object, time);
    if (state) owner->object = state;
    return state;
}

// The parameters as a file has them. Nothing is changed before all have been read.
struct Parameters {
    std::vector<int> whole;
    std::vector<double> real;

    bool read(FILE *input);
    bool give_to(TIME_PARM *parm, const std::string &name, const std::string &directory,
                 double *time) const;
};

// The rulers compute the object anew when they are moved.
inline void connect_rulers(TIME_OBJECT *object)
{
    send(object->time_parm, "set-instance", object);
    send(object->time_parm, "set-action", "parameter-changed");
}

} // namespace zl::animation
