// Local refinement of triangles. The marked ones are bisected, then those on which a point hangs,
// until there is none. The newest corner of a triangle decides its next bisection, so that the
// angles stay bounded.
#include <cstdio>
#include <queue>

#include "fe/adapt/bisection.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::adapt;

namespace
{

// Hands out elements as a loop would find them that runs over all of them again and again.
class Sweeps
{
public:
    void add(int e)
    {
        waiting.push({e > position.second ? position.first : position.first + 1, e});
    }

    // -1 at the end.
    int next()
    {
        while (!waiting.empty() && waiting.top() == position) waiting.pop();
        if (waiting.empty()) return -1;
        position = waiting.top();
        return position.second;
    }

private:
    using Position = std::pair<int, int>; // the sweep and the element
    Position position = {0, -1};
    std::priority_queue<Position, std::vector<Position>, std::greater<>> waiting;
};

struct Growth {
    long points = 0, elements = 0;
    int level = 0; // the highest among the triangles that are bisected
};

// Only edges that are there now will be bisected, each once: the refinement edges of the marked
// triangles, and of all that have such an edge.
Growth foresee_growth(const ADAPT2D *mesh)
{
    Growth growth;
    std::vector<unsigned char> cut_edges(mesh->number_of_elements);
    for (int start = 0; start < mesh->number_of_elements; start++) {
        if (mesh->refine[start].flag != G_REFINE) continue;
        for (int e = start; e >= 0;) {
            const int edge = mesh->refine[e].edge, other = mesh->neighbour[e][edge];
            if (cut_edges[e] & 1 << edge) break;
            cut_edges[e] |= 1 << edge;
            if (other >= 0) cut_edges[other] |= 1 << facing_side(mesh, e, edge);
            growth.points++;
            growth.elements += other >= 0 ? 2 : 1;
            for (int bisected : {e, other})
                if (bisected >= 0)
                    growth.level = std::max<int>(growth.level, mesh->refine[bisected].level);
            e = other;
        }
    }
    return growth;
}

bool lacks_memory(const char *what)
{
    g_errorbox("refine: can't allocate memory", __FILE__, __LINE__, what);
    return false;
}

bool make_room(ADAPT2D *mesh, const Growth &growth)
{
    while (mesh->max_number_of_points < mesh->number_of_points + growth.points) {
        const int old = mesh->max_number_of_points;
        if (old > INT_MAX / 2 || !send(mesh, "list-alloc", 2 * old, mesh->max_number_of_elements))
            return lacks_memory("get_point_memory(tr)");
        printf("refine: %8.1f Kb new point memory allocated\n", old * 24.0 / 1024);
    }
    while (mesh->max_number_of_elements < mesh->number_of_elements + growth.elements) {
        const int old = mesh->max_number_of_elements;
        if (old > INT_MAX / 2 || !send(mesh, "list-alloc", mesh->max_number_of_points, 2 * old))
            return lacks_memory("get_element_memory(tr)");
        printf("refine: %8.1f Kb new element memory allocated\n", old * 31.0 / 1024);
    }
    return true;
}

// Makes a parent's record that of the half which has the new point at `middle` and keeps `end`.
REFINE2D half_of(REFINE2D record, int middle, int end)
{
    unsigned char *level = record.vertex_level;
    if (!level[0] && !level[1] && !level[2]) level[record.edge] = 1;
    level[middle] = std::max(level[record.edge], level[end]) + 1;
    record.flag = G_REFINE;
    record.edge = middle;
    record.brother = end;
    record.level++;
    return record;
}

class Refinement
{
public:
    explicit Refinement(ADAPT2D *mesh) : mesh(mesh), bisection(mesh), values(mesh) {}

