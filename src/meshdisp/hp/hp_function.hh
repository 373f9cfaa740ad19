// The function of an HPMesh2d as displays use it: the degrees that its estimates call for, and the
// subsampling of the elements that have no children.
#pragma once

#include <optional>

#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "meshdisp/frame/hp_textures.hh"
#include "meshdisp/frame/subdivision.hh"

namespace zl::display
{

// Whether it has no children at any level of interest.
bool is_leaf(HELEMENT2D *element);

class HpFunction
{
public:
    // Leaves are to be subsampled `depth` times.
    HpFunction(const GENMESH2D *mesh, const GENMESH_FDATA *f_data, int depth = 0);

    // ---- degrees

    // The function's own degree on the element, from 1 up to a limit.
    int capped_degree(HELEMENT2D *element, int limit) const;
    // The lowest degree, up to `cap`, whose estimate does not exceed the threshold. There is none
    // without an estimate.
    std::optional<int> element_degree(HELEMENT2D *element, int cap) const;
    std::optional<int> edge_degree(HELEMENT2D *element, int edge, int cap) const;

    // For the texture of the triangle with the vertices 0, k and k + 1, which have these values.
    // Along an edge the degree is that of the edge, so that neighbours meet without a jump.
    NodeValues nodes(HELEMENT2D *element, int k, const double *values, int highest_degree);

    // ---- subsampling

    bool subsamples(HELEMENT2D *element) const { return depth > 0 && is_leaf(element); }

    // leaf(Triangle &) for the refined fan of triangles round vertex 0.
    template <class Leaf>
    void subsample(HELEMENT2D *element, Corners corners, const double *values, Leaf &&leaf)
    {
        for (int k = 1; k + 1 < int(corners.size()); k++) {
            const FanTriangle fan(element, k);
            bool is_linear[3];
            Node node[3];
            for (int i = 0; i < 3; i++) {
                is_linear[i] = fan.edge[i] >= 0 && is_linear_along(element, fan.edge[i]);
                node[i] = {corner_weights[i], corners[fan.vertex[i]], values[fan.vertex[i]]};
            }
            auto correct = [&](Node &middle) {
                for (int i = 0; i < 3; i++)
                    if (is_linear[i] && middle.weight[i] == 0) return;
                middle.value = value_at(element, fan, middle);
            };
            subdivide(node[0], node[1], node[2], depth, correct, leaf);
        }
    }

    const F_HPDATA2D &data;

private:
    struct FanTriangle {
        FanTriangle(const HELEMENT2D *element, int k);
        int vertex[3];
        int edge[3]; // the element's edge opposite each corner; -1 for a diagonal
        const double *coord[3];
    };

    bool is_linear_along(HELEMENT2D *element, int edge) const;
    double value_at(HELEMENT2D *element, const FanTriangle &fan, const Node &node);
    void lower_edge_degree(HELEMENT2D *element, const FanTriangle &fan, int side,
                           NodeValues &nodes);

    Evaluator function;
    const int depth;
};

} // namespace zl::display
