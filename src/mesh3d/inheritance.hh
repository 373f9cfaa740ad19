// How the vertices of a child take over what has been computed at those of its parent.
#pragma once

#include "mesh/core/elements.hh"

namespace zl::display
{

// An Entry is a double, a Vec3, or anything else that can be added and scaled.
template <class Entry> Entry weighted_sum(const Entry *above, const VINH &from)
{
    Entry sum = {};
    for (int k = 0; k < from.np; k++) sum = sum + above[from.pindex[k]] * from.pweight[k];
    return sum;
}

// Fills own[i] for each vertex of an element that has `vinh`: as a copy if the parent has the same
// vertex, by interpolation if is_smooth(i), and else with exact(i).
template <class Entry, class IsSmooth, class Exact>
void inherit(const HELEMENT3D *element, const Entry *above, Entry *own, IsSmooth &&is_smooth,
             Exact &&exact)
{
    for (int i = 0; i < vertex_count(element); i++) {
        const VINH &from = element->vinh[i];
        if (from.np == 1)
            own[i] = above[from.pindex[0]];
        else
            own[i] = is_smooth(i) ? weighted_sum(above, from) : exact(i);
    }
}

// The vertices of an element at which a function may be interpolated: none if it has no estimates.
class SmoothVertices
{
public:
    SmoothVertices(const GENMESH_FDATA *function, HELEMENT3D *element) : function(function)
    {
        if (function->get_vertex_estimate)
            function->get_vertex_estimate(element, errors, function->function_data);
    }
    bool operator()(int vertex) const
    {
        return function->get_vertex_estimate && errors[vertex] < function->threshold;
    }

private:
    const GENMESH_FDATA *function;
    double errors[MESH3D_MAX_VERTEX];
};

} // namespace zl::display
