// Building and laying out the picture of the scene tree. Chains can be as long as the data: nothing
// here is recursive.
#include "projects/tools/inspectors/tree_graph.hh"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "manager/navigation.hh"

using namespace zl;

namespace
{

constexpr int deepest_level = 254;
constexpr int above = 1, beneath = 7;

struct Visit {
    INSTANCE *object;
    TREE_NODE *parent;
    int cell;
    char kind;
    int level;
    int links_left;
};

void visit_later(std::vector<Visit> &waiting, const Visit &visit, TREE_NODE *node)
{
    const Neighbours around(visit.object);
    const INSTANCE *back = visit.kind == 'c' ? visit.parent->object : nullptr;
    auto add = [&](int cell, int level) {
        if (around.leads_on(cell) && around.object[cell] != back)
            waiting.push_back(
                {around.object[cell], node, cell, around.code[cell], level, visit.links_left - 1});
    };
    for (size_t i = std::size(middle_cells); i-- > 0;) add(middle_cells[i], visit.level);
    for (size_t i = std::size(right_cells); i-- > 0;) add(right_cells[i], visit.level + 1);
}

int rows_of(const TREE_NODE *node)
{
    return node ? node->width : 0;
}

void count_rows(TREE_NODE &node)
{
    int right = 0;
    for (int cell : right_cells) right += rows_of(node.children[cell]);
    node.own_width = std::max(right, 1);
    node.width = node.own_width + rows_of(node.children[above]) + rows_of(node.children[beneath]);
}

void place(TREE_NODE *root, double left, double top, double step, double row)
{
    struct Corner {
        TREE_NODE *node;
        double x, y;
    };
    for (std::vector<Corner> waiting = {{root, left, top}}; !waiting.empty();) {
        auto [node, x, y] = waiting.back();
        waiting.pop_back();
        if (!node) continue;
        waiting.push_back({node->children[above], x, y});
        y += row * rows_of(node->children[above]);
        node->x = x + step / 2;
        node->y = y + row * node->own_width / 2;
        waiting.push_back({node->children[beneath], x, y + row * node->own_width});
        for (int cell : right_cells) {
            waiting.push_back({node->children[cell], x + step, y});
            y += row * rows_of(node->children[cell]);
        }
    }
}

} // namespace

TreeGraph::TreeGraph(MANAGER *manager, const TreeRange &range)
{
    // Without the way that the user came, "follow" tells what lies behind it.
    INSTANCE_NODE nothing = {nullptr, nullptr, ' '};
    INSTANCE_NODE *const stack = std::exchange(manager->instances, &nothing);
    INSTANCE_NODE *entry = stack;
    while (range.from_root && entry && entry->next) entry = entry->next;
    int level = range.from_root ? 1 : std::clamp(range.backdepth, -1, deepest_level) + 1;
    for (; level > 0 && entry && entry->object; level--, entry = entry->next) {
        TREE_NODE *root = build(entry->object, level, range);
        if (!std::ranges::count(roots, root)) roots.push_back(root);
    }
    manager->instances = stack;
    std::erase_if(roots, [](const TREE_NODE *root) { return root->from; });
    lay_out();
}

// An object is expanded once. Where it is reached again it is a leaf, except that the whole tree of
// an earlier root finds its place there.
TREE_NODE *TreeGraph::build(INSTANCE *object, int level, const TreeRange &range)
{
    const size_t first_new = nodes.size();
    TREE_NODE *root = nullptr;
    std::vector<Visit> waiting = {
        {object, nullptr, 0, ' ', level, range.totdepth > 0 ? range.totdepth : INT_MAX}};
    while (!waiting.empty()) {
        const Visit visit = waiting.back();
        waiting.pop_back();
        const auto found = expanded.find(visit.object);
        TREE_NODE *known = found == expanded.end() ? nullptr : found->second, *node = known;
        if (!known || known->from || known == root) {
            node = &nodes.emplace_back(TREE_NODE{visit.object, visit.level});
            node->equal = known ? std::exchange(known->equal, node) : node;
        }
        if (TREE_NODE *parent = visit.parent) {
            parent->children[visit.cell] = node;
            node->from = parent;
            node->below = visit.kind == 'd' ? parent : parent->below;
            node->kind = visit.kind;
        } else {
            root = node;
        }
        if (known || visit.level > std::min(range.depth, deepest_level) || !visit.links_left)
            continue;
        expanded[visit.object] = node;
        visit_later(waiting, visit, node);
    }
    for (size_t i = nodes.size(); i-- > first_new;) count_rows(nodes[i]); // children come later
    return root;
}

void TreeGraph::lay_out()
{
    int levels = 0;
    for (const TREE_NODE &node : nodes) levels = std::max(levels, node.level + 1);
    const double count = double(roots.size());
    double top = 1;
    for (TREE_NODE *root : roots) {
        const double step = std::min(std::max(0.1, 1.0 / root->width), 2.0 / levels);
        place(root, -step / 2 * (levels - root->level), top, step, -2 / count / root->width);
        top -= 2 / count;
    }
}

int TreeGraph::rows() const
{
    int sum = 0;
    for (const TREE_NODE *root : roots) sum += root->width;
    return sum;
}

TREE_NODE *TreeGraph::nearest(double x, double y)
{
    const auto best = std::ranges::min_element(
        nodes, {}, [&](const TREE_NODE &node) { return std::hypot(node.x - x, node.y - y); });
    return best == nodes.end() ? nullptr : &*best;
}

void zl::go_to(MANAGER *manager, const TREE_NODE *node)
{
    std::vector<const TREE_NODE *> way; // from the node back to its root
    for (; node; node = node->from) way.push_back(node);
    auto place_of = [&](const INSTANCE_NODE *entry) {
        return std::ranges::find(way, entry->object, &TREE_NODE::object);
    };
    const INSTANCE_NODE *turn = manager->instances;
    while (turn && place_of(turn) == way.end()) turn = turn->next;
    if (!turn) return;
    while (manager->instances != turn) send(manager, "pop-instance");
    for (auto step = place_of(turn); step != way.begin();) {
        --step;
        send(manager, "push-instance", (*step)->object, int((*step)->kind));
    }
}
