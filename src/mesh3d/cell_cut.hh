// How a surface runs through a polyhedron of any type, given on which side of it each vertex lies.
//
//     CellCuts cuts;
//     cuts.of(element->descr).for_each_loop(pattern, [&](Loop loop) { ... });
//
// On a face the surface cuts off each run of positive vertices by itself. That depends on the signs
// alone, so the two elements at a face agree, and the surface has no holes.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "zolpa/mesh/element.h"

namespace zl::display
{

// Bit k is set when vertex k is positive.
using SignPattern = uint32_t;

struct CrossedEdge {
    uint8_t positive, negative; // vertices
};

// The edges that one polygon crosses. They run clockwise when seen from the positive side, unless
// the element is inside out.
using Loop = std::span<const CrossedEdge>;

constexpr int most_edges = 3 * MESH3D_MAX_VERTEX - 6; // of a polyhedron, and so of a loop

class CellCut
{
public:
    explicit CellCut(const ELEMENT3D_DESCRIPTION *type);

    template <class Action> void for_each_loop(SignPattern pattern, Action &&action)
    {
        const Case &found = case_of(pattern);
        const CrossedEdge *edge = found.edges.data();
        for (size_t length : found.lengths) {
            action(Loop(edge, length));
            edge += length;
        }
    }

    const ELEMENT3D_DESCRIPTION *const type;

private:
    struct Case {
        bool is_known = false;
        std::vector<CrossedEdge> edges; // one loop after the other
        std::vector<uint8_t> lengths;
    };

    const Case &case_of(SignPattern pattern)
    {
        const bool is_kept = table.size() > 1;
        Case &entry = table[is_kept ? pattern : 0];
        if (!is_kept || !entry.is_known) find_loops(pattern, entry);
        return entry;
    }
    void find_loops(SignPattern pattern, Case &entry) const;

    std::vector<Case> table; // by pattern; of a type with many vertices, only the last case
};

// Those of the types that one drawing meets.
class CellCuts
{
public:
    CellCut &of(const ELEMENT3D_DESCRIPTION *type)
    {
        for (const auto &cut : cuts)
            if (cut->type == type) return *cut;
        return *cuts.emplace_back(std::make_unique<CellCut>(type));
    }

private:
    std::vector<std::unique_ptr<CellCut>> cuts;
};

} // namespace zl::display
