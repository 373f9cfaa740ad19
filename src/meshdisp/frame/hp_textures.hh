// Shows a polynomial of degree 1 to 4 with its true curves inside a triangle. Each triangle gets a
// texture of its own, whose texels are the colour bar's classes of the interpolant.
//
//     static HpTextures hp; // one for each family of displays
//     static ControlPanel panel("...", {hp.box(), hp.degree_ruler(), hp.texel_ruler()});
//     ...
//     const ValuePainter painter(frame, lit, &hp);
//     if (painter.is_hp)
//         hp.draw_polygon(corners, local_coords, dimension, [&](const double *coord) { ... });
#pragma once

#include <array>
#include <vector>

#include "meshdisp/frame/frame.hh"
#include "meshdisp/frame/polygons.hh"
#include "zolpa/mesh/element.h"

namespace zl::display
{

// The factor of the Lagrange basis of a degree that belongs to one barycentric coordinate t: it is
// 0 at t = 0, 1 / degree, ... below k / degree, and 1 there.
double lagrange_factor(int degree, int k, double t);

// The basis function of the node (k / degree, j / degree) of the reference triangle.
double fe_func(int degree, int k, int j, double x, double y);

// A function at the nodes of a triangle: value[a][b] lies a / degree of the way from corner 0 to
// corner 1, and b / degree of the way to corner 2.
struct NodeValues {
    static constexpr int highest_degree = 4;
    int degree;
    double value[highest_degree + 1][highest_degree + 1];
};

// value_at(local coordinates) at the nodes of the triangle whose corners have these.
template <class ValueAt>
NodeValues sample_nodes(int degree, std::array<const double *, 3> coord, int dimension,
                        ValueAt &&value_at)
{
    NodeValues nodes = {degree, {}};
    double local[MESH3D_MAX_VERTEX] = {};
    for (int a = 0; a <= degree; a++)
        for (int b = 0; a + b <= degree; b++) {
            for (int i = 0; i < std::min<int>(dimension, MESH3D_MAX_VERTEX); i++)
                local[i] =
                    ((degree - a - b) * coord[0][i] + a * coord[1][i] + b * coord[2][i]) / degree;
            nodes.value[a][b] = value_at(&local[0]);
        }
    return nodes;
}

class HpTextures
{
public:
    // ---- the settings and their controls, which are shown in texture mode

    int hp_mode = 0;
    int p_deg = 1;
    double tex_per_pix = 0.1;

    Control box(double width = 0.25);
    Control degree_ruler();
    Control texel_ruler();
    bool is_on(const Frame &frame) const { return hp_mode && in_texture_mode(frame); }
    int degree() const { return std::clamp(p_deg, 1, NodeValues::highest_degree); }

    // ---- drawing

    // Once in every frame, which has a colour bar; a ValuePainter does it. Answers is_on. When
    // that is false, the sampled basis is given up.
    bool start(const Frame &frame, bool lit);

    // The normal counts when the texture is lit.
    void draw_triangle(Corners corners, const NodeValues &nodes, const Vec3 &normal);

    // A polygon as a fan round corner 0, in the degree of the ruler. coord[i] are the local
    // coordinates of corner i, and value_at gets others of that kind.
    template <class Coords, class ValueAt>
    void draw_polygon(Corners corners, const Coords &coord, int dimension, ValueAt &&value_at)
    {
        draw_fan(corners, [&](size_t k) {
            return sample_nodes(degree(), {coord[0], coord[k], coord[k + 1]}, dimension, value_at);
        });
    }

    // The same with nodes_of(k), the NodeValues of the triangle with the corners 0, k and k + 1.
    template <class NodesOf> void draw_fan(Corners corners, NodesOf &&nodes_of)
    {
        for (size_t k = 1; k + 1 < corners.size(); k++) {
            VEC3 triangle[3];
            for (int i = 0; i < 3; i++) std::copy_n(corners[i ? k + i - 1 : 0], 3, triangle[i]);
            if (calc_text_size(triangle)) draw_triangle(triangle, nodes_of(k), normal_of(corners));
        }
    }

    // The level L of a triangle that needs 2^L texels along a side; 0 when it is out of sight.
    int calc_text_size(Corners triangle) const;

private:
    static constexpr int first_level = 5, finest_level = 8;

    void extend(int wanted_degree, int wanted_level);
    void remove();
    void update_colors();
    void fill_texels(const NodeValues &nodes, int level);

    // lagrange_factor(degree, k, m / (n - 1)) at [degree][level][k * n + m], where n = 2^level.
    std::vector<double> factors[NodeValues::highest_degree + 1][finest_level + 1];
    int sampled_degree = 0, sampled_level = 0;
    std::array<std::array<double, 4>, 256> color_list = {};
    std::vector<unsigned char> texels;

    // Of the frame.
    GRAPHICDEVICE *dev = nullptr;
    const COLORBAR *bar = nullptr;
    bool is_lit = false;
    int resolution[2] = {};
    MATRIX44 matrix_pvm = {};
};

} // namespace zl::display
