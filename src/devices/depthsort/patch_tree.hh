// A tree of boxes over the primitives of the depth sort. It finds those that are not painted yet
// and lie near a given one, without looking at all the others.
//
// Each primitive is a leaf. When it is cut, its pieces become its children: a search that was
// interrupted meanwhile finds them by itself.
#pragma once

#include <vector>

#include "devices/depthsort/depth_patch.hh"

namespace zl::depth
{

// The place where a primitive is painted, a little wider than it needs to be.
struct Bounds {
    float min[3], max[3];

    static Bounds of(const DEPTH_PATCH &patch);
    bool meets(const Bounds &other) const
    {
        // Without branches: the processor could not predict them.
        return (min[0] <= other.max[0]) & (max[0] >= other.min[0]) & (min[1] <= other.max[1]) &
               (max[1] >= other.min[1]) & (min[2] <= other.max[2]) & (max[2] >= other.min[2]);
    }
};

class PatchTree
{
public:
    struct Node {
        Bounds bounds;
        int parent;
        int first;            // the first of its children, or the primitive of a leaf
        signed char children; // 0 for a leaf
        signed char waiting;  // children in which something is not painted yet; 1 or 0 for a leaf
        bool moved;           // in the ordering: it waits for others to be painted first
    };

    PatchTree(); // over all that is in the store

    Node &operator[](int node) { return nodes[node]; }
    DEPTH_PATCH &patch(int leaf) { return patches[nodes[leaf].first]; }
    std::vector<int> waiting_leaves() const;

    // A search is a stack of nodes, of which it owns those from `base` on. It begins with the root.
    static constexpr int root = 0;
    // Answers the next waiting leaf that meets the bounds, or -1.
    int next(std::vector<int> &search, size_t base, const Bounds &bounds) const;

    template <class Action> void for_each_near(const Bounds &bounds, Action action)
    {
        whole_search.assign(1, root);
        for (int leaf; (leaf = next(whole_search, 0, bounds)) >= 0;) action(leaf);
    }

    void remove(int leaf);
    void split(int leaf, const Plane &plane);

private:
    struct Centre {
        float at[3];
        int patch;
    };
    void build(int node, Centre *begin, Centre *end);
    void make_leaf(int node, int patch);
    int add_children(int parent, int count);

    std::vector<Node> nodes;
    std::vector<int> whole_search;
};

} // namespace zl::depth
