// The regular refinement of a triangle, for curved elements and functions of higher degree. Nothing
// here knows a mesh or a device.
#pragma once

#include <algorithm>

#include "meshdisp/frame/polygons.hh"
#include "zolpa/mesh/element.h"

namespace zl::display
{

struct Node {
    Vec3 weight; // of the corners of the triangle that the refinement began with
    Vec3 point;
    double value = 0;
};

// The corners of a triangle as the drawing functions take them.
struct Triangle {
    Triangle(const Node &a, const Node &b, const Node &c)
    {
        for (int i = 0; const Node *node : {&a, &b, &c}) {
            node->weight.copy_to(weight[i]);
            node->point.copy_to(point[i]);
            value[i++] = node->value;
        }
    }
    // Moves the corners onto the graph of the values.
    void lift(double height)
    {
        for (int i = 0; i < 3; i++) point[i][2] = value[i] * height;
    }

    VEC3 weight[3], point[3];
    double value[3];
};

constexpr Vec3 corner_weights[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

// The local coordinates of a node, from those of the three corners.
inline void mix_coords(const Vec3 &weight, const double *const corner[3], int dimension,
                       double *out)
{
    for (int i = 0; i < std::min<int>(dimension, MESH3D_MAX_VERTEX); i++)
        out[i] = weight[0] * corner[0][i] + weight[1] * corner[1][i] + weight[2] * corner[2][i];
}

// leaf(Triangle &) for each of 4^depth triangles, which all run round like the first. A new node
// begins as the mean of two others, and then goes to correct(Node &).
template <class Correct, class Leaf>
void subdivide(const Node &a, const Node &b, const Node &c, int depth, Correct &&correct,
               Leaf &&leaf)
{
    if (depth <= 0) {
        Triangle triangle(a, b, c);
        return leaf(triangle);
    }
    auto between = [&](const Node &p, const Node &q) {
        Node middle = {(p.weight + q.weight) * 0.5, (p.point + q.point) * 0.5,
                       (p.value + q.value) * 0.5};
        correct(middle);
        return middle;
    };
    const Node bc = between(b, c), ca = between(c, a), ab = between(a, b);
    subdivide(a, ab, ca, depth - 1, correct, leaf);
    subdivide(b, bc, ab, depth - 1, correct, leaf);
    subdivide(c, ca, bc, depth - 1, correct, leaf);
    subdivide(bc, ca, ab, depth - 1, correct, leaf);
}

// A ruler can ask for more triangles than could ever be drawn. Refinement ends where there are more
// of them than pixels, but never before the depth 2.
inline int affordable_depth(int wanted, long elements)
{
    constexpr long enough_triangles = 1 << 22;
    int depth = 2;
    while (depth < wanted && std::max(elements, 1L) << 2 * (depth + 1) <= enough_triangles) depth++;
    return std::min(depth, wanted);
}

} // namespace zl::display
