// Questions about the geometry of triangulations: points, edges, angles, neighbours.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"
#include "math/linear/diameter.hh"
#include "triang/storage/triang_point.hh"
#include "zolpa/math/numbers.h"
#include "zolpa/math/vectors.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;

namespace
{

template <class Triang> bool has_point(const Triang *t, int i)
{
    return t && i >= 0 && i < t->number_of_points;
}

bool has_corner(const TRIANG2D *t, int e, int k)
{
    return t && e >= 0 && e < t->number_of_elements && k >= 0 && k < 3;
}

int report(const char *function, const char *problem = "error occurred")
{
    printf("%s: %s\n", function, problem);
    return -1;
}

int nearest_point(const TRIANG2D *t, const VEC3 p, int skip)
{
    double smallest = 1e20;
    int nearest = -1;
    for (int i = 0; i < t->number_of_points; i++) {
        double distance = g_vec3_sqrdist(point_at(t, i), p);
        if (i == skip || !(distance < smallest)) continue;
        smallest = distance;
        nearest = i;
    }
    return nearest;
}

} // namespace

int g_vec3_assign_triang_node(VEC3 out, void *triang, int i)
{
    if (g_triang1d_get_vec(static_cast<TRIANG1D *>(triang), i, out)) return 1;
    report("g_vec3_assign_triang_node");
    return 0;
}

int g_triang1d_get_vec(const TRIANG1D *t, int i, VEC3 out)
{
    if (!has_point(t, i)) return 0;
    point_at(t, i).copy_to(out);
    return 1;
}

double g_triang1d_get_length(const TRIANG1D *t)
{
    if (!has_point(t, 0)) return -1;
    double length = 0;
    for (int i = 1; i < t->number_of_points; i++)
        length += g_vec3_dist(point_at(t, i - 1), point_at(t, i));
    return length;
}

double g_triang2d_get_size(const TRIANG2D *t)
try {
    if (!has_point(t, 0)) return report("g_triang2d_get_size");
    std::vector<Vec3> points;
    for (int i = 0; i < t->number_of_points; i++) points.push_back(point_at(t, i));
    return diameter_of(std::move(points));
} catch (...) {
    return without_memory(__func__);
}

double g_triang2d_point_sqrdist(const TRIANG2D *t, int i, int j)
{
    if (!has_point(t, i) || !has_point(t, j)) return report("g_triang2d_point_sqrdist");
    return g_vec3_sqrdist(point_at(t, i), point_at(t, j));
}

int g_triang2d_point_equal(const TRIANG2D *t, int i, int j, double eps)
{
    if (!t) {
        fprintf(stderr, "g_triang2d_point_equal: no triang\n");
        return 0;
    }
    bool has_i = has_point(t, i);
    if (!has_i || !has_point(t, j)) {
        fprintf(stderr, "g_triang2d_point_equal: %c = %d out of range [0, %d]\n", has_i ? 'q' : 'p',
                has_i ? j : i, t->number_of_points - 1);
        return 0;
    }
    return g_vec3_dist(point_at(t, i), point_at(t, j)) <= std::abs(eps);
}

int g_triang2d_get_cls_pnt(const TRIANG2D *t, const VEC3 p)
{
    return t ? nearest_point(t, p, -1) : report("g_triang2d_get_cls_pnt", "no triang passed");
}

int g_triang2d_get_cls_not(const TRIANG2D *t, const VEC3 p, int skip)
{
    return t ? nearest_point(t, p, skip) : report("g_triang2d_get_cls_not", "no triang passed");
}

double g_triang2d_get_edge_length(const TRIANG2D *t, int e, int k)
{
    if (!has_corner(t, e, k) || !t->vertex) return report("g_triang2d_get_edge_length");
    const int *corner = t->vertex[e];
    return g_vec3_dist(point_at(t, corner[(k + 1) % 3]), point_at(t, corner[(k + 2) % 3]));
}

double g_triang2d_get_vertex_angle(const TRIANG2D *t, int e, int k)
{
    if (!has_corner(t, e, k) || !t->vertex) return report("g_triang2d_get_vertex_angle");
    const int *corner = t->vertex[e];
    return g_vec3_angle(point_at(t, corner[k]), point_at(t, corner[(k + 1) % 3]),
                        point_at(t, corner[(k + 2) % 3]));
}

int g_get_triangle_with_edge(const TRIANG2D *t, int a, int b)
{
    if (!t) return report("g_get_triangle_with_edge", "no triang2d passed, error");
    for (int e = 0; e < t->number_of_elements; e++) {
        auto is_end = [=](int point) { return point == a || point == b; };
        if (std::count_if(t->vertex[e], t->vertex[e] + 3, is_end) >= 2) return e;
    }
    return -1;
}

int g_get_opposite_vertex(const TRIANG2D *t, int e, int k)
{
    if (!has_corner(t, e, k) || !t->neighbour) return report("g_get_opposite_vertex");
    int across = t->neighbour[e][k];
    if (across < 0) return -1;
    int corner = across < t->number_of_elements ? g_get_vecpos_int(e, t->neighbour[across], 3) : -1;
    return corner >= 0 ? corner : report("g_get_opposite_vertex", "heavy error in connectivity");
}

int g_get_opp_vertex(const INT3 tri, int a, int b)
{
    int place = g_get_opp_vertex_ind(tri, a, b);
    return place < 0 ? -1 : tri[place];
}

int g_get_opp_vertex_ind(const INT3 tri, int a, int b)
{
    for (int i = 0; i < 3; i++)
        if (tri[i] != a && tri[i] != b) return i;
    return -1;
}

int g_line_plane_intersect(const TRIANG2D *t, int i0, int i1, int j0, int j1, int j2, VEC3 out)
{
    Vec3 start = point_at(t, i0), way = point_at(t, i1) - start, corner = point_at(t, j0);
    Vec3 normal = cross(corner - point_at(t, j1), corner - point_at(t, j2));
    double speed = dot(way, normal);
    if (speed == 0) {
        error("g_t2d__line_plane_intersect: line and plane are parallel");
        return 1;
    }
    (start + dot(corner - start, normal) / speed * way).copy_to(out);
    return 0;
}
