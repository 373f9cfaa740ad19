// What is left of a mesh while it is coarsened, and how the gaps in its arrays are closed.
#pragma once

#include <numeric>
#include <vector>

#include "fe/adapt/links.hh"
#include "triang/storage/point_data.hh"

namespace zl::adapt
{

template <class Mesh> class Remains
{
public:
    explicit Remains(Mesh *mesh)
        : mesh(mesh), data(mesh), uses(mesh->number_of_points), new_points(mesh->number_of_points),
          new_elements(mesh->number_of_elements)
    {
        heirs.reserve(mesh->number_of_elements); // one for each that goes: no join may fail
        std::iota(new_points.begin(), new_points.end(), 0);
        std::iota(new_elements.begin(), new_elements.end(), 0);
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int point : mesh->vertex[e]) uses[point]++;
    }

    bool has_element(int e) const { return new_elements[e] != gone; }

    // A midpoint may only go with all its elements. The records do not know of those that came to
    // it later, when meshes were glued.
    int elements_at(int point) const { return uses[point]; }

    // The kept half becomes the parent. `end` is its corner opposite the other half, `middle` the
    // one that it exchanges for the other half's end of the edge.
    void join(int kept, int removed, int end, int middle)
    {
        for (int k = 0; k < triang::corner_count<Mesh>; k++) {
            if (k == middle) continue;
            if (k != end) uses[mesh->vertex[kept][k]]--;
            replace_neighbour(mesh, mesh->neighbour[removed][k], removed, kept);
        }
        int &point = mesh->vertex[kept][middle];
        new_points[point] = new_elements[removed] = gone;
        heirs.emplace_back(point, mesh->vertex[removed][middle]);
        point = mesh->vertex[removed][middle];
        mesh->neighbour[kept][end] = mesh->neighbour[removed][end];
    }

    // The lowest gap is filled with the last entry, so that all others keep their numbers. The
    // functions are told of each move: (from, to).
    void close_gaps(auto point_moved, auto element_moved)
    {
        const int points = fill_gaps(new_points, [&](int from, int to) {
            for (double *array : {mesh->x, mesh->y, mesh->z})
                if (array) array[to] = array[from];
            data.move(from, to);
            point_moved(from, to);
        });
        if (points == mesh->number_of_points) return;
        for (int e = 0; e < mesh->number_of_elements; e++)
            if (has_element(e))
                for (int &point : mesh->vertex[e]) point = new_points[point];
        mesh->number_of_points = points;

        const int elements = fill_gaps(new_elements, [&](int from, int to) {
            std::ranges::copy(mesh->vertex[from], mesh->vertex[to]);
            std::ranges::copy(mesh->neighbour[from], mesh->neighbour[to]);
            mesh->refine[to] = mesh->refine[from];
            send(mesh, "follow-element", from, to);
            element_moved(from, to);
        });
        for (int e = 0; e < elements; e++)
            for (int &other : mesh->neighbour[e])
                if (other >= 0) other = new_elements[other];
        triang::clear_links(mesh->neighbour, elements, mesh->number_of_elements);
        refresh_records(mesh, elements, mesh->number_of_elements);
        mesh->number_of_elements = elements;

        // Lines that ran through a midpoint run along an edge without it. Its heir may have gone
        // later.
        for (auto step = heirs.rbegin(); step != heirs.rend(); ++step)
            new_points[step->first] = new_points[step->second];
        send(mesh, "follow-numbers", new_points.data(), int(new_points.size()));
    }

private:
    static constexpr int gone = -1;

    // Answers how many stay.
    static int fill_gaps(std::vector<int> &numbers, auto move)
    {
        int count = int(numbers.size());
        for (int gap = 0; gap < count; gap++) {
            if (numbers[gap] != gone) continue;
            do count--;
            while (count > gap && numbers[count] == gone);
            if (count == gap) break;
            numbers[count] = gap;
            move(count, gap);
        }
        return count;
    }

    Mesh *mesh;
    const triang::PointData data;
    std::vector<int> uses;
    std::vector<int> new_points, new_elements; // the numbers that they will have
    std::vector<std::pair<int, int>> heirs;    // of midpoints: an end of their edge
};

template <class Mesh> bool can_be_coarsened(Mesh *mesh)
{
    return take_elements(mesh) && has_sound_links(mesh, [](int, int, int) {});
}

} // namespace zl::adapt
