// The tables of the reference meshes' element types, made from their corners and faces.
#include "mesh/reference_types.hh"

#include <algorithm>
#include <cmath>
#include <list>

namespace zl::test
{
namespace
{

// The tables are never freed.
template <class Value> Value *kept(std::vector<Value> values)
{
    static auto &all = *new std::list<std::vector<Value>>;
    return all.emplace_back(std::move(values)).data();
}

Vec3 middle(const Vec3 &a, const Vec3 &b)
{
    return (a + b) / 2;
}

// The weight of a corner in the interpolation at a point.
double shape_function(TypeNumber number, const Vec3 &corner, const Vec3 &point)
{
    const int simplex_axes = number == tetrahedron                   ? 3
                             : number == triangle || number == prism ? 2
                                                                     : 0;
    double weight = 1;
    for (int axis = 0; axis < simplex_axes; axis++) weight -= point[axis];
    for (int axis = 0; axis < simplex_axes; axis++)
        if (corner[axis] == 1) weight = point[axis];
    for (int axis = simplex_axes; axis < 3; axis++)
        weight *= corner[axis] == 1 ? point[axis] : 1 - point[axis];
    return weight;
}

std::vector<std::vector<Vec3>> children_of(TypeNumber number, const std::vector<Vec3> &corners)
{
    std::vector<std::vector<Vec3>> children;
    if (number == pyramid) return children;
    for (const Vec3 &fixed : corners) {
        auto &child = children.emplace_back();
        for (const Vec3 &corner : corners) child.push_back(middle(fixed, corner));
    }
    const auto m = [&](int a, int b) { return middle(corners[a], corners[b]); };
    if (number == triangle) children.push_back({m(1, 2), m(2, 0), m(0, 1)});
    if (number == prism) {
        const Vec3 a = m(1, 5), b = m(2, 3), c = m(0, 4);
        children.push_back({m(1, 2), m(2, 0), m(0, 1), a, b, c});
        children.push_back({a, b, c, m(4, 5), m(5, 3), m(3, 4)});
    }
    if (number == tetrahedron) {
        const Vec3 ring[] = {m(0, 1), m(0, 3), m(2, 3), m(1, 2)};
        for (int i = 0; i < 4; i++) {
            std::vector<Vec3> child = {m(0, 2), m(1, 3), ring[i], ring[(i + 1) % 4]};
            const auto edge = [&](int k) { return child[k] - child[0]; };
            if (dot(cross(edge(1), edge(2)), edge(3)) < 0) std::swap(child[2], child[3]);
            children.push_back(child);
        }
    }
    return children;
}

VINH derivation(TypeNumber number, const std::vector<Vec3> &corners, const Vec3 &point)
{
    std::vector<int> parents;
    std::vector<double> weights;
    for (size_t i = 0; i < corners.size(); i++)
        if (const double weight = shape_function(number, corners[i], point); weight > 0) {
            parents.push_back(i);
            weights.push_back(weight);
        }
    return {int(parents.size()), kept(parents), kept(weights)};
}

// For each edge of a face, the face that has it the other way round.
std::vector<int> faces_beyond(const ElementType &type, const std::vector<int> &face)
{
    std::vector<int> beyond(face.size());
    for (size_t j = 0; j < face.size(); j++)
        for (size_t other = 0; other < type.sides.size(); other++) {
            const std::vector<int> &side = type.sides[other];
            for (size_t k = 0; k < side.size(); k++)
                if (side[k] == face[(j + 1) % face.size()] &&
                    side[(k + 1) % side.size()] == face[j])
                    beyond[j] = other;
        }
    return beyond;
}

ElementType completed(TypeNumber number, ElementType type)
{
    for (const Vec3 &corner : type.corners) {
        type.coord.push_back(kept(std::vector<double>(4)));
        to_local(type, corner, type.coord.back());
    }
    for (const std::vector<int> &side : type.sides) {
        const Vec3 &first = type.corners[side[0]];
        const Vec3 edge = type.corners[side[1]] - first;
        const Vec3 inwards =
            cross(type.dimension == 2 ? Vec3{0, 0, 1} : type.corners[side[2]] - first, edge);
        type.limits.push_back({inwards, -dot(inwards, first)});
        type.side_lengths.push_back(side.size());
        type.side_vertices.push_back(kept(side));
        type.next_sides.push_back(kept(faces_beyond(type, side)));
    }
    for (const auto &child : children_of(number, type.corners)) {
        auto &vertices = type.children.emplace_back();
        for (const Vec3 &point : child) vertices.push_back(derivation(number, type.corners, point));
    }
    return type;
}

std::vector<ElementType> make_types()
{
    const Vec3 o = {0, 0, 0}, x = {1, 0, 0}, y = {0, 1, 0}, z = {0, 0, 1}, xy = {1, 1, 0};
    const Vec3 xz = {1, 0, 1}, yz = {0, 1, 1}, xyz = {1, 1, 1};
    std::vector<ElementType> types = {
        {2, true, {o, x, y}, {1, 2, 0}, {{1, 2}, {2, 0}, {0, 1}}},
        {2, false, {o, x, xy, y}, {1, 3, 0}, {{0, 1}, {1, 2}, {2, 3}, {3, 0}}},
        {3, true, {o, x, y, z}, {1, 2, 3}, {{1, 2, 3}, {2, 0, 3}, {0, 1, 3}, {2, 1, 0}}},
        {3,
         false,
         {o, x, xy, y, z, xz, xyz, yz},
         {1, 3, 4},
         {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}}},
        {3,
         false,
         {o, x, y, z, xz, yz},
         {1, 2, 3},
         {{0, 2, 1}, {3, 4, 5}, {0, 1, 4, 3}, {1, 2, 5, 4}, {2, 0, 3, 5}}},
        {3,
         false,
         {o, x, xy, y, z},
         {1, 3, 4},
         {{0, 3, 2, 1}, {0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}}}};
    for (int number = 0; number < type_count; number++)
        types[number] = completed(TypeNumber(number), types[number]);
    return types;
}

std::vector<Piece> make_pieces(Shape shape)
{
    const Lattice c[] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0},
                         {0, 0, 2}, {2, 0, 2}, {2, 2, 2}, {0, 2, 2}};
    const auto piece = [&](TypeNumber type, std::vector<int> corners) {
        Piece made = {type, {}};
        for (int corner : corners) made.vertices.push_back(c[corner]);
        return made;
    };
    if (shape == triangles) return {piece(triangle, {0, 1, 2}), piece(triangle, {0, 2, 3})};
    if (shape == quadrilaterals) return {piece(quadrilateral, {0, 1, 2, 3})};
    if (shape == hexahedra) return {piece(hexahedron, {0, 1, 2, 3, 4, 5, 6, 7})};
    if (shape == prisms)
        return {piece(prism, {0, 1, 2, 4, 5, 6}), piece(prism, {0, 2, 3, 4, 6, 7})};
    std::vector<Piece> pieces;
    if (shape == tetrahedra) {
        const int ring[] = {1, 2, 3, 7, 4, 5}; // round the diagonal
        for (int i = 0; i < 6; i++)
            pieces.push_back(piece(tetrahedron, {0, ring[i], ring[(i + 1) % 6], 6}));
    } else {
        for (const std::vector<int> &face : element_type(hexahedron).sides) {
            pieces.push_back(piece(pyramid, {face.rbegin(), face.rend()}));
            pieces.back().vertices.push_back({1, 1, 1});
        }
    }
    return pieces;
}

} // namespace

const ElementType &element_type(TypeNumber number)
{
    static const std::vector<ElementType> types = make_types();
    return types[number];
}

const std::vector<Piece> &pieces_of(Shape shape, bool odd)
{
    if (shape == mixed_2d) shape = odd ? triangles : quadrilaterals;
    if (shape == mixed_3d) shape = odd ? prisms : hexahedra;
    static std::vector<Piece> made[mixed_3d];
    if (made[shape].empty()) made[shape] = make_pieces(shape);
    return made[shape];
}

} // namespace zl::test
