// Changing the triangles of a time series, at one step or everywhere. Two grids between which is
// interpolated must keep the same triangles, so the grids of the neighbouring steps that face this
// one change with it.
#include "geom2d/surface/surface.hh"
#include "kernel/objects/sending.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::time;

namespace
{

constexpr double at_once = 1e-10;

bool is_at(const TIMESTEP *step, double time)
{
    return std::abs(time - step->time) <= at_once;
}

// The grid of a step that faces another step.
struct Facing {
    TIMESTEP *step = nullptr;
    bool looks_back = false;

    INSTANCE *grid() const
    {
        return !step ? nullptr : looks_back ? step->pre_object : step->post_object;
    }

    // Before it changes: a further step keeps a grid with the old triangles to face.
    void unshare() const
    {
        if (step->pre_object != step->post_object || !(looks_back ? later : earlier)(step)) return;
        INSTANCE *&far = looks_back ? step->post_object : step->pre_object;
        if (INSTANCE *copy = send(far, "hardcopy")) send(std::exchange(far, copy), "delete");
    }
};

// A grid that is changed, and the one that has to follow it.
struct Couple {
    INSTANCE *leader;
    Facing follower;
};

// At a step: its own two grids with their neighbours. Behind it: the two ends of the interval.
std::vector<Couple> couples_at(TIMESTEP *step, double time)
{
    std::vector<Couple> couples = {{step->post_object, {later(step), true}}};
    if (is_at(step, time)) couples.insert(couples.begin(), {step->pre_object, {earlier(step)}});
    std::erase_if(couples, [](const Couple &couple) { return !couple.leader; });
    for (Couple &couple : couples)
        if (!couple.follower.grid() || couple.follower.grid() == couple.leader)
            couple.follower = {};
    return couples;
}

bool is_adaptive(const INSTANCE *grid)
{
    return g_has_superclass(grid, Adapt2d);
}

void tell_leaders(const std::vector<Couple> &couples, const char *method)
{
    const INSTANCE *told = nullptr;
    for (const Couple &couple : couples)
        if (std::exchange(told, couple.leader) != couple.leader) send_stored(told, method);
}

void tell_all(const std::vector<Couple> &couples, const char *method)
{
    for (const Couple &couple : couples)
        if (couple.follower.step) send_stored(couple.follower.grid(), method);
    tell_leaders(couples, method);
}

template <class Value> bool are_equal(const Value *a, const Value *b, int count)
{
    return count <= 0 || (a && b && !memcmp(a, b, count * sizeof(Value)));
}

template <class Grid> bool same_triangles(const Grid *a, const Grid *b)
{
    return a->number_of_points == b->number_of_points &&
           a->number_of_elements == b->number_of_elements &&
           are_equal(a->vertex, b->vertex, a->number_of_elements) &&
           are_equal(a->neighbour, b->neighbour, a->number_of_elements);
}

bool same_connectivity(const GEOM2D *a, const GEOM2D *b)
{
    if (!a || !b || !a->number_of_elements || !same_triangles(a, b) ||
        curve_count(a) != curve_count(b))
        return false;
    for (int i = 0; i < curve_count(a); i++) {
        const BND_CURVE *c = curve_at(a, i), *d = curve_at(b, i);
        if (!c && !d) continue;
        if (!c || !d || c->number_of_points != d->number_of_points ||
            !are_equal(c->vertex, d->vertex, c->number_of_points) ||
            !are_equal(c->neighbour, d->neighbour, c->number_of_points - 1))
            return false;
    }
    return true;
}

// Of two grids that had the same. A client's method may have done more than flip edges.
void copy_connectivity(const GEOM2D *from, GEOM2D *to)
{
    if (from->number_of_points != to->number_of_points ||
        from->number_of_elements != to->number_of_elements || !triang::begin_change(mesh_of(to)))
        return;
    triang::copy_elements(mesh_of(from), mesh_of(to));
    forget_refinement(to);
    for (int i = 0; i < std::min(curve_count(from), curve_count(to)); i++) {
        const BND_CURVE *c = curve_at(from, i), *d = curve_at(to, i);
        if (!c || !d || c->number_of_points != d->number_of_points || c->number_of_points < 2)
            continue;
        std::copy_n(c->vertex, c->number_of_points, d->vertex);
        std::copy_n(c->neighbour, c->number_of_points - 1, d->neighbour);
    }
}

} // namespace

