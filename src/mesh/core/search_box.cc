// Local coordinates in children and parents from a refinement rule that is given as sparse linear
// maps. Only the entries that are asked for are computed, and each of them once.
#include <algorithm>

#include "zolpa/mesh/search.h"

SEARCH_VECTOR g_hm_search_mm_vector;
SEARCH_VECTOR g_hm_search_init_vector;

namespace
{

SEARCH_VECTOR &work = g_hm_search_mm_vector;

void start_with(const double *coord, int count)
{
    work = g_hm_search_init_vector;
    std::copy_n(coord, count, work.value);
    std::fill_n(work.done, count, 1);
}

bool contains(SEARCH_BOX *box, int child)
{
    const int base = box->block_start[0];
    for (int place = box->block_start[child]; place < box->block_start[child + 1]; place++) {
        const int entry = box->evaluation_order[place - base];
        if (!work.done[entry]) g_search_calculate_coord(entry, box);
        if (work.value[entry] < -1e-10) return false;
    }
    return true;
}

int selected_child(SEARCH_BOX *box, const double *coord, double *child_coord)
{
    start_with(coord, box->block_start[0]);
    for (int i = 0; i < box->number_of_children; i++) {
        const int child = box->order[i];
        if (!contains(box, child)) continue;
        std::copy(work.value + box->block_start[child], work.value + box->block_start[child + 1],
                  child_coord);
        return child;
    }
    return -1;
}

void coord_of_parent(const SEARCH_BOX *box, int child, const double *child_coord,
                     double *parent_coord)
{
    const int base = box->parent_start[0];
    start_with(child_coord, base);
    for (int i = 0; i < box->block_start[0]; i++) {
        const int entry = box->parent_start[child] + i, row = entry - base;
        double sum = 0;
        for (int slot = 0; slot < SEARCH_SLOTS && box->parent_index[row][slot] >= 0; slot++)
            sum += box->parent_weight[row][slot] * work.value[box->parent_index[row][slot]];
        parent_coord[i] = work.value[entry] = sum;
        work.done[entry] = 1;
    }
}

} // namespace

void g_search_calculate_coord(int entry, SEARCH_BOX *box)
{
    work.done[entry] =
        1; // first, so that rows that depend on each other in a circle come to an end
    const int row = entry - box->block_start[0];
    for (int slot = 0; slot < SEARCH_SLOTS && box->index[row][slot] >= 0; slot++) {
        const int term = box->index[row][slot];
        if (!work.done[term]) g_search_calculate_coord(term, box);
        work.value[entry] += box->weight[row][slot] * work.value[term];
    }
}

int g_hm2_search_get_selected_child(HELEMENT2D *, SEARCH_BOX *box, double *coord,
                                    double *child_coord)
{
    return selected_child(box, coord, child_coord);
}

int g_hm3_search_get_selected_child(HELEMENT3D *, SEARCH_BOX *box, double *coord,
                                    double *child_coord)
{
    return selected_child(box, coord, child_coord);
}

void g_hm2_search_get_coord_of_parent(HELEMENT2D *, SEARCH_BOX *box, int child, double *child_coord,
                                      double *parent_coord)
{
    coord_of_parent(box, child, child_coord, parent_coord);
}

void g_hm3_search_get_coord_of_parent(HELEMENT3D *, SEARCH_BOX *box, int child, double *child_coord,
                                      double *parent_coord)
{
    coord_of_parent(box, child, child_coord, parent_coord);
}
