// Local coarsening of tetrahedra: a midpoint goes when all pairs of halves around its edge are
// joined.
#include <cstdio>
#include <optional>

#include "fe/adapt/remains.hh"
#include "fe/adapt/tetrahedron.hh"

using namespace zl;
using namespace zl::adapt;

namespace
{

// One half of a bisection, with its corners at the end and in the middle of the bisected edge. The
// other half lies opposite the end, and has the two the other way round.
struct Half {
    int element, end, middle;
};

// The corner that the last bisection made, or -1 when the marks contradict each other.
int newest_corner(const REFINE3D &record)
{
    const int edge = refinement_edge(record), face = newest_face(record);
    if (edge == no_edge || marked_edge(record, face) == no_edge) return -1;
    const int apex = apex_of(record, face);
    for (int corner : g_tetra_info.kant2flach[edge])
        if (level_of(record) % 3 ? corner == apex : corner != apex && corner != face) return corner;
    return -1;
}

class Coarsening
{
public:
    explicit Coarsening(ADAPT3D *mesh) : mesh(mesh), remains(mesh)
    {
        ring.reserve(mesh->number_of_elements + 1); // nothing may fail between two joins
    }

    // A join may allow others, at tetrahedra that have been passed already.
    void run()
    {
        std::vector<int> flagged(mesh->number_of_elements);
        std::iota(flagged.begin(), flagged.end(), 0);
        auto is_done = [&](int e) { return !(mesh->refine[e].flag & G_COARSEN); };
        for (bool joined = true; joined;) {
            joined = false;
            std::erase_if(flagged, is_done);
            for (int e : flagged) {
                if (is_done(e) || !find_ring(e)) continue;
                for (Half &half : ring)
                    if (brother_of(half).element < half.element) half = brother_of(half);
                for (Half half : ring) join(half);
                joined = true;
            }
        }
        remains.close_gaps([&](int from, int to) { point_moved(from, to); },
                           [&](int from, int to) { element_moved(from, to); });
    }

private:
    int end_of(Half half) const { return mesh->vertex[half.element][half.end]; }

    Half brother_of(Half half) const
    {
        return {mesh->neighbour[half.element][half.end], half.middle, half.end};
    }

    // None when the tetrahedron or its brother is to stay, or that has been bisected further.
    std::optional<Half> as_half(int e) const
    {
        const REFINE3D &own = mesh->refine[e];
        if (!level_of(own) || own.flag & G_NO_COARSEN) return {};
        const Half half = {e, newest_face(own), newest_corner(own)};
        if (half.middle < 0) {
            printf("LastPoint in n am Anfang nicht gefunden ret=%d\n", -2);
            return {};
        }
        const int brother = brother_of(half).element;
        if (brother < 0) return {};
        const REFINE3D &other = mesh->refine[brother];
        if (level_of(other) != level_of(own) || other.flag & G_NO_COARSEN) return {};
        const int middle = mesh->vertex[e][half.middle];
        if (newest_corner(other) != half.end)
            printf("Lastpoint in Bruder am richtigen Platz, aber nicht letzter Pkt\n");
        else if (mesh->vertex[brother][half.end] != middle)
            printf("LastPoint %d (%d) in Bruder %d nicht gefunden Tetra=%d(0)\n", middle,
                   half.middle, brother, e);
        else if (mesh->neighbour[brother][half.middle] != e)
            printf("Friend in Bruder zeigt nicht zurueck");
        else
            return half;
        return {};
    }

    // Collects the halves around the same half of the bisected edge, if all can be joined. Where
    // the edge lies between two parts of the boundary, its point stays.
    bool find_ring(int e)
    {
        const std::optional<Half> start = as_half(e);
        if (!start || end_of(*start) == end_of(brother_of(*start))) return false;
        ring.assign(1, *start);
        int face = 0;
        while (face == start->end || face == start->middle) face++;
        const std::optional<int> reached = walk(*start, face);
        if (!reached) return false;
        if (*reached < 0) {
            std::ranges::reverse(ring);
            if (walk(*start, 6 - start->end - start->middle - face) != reached) return false;
        }
        return remains.elements_at(mesh->vertex[e][start->middle]) == 2 * int(ring.size());
    }

