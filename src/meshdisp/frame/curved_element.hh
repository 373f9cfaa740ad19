// An element of a flat 2d mesh in its true shape: curved edges, and the regular refinement that
// follows its geometry and a function on it.
#pragma once

#include "mesh/core/walk.hh"
#include "meshdisp/frame/subdivision.hh"

namespace zl::display
{

// Those with more vertices than any buffer holds are left out.
template <class Action> void for_each_element(MESH2D *mesh, int fill_flags, Action &&action)
{
    for_each_macro(mesh, fill_flags, [&](HELEMENT2D *element) {
        const int n = vertex_count(element);
        return n < 1 || n > MESH3D_MAX_VERTEX || goes_on(action, element);
    });
}

// The vertices, with z = 0 in a plane mesh.
inline Corners corners_of(const HELEMENT2D *element, VEC3 *out)
{
    const bool is_plane = element->mesh->dimension_of_world < 3;
    const int n = std::clamp<int>(vertex_count(element), 1, MESH3D_MAX_VERTEX);
    for (int i = 0; i < n; i++) {
        const double *vertex = element->vertex[i];
        Vec3(vertex[0], vertex[1], is_plane ? 0 : vertex[2]).copy_to(out[i]);
    }
    return first(out, n);
}

class CurvedElement
{
    HELEMENT2D *const element;
    VEC3 vertices[MESH3D_MAX_VERTEX];

public:
    explicit CurvedElement(HELEMENT2D *element)
        : element(element), descr(*element->descr), corners(corners_of(element, vertices)),
          dimension(std::min<int>(descr.dimension_of_coord, MESH3D_MAX_VERTEX)),
          is_plane(element->mesh->dimension_of_world < 3),
          is_curved(descr.parametric_degree > 1 && descr.coord_to_world)
    {
    }
    CurvedElement(const CurvedElement &) = delete;

    // The depth of refinement for its geometry and for a function of a degree.
    int depth(int degree = 1) const
    {
        return std::clamp(std::max(descr.parametric_degree, degree) - 1, 0, 5);
    }

    // Draws on from vertex k to the next; when that edge is curved, in several pieces.
    void draw_edge(GRAPHICDEVICE *dev, int k, int pieces) const
    {
        const int next = (k + 1) % int(corners.size());
        for (int i = 1; is_curved && i < pieces; i++) {
            const double *const ends[3] = {descr.coord[k], descr.coord[next], descr.coord[next]};
            LocalCoord local = {};
            mix_coords(Vec3(pieces - i, i, 0) / pieces, ends, dimension, local);
            dev->draw(world(local));
        }
        dev->draw(corners[next]);
    }

    // leaf(Triangle &, coord) for the refined triangles, whose weights belong to the three local
    // coordinates coord. A polygon is first cut into a fan round its centre. `values` are those of
    // the vertices; value_at(local) is asked at the centre, and elsewhere unless is_linear.
    template <class ValueAt, class Leaf>
    void refine(int depth, const double *values, bool is_linear, ValueAt &&value_at,
                Leaf &&leaf) const
    {
        auto refine_triangle = [&](int a, int b, const double *third_coord, const Node &third) {
            const double *const coord[3] = {descr.coord[a], descr.coord[b], third_coord};
            auto correct = [&](Node &node) {
                LocalCoord local = {};
                mix_coords(node.weight, coord, dimension, local);
                if (is_curved) node.point = world(local);
                if (!is_linear) node.value = value_at(&local[0]);
            };
            subdivide({corner_weights[0], corners[a], values[a]},
                      {corner_weights[1], corners[b], values[b]}, third, depth, correct,
                      [&](Triangle &triangle) { leaf(triangle, coord); });
        };
        const int n = int(corners.size());
        if (n == 3)
            return refine_triangle(0, 1, descr.coord[2],
                                   {corner_weights[2], corners[2], values[2]});
        LocalCoord local = {};
        Vec3 mean;
        for (int k = 0; k < n; k++) {
            for (int i = 0; i < dimension; i++) local[i] += descr.coord[k][i] / n;
            mean += Vec3(corners[k]) / n;
        }
        const Node centre = {corner_weights[2], is_curved ? world(local) : mean,
                             value_at(&local[0])};
        for (int k = 0; k < n; k++) refine_triangle((k + n - 1) % n, k, local, centre);
    }

    const ELEMENT2D_DESCRIPTION &descr;
    const Corners corners;
    const int dimension; // of its local coordinates
    const bool is_plane, is_curved;

private:
    Vec3 world(double *local) const
    {
        Vec3 point;
        descr.coord_to_world(element, local, point);
        if (is_plane) point[2] = 0;
        return point;
    }
};

} // namespace zl::display
