// What it takes to make one point of several. Removed points and elements leave gaps, into which
// the last ones move; the arrays are rearranged only once, at the end.
#pragma once

#include <cstdint>
#include <numeric>

#include "triang/storage/point_data.hh"
#include "triang/topology/links.hh"

namespace zl::triang
{

// Where the entries of an array stand while some are removed. Entries go by their first numbers.
class Slots
{
public:
    explicit Slots(int count) : entries(count), slots(count)
    {
        std::iota(entries.begin(), entries.end(), 0);
        slots = entries;
    }

    int count() const { return entries.size(); }
    int entry_in(int slot) const { return entries[slot]; }
    int slot_of(int entry) const { return slots[entry]; } // -1 when it is removed

    void remove(int entry)
    {
        const int slot = slots[entry], last = entries.back();
        entries[slot] = last;
        slots[last] = slot;
        entries.pop_back();
        slots[entry] = -1;
    }

    // As a scan from the front would, which looks at a slot again when it has been refilled. Each
    // entry is handed to the function before it goes.
    template <class Function> void remove_all(std::vector<int> &doomed, Function leave)
    {
        const auto by_slot = [&](int a, int b) { return slots[a] < slots[b]; };
        if (!std::is_sorted(doomed.begin(), doomed.end(), by_slot))
            std::sort(doomed.begin(), doomed.end(), by_slot);
        for (size_t first = 0, end = doomed.size(); first < end; first++)
            for (int entry = doomed[first];; entry = doomed[--end]) {
                const bool refills = first + 1 < end && doomed[end - 1] == entries.back();
                leave(entry);
                remove(entry);
                if (!refills) break;
            }
    }

    // Calls move(from, to). Entries only ever move to the front, from behind all that stay.
    template <class Move> void for_each_move(Move move) const
    {
        for (int slot = 0; slot < count(); slot++)
            if (entries[slot] != slot) move(entries[slot], slot);
    }
    template <class Value> void rearrange(Value *array) const
    {
        if (array)
            for_each_move(
                [=](int from, int to) { memcpy(&array[to], &array[from], sizeof(Value)); });
    }

private:
    std::vector<int> entries, slots;
};

// Closes the gaps between the points. The corners must be points that stay.
template <class Mesh> void close_gaps(Mesh *mesh, const Slots &points)
{
    for (double *axis : {mesh->x, mesh->y, mesh->z}) points.rearrange(axis);
    const PointData data(mesh);
    points.for_each_move([&](int from, int to) { data.move(from, to); });
    mesh->number_of_points = points.count();
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int &corner : mesh->vertex[e]) corner = points.slot_of(corner);
}

// Removes the edges of a mesh that are shorter than eps, with the tetrahedra around them. The maps
// have an entry for each tetrahedron and point, which moves with it; they may be NULL.
void collapse_short_edges(TRIANG3D *mesh, double eps, int *element_map, int *point_map);

} // namespace zl::triang
