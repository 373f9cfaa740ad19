// Preparing a search box, so that a child is found with fewer multiplications.
#include <algorithm>
#include <cmath>

#include "zolpa/mesh/search.h"

namespace
{

using Indices = int[SEARCH_SLOTS];
using Weights = double[SEARCH_SLOTS];

int length_of(const Indices &row)
{
    return int(std::ranges::find_if(row, [](int entry) { return entry < 0; }) - row);
}

struct Rows {
    int first, end;
};

Rows rows_of(const SEARCH_BOX *box, int child)
{
    const int base = box->block_start[0];
    return {box->block_start[child] - base, box->block_start[child + 1] - base};
}

void filter_zeros(Indices *index, Weights *weight, int *terms)
{
    for (int row = 0; row < SEARCH_ROWS && index[row][0] >= 0; row++) {
        const int length = length_of(index[row]);
        int kept = 0;
        for (int slot = 0; slot < length; slot++) {
            if (std::abs(weight[row][slot]) < 1e-8) continue;
            index[row][kept] = index[row][slot];
            weight[row][kept++] = weight[row][slot];
        }
        if (kept < length) index[row][kept] = -1;
        terms[row] -= length - kept;
    }
}

// Replaces a row that is a multiple of the model by one term.
void refer_to(SEARCH_BOX *box, int model, int row)
{
    const int length = length_of(box->index[model]);
    if (!length || length != length_of(box->index[row])) return;
    if (!std::equal(box->index[model], box->index[model] + length, box->index[row])) return;
    const double *known = box->weight[model], *weight = box->weight[row];
    const double *pivot =
        std::find_if(known, known + length, [](double value) { return std::abs(value) > 1e-10; });
    const double factor = pivot < known + length ? weight[pivot - known] / *pivot : 1;
    for (int slot = 0; slot < length; slot++)
        if (!(std::abs(factor * known[slot] - weight[slot]) <= 1e-8)) return;
    box->index[row][0] = box->block_start[0] + model;
    box->index[row][1] = -1;
    box->weight[row][0] = factor;
    box->terms[row] = 1;
}

} // namespace

void g_search_filter_zeros(SEARCH_BOX *box)
{
    filter_zeros(box->index, box->weight, box->terms);
    filter_zeros(box->parent_index, box->parent_weight, box->parent_terms);
}

int g_search_fill_pc_blocks(SEARCH_BOX *box, int position)
{
    const auto weights_of = [box](int child) {
        long count = 0;
        for (auto [row, end] = rows_of(box, child); row < end; row++)
            count += std::count_if(box->weight[row], box->weight[row] + length_of(box->index[row]),
                                   [](double weight) { return std::abs(weight) > 1e-10; });
        return count;
    };
    int *end = box->order + box->number_of_children, *first = std::min(box->order + position, end);
    if (std::ranges::is_sorted(first, end, {}, weights_of)) return 0;
    std::ranges::stable_sort(first, end, {}, weights_of);
    return 1;
}

void g_search_find_dependencies(SEARCH_BOX *box, int position)
{
    for (int later = position + 1; later < box->number_of_children; later++)
        for (auto [model, models_end] = rows_of(box, box->order[position]); model < models_end;
             model++)
            for (auto [row, end] = rows_of(box, box->order[later]); row < end; row++)
                refer_to(box, model, row);
}

void g_search_sort_rows(SEARCH_BOX *box)
{
    const auto terms_of = [box](int entry) { return box->terms[entry - box->block_start[0]]; };
    for (int child = 0; child < box->number_of_children; child++) {
        const auto [first, end] = rows_of(box, child);
        std::ranges::stable_sort(box->evaluation_order + first, box->evaluation_order + end,
                                 std::greater(), terms_of);
    }
}

void g_search_order_mat(SEARCH_BOX *box)
{
    for (int position = 0; position < box->number_of_children; position++) {
        g_search_fill_pc_blocks(box, position);
        g_search_find_dependencies(box, position);
    }
    g_search_filter_zeros(box);
    g_search_sort_rows(box);
}