    // Answers where the walk ends: at its start, or at a boundary code. None at an obstacle.
    std::optional<int> walk(Half start, int face)
    {
        const int middle = mesh->vertex[start.element][start.middle];
        for (Half here = start; int(ring.size()) <= remains.elements_at(middle);) {
            const int e = mesh->neighbour[here.element][face];
            if (e < 0 || e == start.element) return e;
            const std::optional<Half> next = as_half(e);
            if (!next || mesh->vertex[e][next->middle] != middle) break;
            if (end_of(*next) != end_of(start) ||
                end_of(brother_of(*next)) != end_of(brother_of(start))) {
                printf("Friend-Pkt (loc %d, glob %d) nicht an richtiger Stelle in %d.\n", next->end,
                       end_of(start), e);
                break;
            }
            // The way out lies opposite the third point of the face by which we came in.
            const int third = mesh->vertex[here.element][6 - here.end - here.middle - face];
            face = triang::corner_with(mesh->vertex[e], third);
            if (face < 0 || face == next->end || face == next->middle) break;
            ring.push_back(here = *next);
        }
        return {};
    }

    void join(Half half)
    {
        const auto [kept, end, middle] = half;
        const int removed = brother_of(half).element;
        if (mesh->coarse_interpol)
            mesh->coarse_interpol(mesh, kept, removed, mesh->vertex[kept][middle], kept,
                                  mesh->vertex[kept][end], mesh->vertex[removed][middle]);
        REFINE3D &record = mesh->refine[kept], &other = mesh->refine[removed];
        record.flag = (record.flag | other.flag) & ~G_COARSEN;
        other.flag = G_REMOVED;
        record.face_level[end] = other.face_level[end];
        record.face_edge[end] = other.face_edge[end];
        for (int face = 0; face < 4; face++)
            if (face != end && face != middle) mark_opposite(record, face, 6 - end - middle - face);
        remains.join(kept, removed, end, middle);
    }

    void point_moved(int from, int to) const
    {
        if (mesh->move_point)
            mesh->move_point(mesh, from, to);
        else if (mesh->coarse_interpol)
            mesh->coarse_interpol(mesh, -1, -1, from, -1, to, -1);
    }

    void element_moved(int from, int to) const
    {
        if (mesh->move_element)
            mesh->move_element(mesh, from, to);
        else if (mesh->coarse_interpol)
            mesh->coarse_interpol(mesh, from, -1, -1, to, -1, -1);
    }

    ADAPT3D *mesh;
    Remains<ADAPT3D> remains;
    std::vector<Half> ring;
};

} // namespace

/// Undoes the bisections of which a half has G_COARSEN in its flag, where the mesh stays conforming
/// and no half has G_NO_COARSEN. The last points and tetrahedra fill the gaps.
extern "C" void *adapt3d_coarse_local()
{
    ZL_RECEIVER(ADAPT3D);
    if (!has_records<ADAPT3D>(self)) return self.fail("coarsen: no coarsen without refine");
    if (!can_be_coarsened<ADAPT3D>(self)) return self.done(nullptr);
    Coarsening(self).run();
    return self.done();
}
ZL_METHOD(Adapt3d, "coarse-local", adapt3d_coarse_local, changes);

/// Coarsens everywhere. All other flags are lost.
extern "C" void *adapt3d_coarse_global_send()
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("refine_inter : can't manage classes");
    return self.done_if(bool(send_with_all_flagged<ADAPT3D>(self, G_COARSEN, "coarse-local")));
}
ZL_METHOD(Adapt3d, "coarse-global-send", adapt3d_coarse_global_send, changes);

/// The same as "coarse-local", for buttons.
extern "C" void *adapt3d_coarse_send()
{
    Self<ADAPT3D> self(on_instance);
    if (!self) return self.fail("refine_inter : can't manage classes");
    return self.done_if(send(self, "coarse-local"));
}
ZL_METHOD(Adapt3d, "coarse-send", adapt3d_coarse_send, changes);
