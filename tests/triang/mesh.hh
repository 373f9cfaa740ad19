// Small meshes, and what is compared about them.
#pragma once

#include <algorithm>
#include <initializer_list>

#include "kernel/class.hh"
#include "zolpa/triang.h"

namespace zl::test
{

struct Corner {
    double x, y, z;
};

using Corners = std::initializer_list<Corner>;
using Elements = std::initializer_list<std::initializer_list<int>>;

template <class Mesh>
Mesh *make_mesh(CLASS *isa, const char *name, const Corners &points, const Elements &elements)
{
    Mesh *mesh = send(isa, "new-instance", name);
    send(mesh, "list-alloc", points.size(), elements.size());
    for (const Corner &p : points) {
        const int i = mesh->number_of_points++;
        mesh->x[i] = p.x;
        mesh->y[i] = p.y;
        mesh->z[i] = p.z;
    }
    for (const auto &element : elements)
        std::copy(element.begin(), element.end(), mesh->vertex[mesh->number_of_elements++]);
    return mesh;
}

inline TRIANG2D *make_surface(const Corners &points, const Elements &triangles)
{
    return make_mesh<TRIANG2D>(Triang2d, "surface", points, triangles);
}

// The unit square, of the triangles 0-1-2 and 1-3-2.
inline TRIANG2D *make_square()
{
    TRIANG2D *square = make_mesh<TRIANG2D>(
        Triang2d, "square", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}}, {{0, 1, 2}, {1, 3, 2}});
    square->neighbour[0][0] = 1;
    square->neighbour[1][1] = 0;
    return square;
}

inline bool same_array(const double *a, const double *b, int number)
{
    return !a == !b && (!a || std::equal(a, a + number, b));
}
template <class Element> bool same_array(const Element *a, const Element *b, int number)
{
    return !a == !b && (!a || std::equal(a[0], a[number], b[0]));
}

// Whether two meshes have the same points, elements and neighbours.
template <class Mesh> bool same(const Mesh *a, const Mesh *b)
{
    const int points = a->number_of_points, elements = a->number_of_elements;
    return points == b->number_of_points && elements == b->number_of_elements &&
           same_array(a->x, b->x, points) && same_array(a->y, b->y, points) &&
           same_array(a->z, b->z, points) && same_array(a->vertex, b->vertex, elements) &&
           same_array(a->neighbour, b->neighbour, elements);
}

} // namespace zl::test