    bool run()
    {
        if (!bisection.read_links()) return false;
        const int count = mesh->number_of_elements;
        for (int e = 0; e < count; e++)
            if (mesh->refine[e].edge > 2) mesh->refine[e].edge = g_a2_refine_edge(mesh, e);
        const Growth growth = foresee_growth(mesh);
        if (growth.level >= highest_level) return error(too_many_levels);
        if (!make_room(mesh, growth)) return false;
        if (!values.grow()) return lacks_memory("get_point_memory(tr)");

        Backup backup(mesh);
        std::vector<int> hanging;
        for (int e = 0; e < count; e++)
            if (mesh->refine[e].flag == G_REFINE) bisect(e, [&](int at) { hanging.push_back(at); });
        Sweeps closure;
        for (int e : hanging)
            if (bisection.has_hanging_point(e)) closure.add(e);
        for (int e; (e = closure.next()) >= 0;)
            if (bisection.has_hanging_point(e)) bisect(e, [&](int at) { closure.add(at); });
        const bool followed(send(mesh, "follow-splits", splits.data(), int(splits.size())));
        if (followed) backup.give_up();
        return followed;
    }

private:
    void bisect(int e, auto hang)
    {
        const REFINE2D parent = mesh->refine[e];
        const int first = (parent.edge + 1) % 3, second = (parent.edge + 2) % 3;
        const int a = mesh->vertex[e][first], b = mesh->vertex[e][second];
        const auto *cut = bisection.hanging_on(e, parent.edge);
        const int middle = cut ? cut->middle : add_midpoint(mesh, values, a, b);
        if (!cut) splits.push_back({a, b, middle});
        const int added = mesh->number_of_elements;
        bisection.split(e, first, second, middle, hang);
        if (mesh->interpol) mesh->interpol(mesh, e, b, a, middle, e, added);
        mesh->refine[e] = half_of(parent, second, first);
        mesh->refine[added] = half_of(parent, first, second);
    }

    ADAPT2D *mesh;
    Bisection<ADAPT2D> bisection;
    fe::VertexValues<ADAPT2D> values;
    std::vector<std::array<int, 3>> splits;
};

} // namespace

/// Bisects the triangles whose flag is G_REFINE, and as many others as keep the mesh conforming.
/// All halves have this flag afterwards. Returns the receiver, or NULL with the mesh as it was.
extern "C" void *adapt2d_refine_local()
{
    ZL_RECEIVER(ADAPT2D);
    if (!has_records<ADAPT2D>(self)) {
        g_errorbox("refine: no refine criteria", __FILE__, __LINE__, "tr->refine");
        return self.done(nullptr);
    }
    if (!take_elements<ADAPT2D>(self) || !Refinement(self).run()) return self.done(nullptr);
    if (self->bnd_function) send(self, "fit-bndfunctions-send");
    return self.done();
}

ZL_METHOD(Adapt2d, "refine-local", adapt2d_refine_local, changes);

/// The same as "refine-local", for buttons.
extern "C" void *adapt2d_refine_local_send()
{
    ZL_RECEIVER(ADAPT2D);
    return self.done(send(self, "refine-local"));
}
ZL_METHOD(Adapt2d, "refine-local-send", adapt2d_refine_local_send, changes);

/// Bisects every triangle at least once.
extern "C" void *adapt2d_refine_global_send()
{
    ZL_RECEIVER(ADAPT2D);
    if (!self->refine) send(self, "set-rfc-field-send");
    return self.done_if(bool(send_with_all_flagged<ADAPT2D>(self, G_REFINE, "refine-local")));
}
ZL_METHOD(Adapt2d, "refine-global-send", adapt2d_refine_global_send, changes);

/// Takes over the marks and the history of `other`, which has the same triangles, so that both are
/// refined alike. Returns the receiver, or NULL.
extern "C" void *adapt2d_copy_refine(const ADAPT2D *other)
{
    ZL_RECEIVER(ADAPT2D);
    if (!g_has_superclass(other, Adapt2d) || !other->refine)
        return self.fail("adapt2d_copy_refine: no refine field\n");
    if (other->number_of_elements != self->number_of_elements)
        return self.fail("adapt2d_copy_refine: different connectivity\n");
    const int room = self->max_number_of_elements, number = std::min(record_count(other), room);
    if (!triang::has_places(triang::points_of(other)) || !send(self, "refinement-alloc", room))
        return self.done(nullptr);
    if (number) memmove(self->refine, other->refine, number * sizeof(REFINE2D));
    refresh_records<ADAPT2D>(self, number, room);
    // Which edge of a triangle is the longest may differ between the two.
    for (int e = 0; e < self->number_of_elements; e++)
        if (self->refine[e].edge > 2) self->refine[e].edge = g_a2_refine_edge(other, e);
    return self.done();
}
ZL_METHOD(Adapt2d, "copy-refine", adapt2d_copy_refine, changes);
