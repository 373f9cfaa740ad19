// Curves, lines, normals and refine records after a triangulation was edited.
#include "geom2d/edit/upkeep.hh"

#include <map>

#include "fe/adapt/records.hh"
#include "projects/project.hh"
#include "triang/improve/quarters.hh"

using namespace zl::triang;

namespace zl::geom2d
{

namespace
{

// Answers whether all active curves run along the boundary.
bool find_triangles_of_curves(GEOM2D *geom)
{
    std::map<std::pair<int, int>, int> triangle_at;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            if (geom->neighbour[e][k] < 0)
                triangle_at[std::minmax(geom->vertex[e][next(k)], geom->vertex[e][previous(k)])] =
                    e;
    for (BND_CURVE *curve : active_curves_of(geom)) {
        if (!lies_on(curve, mesh_of(geom))) return false;
        for (int i = 0; i < curve->number_of_points - 1; i++) {
            const auto found =
                triangle_at.find(std::minmax(curve->vertex[i], curve->vertex[i + 1]));
            if (found == triangle_at.end()) return false;
            curve->neighbour[i] = found->second;
        }
    }
    return true;
}

template <class Line> void reroute_line(Line *line, int from, int to)
{
    int *first = line->vertex, *end = first + line->number_of_points;
    if (!first || std::find(first, end, from) == end) return;
    std::replace(first, end, from, to);
    line->number_of_points = int(std::unique(first, std::remove(first, end, -1)) - first);
}

} // namespace

void reroute(GEOM2D *geom, int from, int to)
{
    for (CONS *line : lines_of(geom)) reroute_line(line, from, to);
    for (BND_CURVE *curve : active_curves_of(geom)) {
        reroute_line(curve, from, to);
        if (curve->number_of_points < 2) curve->flags &= ~BND_ACTIVE;
    }
}

void close_lines(GEOM2D *geom)
{
    for (CHAIN **lines : {&geom->hor, &geom->ver})
        if (*lines) *lines = send(*lines, "cons-close");
}

} // namespace zl::geom2d

using namespace zl;
using namespace zl::geom2d;

// ---- notices

extern "C" void *geom2d_follow_map(const MATRIX44 m)
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-map", m)) return self.done(nullptr);
    for (int i = 0; self->normal && i < self->number_of_points; i++)
        image_of_normal(m, self->normal[i]).copy_to(self->normal[i]);
    for (BND_CURVE *curve : curves_of(self)) send(curve, "matrix-mult", m);
    if (curve_count(self)) send(self, "assign-bnd-send");
    return self.done();
}
ZL_METHOD(Geom2d, "follow-map", geom2d_follow_map, 0);

// A curve leaves the restriction to which it has kept until now when its points have.
extern "C" void *geom2d_follow_points()
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-points")) return self.done(nullptr);
    self->flag &= ~GEOM2D_NORMALS_VALID;
    for (BND_CURVE *curve : active_curves_of(self)) {
        const bool has_kept = keeps_restriction(curve);
        if (send(curve, "assign-curve-send") && has_kept) refit_restriction(curve);
    }
    return self.done();
}
ZL_METHOD(Geom2d, "follow-points", geom2d_follow_points, 0);

// Curves find their triangles again. When one no longer runs along the boundary, all are made anew.
extern "C" void *geom2d_follow_elements()
{
    ZL_RECEIVER(GEOM2D);
    if (!send(self, "^follow-elements")) return self.done(nullptr);
    if (self->neighbour && curve_count(self) && !find_triangles_of_curves(self))
        send(self, "make-bnd-send");
    return self.done(send(self, "follow-points"));
}
ZL_METHOD(Geom2d, "follow-elements", geom2d_follow_elements, 0);

// ---- the methods of Triang2d that know nothing of curves

namespace
{

void *edit_triangles(Name inherited)
{
    ZL_RECEIVER(GEOM2D);
    TRIANG2D *mesh = mesh_of(self);
    if (!is_readable(mesh)) return self.done(nullptr);
    auto corners = [=] {
        const auto *first = reinterpret_cast<const int *>(mesh->vertex);
        return std::vector<int>(first, first + 3L * mesh->number_of_elements);
    };
    const std::vector<int> before = corners();
    const bool succeeded = bool(send(self, inherited));
    if (corners() != before) send(mesh, "follow-elements");
    return self.done_if(succeeded);
}

// The middles of the halved sides, by their ends.
using Middles = std::map<std::pair<int, int>, int>;

// A curve that can't take them no longer runs along the boundary, and is made anew.
void insert_middles(BND_CURVE *curve, const Middles &middles)
{
    if (!curve->vertex) return;
    std::vector<int> points;
    for (int i = 0; i < curve->number_of_points; i++) {
        const int point = curve->vertex[i];
        const auto found = i ? middles.find(std::minmax(points.back(), point)) : middles.end();
        if (found != middles.end()) points.push_back(found->second);
        points.push_back(point);
    }
    const int count = int(points.size());
    if (count > curve->max_number_of_points && !send(curve, "list-alloc", count)) return;
    std::ranges::copy(points, curve->vertex);
    curve->number_of_points = count;
}

} // namespace

/// As for Triang2d. The curves keep their restrictions and get the new points of the boundary,
/// which are moved onto these; colours are carried along.
extern "C" void *geom2d_refine4_send()
{
    ZL_RECEIVER(GEOM2D);
    GEOM2D *geom = self;
    if (!send(geom, "^refine4-send")) return self.done(nullptr);
    Middles middles;
    for_each_halved_side(
        geom, [&](int from, int to, int middle) { middles[std::minmax(from, to)] = middle; });
    for (int e = 0; geom->color_patch && e < geom->number_of_elements; e++)
        Vec3(geom->color_patch[quartered_triangle(geom, e)]).copy_to(geom->color_patch[e]);
    for (BND_CURVE *curve : active_curves_of(geom)) insert_middles(curve, middles);
    send(geom, "follow-elements");
    return self.done_if(!curve_count(geom) || send(geom, "restrict-bnd-send"));
}
ZL_METHOD(Geom2d, "refine4-send", geom2d_refine4_send, changes);

/// As for Triang2d; the curves find their triangles again.
extern "C" void *geom2d_swap_edges_send()
{
    return edit_triangles("^swap-edges-send");
}
ZL_METHOD(Geom2d, "swap-edges-send", geom2d_swap_edges_send, changes);

/// As for Triang2d; the curves find their triangles again.
extern "C" void *geom2d_swap_pick()
{
    return edit_triangles("^swap-pick");
}
ZL_PROJECT_METHOD("tr2d-edit", Geom2d, "swap-pick", geom2d_swap_pick, changes);

/// As for Triang2d; the curves find their triangles again.
extern "C" void *geom2d_refine_center_triangle()
{
    return edit_triangles("^refine-center-triangle");
}
ZL_PROJECT_METHOD("tr2d-edit", Geom2d, "refine-center-triangle", geom2d_refine_center_triangle,
                  changes);
