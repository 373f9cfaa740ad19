// The rule for the vertices that refinement has made, which all displays follow: a vertex stands
// where the client says, and has the value there that the function has. It is interpolated from the
// parent's vertices only where the display may have stopped at a coarser neighbour: that one is
// drawn straight between its own vertices, and a crack would open beside it.
//
//     const RefinedVertices refined(criteria, element, context, above);
//     for (int i = 0; i < vertex_count(element); i++) {
//         const Inherited from = refined[i];
//         value[i] = from.value ? from_parent(above->value, element->vinh[i]) : evaluate(i);
//     }
#pragma once

#include "math/linear/vec3.hh"
#include "mesh/core/descent.hh"
#include "mesh/core/genmesh.hh"

namespace zl
{

// `above` has an entry for each vertex of the parent: a number, a point or a pointer to one, or
// anything else that can be added and scaled.
template <class Entries> auto from_parent(const Entries &above, const VINH &from)
{
    using Given = std::decay_t<decltype(above[0])>;
    using Entry = std::conditional_t<std::is_pointer_v<Given>, Vec3, Given>;
    if (from.np == 1) return Entry(above[from.pindex[0]]);
    Entry sum = {};
    for (int k = 0; k < from.np; k++) sum = sum + Entry(above[from.pindex[k]]) * from.pweight[k];
    return sum;
}

// What is taken from the parent, and not from the client.
struct Inherited {
    bool place = false;
    bool value = false; // the components of the function's value
    bool look = false;  // what is made of the value: a length, a colour
};

// It is made for each element that a display enters, and all of it is inlined: compilers return
// three bools in a slow way, and whole pictures took a third longer.
template <class Element> class RefinedVertices
{
public:
    // `criteria` are those by which the display stops at an element (descent.hh). `above` is what
    // it knows of the parent's vertices, NULL for a macro element.
    [[gnu::always_inline]] RefinedVertices(int criteria, Element *element,
                                           const GENMESH_GENERAL &context, const void *above)
        : criteria(criteria), element(element), function(context.f_data),
          has_parent(above && element->vinh), runs_on(!function || function->continuous_data)
    {
        if (!has_parent) return;
        knows_geometry = knows_vertex_errors(element);
        if (knows_geometry) element->mesh->get_geometry_vertex_estimate(element, geometry_errors);
        knows_function = knows_vertex_errors<Element>(function);
        if (knows_function)
            function->get_vertex_estimate(element, function_errors, function->function_data);
        if (criteria & by_lens && context.lens) lens = lens_for(context.lens, element);
        if (lens) lens->vertex_estimates(element, lens_sizes, lens->estimates);
        may_stop = (lens || !(criteria & by_lens)) && can_be_fine(criteria, element, context);
        interpolates = may_stop || knows_geometry || knows_function;
    }

    [[gnu::always_inline]] Inherited operator[](int i) const
    {
        if (!has_parent) return {};
        if (element->vinh[i].np == 1) return {true, runs_on, runs_on};
        if (!interpolates) return {};
        const bool suits_lens = !lens || is_outside_lens(i);
        const bool meets_coarser = may_stop && suits_lens &&
                                   (is_smooth(i) || !(criteria & by_function)) &&
                                   (is_straight(i) || !(criteria & by_geometry));
        // An estimate of 0 says that the client means the interpolated place.
        return {meets_coarser || (knows_geometry && geometry_errors[i] == 0),
                runs_on && is_smooth(i) && suits_lens, runs_on && meets_coarser};
    }

    // Whether any vertex can be shown elsewhere than the client has it.
    bool can_move() const { return may_stop || knows_geometry; }

private:
    Vec3 interpolated_place(int i) const
    {
        return from_parent(element->parent->vertex, element->vinh[i]);
    }
    bool is_smooth(int i) const
    {
        return knows_function && function_errors[i] < function->threshold;
    }
    bool is_straight(int i) const
    {
        const double error = knows_geometry
                                 ? geometry_errors[i]
                                 : length(interpolated_place(i) - Vec3(element->vertex[i]));
        return error < element->mesh->threshold;
    }
    bool is_outside_lens(int i) const
    {
        LENS *shared = reinterpret_cast<LENS *>(lens);
        return lens->vertex_threshold(interpolated_place(i), shared) > lens_sizes[i];
    }

    const int criteria;
    Element *const element;
    const GENMESH_FDATA *const function;
    typename TypesOf<Element>::MeshLens *lens = nullptr;
    const bool has_parent;
    const bool runs_on; // the function, from one element to the next
    bool knows_geometry = false, knows_function = false;
    bool may_stop = false;     // the display, at any element
    bool interpolates = false; // whether anything but common vertices can be inherited
    double geometry_errors[MESH3D_MAX_VERTEX], function_errors[MESH3D_MAX_VERTEX],
        lens_sizes[MESH3D_MAX_VERTEX];
};

} // namespace zl
