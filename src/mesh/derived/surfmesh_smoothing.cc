// Improving a SurfMesh: closing the cracks where fine patches meet a coarse one, and smoothing it.
#include <algorithm>
#include <cstdio>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "mesh/derived/surfmesh.hh"

using namespace zl;
using namespace zl::surfmesh;

namespace
{

using Vertex = SURFMESH_VERTEX;
using Corner = SURFMESH_CORNER;

// Whether a point lies on a segment, within an angle of five degrees as seen from its start.
bool lies_between(const Vec3 &point, const Vec3 &start, const Vec3 &end)
{
    const Vec3 a = point - start, b = end - start;
    const double aa = dot(a, a), bb = dot(b, b), ab = dot(a, b);
    return aa >= 1e-16 && aa <= bb && ab > 0 && 1 - ab * ab / aa / bb < 0.0075;
}

// ---- cracks

// The corner at `to` of the patch that has the edge that arrives from `from`, or NULL.
Corner *end_of_edge(const Vertex *from, const Vertex *to)
{
    Corner *corner = to->corners;
    while (corner && corner->previous->vertex != from) corner = corner->next_at_vertex;
    return corner;
}

// Whether no patch has the edge that leaves a corner the other way round.
bool is_open(const Corner *start)
{
    for (const Corner *other = start->next->vertex->corners; other; other = other->next_at_vertex)
        if (other->next->vertex == start->vertex) return false;
    return true;
}

// Turns round the vertex of a corner, from patch to patch, to the open edge that leaves it. Returns
// the corner at that edge's end; NULL when the turn is too long.
const Corner *along_open_edge(const Corner *corner)
{
    for (int turns = 0; turns <= 5; turns++) {
        const Corner *beyond = end_of_edge(corner->next->vertex, corner->vertex);
        if (!beyond) return corner->next;
        corner = beyond;
    }
    return nullptr;
}

// The open edges of the fine patches lead from the end of the coarse edge back to its start. The
// vertices on the way become corners of the coarse patch.
bool close_crack(Corner *start, const Corner *first_hanging)
{
    constexpr int most_hanging = 3;
    Vertex *hanging[most_hanging];
    int count = 0;
    for (const Corner *at = first_hanging; at->vertex != start->vertex;) {
        if (count == most_hanging) return false;
        hanging[count++] = at->vertex;
        if (!(at = along_open_edge(at))) return false;
    }
    for (int i = 0; i < count; i++) {
        Corner *corner = new_corner(hanging[i]);
        corner->previous = start;
        corner->next = start->next;
        start->next = start->next->previous = corner;
    }
    return count > 0;
}

bool close_crack_at(Corner *start)
{
    if (!is_open(start)) return false;
    const Corner *end = start->next;
    for (const Corner *other = end->vertex->corners; other; other = other->next_at_vertex)
        if (other != end &&
            lies_between(other->next->vertex->point, start->vertex->point, end->vertex->point) &&
            close_crack(start, other->next))
            return true;
    return false;
}

// ---- smoothing

// The neighbours of a vertex whose edge belongs to one patch only: it arrives from them, or leaves
// for them. Both lists are empty inside the surface.
struct OpenEnds {
    std::vector<const Vertex *> before, after;

    static void meet(const Vertex *vertex, std::vector<const Vertex *> &own,
                     std::vector<const Vertex *> &opposite)
    {
        if (!std::erase(opposite, vertex) && !std::ranges::count(own, vertex))
            own.push_back(vertex);
    }
};

void smooth(Vertex *vertex, OpenEnds &ends)
{
    ends.before.clear();
    ends.after.clear();
    Vec3 sum;
    int count = 0;
    for (const Corner *corner = vertex->corners; corner; corner = corner->next_at_vertex, count++) {
        OpenEnds::meet(corner->previous->vertex, ends.before, ends.after);
        OpenEnds::meet(corner->next->vertex, ends.after, ends.before);
        sum += corner->previous->vertex->point;
    }
    if (ends.before.empty() != ends.after.empty()) {
        printf("SurfMesh mollify : something wrong with SurfMesh connectivity\n");
    } else if (ends.before.empty()) {
        (sum / count).copy_to(vertex->point);
    } else {
        // The boundary is smoothed only where it is nearly straight.
        const Vec3 before = ends.before.back()->point, after = ends.after.back()->point;
        if (lies_between(vertex->point, before, after))
            ((before + after) / 2).copy_to(vertex->point);
    }
}

// A vertex whose patches have no area keeps the direction that it had.
void compute_normal(Vertex *vertex)
{
    const Vec3 point = vertex->point;
    Vec3 sum;
    for (const Corner *corner = vertex->corners; corner; corner = corner->next_at_vertex)
        sum += cross(corner->next->vertex->point - point, corner->previous->vertex->point - point);
    unit(sum == Vec3() ? Vec3(vertex->normal) : sum).copy_to(vertex->normal);
}

} // namespace

int g_PostProcessCurrSurfMesh()
try {
    bool closed = false;
    for (Vertex *vertex = current ? current->vertices : nullptr; vertex; vertex = vertex->next)
        for (Corner *corner = vertex->corners; corner; corner = corner->next_at_vertex)
            closed |= close_crack_at(corner);
    return closed;
} catch (...) {
    return without_memory(__func__);
}

/// Moves every vertex to the mean of its neighbours, once, and gives it a new normal of length 1.
extern "C" void *surfmesh_mollify_send()
{
    ZL_RECEIVER(SURFMESH);
    OpenEnds ends;
    for (Vertex *vertex = self->vertices; vertex; vertex = vertex->next) smooth(vertex, ends);
    for (Vertex *vertex = self->vertices; vertex; vertex = vertex->next) compute_normal(vertex);
    return self.done();
}
ZL_METHOD(SurfMesh, "mollify-send", surfmesh_mollify_send, changes);
