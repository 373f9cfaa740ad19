// Refining and coarsening discrete surfaces: normals, colours and boundary curves follow each
// bisection. Normals and colours also follow other changes of the points.
#include <span>

#include "geom2d/core/upkeep.hh"
#include "triang/storage/point_data.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

// Only such triangles can lie along a curve.
bool has_boundary_edge(const GEOM2D *geom, int element)
{
    return !geom->neighbour ||
           *std::min_element(geom->neighbour[element], geom->neighbour[element] + 3) < 0;
}

bool insert_point(BND_CURVE *curve, int place, const GEOM2D *geom, int point)
{
    const int number = curve->number_of_points;
    if (number >= curve->max_number_of_points && !send(curve, "list-alloc", number + 10))
        return error("g_geom2d_default_interpol: can't alloc memory");
    auto make_gap = [&](auto *array) {
        if (array) std::copy_backward(array + place, array + number, array + number + 1);
    };
    for (double *array : {curve->x, curve->y, curve->z}) make_gap(array);
    for (int *array : {curve->vertex, curve->neighbour}) make_gap(array);
    curve->number_of_points++;
    curve->vertex[place] = point;
    put_point(curve, place, point_at(geom, point));
    return true;
}

// The triangle may have two segments of one curve. The half with `a` is the added one.
void follow_bisection(BND_CURVE *curve, const GEOM2D *geom, int kept, int added, int a, int b,
                      int middle)
{
    for (int j = 0; j < curve->number_of_points - 1; j++) {
        if (curve->neighbour[j] != kept) continue;
        const int from = curve->vertex[j], to = curve->vertex[j + 1];
        if (std::minmax(from, to) == std::minmax(a, b)) {
            if (!insert_point(curve, j + 1, geom, middle)) return;
            curve->neighbour[j] = from == a ? added : kept;
            curve->neighbour[++j] = from == a ? kept : added;
        } else if (from == a || to == a) {
            curve->neighbour[j] = added;
        }
    }
}

// What a point has besides its values.
void mix_vectors(GEOM2D *geom, int point, std::span<const Share> shares)
{
    for (VEC3 *array : {geom->normal, geom->color_vertex}) {
        if (!array) continue;
        Vec3 sum;
        for (const auto &[other, weight] : shares) sum += weight * Vec3(array[other]);
        sum.copy_to(array[point]);
    }
}

} // namespace

void g_geom2d_default_interpol(ADAPT2D *self, int parent, int a, int b, int middle, int kept,
                               int added)
{
    auto *geom = reinterpret_cast<GEOM2D *>(self);
    if (parent != kept) {
        error("g_geom2d_default_interpol: something wrong with triang indices");
        return;
    }
    const Share halves[] = {{a, 0.5}, {b, 0.5}};
    mix_vectors(geom, middle, halves);
    if (geom->color_patch) Vec3(geom->color_patch[kept]).copy_to(geom->color_patch[added]);
    if (!has_boundary_edge(geom, kept) && !has_boundary_edge(geom, added)) return;
    for (BND_CURVE *curve : active_curves_of(geom))
        if (curve->vertex && curve->neighbour)
            follow_bisection(curve, geom, kept, added, a, b, middle);
}

extern "C" void *geom2d_mix_point(int point, const Share *shares, int count)
{
    ZL_RECEIVER(GEOM2D);
    mix_vectors(self, point, {shares, size_t(count)});
    return self.done(send(self, "^mix-point", point, shares, count));
}
ZL_METHOD(Geom2d, "mix-point", geom2d_mix_point, 0);

/// Bisects the marked triangles, and moves the new boundary points onto the restrictions of their
/// curves. Returns the receiver, or NULL.
extern "C" void *geom2d_refine_local()
{
    ZL_RECEIVER(GEOM2D);
    return self.done_if(send(self, "^refine-local") && send(self, "restrict-bnd-send"));
}
ZL_METHOD(Geom2d, "refine-local", geom2d_refine_local, changes);

/// Takes back bisections everywhere. Curves that still make up the boundary stay, with their
/// restrictions; otherwise they are made anew. Returns the receiver, or NULL.
extern "C" void *geom2d_coarsen_global_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^coarsen-global-send")) return self.done(nullptr);
    const bool kept = curve_count(self) && self->neighbour && curves_cover_boundary(self);
    return self.done(kept ? send(self, "assign-bnd-send") : send(self, "make-bnd-send"));
}
ZL_METHOD(Geom2d, "coarsen-global-send", geom2d_coarsen_global_send, changes);
