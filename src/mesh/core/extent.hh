// Where an element and all its descendants lie.
#pragma once

#include <algorithm>

#include "math/linear/vec3.hh"
#include "mesh/core/elements.hh"

namespace zl
{

// The box of the vertices.
struct Extent {
    template <class Element> explicit Extent(const Element *element)
    {
        for (int i = 0; i < vertex_count(element); i++) include(element->vertex[i]);
    }
    void include(const double *point)
    {
        for (int axis = 0; axis < 3; axis++) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    double size() const { return length(high - low); }

    Vec3 low = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
};

// How far the descendants of an element may stand out of it, where refinement follows a curve. The
// sphere that is made of a single cube rises over its faces by less than a quarter of its size;
// over smaller elements a curve rises with the square of theirs.
template <class Element> double bulge_of(const Element *element)
{
    if (!element->has_children) return 0;
    const Element *macro = element;
    while (macro->parent) macro = macro->parent;
    const double size = Extent(element).size(), whole = Extent(macro).size();
    return whole > 0 ? size * size / whole / 4 : 0;
}

} // namespace zl
