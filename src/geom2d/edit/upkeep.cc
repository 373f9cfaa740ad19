// Curves, lines, normals and refine records after a triangulation was edited.
#include "geom2d/edit/upkeep.hh"

#include <map>

#include "fe/adapt/records.hh"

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

void follow_points(TRIANG2D *mesh)
{
    GEOM2D *geom = as_geom2d(mesh);
    if (!geom) return;
    geom->flag &= ~GEOM2D_NORMALS_VALID;
    if (curve_count(geom)) send(geom, "assign-bnd-send");
}

void follow_triangles(TRIANG2D *mesh)
{
    if (auto *adaptive = reinterpret_cast<ADAPT2D *>(mesh); g_has_superclass(mesh, Adapt2d))
        adapt::refresh_records(adaptive, 0, adapt::record_count(adaptive));
    GEOM2D *geom = as_geom2d(mesh);
    if (geom && geom->neighbour && curve_count(geom) && !find_triangles_of_curves(geom))
        send(geom, "make-bnd-send");
    follow_points(mesh);
}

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
