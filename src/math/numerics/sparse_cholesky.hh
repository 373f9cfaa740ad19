// Large symmetric systems of equations with few entries in each row, as meshes give them.
#pragma once

#include <vector>

#include "math/linear/vec3.hh"

namespace zl
{

// The entries off the diagonal stand in both of their rows.
struct SparseMatrix {
    struct Entry {
        int column;
        double value;
    };
    struct Row {
        const Entry *first, *last;
        const Entry *begin() const { return first; }
        const Entry *end() const { return last; }
        int size() const { return int(last - first); }
    };

    std::vector<double> diagonal;
    std::vector<Entry> entries;
    std::vector<size_t> row_start = {0}; // one more than rows

    int size() const { return int(diagonal.size()); }
    Row row(int i) const
    {
        return {entries.data() + row_start[i], entries.data() + row_start[i + 1]};
    }
    // Closes the row of the entries that were added since the last one.
    void end_row(double on_diagonal)
    {
        diagonal.push_back(on_diagonal);
        row_start.push_back(entries.size());
    }
};

// Turns three right-hand sides into the solutions, by a factorisation L D L^T. For n points of a
// surface it takes the time n^1.5 and the memory n log n. Answers false when the matrix is not
// positive definite.
bool solve_positive_definite(const SparseMatrix &matrix, std::vector<Vec3> &b);

} // namespace zl
