// The way of a particle through a call-back mesh over a span of time. No step crosses a time at
// which the mesh has a stored state, since the field has a kink or a jump there.
#include "flow/traces/integration.hh"

#include "flow/common/particle.hh"
#include "kernel/objects/exported.hh"

using namespace zl;
using namespace zl::flow;

namespace
{

// The part of an interval between two states by which the time is pushed into the next one.
constexpr double nudge_fraction = 1e-6;

// A mesh that stays in its interval after this many nudges has no more states.
constexpr int most_nudges = 100;

// The stored state that lies ahead, in the direction of the steps.
struct Horizon {
    double time = 0;
    double nudge = 0; // with the sign of the steps; 0 when the mesh has no interval

    template <class Mesh> Horizon(Mesh *mesh, double direction)
    {
        double now, previous = 0, next = 0;
        if (mesh->get_time) mesh->get_time(mesh, &now, &previous, &next);
        if (!(previous < next)) return;
        time = direction > 0 ? next : previous;
        nudge = direction * nudge_fraction * (next - previous);
    }
    bool is_long_past(double now) const { return nudge && (now - time) / nudge > most_nudges; }
};

struct Step {
    double length;
    double nudge = 0; // passes without a move
};

// Cuts a step at the horizon and at the end of the span.
Step calc_integration_dt(const Horizon &horizon, const MM_TRACE_INFO &info, double elapsed,
                         double proposed)
{
    const double direction = std::copysign(1.0, proposed);
    Step step = {proposed};
    auto end_within = [&](double rest) {
        if (direction * step.length > direction * rest) step = {rest, horizon.nudge};
    };
    if (horizon.nudge) end_within(horizon.time - (info.time + elapsed));
    end_within(info.span - elapsed);
    if (direction * step.length <= shortest_step) step.length = step.nudge;
    return step;
}

template <class Element> void trace(Element *&element, MM_TRACE_INFO &info)
{
    if (!element || !gets_through(info.scheme, info.step_size, info.span)) return;
    auto *mesh = element->mesh;
    const GENMESH_FDATA *velocity = velocity_of(mesh);
    if (!velocity) return release_chain(std::exchange(element, nullptr));

    Particle particle(element, info.position, velocity);
    for (double elapsed = 0; std::abs(elapsed) < std::abs(info.span);) {
        particle.begin_step(info.time + elapsed);
        const Horizon horizon(mesh, std::copysign(1.0, info.span));
        if (horizon.is_long_past(info.time + elapsed))
            return release_chain(std::exchange(element, nullptr));
        const auto proposed =
            particle.step_length(info.scheme, info.step_size, info.error_indicator);
        if (!proposed) return;
        const Step step = calc_integration_dt(horizon, info, elapsed, *proposed);
        if (!particle.step(info.scheme, step.length)) return;
        const double before = std::exchange(elapsed, elapsed + step.length + step.nudge);
        if (elapsed == before) return;
    }
}

} // namespace

void zl::flow::carry(HELEMENT2D *&element, MM_TRACE_INFO &info)
{
    trace(element, info);
}

void zl::flow::carry(HELEMENT3D *&element, MM_TRACE_INFO &info)
{
    if (info.span > 0) trace(element, info);
}

void g_element2d_trace(HELEMENT2D **element, MM_TRACE_INFO *info)
try {
    carry(*element, *info);
} catch (...) {
    without_memory(__func__);
}

void g_element3d_trace(HELEMENT3D **element, MM_TRACE_INFO *info)
try {
    carry(*element, *info);
} catch (...) {
    without_memory(__func__);
}
