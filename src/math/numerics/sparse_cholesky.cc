// The factorisation of sparse symmetric matrices. The unknowns are ordered by nested dissection: a
// few of them that cut the others into two halves come last, so that the halves never fill in each
// other's rows. The factor is computed row by row.
#include "math/numerics/sparse_cholesky.hh"

#include <algorithm>
#include <functional>
#include <numeric>

namespace zl
{
namespace
{

class Dissection
{
public:
    explicit Dissection(const SparseMatrix &matrix)
        : matrix(matrix), order(matrix.size()), level(matrix.size(), outside)
    {
        // An unknown that is coupled with very many would leave no small cut: it goes to the end.
        const int many = std::max(32, int(std::sqrt(matrix.size())));
        std::iota(order.begin(), order.end(), 0);
        auto end = std::stable_partition(order.begin(), order.end(),
                                         [&](int i) { return matrix.row(i).size() < many; });
        pending.push_back({0, int(end - order.begin())});
        while (!pending.empty()) {
            const Range range = pending.back();
            pending.pop_back();
            if (range.end - range.begin > smallest) split(range);
        }
    }

    const std::vector<int> &result() const { return order; }

private:
    struct Range {
        int begin, end;
    };
    static constexpr int outside = -2, unseen = -1, smallest = 8;

    void mark(Range range, int value)
    {
        for (int k = range.begin; k < range.end; k++) level[order[k]] = value;
    }

    // Appends to `found` what can be reached from `start`, by increasing distance: its level.
    void spread(int start)
    {
        level[start] = 0;
        found.push_back(start);
        for (size_t k = found.size() - 1; k < found.size(); k++)
            for (const auto &[other, value] : matrix.row(found[k]))
                if (level[other] == unseen) {
                    level[other] = level[found[k]] + 1;
                    found.push_back(other);
                }
    }

    void split(Range range)
    {
        mark(range, unseen);
        found.clear();
        const size_t waiting = pending.size();
        for (int k = range.begin; k < range.end; k++) {
            if (level[order[k]] != unseen) continue;
            const int begin = range.begin + int(found.size());
            spread(order[k]);
            pending.push_back({begin, range.begin + int(found.size())});
        }
        if (pending.size() == waiting + 1) { // it is one piece
            pending.pop_back();
            cut(range);
        }
        std::copy(found.begin(), found.end(), order.begin() + range.begin);
        mark(range, outside);
    }

    // The levels as seen from a far end are short cross-sections.
    void cut(Range range)
    {
        const int far_end = found.back();
        mark(range, unseen);
        found.clear();
        spread(far_end);
        const int last_level = level[found.back()];
        if (last_level < 2) return;
        const int middle = std::clamp(level[found[found.size() / 2]], 1, last_level - 1);
        auto separates = [&](int i) {
            const SparseMatrix::Row row = matrix.row(i);
            return level[i] == middle &&
                   std::any_of(row.begin(), row.end(),
                               [&](const auto &entry) { return level[entry.column] > middle; });
        };
        auto end = std::stable_partition(found.begin(), found.end(), std::not_fn(separates));
        auto half = std::find_if(found.begin(), end, [&](int i) { return level[i] > middle; });
        const int second = range.begin + int(half - found.begin());
        pending.push_back({range.begin, second});
        pending.push_back({second, range.begin + int(end - found.begin())});
    }

    const SparseMatrix &matrix;
    std::vector<int> order, level, found;
    std::vector<Range> pending;
};

class Factors
{
public:
    Factors(const SparseMatrix &matrix, const std::vector<int> &order)
        : matrix(matrix), n(matrix.size()), order(order), place(n), parent(n, -1), seen(n, -1),
          column_start(n + 1), pivot(n)
    {
        for (int k = 0; k < n; k++) place[order[k]] = k;
        for (int k = 0; k < n; k++)
            for (int j : pattern(k)) column_start[j + 1]++;
        std::partial_sum(column_start.begin(), column_start.end(), column_start.begin());
        rows.resize(column_start[n]);
        values.resize(column_start[n]);
    }

    bool compute()
    {
        std::fill(seen.begin(), seen.end(), -1);
        std::vector<size_t> column_end(column_start.begin(), column_start.end() - 1);
        std::vector<double> row(n);
        for (int k = 0; k < n; k++) {
            for (const auto &[other, value] : matrix.row(order[k]))
                if (place[other] < k) row[place[other]] = value;
            double rest = matrix.diagonal[order[k]];
            const std::vector<int> &columns = pattern(k);
            for (auto j = columns.rbegin(); j != columns.rend(); j++) {
                const double value = row[*j];
                const size_t end = column_end[*j]++;
                row[*j] = 0;
                for (size_t e = column_start[*j]; e < end; e++) row[rows[e]] -= values[e] * value;
                rows[end] = k;
                values[end] = value / pivot[*j];
                rest -= values[end] * value;
            }
            if (!(rest > 1e-14 * matrix.diagonal[order[k]])) return false;
            pivot[k] = rest;
        }
        return true;
    }

    void solve(std::vector<Vec3> &b) const
    {
        std::vector<Vec3> x(n);
        for (int k = 0; k < n; k++) x[k] = b[order[k]];
        for (int k = 0; k < n; k++)
            for (size_t e = column_start[k]; e < column_start[k + 1]; e++)
                x[rows[e]] += -values[e] * x[k];
        for (int k = n - 1; k >= 0; k--) {
            Vec3 sum = x[k] / pivot[k];
            for (size_t e = column_start[k]; e < column_start[k + 1]; e++)
                sum += -values[e] * x[rows[e]];
            b[order[k]] = x[k] = sum;
        }
    }

private:
    // The columns in which row k of the factor has entries, each after those that depend on it.
    // They lie on the ways from the entries of the matrix up the tree in which the parent of a
    // column is the first row with an entry in it.
    const std::vector<int> &pattern(int k)
    {
        columns.clear();
        seen[k] = k;
        for (const auto &[other, value] : matrix.row(order[k])) {
            const size_t first = columns.size();
            for (int j = place[other]; j < k && seen[j] != k; j = parent[j]) {
                if (parent[j] < 0) parent[j] = k;
                seen[j] = k;
                columns.push_back(j);
            }
            std::reverse(columns.begin() + first, columns.end());
        }
        return columns;
    }

    const SparseMatrix &matrix;
    const int n;
    const std::vector<int> &order;
    std::vector<int> place, parent, seen, columns;
    // L below its diagonal, by columns, and D.
    std::vector<size_t> column_start;
    std::vector<int> rows;
    std::vector<double> values, pivot;
};

} // namespace

bool solve_positive_definite(const SparseMatrix &matrix, std::vector<Vec3> &b)
{
    const Dissection dissection(matrix);
    Factors factors(matrix, dissection.result());
    if (!factors.compute()) return false;
    factors.solve(b);
    return true;
}

} // namespace zl
