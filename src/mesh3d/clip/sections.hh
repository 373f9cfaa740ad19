// The polygons in which a surface meets an element, given the signed distances of its vertices.
// Whatever is known at the vertices can be interpolated at the corners:
//
//     Sections sections;
//     ...
//     sections.for_each(element->descr, element->vertex, distance, [&](Section section) {
//         for (const Crossing &corner : section) draw(corner.point(element->vertex));
//     });
#pragma once

#include "mesh3d/faces.hh"
#include "mesh3d/levels/cell_cut.hh"

namespace zl::display
{

// Where the surface crosses an edge. Every element at the edge finds the very same point.
struct Crossing {
    Crossing() = default;
    Crossing(int negative, int positive, const double *distance)
        : negative(negative), positive(positive),
          t(distance[negative] / (distance[negative] - distance[positive]))
    {
    }

    double mix(double at_negative, double at_positive) const
    {
        return at_negative + (at_positive - at_negative) * t;
    }
    double of(const double *values) const { return mix(values[negative], values[positive]); }
    // `points` is an array of VEC3, or of pointers to them.
    template <class Points> Vec3 point(const Points &points) const
    {
        const Vec3 from = &points[negative][0], to = &points[positive][0];
        return from + (to - from) * t;
    }

    int negative, positive; // vertices
    double t;
};

// It runs anticlockwise when seen from the positive side.
using Section = std::span<const Crossing>;

class Sections
{
public:
    // action(Section) for each polygon. No distance is 0. Where one is no number, there is none.
    template <class Points, class Action>
    void for_each(const ELEMENT3D_DESCRIPTION *type, const Points &points, const double *distance,
                  Action &&action)
    {
        SignPattern pattern = 0;
        for (int i = 0; i < type->number_of_vertices; i++)
            pattern |= SignPattern(distance[i] > 0) << i;
        cuts.of(type).for_each_loop(pattern, [&](Loop loop) {
            const size_t count = loop.size();
            const bool runs_right = is_inside_out(type, points);
            Crossing corners[most_edges];
            for (size_t i = 0; i < count; i++) {
                const CrossedEdge edge = loop[runs_right ? i : count - 1 - i];
                corners[i] = Crossing(edge.negative, edge.positive, distance);
                if (std::isnan(corners[i].t)) return;
            }
            if (count >= 3) action(Section(corners, count));
        });
    }

private:
    CellCuts cuts;
};

// A distance of at least `least`. 0 goes to the side that has the sign of `zero_side`.
inline double off_zero(double distance, double least, int zero_side)
{
    const bool is_positive = distance > 0 || (distance == 0 && zero_side > 0);
    return is_positive ? std::max(distance, least) : std::min(distance, -least);
}

} // namespace zl::display
