// The adaptive triangles of a section.
#include "mesh3d/clip/section_refinement.hh"

#include <algorithm>

#include "mesh3d/cell_cut.hh"

namespace zl::display
{

SectionRefinement::SectionRefinement(const F_HDATA3D *function, CLIPM_SECTION &section,
                                     CLIPM_CALLBACK callback)
    : section(section), callback(callback), f(reinterpret_cast<const GENMESH_FDATA *>(function)),
      tolerance(function->hp_threshold), max_depth(std::clamp(function->hp_max_level, 0, 8)),
      dimension(section.dimension_of_value), row_length(3 + MESH3D_MAX_VERTEX + 2 * dimension),
      nodes(max_depth ? (3 * max_depth + most_edges) * row_length : 0)
{
}

void SectionRefinement::refine(const bool *is_settled)
{
    const int n = section.count;
    coord_count = section.element->descr->dimension_of_coord;
    const auto corner = [&](int i) { return node(3 * max_depth + i); };
    for (int i = 0; i < n; i++) {
        std::copy_n(section.points[i], 3, corner(i));
        std::copy_n(section.coords + i * coord_count, coord_count, coord(corner(i)));
        if (is_settled[i])
            std::copy_n(section.values + i * dimension, dimension, exact(corner(i)));
        else
            evaluate(corner(i));
        std::copy_n(exact(corner(i)), dimension, shown(corner(i)));
    }
    const auto is_linear = [&](int a, int b) { return is_settled[a] || is_settled[b]; };
    for (int k = 1; k + 1 < n; k++)
        recursive_draw(
            corner(0), corner(k), corner(k + 1),
            {is_linear(k, k + 1), k + 2 == n && is_linear(k + 1, 0), k == 1 && is_linear(0, 1)}, 0);
}

void SectionRefinement::evaluate(Node node)
{
    std::copy_n(f.at(section.element, coord(node)), dimension, exact(node));
}

// Makes the node in the middle of an edge, and answers whether the edge counts as linear. Its
// values stay interpolated then, so that it fits a neighbour that is not split.
bool SectionRefinement::bisect(Node a, Node b, bool is_linear, Node middle)
{
    for (size_t i = 0; i < row_length; i++) middle[i] = (a[i] + b[i]) / 2;
    evaluate(middle);
    double deviation = 0;
    for (int i = 0; i < dimension; i++)
        deviation += std::abs((exact(a)[i] + exact(b)[i]) / 2 - exact(middle)[i]);
    if (is_linear || deviation < tolerance || std::isnan(deviation)) return true;
    std::copy_n(exact(middle), dimension, shown(middle));
    return false;
}

void SectionRefinement::recursive_draw(Node a, Node b, Node c, Edges edges, int depth)
{
    auto &[bc_linear, ca_linear, ab_linear] = edges.is_linear;
    if (depth == max_depth || (bc_linear && ca_linear && ab_linear)) return draw(a, b, c);
    const Node bc = node(3 * depth), ca = node(3 * depth + 1), ab = node(3 * depth + 2);
    bc_linear = bisect(b, c, bc_linear, bc);
    ca_linear = bisect(c, a, ca_linear, ca);
    ab_linear = bisect(a, b, ab_linear, ab);
    if (bc_linear && ca_linear && ab_linear) return draw(a, b, c);
    recursive_draw(bc, ca, ab, {false, false, false}, depth + 1);
    recursive_draw(a, ab, ca, {false, ca_linear, ab_linear}, depth + 1);
    recursive_draw(ab, b, bc, {bc_linear, false, ab_linear}, depth + 1);
    recursive_draw(ca, bc, c, {bc_linear, ca_linear, false}, depth + 1);
}

void SectionRefinement::draw(Node a, Node b, Node c)
{
    section.count = 3;
    for (int i = 0; const Node corner : {a, b, c}) {
        std::copy_n(corner, 3, section.points[i]);
        std::copy_n(coord(corner), coord_count, section.coords + i * coord_count);
        std::copy_n(shown(corner), dimension, section.values + i * dimension);
        i++;
    }
    callback(&section);
}

} // namespace zl::display
