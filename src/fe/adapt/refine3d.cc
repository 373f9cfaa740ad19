// Local refinement of tetrahedra. The flagged ones are bisected, then, pass after pass, those on
// whose faces a point hangs. The marks of the faces are handed down in such a way that three
// generations bisect each edge of a tetrahedron once, and only a few shapes ever occur.
#include <span>
#include <utility>

#include "fe/adapt/bisection.hh"
#include "fe/adapt/tetrahedron.hh"

using namespace zl;
using namespace zl::adapt;

namespace
{

// The points that one refinement has made, by the edges that they bisect. Tetrahedra around an edge
// need not be neighbours when they come to it.
class Midpoints
{
public:
    struct Entry {
        int lower_end;
        int previous;      // the last midpoint before that had the same higher end
        int last_cut = -1; // of the faces around the edge
    };

    explicit Midpoints(int points) : first(points), latest(points, -1) {}

    Entry &operator[](int middle) { return entries[middle - first]; }

    // -1 for an edge that is still whole.
    int find(int a, int b)
    {
        int middle = latest[std::max(a, b)];
        while (middle >= 0 && (*this)[middle].lower_end != std::min(a, b))
            middle = (*this)[middle].previous;
        return middle;
    }

    // The next point of the mesh.
    void add(int a, int b)
    {
        entries.push_back({std::min(a, b), latest[std::max(a, b)]});
        latest[std::max(a, b)] = int(latest.size());
        latest.push_back(-1);
    }

private:
    int first;
    std::vector<int> latest;
    std::vector<Entry> entries;
};

// Makes a parent's record that of the half which has the new point at `middle` and keeps `end`.
REFINE3D half_of(REFINE3D record, int middle, int end)
{
    const int level = level_of(record) + 1;
    record.flag &= ~G_REFINE;
    record.face_level[end] = level;
    for (int face = 0; face < 4; face++)
        if (face != middle && (face != end || level % 3)) mark_opposite(record, face, middle);
    return record;
}

// Records that were made with the room, before there were tetrahedra, mark nothing.
bool has_no_marks(const ADAPT3D *mesh)
{
    const std::span records(mesh->refine, mesh->number_of_elements);
    return std::ranges::any_of(records, [](auto &r) { return refinement_edge(r) == no_edge; }) &&
           std::ranges::none_of(records, level_of);
}

int grown(int room)
{
    return int(std::min<double>(1.6 * (room + 1.0), INT_MAX));
}

class Refinement
{
public:
    explicit Refinement(ADAPT3D *mesh)
        : mesh(mesh), bisection(mesh), values(mesh), midpoints(mesh->number_of_points),
          generations(mesh->number_of_elements)
    {
    }

    bool run()
    {
        if (!bisection.read_links()) return false;
        if (has_no_marks(mesh)) mark_longest_edges(mesh);
        std::vector<int> due;
        for (int e = 0; e < mesh->number_of_elements; e++)
            if (mesh->refine[e].flag & G_REFINE) due.push_back(e);
        if (due.empty()) return true;
        Backup backup(mesh);
        bool sound = values.grow() || error("vertex_alloc failed");
        while (sound && !due.empty()) sound = pass(due);
        if (sound) backup.give_up();
        return sound;
    }

private:
    // Halves wait until their neighbours have followed, unless all of them wait for each other.
    bool pass(std::vector<int> &due)
    {
        const int count = mesh->number_of_elements;
        for (int e : due)
            if (bisection.hangs_on_neighbour(e))
                hanging.push_back(e);
            else if (!bisect(e))
                return false;
        if (mesh->number_of_elements == count)
            for (int e : due)
                if (!bisect(e)) return false;
        std::erase_if(hanging, [&](int e) { return !bisection.has_hanging_point(e); });
        std::ranges::sort(hanging);
        due.assign(hanging.begin(), std::unique(hanging.begin(), hanging.end()));
        hanging.clear();
        return true;
    }

