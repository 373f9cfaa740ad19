// Choosing a function of a call-back mesh and evaluating it, whatever its number of components.
//
//     GENMESH_FDATA *chosen = slot_function(mesh, "scalar", "vector", "default");
//     Evaluator function(chosen);
//     for_each_leaf(mesh, FILL_COORD, [&](auto *e) { function.scalar_at_vertex(e, 0); });
#pragma once

#include <cmath>
#include <memory>

#include "mesh/core/elements.hh"

namespace zl
{

// The function of the first of the slots that has one, or NULL. The first slot is made if the mesh
// lacks it, so that the panel offers it.
template <class... Names>
GENMESH_FDATA *slot_function(const void *mesh, const char *own_slot, Names... other_slots)
{
    return send(mesh, "get-function", own_slot, own_slot, other_slots..., nullptr);
}

// Whether nobody has selected a function yet: the slot "default" stands at "zero", as at first.
bool selects_nothing(const GENMESH *mesh);

// The function of the display's own slots, or else of "default". As long as nobody has selected
// one, that is the function that was added last; NULL when there is none.
template <class... Names> GENMESH_FDATA *selected_or_newest(const void *object, Names... own_slots)
{
    const auto *mesh = static_cast<const GENMESH *>(object);
    GENMESH_FDATA *function = nullptr;
    if constexpr (sizeof...(own_slots) > 0) function = slot_function(mesh, own_slots...);
    if (!function) function = selects_nothing(mesh) ? mesh->f_data : slot_function(mesh, "default");
    return function && function->f ? function : nullptr;
}

inline double euclidean_norm(const double *values, int count)
{
    double sum = 0;
    for (int i = 0; i < count; i++) sum += values[i] * values[i];
    return std::sqrt(sum);
}

// ---- the estimates of a function that knows none

template <class Element> void no_vertex_estimate(Element *element, double *values, void *)
{
    std::fill_n(values, vertex_count(element), GENMESH_UNBOUNDED);
}

template <class Element> double no_element_estimate(Element *, void *)
{
    return GENMESH_UNBOUNDED;
}

// Whether a function, which may be NULL, knows its error at the vertices of these elements.
template <class Element> bool knows_vertex_errors(const GENMESH_FDATA *function)
{
    using Function = typename TypesOf<Element>::Function;
    if (!function || !function->get_vertex_estimate) return false;
    return reinterpret_cast<const Function *>(function)->get_vertex_estimate !=
           no_vertex_estimate<Element>;
}

// The same for elements, in place of their descendants.
template <class Element> bool knows_element_errors(const GENMESH_FDATA *function)
{
    using Function = typename TypesOf<Element>::Function;
    if (!function || !function->get_element_estimate) return false;
    return reinterpret_cast<const Function *>(function)->get_element_estimate !=
           no_element_estimate<Element>;
}

// ---- evaluating

// Room for one value of a function. It allocates only for functions of very many components.
class Evaluator
{
public:
    explicit Evaluator(const GENMESH_FDATA *function) : function(function)
    {
        if (dimension() > room_in_place) {
            allocated = std::make_unique<double[]>(dimension());
            values = allocated.get();
        }
        values[0] = values[1] = values[2] = 0;
    }
    Evaluator(const Evaluator &) = delete;
    Evaluator &operator=(const Evaluator &) = delete;

    int dimension() const { return function->dimension_of_value; }

    // The components, valid until the next call. There are at least three: 0 for those missing.
    const double *at_vertex(void *element, int vertex)
    {
        function->f(element, vertex, nullptr, values, function->function_data);
        return values;
    }
    const double *at(void *element, const double *coord)
    {
        function->f(element, -1, const_cast<double *>(coord), values, function->function_data);
        return values;
    }

    // The value of a scalar function, with its sign, and the Euclidean norm of any other.
    double scalar_at_vertex(void *element, int vertex)
    {
        return scalar(at_vertex(element, vertex));
    }
    // The same at the first `count` vertices.
    void scalars_at_vertices(void *element, int count, double *out)
    {
        const GENMESH_FDATA *const own = function; // a local is not read again after each call
        if (own->dimension_of_value == 1)
            for (int i = 0; i < count; i++)
                own->f(element, i, nullptr, &out[i], own->function_data);
        else
            for (int i = 0; i < count; i++) out[i] = scalar_at_vertex(element, i);
    }
    double scalar_at(void *element, const double *coord) { return scalar(at(element, coord)); }
    double scalar(const double *value) const
    {
        return dimension() == 1 ? value[0] : euclidean_norm(value, dimension());
    }

    int degree(void *element) const
    {
        F_EL_INFO info = {1};
        if (function->f_el_info) function->f_el_info(element, &info, function->function_data);
        return info.polynomial_degree;
    }

    struct Bounds {
        double min = -GENMESH_UNBOUNDED, max = GENMESH_UNBOUNDED;
    };
    Bounds bounds(void *element) const
    {
        Bounds bounds;
        if (function->get_bounds)
            function->get_bounds(element, &bounds.min, &bounds.max, function->function_data);
        return bounds;
    }

private:
    static constexpr int room_in_place = 32;
    const GENMESH_FDATA *function;
    double in_place[room_in_place];
    double *values = in_place;
    std::unique_ptr<double[]> allocated;
};

} // namespace zl
