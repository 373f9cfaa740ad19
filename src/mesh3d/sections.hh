// The polygons in which a surface meets an element of any type: planes, level surfaces and whatever
// else gives each vertex a signed distance, in any unit. What is known at the vertices can be
// interpolated at the corners:
//
//     Sections sections;
//     ...
//     sections.for_each(element->descr, element->vertex, distance, [&](Section section) {
//         for (const Crossing &corner : section) draw(corner.point(element->vertex));
//     });
//
// Tetrahedra of a triangulation have a faster way of their own, tetrahedron_cut.hh.
#pragma once

#include "mesh3d/cell_cut.hh"
#include "mesh3d/faces.hh"

namespace zl::display
{

enum class Side { below, above };

// How far a point can lie off the plane through it by rounding, in lengths of the plane's normal.
inline double rounding_off_plane(const double *point, const double *normal)
{
    const auto size = [](const double *v) {
        return std::abs(v[0]) + std::abs(v[1]) + std::abs(v[2]);
    };
    return 1e-14 * size(normal) * size(point);
}

// How far a point lies above the plane of the points p with p . normal = distance. The elements at a
// vertex may differ in its rounding. Next to the plane it lies on it for all of them, so that a face
// in the plane belongs to one of its two elements.
inline double height_above_plane(const double *point, const double *normal, double distance)
{
    const double height = dot(normal, point) - distance;
    return std::abs(height) <= rounding_off_plane(point, normal) ? 0 : height;
}

// On which side of the surface the vertices of an element lie; those on it lie on the side `zero`.
struct Signs {
    SignPattern positive = 0, all;

    Signs(const double *distance, int count, Side zero = Side::below) : all((1u << count) - 1)
    {
        for (int i = 0; i < count; i++) {
            const bool is_above = zero == Side::below ? distance[i] > 0 : distance[i] >= 0;
            positive |= SignPattern(is_above) << i;
        }
    }
    bool are_mixed() const { return positive && positive != all; }
};

// Where the surface crosses an edge. That depends on the edge alone, so that every element there
// finds the very same point. It keeps off the vertices: a surface through a vertex gives small
// polygons that still have a normal.
struct Crossing {
    Crossing() = default;
    Crossing(int negative, int positive, const double *distance)
        : negative(negative), positive(positive),
          t(std::clamp(distance[negative] / (distance[negative] - distance[positive]), 1e-9,
                       1 - 1e-9))
    {
    }

    template <class Entry> Entry mix(const Entry &at_negative, const Entry &at_positive) const
    {
        return at_negative + (at_positive - at_negative) * t;
    }
    double of(const double *values) const { return mix(values[negative], values[positive]); }
    // `points` is an array of VEC3, or of pointers to them.
    template <class Points> Vec3 point(const Points &points) const
    {
        return mix(Vec3(&points[negative][0]), Vec3(&points[positive][0]));
    }

    int negative, positive; // vertices
    double t;
};

using Section = std::span<const Crossing>;

class Sections
{
public:
    // The polygons run anticlockwise when seen from the side that they face.
    explicit Sections(Side zero = Side::below, Side faces = Side::above) : zero(zero), faces(faces)
    {
    }

    // action(Section) for each polygon. Where a distance is no number, there is none.
    template <class Points, class Action>
    void for_each(const ELEMENT3D_DESCRIPTION *type, const Points &points, const double *distance,
                  Action &&action)
    {
        const Signs signs(distance, type->number_of_vertices, zero);
        if (!signs.are_mixed()) return;
        const bool turns = is_inside_out(type, points) == (faces == Side::below);
        cuts.of(type).for_each_loop(signs.positive, [&](Loop loop) {
            const size_t count = loop.size();
            Crossing corners[most_edges];
            for (size_t i = 0; i < count; i++) {
                const CrossedEdge edge = loop[turns && i ? count - i : i]; // the apex stays first
                corners[i] = Crossing(edge.negative, edge.positive, distance);
                if (std::isnan(corners[i].t)) return;
            }
            if (count >= 3) action(Section(corners, count));
        });
    }

private:
    const Side zero, faces;
    CellCuts cuts;
};

} // namespace zl::display
