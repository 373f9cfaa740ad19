// The objects that the user can reach with the navigation cross, laid out as a tree in the square
// from -1 to 1. Data stand to the right of what holds them, scenes and time steps below each other.
#pragma once

#include <deque>
#include <unordered_map>
#include <vector>

#include "zolpa/manager/manager.h"

namespace zl
{

struct TREE_NODE {
    INSTANCE *object;
    int level;
    TREE_NODE *from = nullptr;   // how it was reached; NULL for a root
    TREE_NODE *below = nullptr;  // the nearest object of which it, or its chain, is the data
    TREE_NODE *equal = this;     // the ring of the nodes that show one object
    TREE_NODE *children[9] = {}; // by the cells of "follow"
    char kind = ' ';
    int width = 1;     // rows that it needs with all its children,
    int own_width = 1; // and with those to its right
    double x = 0, y = 0;
    bool shows_name = false;
};

// In the order in which they are followed.
constexpr int right_cells[] = {2, 5, 8}, middle_cells[] = {1, 7};

struct TreeRange {
    int from_root = 1; // from the first object on the manager's stack, or else from the last ones:
    int backdepth = 0; // so many before the current one
    int depth = 254;   // the deepest level whose links are followed
    int totdepth = 0;  // the longest chain of links; 0 for any
};

// It holds no references: it is good until the next change of an object.
class TreeGraph
{
public:
    TreeGraph(MANAGER *manager, const TreeRange &range);
    TreeGraph(const TreeGraph &) = delete;

    std::deque<TREE_NODE> nodes;
    std::vector<TREE_NODE *> roots;

    int rows() const;
    TREE_NODE *nearest(double x, double y); // NULL when there is no node

private:
    TREE_NODE *build(INSTANCE *object, int level, const TreeRange &range);
    void lay_out();

    std::unordered_map<const INSTANCE *, TREE_NODE *> expanded;
};

// Makes the node's object the current one, by the way on which it was reached.
void go_to(MANAGER *manager, const TREE_NODE *node);

} // namespace zl
