// Local coarsening of triangles: a midpoint goes when the two or four halves around it are joined.
#include <optional>

#include "fe/adapt/remains.hh"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::adapt;

namespace
{

// The halves of a bisection. The first one has the lower number, and stays.
struct Pair {
    int kept, removed;
    bool operator==(const Pair &) const = default;
};

// The side along the parent's bisected edge.
int outer_side(const REFINE2D &record)
{
    return 3 - record.edge - record.brother;
}

// None when there was no bisection, or the other half has been bisected further.
std::optional<Pair> pair_of(const ADAPT2D *mesh, int e)
{
    const REFINE2D &own = mesh->refine[e];
    if (!own.level || own.brother > 2 || own.edge > 2 || own.edge == own.brother) return {};
    const int brother = mesh->neighbour[e][own.brother];
    if (brother < 0) return {};
    const REFINE2D &other = mesh->refine[brother];
    if (other.level != own.level || other.edge != own.brother || other.brother != own.edge ||
        mesh->vertex[brother][other.edge] != mesh->vertex[e][own.edge] ||
        mesh->neighbour[brother][other.brother] != e)
        return {};
    return Pair{std::min(e, brother), std::max(e, brother)};
}

int middle_of(const ADAPT2D *mesh, Pair pair)
{
    return mesh->vertex[pair.kept][mesh->refine[pair.kept].edge];
}

void announce(ADAPT2D *mesh, Pair pair)
{
    auto end_of = [&](int e) { return mesh->vertex[e][mesh->refine[e].brother]; };
    if (mesh->coarse_interpol)
        mesh->coarse_interpol(mesh, pair.kept, pair.removed, middle_of(mesh, pair), pair.kept,
                              end_of(pair.kept), end_of(pair.removed));
}

void join(ADAPT2D *mesh, Remains<ADAPT2D> &remains, Pair pair, bool is_inner)
{
    REFINE2D &record = mesh->refine[pair.kept];
    remains.join(pair.kept, pair.removed, record.brother, record.edge);
    unsigned char *level = record.vertex_level;
    level[record.edge] = mesh->refine[pair.removed].vertex_level[record.edge];
    record.edge = outer_side(record);
    record.flag = G_COARSEN;
    if (--record.level) { // its own brother lies opposite its oldest corner
        const int next = (record.edge + 1) % 3, last = (record.edge + 2) % 3;
        record.brother = level[next] < level[last] ? next : last;
    } else {
        record.brother = G_REFINE_NONE;
        if (is_inner) std::fill_n(level, 3, 0);
    }
}

void coarsen(ADAPT2D *mesh, Remains<ADAPT2D> &remains, int e)
{
    const std::optional<Pair> pair = pair_of(mesh, e);
    if (!pair) return;
    const int middle = middle_of(mesh, *pair), side = outer_side(mesh->refine[e]);
    const auto [low, high] =
        std::minmax(mesh->neighbour[pair->kept][side], mesh->neighbour[pair->removed][side]);
    const bool is_inner = high >= 0;
    const Pair across = {low, high};
    if (remains.elements_at(middle) != (is_inner ? 4 : 2) || across == *pair) return;
    if (is_inner && (low < 0 || pair_of(mesh, low) != across || middle_of(mesh, across) != middle))
        return;
    announce(mesh, *pair);
    if (is_inner) announce(mesh, across);
    join(mesh, remains, *pair, is_inner);
    if (is_inner) join(mesh, remains, across, is_inner);
}

} // namespace

/// Undoes the bisections of which a half has the flag G_COARSEN, where the mesh stays conforming.
/// The joined triangles have this flag afterwards. The last points and triangles fill the gaps.
extern "C" void *adapt2d_coarsen_local()
{
    ZL_RECEIVER(ADAPT2D);
    if (!has_records<ADAPT2D>(self)) {
        g_errorbox("coarsen: no coarsen without refine", __FILE__, __LINE__, "tr->refine");
        return self.done(nullptr);
    }
    if (!can_be_coarsened<ADAPT2D>(self)) return self.done(nullptr);
    Remains<ADAPT2D> remains(self);
    for (int e = 0; e < self->number_of_elements; e++)
        if (self->refine[e].flag == G_COARSEN && remains.has_element(e)) coarsen(self, remains, e);
    remains.close_gaps(
        [&](int from, int to) {
            if (self->move_point) self->move_point(self, from, to);
        },
        [&](int from, int to) {
            if (self->move_element) self->move_element(self, from, to);
        });
    return self.done();
}
ZL_METHOD(Adapt2d, "coarsen-local", adapt2d_coarsen_local, changes);

/// Coarsens everywhere. Some triangles lose more than one level.
extern "C" void *adapt2d_coarsen_global_send()
{
    ZL_RECEIVER(ADAPT2D);
    if (!self->refine) {
        g_errorbox("coarsen-global: no coarsen without refine", __FILE__, __LINE__, "tr->refine");
        return self.done(nullptr);
    }
    return self.done_if(bool(send_with_all_flagged<ADAPT2D>(self, G_COARSEN, "coarsen-local")));
}
ZL_METHOD(Adapt2d, "coarsen-global-send", adapt2d_coarsen_global_send, changes);
