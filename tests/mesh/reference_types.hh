// The element types of the reference meshes: their vertices in the unit square or cube, their
// faces, their children, and how a cell is cut into them.
#pragma once

#include <array>
#include <vector>

#include "math/linear/vec3.hh"
#include "mesh/reference_mesh.hh"

namespace zl::test
{

using Lattice = std::array<int, 3>;

constexpr int most_vertices = 8;

struct ElementType {
    int dimension;
    bool barycentric;
    std::vector<Vec3> corners;
    std::array<int, 3> axes;             // the vertices that lie along x, y and z from the first
    std::vector<std::vector<int>> sides; // in the numbering of world_to_coord

    // A point lies beyond a side when offset + normal . point is negative.
    struct Limit {
        Vec3 normal;
        double offset;
    };
    std::vector<Limit> limits = {};

    // For each child, how its vertices derive from those of the parent.
    std::vector<std::vector<VINH>> children = {};

    // What the descriptions point to.
    std::vector<double *> coord = {};
    std::vector<int> side_lengths = {};
    std::vector<int *> side_vertices = {}, next_sides = {};
};

enum TypeNumber { triangle, quadrilateral, tetrahedron, hexahedron, prism, pyramid, type_count };

const ElementType &element_type(TypeNumber number);

// A macro element within its cell. The cell's side is 2, so that its centre is a lattice point.
struct Piece {
    TypeNumber type;
    std::vector<Lattice> vertices;
};

// The pieces of the cells where i + j is even or odd.
const std::vector<Piece> &pieces_of(Shape shape, bool odd);

// The local coordinates of a point of the unit square or cube, and back.
inline void to_local(const ElementType &type, const Vec3 &point, double *coord)
{
    if (type.barycentric) *coord++ = 1 - point[0] - point[1] - point[2];
    for (int axis = 0; axis < type.dimension; axis++) coord[axis] = point[axis];
}

inline Vec3 from_local(const ElementType &type, const double *coord)
{
    coord += type.barycentric;
    return {coord[0], coord[1], type.dimension == 3 ? coord[2] : 0};
}

} // namespace zl::test
