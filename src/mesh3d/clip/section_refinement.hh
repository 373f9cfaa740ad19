// Splits the polygons of a section into triangles on which a function of higher degree is as good
// as linear.
#pragma once

#include <vector>

#include "mesh/functions/evaluator.hh"
#include "zolpa/mesh3d/clip.h"

namespace zl::display
{

class SectionRefinement
{
public:
    SectionRefinement(const F_HDATA3D *function, CLIPM_SECTION &section, CLIPM_CALLBACK callback);

    bool is_needed(HELEMENT3D *element) const { return max_depth > 0 && f.degree(element) >= 2; }

    // The call-back gets the triangles in place of the section's polygon. is_settled[i] says that
    // the interpolated value of corner i is good enough, and with it those on its two edges.
    void refine(const bool *is_settled);

private:
    // A row of `nodes`: the point, its local coordinates, the values shown and the exact ones.
    using Node = double *;
    struct Edges {
        bool is_linear[3]; // edge i lies opposite corner i
    };

    Node node(size_t index) { return &nodes[index * row_length]; }
    double *coord(Node node) const { return node + 3; }
    double *shown(Node node) const { return node + 3 + MESH3D_MAX_VERTEX; }
    double *exact(Node node) const { return shown(node) + dimension; }

    void evaluate(Node node);
    bool bisect(Node a, Node b, bool is_linear, Node middle);
    void recursive_draw(Node a, Node b, Node c, Edges edges, int depth);
    void draw(Node a, Node b, Node c);

    CLIPM_SECTION &section;
    const CLIPM_CALLBACK callback;
    Evaluator f;
    const double tolerance;
    const int max_depth, dimension;
    const size_t row_length;
    int coord_count = 0;       // of the element
    std::vector<double> nodes; // three for each depth, then the corners of the polygon
};

} // namespace zl::display
