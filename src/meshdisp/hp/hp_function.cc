// What the estimates of an hp function say about its elements and their edges.
#include "meshdisp/hp/hp_function.hh"

namespace zl::display
{

namespace
{

using Estimates = double[10]; // by degree

int select_degree(const Estimates &estimates, double threshold, int cap)
{
    int degree = 1;
    while (degree < std::min<int>(cap, std::size(estimates)) && threshold < estimates[degree])
        degree++;
    return degree;
}

} // namespace

bool is_leaf(HELEMENT2D *element)
{
    GENMESH2D *mesh = element->mesh;
    const int level = std::exchange(mesh->level_of_interest, mesh->max_level);
    bool has_children = false;
    for_each_child(element, 0, [&](HELEMENT2D *) { has_children = true; });
    mesh->level_of_interest = level;
    return !has_children;
}

HpFunction::HpFunction(const GENMESH2D *mesh, const GENMESH_FDATA *f_data, int depth)
    : data(*reinterpret_cast<const F_HPDATA2D *>(f_data)), function(f_data),
      depth(affordable_depth(depth, mesh->max_eindex + 1L))
{
}

HpFunction::FanTriangle::FanTriangle(const HELEMENT2D *element, int k)
    : vertex{0, k, k + 1}, edge{k, k + 2 == vertex_count(element) ? k + 1 : -1, k == 1 ? 0 : -1}
{
    for (int i = 0; i < 3; i++) coord[i] = element->descr->coord[vertex[i]];
}

int HpFunction::capped_degree(HELEMENT2D *element, int limit) const
{
    return std::max(std::min(function.degree(element), limit), 1);
}

std::optional<int> HpFunction::element_degree(HELEMENT2D *element, int cap) const
{
    Estimates estimates = {};
    if (!data.hp_data || !data.hp_data(element, estimates, data.function_data)) return {};
    return select_degree(estimates, data.threshold, cap);
}

std::optional<int> HpFunction::edge_degree(HELEMENT2D *element, int edge, int cap) const
{
    Estimates estimates = {};
    const auto estimate = data.get_edge_estimate;
    if (!estimate || !estimate(element, edge, estimates, data.function_data)) return {};
    return select_degree(estimates, data.threshold, cap);
}

bool HpFunction::is_linear_along(HELEMENT2D *element, int edge) const
{
    Estimates estimates = {};
    const auto estimate = data.get_edge_estimate;
    return estimate && estimate(element, edge, estimates, data.function_data) &&
           estimates[1] < data.threshold;
}

// Only in a straight triangle do the weights of a point give its local coordinates.
double HpFunction::value_at(HELEMENT2D *element, const FanTriangle &fan, const Node &node)
{
    const ELEMENT2D_DESCRIPTION &descr = *element->descr;
    const bool is_affine = descr.number_of_vertices == 3 && descr.parametric_degree < 2;
    LocalCoord local = {};
    mix_coords(node.weight, fan.coord, descr.dimension_of_coord, local);
    if (!is_affine && descr.world_to_coord) descr.world_to_coord(element, Vec3(node.point), local);
    return function.scalar_at(element, local);
}

// `side` is the number of the opposite corner.
void HpFunction::lower_edge_degree(HELEMENT2D *element, const FanTriangle &fan, int side,
                                   NodeValues &nodes)
{
    const int degree = nodes.degree;
    const int lower = edge_degree(element, fan.edge[side], degree).value_or(degree);
    if (lower == degree) return;
    auto along = [&](int i, int steps) { // the weights, times `steps`
        return corner_weights[(side + 1) % 3] * (steps - i) + corner_weights[(side + 2) % 3] * i;
    };
    double samples[NodeValues::highest_degree];
    for (int k = 0; k <= lower; k++) {
        LocalCoord local = {};
        mix_coords(along(k, lower) / lower, fan.coord, element->descr->dimension_of_coord, local);
        samples[k] = function.scalar_at(element, local);
    }
    for (int i = 0; i <= degree; i++) {
        const Vec3 node = along(i, degree);
        double &value = nodes.value[int(node[1])][int(node[2])] = 0;
        for (int k = 0; k <= lower; k++)
            value += samples[k] * fe_func(lower, k, 0, double(i) / degree, 0);
    }
}

NodeValues HpFunction::nodes(HELEMENT2D *element, int k, const double *values, int highest_degree)
{
    const FanTriangle fan(element, k);
    const int cap = capped_degree(element, highest_degree);
    NodeValues nodes = {data.hp_data ? element_degree(element, cap).value_or(1) : cap, {}};
    if (nodes.degree > 1) {
        nodes =
            sample_nodes(nodes.degree, std::to_array(fan.coord), element->descr->dimension_of_coord,
                         [&](const double *coord) { return function.scalar_at(element, coord); });
        for (int side = 0; side < 3; side++)
            if (fan.edge[side] >= 0) lower_edge_degree(element, fan, side, nodes);
    }
    nodes.value[0][0] = values[0];
    nodes.value[nodes.degree][0] = values[k];
    nodes.value[0][nodes.degree] = values[k + 1];
    return nodes;
}

} // namespace zl::display
