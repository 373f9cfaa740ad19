// Refining and coarsening discrete surfaces: normals, colours and boundary curves follow the
// triangles. Normals and colours also follow other changes of the points.
#include "geom2d/core/refinement.hh"

#include "fe/adapt/records.hh"
#include "geom2d/core/parts.hh"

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

template <class Action> void for_active_curves(const GEOM2D *geom, Action action)
{
    for (int c = 0; c < curve_count(geom); c++) {
        BND_CURVE *curve = curve_at(geom, c);
        if (is_active(curve) && curve->vertex && curve->neighbour && curve->number_of_points > 1)
            action(curve);
    }
}

// Calls shift (first entry, end) for each array of a curve, with the entries from `first` on.
template <class Shift> void shift_points(BND_CURVE *curve, int first, Shift shift)
{
    for (double *array : {curve->x, curve->y, curve->z})
        if (array) shift(array + first, array + curve->number_of_points);
    for (int *array : {curve->vertex, curve->neighbour})
        shift(array + first, array + curve->number_of_points);
}

// ---- bisection

bool insert_point(BND_CURVE *curve, int place, const GEOM2D *geom, int point)
{
    const int number = curve->number_of_points;
    if (number >= curve->max_number_of_points && !send(curve, "list-alloc", number + 10))
        return error("g_geom2d_default_interpol: can't alloc memory");
    shift_points(curve, place,
                 [](auto *from, auto *end) { std::copy_backward(from, end, end + 1); });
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

// ---- coarsening

void renumber_triangle(const GEOM2D *geom, int from, int to)
{
    for_active_curves(geom, [&](BND_CURVE *curve) {
        std::replace(curve->neighbour, curve->neighbour + curve->number_of_points - 1, from, to);
    });
}

void follow_join(ADAPT2D *self, int kept, int removed, int middle, int, int, int)
{
    const auto *geom = reinterpret_cast<GEOM2D *>(self);
    if (!has_boundary_edge(geom, kept) && !has_boundary_edge(geom, removed)) return;
    renumber_triangle(geom, removed, kept);
    for_active_curves(geom, [&](BND_CURVE *curve) {
        int *last = curve->vertex + curve->number_of_points - 1;
        const int *found = std::find(curve->vertex + 1, last, middle);
        if (found == last) return;
        shift_points(curve, int(found - curve->vertex) + 1,
                     [](auto *from, auto *end) { std::copy(from, end, from - 1); });
        curve->number_of_points--;
    });
}

// What a point has besides its values becomes the mean of what the others have.
void mix_vectors(GEOM2D *geom, int point, std::span<const int> others)
{
    for (VEC3 *array : {geom->normal, geom->color_vertex}) {
        if (!array) continue;
        Vec3 mean;
        for (int other : others) mean += Vec3(array[other]) / double(others.size());
        mean.copy_to(array[point]);
    }
}

void follow_element(ADAPT2D *self, int from, int to)
{
    auto *geom = reinterpret_cast<GEOM2D *>(self);
    if (geom->color_patch) Vec3(geom->color_patch[from]).copy_to(geom->color_patch[to]);
    if (has_boundary_edge(geom, to)) renumber_triangle(geom, from, to);
}

void follow_point(ADAPT2D *self, int from, int to)
{
    auto *geom = reinterpret_cast<GEOM2D *>(self);
    mix_vectors(geom, to, {&from, 1});
    for_active_curves(geom, [&](BND_CURVE *curve) {
        std::replace(curve->vertex, curve->vertex + curve->number_of_points, from, to);
    });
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
    const int ends[] = {a, b};
    mix_vectors(geom, middle, ends);
    if (geom->color_patch) Vec3(geom->color_patch[kept]).copy_to(geom->color_patch[added]);
    if (!has_boundary_edge(geom, kept) && !has_boundary_edge(geom, added)) return;
    for_active_curves(
        geom, [&](BND_CURVE *curve) { follow_bisection(curve, geom, kept, added, a, b, middle); });
}

bool zl::geom2d::curves_cover_boundary(const GEOM2D *geom)
{
    int uncovered = 0;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int across : geom->neighbour[e]) uncovered += across < 0;
    bool fit = true;
    for_active_curves(geom, [&](const BND_CURVE *curve) {
        for (int j = 0; j < curve->number_of_points - 1; j++, uncovered--) {
            const int e = curve->neighbour[j];
            fit = fit && e >= 0 && e < geom->number_of_elements &&
                  corner_with(geom->vertex[e], curve->vertex[j]) >= 0 &&
                  corner_with(geom->vertex[e], curve->vertex[j + 1]) >= 0;
        }
    });
    return fit && !uncovered;
}

void zl::geom2d::follow_refinement(GEOM2D *geom)
{
    geom->interpol = g_geom2d_default_interpol;
    geom->coarse_interpol = follow_join;
    geom->move_element = follow_element;
    geom->move_point = follow_point;
}

extern "C" void *geom2d_mix_point(int point, const int *others, int count)
{
    ZL_RECEIVER(GEOM2D);
    mix_vectors(self, point, {others, size_t(count)});
    return self.done(send(self, "^mix-point", point, others, count));
}
ZL_METHOD(Geom2d, "mix-point", geom2d_mix_point, 0);

/// Bisects the marked triangles, and moves the new boundary points onto the restrictions of their
/// curves. Returns the receiver, or NULL.
extern "C" void *geom2d_refine_local_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^refine-local")) return self.done(nullptr);
    return self.done(send(self, "restrict-bnd-send"));
}
ZL_METHOD(Geom2d, "refine-local-send", geom2d_refine_local_send, changes);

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