    bool bisect(int e)
    {
        const REFINE3D parent = mesh->refine[e];
        const int edge = refinement_edge(parent);
        if (edge == no_edge) return complain("Couldn't find global refinement edge", e);
        if (level_of(parent) >= highest_level) return error(too_many_levels);
        if (generations[e] > 4) complain("Tetraeder will be refined too often", e);
        const auto [first, second] = g_tetra_info.kant2ecke[edge];
        const int a = mesh->vertex[e][first], b = mesh->vertex[e][second];
        int middle = midpoints.find(a, b);
        if (!make_room(middle < 0)) return false;
        if (middle < 0) {
            midpoints.add(a, b);
            middle = add_midpoint(mesh, values, a, b);
        }
        const auto [half_a, half_b] = mesh->interpol ? earlier_halves(e, a, middle) : Halves();

        const int added = mesh->number_of_elements;
        if (!bisection.split(e, first, second, middle, [&](int at) { hanging.push_back(at); }))
            return complain("No common vertex on refinement edge", e);
        mesh->refine[e] = half_of(parent, second, first);
        mesh->refine[added] = half_of(parent, first, second);
        generations.push_back(++generations[e]);
        if (!mesh->interpol) return true;
        while (cut_before.size() < bisection.cuts.size())
            cut_before.push_back(std::exchange(midpoints[middle].last_cut, int(cut_before.size())));
        mesh->interpol(mesh, e, a, b, middle, e, added, half_a, half_b);
        return true;
    }

    struct Halves {
        int with_a = -1, with_b = -1;
    };

    // Of another tetrahedron at the same edge, a neighbour if possible.
    Halves earlier_halves(int e, int a, int middle)
    {
        const Bisection<ADAPT3D>::Cut *cut = nullptr;
        for (int face = 0; face < 4; face++)
            if (auto *own = bisection.hanging_on(e, face); own && own->middle == middle) cut = own;
        for (int i = midpoints[middle].last_cut; i >= 0 && !(cut && cut->open); i = cut_before[i])
            cut = &bisection.cuts[i];
        if (!cut) return {};
        return {cut->halves[cut->ends[0] != a], cut->halves[cut->ends[0] == a]};
    }

    bool make_room(bool for_point)
    {
        const int &points = mesh->max_number_of_points, &elements = mesh->max_number_of_elements;
        if (for_point && mesh->number_of_points >= points - 1 &&
            !(send(mesh, "list-alloc", grown(points), elements) && values.grow()))
            return error("vertex_alloc failed");
        if (mesh->number_of_elements >= elements - 1 &&
            !send(mesh, "list-alloc", points, grown(elements)))
            return error("tetra_alloc failed");
        return true;
    }

    bool complain(const char *message, int e) const
    {
        error(message);
        return ad3d_print(mesh, e, nullptr);
    }

    ADAPT3D *mesh;
    Bisection<ADAPT3D> bisection;
    fe::VertexValues<ADAPT3D> values;
    Midpoints midpoints;
    std::vector<int> hanging;               // candidates for the next pass
    std::vector<int> cut_before;            // for each cut: the one before it at the same edge
    std::vector<unsigned char> generations; // for each element: bisections in this refinement
};

void *refine_flagged(int flag_for_all)
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("refine-global : can't find Tetraedation");
    if (!self->refine && !send(self, "refine-init")) return self.done(nullptr);
    constexpr int all_bits = ~0;
    return self.done_if(
        bool(send_with_all_flagged<ADAPT3D>(self, flag_for_all, "refine-local", all_bits)));
}

} // namespace

/// Bisects the tetrahedra whose flag has G_REFINE, and as many others as keep the mesh conforming.
/// That bit is cleared. Returns the receiver, or NULL with the mesh as it was.
extern "C" void *adapt3d_refine_local()
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("refine can't manage classe");
    if (!has_records<ADAPT3D>(self)) {
        error("no refine criteria");
        return self.done();
    }
    return self.done_if(take_elements<ADAPT3D>(self) && Refinement(self).run());
}
ZL_METHOD(Adapt3d, "refine-local", adapt3d_refine_local, changes);

/// Bisects every tetrahedron at least once.
extern "C" void *adapt3d_refine_global_send()
{
    return refine_flagged(G_REFINE);
}
ZL_METHOD(Adapt3d, "refine-global-send", adapt3d_refine_global_send, changes);

/// "refine-local", also for a mesh that has no refine records yet.
extern "C" void *adapt3d_refine_send()
{
    return refine_flagged(0);
}
ZL_METHOD(Adapt3d, "refine-send", adapt3d_refine_send, changes);

// For clients whose table of projects names it. There is nothing to add: Adapt3d always has its
// methods, since it cannot make room without "refine-init".
extern "C" void *project_adapt3d_setup()
{
    Self<INSTANCE> self(on_instance);
    return self ? self.done() : self.refuse();
}