/// Refines the grids at a time where "set-rfc-field-send" marks them, and alike those between which
/// and them is interpolated. Returns the receiver, or NULL with no grid refined.
extern "C" void *timestep_refine(double time)
{
    ZL_RECEIVER(TIMESTEP);
    TIMESTEP *step = send(self, "get-step", time);
    if (!step) return self.fail("timestep_refine: no step available");
    if (!step->pre_object) return self.done(nullptr);
    if (!is_at(step, time)) Facing{step}.unshare();
    const std::vector<Couple> couples = couples_at(step, time);
    tell_leaders(couples, "set-rfc-field-send");
    for (const auto &[leader, follower] : couples) {
        if (!follower.step) continue;
        follower.unshare();
        if (is_adaptive(follower.grid()) && send(follower.grid(), "copy-refine", leader)) continue;
        printf("tsp_refine: copy-refine failed, no refine done\n");
        return self.done(nullptr);
    }
    tell_all(couples, "refine-local-send");
    return self.done();
}
ZL_METHOD(TimeStep, "refine", timestep_refine, changes);

/// Coarsens the grids at a time, and alike those between which and them is interpolated.
extern "C" void *timestep_coarsen(double time)
{
    ZL_RECEIVER(TIMESTEP);
    TIMESTEP *step = send(self, "get-step", time);
    if (!step) return self.fail("timestep_coarsen: no step available");
    if (is_at(step, time) && !step->pre_object) return self.done(nullptr);
    tell_all(couples_at(step, time), "coarsen-global-send");
    return self.done();
}
ZL_METHOD(TimeStep, "coarsen", timestep_coarsen, changes);

/// Sends a method that flips edges to the grids of the step at a time. Neighbours that had the same
/// triangles get the new ones. Between two steps nothing happens.
extern "C" void *timestep_equiangulate(double time, const char *method)
{
    ZL_RECEIVER(TIMESTEP);
    if (!method) return self.fail("timestep_equiangulate: method missing");
    TIMESTEP *step = send(self, "get-step", time);
    if (!step) return self.fail("timestep_equiangulate: step not found");
    if (!step->pre_object || !step->post_object) return self.done(nullptr);
    if (!is_at(step, time)) {
        printf("between steps, skipping\n");
        return self.done();
    }
    std::vector<Couple> couples = couples_at(step, time);
    for (auto &[leader, follower] : couples)
        if (same_connectivity(as_geom2d(leader), as_geom2d(follower.grid())))
            follower.unshare();
        else
            follower = {};
    tell_leaders(couples, method);
    for (const auto &[leader, follower] : couples)
        if (follower.step) copy_connectivity(as_geom2d(leader), as_geom2d(follower.grid()));
    return self.done();
}
ZL_METHOD(TimeStep, "equiangulate", timestep_equiangulate, changes);

// ---- all steps at once

namespace
{

// Where triangles are bisected depends on their history, and first of all on which edge is the
// longest. So grids with the same triangles take that over from the first of them.
bool share_history(const TIMESTEP *series)
{
    const ADAPT2D *leader = nullptr;
    for (INSTANCE *object : objects_from(series)) {
        auto *grid = is_adaptive(object) ? reinterpret_cast<ADAPT2D *>(object) : nullptr;
        if (!leader || !grid || !same_triangles(leader, grid))
            leader = grid;
        else if (leader->refine && !send(grid, "copy-refine", leader))
            return false;
    }
    return true;
}

} // namespace

/// Bisects all triangles of the series at least once, in the same way at every step.
extern "C" void *timestep_refine_global_send()
{
    ZL_RECEIVER(TIMESTEP);
    for (INSTANCE *object : objects_from(first_step(self)))
        if (is_adaptive(object) && !reinterpret_cast<ADAPT2D *>(object)->refine)
            send(object, "set-rfc-field-send");
    return self.done_if(share_history(first_step(self)) &&
                        send(self, "send-method", "refine-global-send"));
}
ZL_METHOD(TimeStep, "refine-global-send", timestep_refine_global_send, changes);

/// Coarsens the series everywhere, in the same way at every step.
extern "C" void *timestep_coarsen_global_send()
{
    ZL_RECEIVER(TIMESTEP);
    return self.done_if(share_history(first_step(self)) &&
                        send(self, "send-method", "coarsen-global-send"));
}
ZL_METHOD(TimeStep, "coarsen-global-send", timestep_coarsen_global_send, changes);
