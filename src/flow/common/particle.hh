// A particle in the vector field of a call-back mesh, and the steps of the three integration
// schemes. Traces follow the mesh's time with it; field lines take the field as it is.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>

#include "math/linear/vec3.hh"
#include "mesh/core/elements.hh"
#include "mesh/functions/evaluator.hh"
#include "zolpa/flow/traces.h"

namespace zl::flow
{

// A step that is no longer than this makes no progress.
constexpr double shortest_step = 1e-14;

// Whether steps of this size, by this scheme, ever get through the span.
inline bool gets_through(int scheme, double step_size, double span)
{
    const bool is_known =
        scheme == G_SCHEME_ADAPTIVE || scheme == G_SCHEME_FIRST || scheme == G_SCHEME_SECOND;
    return is_known && std::abs(step_size) > shortest_step && step_size * span > 0 &&
           std::isfinite(span);
}

// The vector field that the user has chosen, or else the newest one. NULL when there is none.
template <class Mesh> GENMESH_FDATA *velocity_of(Mesh *mesh)
{
    auto is_velocity = [](const GENMESH_FDATA *function) {
        return function && function->f && function->dimension_of_value >= dimension_of<Mesh>;
    };
    GENMESH_FDATA *function = send(mesh, "get-function", nullptr, "vector", "default", nullptr);
    if (is_velocity(function)) return function;
    for (function = mesh->f_data; function && !is_velocity(function);) function = function->next;
    return function;
}

template <class Mesh> bool depends_on_time(const Mesh *mesh)
{
    return mesh->set_time && mesh->get_time;
}

// The time of a mesh comes back at the end of the block.
template <class Mesh> class SavedTime
{
public:
    explicit SavedTime(Mesh *mesh) : mesh(mesh)
    {
        double previous, next;
        if (depends_on_time(mesh)) mesh->get_time(mesh, &time, &previous, &next);
    }
    ~SavedTime() { restore(); }
    SavedTime(const SavedTime &) = delete;
    SavedTime &operator=(const SavedTime &) = delete;

    void change(double other) const
    {
        if (depends_on_time(mesh)) mesh->set_time(mesh, other);
    }
    void restore() const { change(time); }

private:
    Mesh *mesh;
    double time = 0;
};

template <class Element> class Particle
{
public:
    // The element contains the position. Both are the caller's, and follow the particle: when it
    // leaves the mesh the element becomes NULL, and the position stays the last one inside.
    Particle(Element *&element, double *position, const GENMESH_FDATA *velocity)
        : element(element), position(position), mesh(element->mesh), field(velocity)
    {
    }

    // Begins a step in the field as it is, or as it is at a time.
    void begin_step()
    {
        element->descr->world_to_coord(element, position, coord);
        velocity = velocity_here();
    }
    void begin_step(double at)
    {
        time = at;
        set_time(0);
        begin_step();
    }

    // The length that the scheme proposes. The adaptive one compares a step of first order with one
    // of second order, and has none when one of them leaves the mesh.
    std::optional<double> step_length(int scheme, double nominal, double tolerance)
    {
        if (scheme != G_SCHEME_ADAPTIVE) return nominal;
        const std::optional<Vec3> better = second_order(nominal);
        set_time(0);
        if (!better) return std::nullopt;
        const double error = length(*better - first_order(nominal));
        const double factor = error > 0 ? std::sqrt(0.5 * std::max(tolerance, 0.0) / error) : 10;
        return nominal * std::clamp(factor, 0.1, 10.0);
    }

    // False when the step leaves the mesh.
    bool step(int scheme, double dt)
    {
        const std::optional<Vec3> end =
            scheme == G_SCHEME_FIRST ? located(first_order(dt)) : second_order(dt);
        if (end) end->copy_to(position);
        return end.has_value();
    }

private:
    Vec3 first_order(double dt) const { return dt * velocity + position; }

    std::optional<Vec3> second_order(double dt)
    {
        const std::optional<Vec3> ahead = located(first_order(dt));
        if (!ahead) return std::nullopt;
        set_time(dt);
        if (time && !located(*ahead)) return std::nullopt; // the mesh may have moved on
        return located(dt / 2 * (velocity + velocity_here()) + position);
    }

    std::optional<Vec3> located(Vec3 point)
    {
        if (std::isfinite(point[0] + point[1] + point[2]))
            send(mesh, "search", point.v, &coord[0], &element);
        else
            release_chain(std::exchange(element, nullptr));
        return element ? std::optional(point) : std::nullopt;
    }

    Vec3 velocity_here()
    {
        const double *values = field.at(element, coord);
        return {values[0], values[1], dimension_of<Element> == 3 ? values[2] : 0};
    }

    // The records of the elements tell where their corners were before.
    void set_time(double elapsed) const
    {
        if (!time || !mesh->set_time) return;
        mesh->set_time(mesh, *time + elapsed);
        for (Element *each = element; each && mesh->complete_element; each = each->parent)
            complete(each, std::exchange(each->fill_flags, 0));
    }

    Element *&element;
    double *const position;
    MeshOf<Element> *const mesh;
    Evaluator field;
    LocalCoord coord;
    Vec3 velocity;              // at the beginning of the step
    std::optional<double> time; // then
};

} // namespace zl::flow
