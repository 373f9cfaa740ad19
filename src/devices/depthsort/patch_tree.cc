// The tree of boxes of the depth sort: how it is built, searched and kept while it is painted.
#include "devices/depthsort/patch_tree.hh"

#include <algorithm>

using namespace zl::depth;

namespace
{

constexpr int most_children = 4;

// Orders centres so that each half lies on one side, and answers where the second half begins.
template <class Centre> Centre *halve(Centre *begin, Centre *end)
{
    float min[3] = {HUGE_VALF, HUGE_VALF, HUGE_VALF}, max[3] = {-HUGE_VALF, -HUGE_VALF, -HUGE_VALF};
    for (const Centre *centre = begin; centre < end; centre++)
        for (int i = 0; i < 3; i++) {
            min[i] = std::min(min[i], centre->at[i]);
            max[i] = std::max(max[i], centre->at[i]);
        }
    int axis = 0;
    for (int i : {1, 2})
        if (max[i] - min[i] > max[axis] - min[axis]) axis = i;
    Centre *middle = begin + (end - begin) / 2;
    std::nth_element(begin, middle, end,
                     [axis](const Centre &a, const Centre &b) { return a.at[axis] < b.at[axis]; });
    return middle;
}

} // namespace

Bounds Bounds::of(const DEPTH_PATCH &patch)
{
    constexpr double rounding = 2e-7;
    const double depth =
        patch.type == DEPTH_PATCH::triangle ? tolerance.same_depth : tolerance.on_surface;
    Bounds bounds;
    for (int i = 0; i < 3; i++) {
        const double margin = rounding + (i < 2 ? patch.reach() : depth);
        bounds.min[i] = float(patch.min(i) - margin);
        bounds.max[i] = float(patch.max(i) + margin);
    }
    return bounds;
}

PatchTree::PatchTree() : nodes(1)
{
    std::vector<Centre> centres(patches.size());
    for (int i = 0; i < patches.size(); i++) {
        const Vec3 centre = (patches[i][0] + patches[i][1] + patches[i][2]) / 3;
        centres[i] = {{float(centre[0]), float(centre[1]), float(centre[2])}, i};
    }
    nodes.reserve(2 * centres.size());
    nodes[root].parent = -1;
    if (!centres.empty()) build(root, centres.data(), centres.data() + centres.size());
}

int PatchTree::add_children(int parent, int count)
{
    const int first = int(nodes.size());
    nodes.resize(first + count, {{}, parent, 0, 0, 0, false});
    nodes[parent].first = first;
    nodes[parent].children = nodes[parent].waiting = static_cast<signed char>(count);
    return first;
}

void PatchTree::make_leaf(int node, int patch)
{
    nodes[node].bounds = Bounds::of(patches[patch]);
    nodes[node].first = patch;
    nodes[node].waiting = 1;
}

void PatchTree::build(int node, Centre *begin, Centre *end)
{
    if (end - begin == 1) return make_leaf(node, begin->patch);
    const int count = int(std::min<ptrdiff_t>(end - begin, most_children));
    Centre *parts[most_children + 1] = {};
    if (end - begin > most_children) {
        parts[0] = begin;
        parts[2] = halve(begin, end);
        parts[1] = halve(begin, parts[2]);
        parts[3] = halve(parts[2], end);
    } else {
        for (int i = 0; i < count; i++) parts[i] = begin + i;
    }
    parts[count] = end;

    const int first = add_children(node, count);
    for (int i = 0; i < count; i++) build(first + i, parts[i], parts[i + 1]);
    Bounds &bounds = nodes[node].bounds = nodes[first].bounds;
    for (int child = first + 1; child < first + count; child++)
        for (int i = 0; i < 3; i++) {
            bounds.min[i] = std::min(bounds.min[i], nodes[child].bounds.min[i]);
            bounds.max[i] = std::max(bounds.max[i], nodes[child].bounds.max[i]);
        }
}

std::vector<int> PatchTree::waiting_leaves() const
{
    std::vector<int> leaves;
    for (int i = 0; i < int(nodes.size()); i++)
        if (nodes[i].waiting && !nodes[i].children) leaves.push_back(i);
    return leaves;
}

int PatchTree::next(std::vector<int> &search, size_t base, const Bounds &bounds) const
{
    while (search.size() > base) {
        const int index = search.back();
        const Node &node = nodes[index];
        search.pop_back();
        if (!node.waiting) continue;
        if (!node.children) return index;
        for (int child = node.first; child < node.first + node.children; child++)
            if (nodes[child].waiting && nodes[child].bounds.meets(bounds)) search.push_back(child);
    }
    return -1;
}

void PatchTree::remove(int leaf)
{
    for (int node = leaf; node >= 0 && --nodes[node].waiting == 0;) node = nodes[node].parent;
}

void PatchTree::split(int leaf, const Plane &plane)
{
    const int first_piece = patches.size();
    split_patch(patch(leaf), plane);
    const int count = patches.size() - first_piece;
    if (count == 0) return remove(leaf);
    const int first = add_children(leaf, count);
    for (int i = 0; i < count; i++) make_leaf(first + i, first_piece + i);
}
