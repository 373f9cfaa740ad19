// Small meshes, and what is compared about them.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>

#include "kernel/objects/class.hh"
#include "zolpa/triang/triang.h"

namespace zl::test
{

struct Corner {
    double x, y, z;
};

using Corners = std::initializer_list<Corner>;
using Elements = std::initializer_list<std::initializer_list<int>>;

// The object must have the room.
void add_points(auto *t, const Corners &points)
{
    for (const Corner &p : points) {
        const int i = t->number_of_points++;
        t->x[i] = p.x;
        t->y[i] = p.y;
        t->z[i] = p.z;
    }
}

inline TRIANG1D *make_line(const Corners &points)
{
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    send(line, "list-alloc", points.size());
    add_points(line, points);
    return line;
}

template <class Mesh>
Mesh *make_mesh(CLASS *isa, const char *name, const Corners &points, const Elements &elements)
{
    Mesh *mesh = send(isa, "new-instance", name);
    send(mesh, "list-alloc", points.size(), elements.size());
    add_points(mesh, points);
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

// A closed surface, whose normals point outwards.
inline TRIANG2D *make_torus(int around, int across)
{
    TRIANG2D *torus = send(Triang2d, "new-instance", "torus");
    send(torus, "list-alloc", around * across, 2 * around * across);
    const double turn = 2 * std::numbers::pi;
    for (int i = 0; i < around; i++)
        for (int j = 0; j < across; j++) {
            const double u = turn * i / around, v = turn * j / across;
            const int p = torus->number_of_points++;
            torus->x[p] = (3 + std::cos(v)) * std::cos(u);
            torus->y[p] = (3 + std::cos(v)) * std::sin(u);
            torus->z[p] = std::sin(v);
            auto at = [=](int i, int j) { return i % around * across + j % across; };
            const INT3 lower = {at(i, j), at(i + 1, j), at(i, j + 1)};
            const INT3 upper = {at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)};
            std::copy_n(lower, 3, torus->vertex[torus->number_of_elements++]);
            std::copy_n(upper, 3, torus->vertex[torus->number_of_elements++]);
        }
    return torus;
}

// The unit cube, of count^3 small ones with 6 tetrahedra each.
inline TRIANG3D *make_cube(int count)
{
    TRIANG3D *cube = send(Triang3d, "new-instance", "cube");
    const int side = count + 1;
    send(cube, "list-alloc", side * side * side, 6 * count * count * count);
    for (int p = 0; p < side * side * side; p++) {
        cube->x[p] = double(p % side) / count;
        cube->y[p] = double(p / side % side) / count;
        cube->z[p] = double(p / side / side) / count;
    }
    cube->number_of_points = side * side * side;
    const int steps[] = {1, side, side * side};
    int order[] = {0, 1, 2};
    do { // from the lowest corner to the highest, along the axes in each order
        for (int p = 0; p < cube->number_of_points; p++) {
            if (p % side == count || p / side % side == count || p / side / side == count) continue;
            int *corner = cube->vertex[cube->number_of_elements++];
            corner[0] = p;
            for (int k = 0; k < 3; k++) corner[k + 1] = corner[k] + steps[order[k]];
        }
    } while (std::next_permutation(order, order + 3));
    return cube;
}

inline bool same_array(const double *a, const double *b, int number)
{
    return !a == !b && (!a || std::equal(a, a + number, b));
}
template <class Element> bool same_array(const Element *a, const Element *b, int number)
{
    return !a == !b && (!a || std::equal(a[0], a[number], b[0]));
}

// Whether two polygons have the same points, two meshes also the same elements and neighbours.
inline bool same(const TRIANG1D *a, const TRIANG1D *b)
{
    const int number = a->number_of_points;
    return number == b->number_of_points && same_array(a->x, b->x, number) &&
           same_array(a->y, b->y, number) && same_array(a->z, b->z, number);
}
template <class Mesh> bool same(const Mesh *a, const Mesh *b)
{
    const int number = a->number_of_elements;
    return same(reinterpret_cast<const TRIANG1D *>(a), reinterpret_cast<const TRIANG1D *>(b)) &&
           number == b->number_of_elements && same_array(a->vertex, b->vertex, number) &&
           same_array(a->neighbour, b->neighbour, number);
}

} // namespace zl::test
