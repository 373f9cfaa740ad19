// Where an element and all its descendants lie.
#pragma once

#include <algorithm>

#include "mesh/core/refined_vertices.hh"
#include "mesh/core/walk.hh"

namespace zl
{

// The box of the vertices.
struct Extent {
    Extent() = default;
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
    // Whether it has another one within it, and such a margin round that.
    bool contains(const Extent &other, const Vec3 &margin) const
    {
        for (int axis = 0; axis < 3; axis++)
            if (other.low[axis] - margin[axis] < low[axis] ||
                other.high[axis] + margin[axis] > high[axis])
                return false;
        return true;
    }

    Vec3 low = {HUGE_VAL, HUGE_VAL, HUGE_VAL}, high = {-HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
};

// How far the descendants of an element may stand out of it, where refinement follows a curve. Over
// the flat faces of the cube or the tetrahedra that a ball is made of, it rises by nearly a quarter
// of their size; and so does it over the elements round its centre, however small.
template <class Element> double bulge_of(const Element *element)
{
    return element->has_children ? Extent(element).size() / 3 : 0;
}

// How far refinement has moved the vertices of a child, along each axis, from where the straight
// parent has them.
template <class Element> Vec3 shift_of(const Element *child)
{
    Vec3 largest;
    for (int i = 0; child->vinh && i < vertex_count(child); i++) {
        if (child->vinh[i].np < 2) continue;
        const Vec3 straight = from_parent(child->parent->vertex, child->vinh[i]);
        for (int axis = 0; axis < 3; axis++)
            largest[axis] =
                std::max(largest[axis], std::abs(child->vertex[i][axis] - straight[axis]));
    }
    return largest;
}

template <class Element> Vec3 shift_of_children(Element *element)
{
    Vec3 largest;
    if (!element->has_children) return largest;
    for_each_child(element, FILL_COORD | FILL_VINH, [&](const Element *child) {
        const Vec3 shift = shift_of(child);
        for (int axis = 0; axis < 3; axis++) largest[axis] = std::max(largest[axis], shift[axis]);
    });
    return largest;
}

// How far the descendants of an element stand out of it, as measured: every refinement brings a
// mesh nearer to its curve, and moves vertices less than the one before.
template <class Element> Vec3 rise_over(Element *element)
{
    if (!element->has_children) return {};
    return element->parent ? shift_of(element) : shift_of_children(element);
}

// Whether refinement follows a curve there. The element's own vertices don't tell: they may stand
// on straight lines through the centre of a ball.
template <class Element> bool is_bent(Element *element)
{
    return length(shift_of_children(element)) > 1e-6 * Extent(element).size();
}

// The same for the refinement behind the one that rise_over measures, which may leave all vertices
// of a wave where they were.
template <class Element> bool is_bent_further_on(Element *element)
{
    if (element->parent) return is_bent(element);
    bool found = false;
    if (element->has_children)
        for_each_child(element, FILL_COORD | FILL_VINH,
                       [&](Element *child) { return !(found = is_bent(child)); });
    return found;
}

// Tells a mesh that follows curves from a straight one, which should not pay for them. Curves may
// be anywhere in a large mesh, so that it looks at every element that it is asked about, and at
// some, ever fewer, one refinement further. Ask only where a bulge would matter.
class Bends
{
public:
    // Whether this element, or one before it, was bent.
    template <class Element> bool seen(Element *element)
    {
        if (found) return true;
        if (length(rise_over(element)) > 1e-6 * Extent(element).size()) return found = true;
        if (asked++ < next) return false;
        next += next / 4 + 1;
        return found = is_bent_further_on(element);
    }

private:
    bool found = false;
    int asked = 0, next = 0;
};

template <class Mesh> bool follows_curves(Mesh *mesh)
{
    Bends bends;
    return mesh->max_level > 0 &&
           !for_each_macro(mesh, FILL_COORD, [&](auto *element) { return !bends.seen(element); });
}

// Whether a display may stop at an element: the function, which may be NULL, is fine enough, and no
// curve is lost.
template <class Element>
bool stands_for_descendants(const GENMESH_FDATA *function, Element *element)
{
    return is_fine_for_function(function, element) &&
           (is_fine_in_geometry(element) || !is_bent(element));
}

} // namespace zl
