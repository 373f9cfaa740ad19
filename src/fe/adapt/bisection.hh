// The bisection of triangles and tetrahedra, and the bookkeeping for the time in which one of two
// neighbours has bisected their common side and the other has not.
//
// Both halves of an element number their corners and sides as it did. So a side keeps its number
// however often its element is bisected, and nothing has to be searched for.
#pragma once

#include <array>
#include <deque>
#include <vector>

#include "fe/adapt/links.hh"

namespace zl::adapt
{

template <class Mesh> class Bisection
{
public:
    static constexpr int corners = triang::corner_count<Mesh>;

    // A side that has been cut in two, while the element across it is still whole.
    struct Cut {
        int ends[2];    // of the bisected edge
        int halves[2];  // the elements at these ends
        int further[2]; // the cuts of halves that have been cut again, or -1
        int middle;
        int side : 8; // its number in the halves
        bool open;
    };
    std::deque<Cut> cuts; // many, and none is copied when there are more

    explicit Bisection(Mesh *mesh) : mesh(mesh), sides(mesh->number_of_elements) {}

    // Comes first. False, with a report, for a mesh that cannot be refined.
    bool read_links()
    {
        return has_sound_links(mesh, [&](int e, int k, int facing) {
            sides[e][k] = {matching, unsigned(facing)};
        });
    }

    // The cut whose point hangs on a side of the element, or NULL.
    const Cut *hanging_on(int e, int k) const
    {
        return sides[e][k].state == whole ? &cuts[sides[e][k].number] : nullptr;
    }
    bool has_hanging_point(int e) const { return has_side(e, whole); }
    bool hangs_on_neighbour(int e) const { return has_side(e, half); }

    // Bisects the edge between two corners. The element keeps the first; the other half is
    // appended, for which there must be room. `hang` is called with the elements on which a point
    // now hangs. False when a neighbour has cut a common side at another edge.
    bool split(int e, int first, int second, int middle, auto hang)
    {
        const int added = mesh->number_of_elements++;
        const int ends[2] = {mesh->vertex[e][first], mesh->vertex[e][second]};
        std::copy_n(mesh->vertex[e], corners, mesh->vertex[added]);
        std::copy_n(mesh->neighbour[e], corners, mesh->neighbour[added]);
        sides.push_back(sides[e]);
        mesh->vertex[e][second] = mesh->vertex[added][first] = middle;
        hand_over(e, added, first);
        link(e, first, added, second);
        for (int k = 0; k < corners; k++) {
            if (k == first || k == second || sides[e][k].state == boundary) continue;
            const Cut cut = {{ends[0], ends[1]}, {e, added}, {-1, -1}, middle, k, true};
            if (sides[e][k].state != whole)
                open(cut, hang);
            else if (!close(cut))
                return false;
        }
        for (int part : {e, added})
            if (has_hanging_point(part)) hang(part);
        return true;
    }

private:
    enum State : unsigned { boundary, matching, whole, half };
    struct Side {
        State state : 2 = boundary;
        unsigned number : 30 = 0; // of the neighbour's side when they match, otherwise of the cut
    };

    bool has_side(int e, State state) const
    {
        return std::ranges::any_of(sides[e], [=](Side side) { return side.state == state; });
    }

    void link(int a, int side_of_a, int b, int side_of_b)
    {
        mesh->neighbour[a][side_of_a] = b;
        mesh->neighbour[b][side_of_b] = a;
        sides[a][side_of_a] = {matching, unsigned(side_of_b)};
        sides[b][side_of_b] = {matching, unsigned(side_of_a)};
    }

    static int which_half(const Cut &cut, int e)
    {
        return cut.halves[0] == e && cut.further[0] < 0 ? 0 : 1;
    }

    // A side passes whole to the new half.
    void hand_over(int from, int to, int k)
    {
        const Side side = sides[from][k];
        if (side.state == matching) mesh->neighbour[mesh->neighbour[from][k]][side.number] = to;
        if (side.state == half) cuts[side.number].halves[which_half(cuts[side.number], from)] = to;
    }

    // We are the first to cut this side.
    void open(const Cut &cut, auto hang)
    {
        const int e = cut.halves[0], other = mesh->neighbour[e][cut.side];
        const Side side = sides[e][cut.side];
        const unsigned number = cuts.size();
        if (side.state == matching) {
            sides[other][side.number] = {whole, number};
            hang(other);
        } else {
            cuts[side.number].further[which_half(cuts[side.number], e)] = number;
        }
        for (int part : cut.halves) sides[part][cut.side] = {half, number};
        cuts.push_back(cut);
    }

    // The neighbour has cut it before: his halves and ours find each other.
    bool close(const Cut &ours)
    {
        Cut &theirs = cuts[sides[ours.halves[0]][ours.side].number];
        if (!std::ranges::is_permutation(ours.ends, theirs.ends)) return false;
        const int turned = ours.ends[0] != theirs.ends[0];
        for (int i = 0; i < 2; i++) {
            const int further = theirs.further[i ^ turned];
            if (further < 0)
                link(ours.halves[i], ours.side, theirs.halves[i ^ turned], theirs.side);
            else
                sides[ours.halves[i]][ours.side] = {whole, unsigned(further)};
        }
        theirs.open = false;
        return true;
    }

    Mesh *mesh;
    std::vector<std::array<Side, corners>> sides;
};

// The mesh as it was. It comes back unless the refinement succeeds, also when there is no memory to
// go on: how far a refinement spreads is not known before.
template <class Mesh> class Backup
{
public:
    explicit Backup(Mesh *mesh)
        : mesh(mesh), points(mesh->number_of_points),
          records(mesh->refine, mesh->refine + mesh->number_of_elements),
          vertex(mesh->vertex[0], mesh->vertex[records.size()]),
          neighbour(mesh->neighbour[0], mesh->neighbour[records.size()])
    {
    }
    ~Backup()
    {
        if (!mesh) return;
        mesh->number_of_points = points;
        mesh->number_of_elements = int(records.size());
        std::ranges::copy(records, mesh->refine);
        std::ranges::copy(vertex, mesh->vertex[0]);
        std::ranges::copy(neighbour, mesh->neighbour[0]);
    }
    Backup(const Backup &) = delete;
    Backup &operator=(const Backup &) = delete;

    void give_up() { mesh = nullptr; }

private:
    Mesh *mesh;
    int points;
    std::vector<std::remove_pointer_t<decltype(Mesh::refine)>> records;
    std::vector<int> vertex, neighbour;
};

// Appends the middle of an edge, with its function values. There must be room.
template <class Mesh>
int add_midpoint(Mesh *mesh, const fe::VertexValues<Mesh> &values, int a, int b)
{
    const int middle = mesh->number_of_points++;
    for (double *array : {mesh->x, mesh->y, mesh->z})
        if (array) array[middle] = 0.5 * (array[a] + array[b]);
    values.mix(middle, a, b);
    return middle;
}

// Levels are bytes.
constexpr int highest_level = 250;
constexpr const char *too_many_levels = "refine: an element has been bisected too often";

} // namespace zl::adapt
