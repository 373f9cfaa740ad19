// How the steps of a time series hang together.
//
// The times rise along post_step. Every walk ends where they stop rising: a series whose last step
// leads back to its first is passed once.
//
// Steps hold each other: a reference count tells the neighbours and the other holders, less one.
// That is the reference of whoever made the series, who holds its first step.
#pragma once

#include <utility>

#include "scene/tree/scene.hh"
#include "zolpa/scene/time_series.h"

namespace zl::time
{

// A time that is this near to that of a step means the step.
constexpr double close_by = 1e-5;

// The name of the objects that a series makes for the states between its steps.
constexpr const char *state_name = "interpol";

// To the step before and to the one behind.
constexpr int most_links = 2;

// The neighbours in time; NULL at the ends.
inline TIMESTEP *earlier(const TIMESTEP *step)
{
    TIMESTEP *before = step->pre_step;
    return before && before->time < step->time ? before : nullptr;
}
inline TIMESTEP *later(const TIMESTEP *step)
{
    TIMESTEP *after = step->post_step;
    return after && after->time > step->time ? after : nullptr;
}

inline TIMESTEP *first_step(TIMESTEP *step)
{
    while (TIMESTEP *before = earlier(step)) step = before;
    return step;
}
inline TIMESTEP *last_step(TIMESTEP *step)
{
    while (TIMESTEP *after = later(step)) step = after;
    return step;
}

// The next step of a walk that began at `start` and passes every step once, also those before it
// when the last step leads back to the first.
inline TIMESTEP *next_from(const TIMESTEP *start, const TIMESTEP *step)
{
    auto place = [=](const TIMESTEP *s) { return std::pair(s->time < start->time, s->time); };
    TIMESTEP *next = step->post_step;
    return next && place(step) < place(next) ? next : nullptr;
}

// The objects of a step and of those behind it. One that stands in several places comes once.
std::vector<INSTANCE *> objects_from(const TIMESTEP *step);

inline void link(TIMESTEP *before, TIMESTEP *after)
{
    before->post_step = after;
    after->pre_step = before;
}

// Links a new step behind the last one, which the new one holds from now on.
inline void append(TIMESTEP *last, TIMESTEP *step)
{
    link(last, step);
    last->refcount++;
}

// A new step at either end of the series is held by its neighbour alone, and holds it.
inline void insert(TIMESTEP *step, TIMESTEP *neighbour)
{
    const bool behind = neighbour->time < step->time;
    TIMESTEP *before = behind ? neighbour : neighbour->pre_step;
    TIMESTEP *after = behind ? neighbour->post_step : neighbour;
    (before && after ? step : neighbour)->refcount++;
    if (before) link(before, step);
    if (after) link(step, after);
}

// Makes the last step lead back to the first.
inline void close_cycle(TIMESTEP *first, TIMESTEP *last)
{
    link(last, first);
    first->refcount++;
    last->refcount++;
}

// Separates a step from the one behind it, and gives that one back.
inline void drop_later(TIMESTEP *step)
{
    TIMESTEP *rest = std::exchange(step->post_step, nullptr);
    if (!rest) return;
    rest->pre_step = nullptr;
    step->refcount--;
    send(rest, "delete");
}

// Separates a step from the one before it.
inline void leave_earlier(TIMESTEP *step)
{
    TIMESTEP *before = std::exchange(step->pre_step, nullptr);
    if (!before) return;
    before->post_step = nullptr;
    before->refcount--;
    step->refcount--;
}

inline void hold_objects(TIMESTEP *step, INSTANCE *pre_object, INSTANCE *post_object)
{
    refer(step->pre_object, pre_object);
    refer(step->post_object, post_object);
}

// Gives a scene the object that its source has for the time. Answers false when there is none. Lack
// of memory ends the method, and the object is fetched again before it is used.
bool fetch_object(TIMESCENE *scene, double time);

inline bool has_objects(const TIMESTEP *step)
{
    return step->pre_object || step->post_object;
}

} // namespace zl::time
