// Functions on boundary curves: comparing them, joining them, sewing a surface together along them,
// and telling their shape.
#include <cmath>
#include <cstdio>
#include <unordered_map>

#include "geom2d/core/curve_ends.hh"
#include "geom2d/core/parts.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/text.hh"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

bool refuse(const char *function, const char *problem, Place where = Place::here())
{
    return error(Report("%s: %s", function, problem), where);
}

bool is_usable(const char *function, const BND_CURVE *curve)
{
    if (!curve) return refuse(function, "no first bnd passed");
    if (!curve->geom) return refuse(function, "geometry missing\n");
    if (curve->number_of_points < 2) return refuse(function, "bnd's less than 2 points\n");
    return has_sound_vertices(curve);
}

// When only curves with as many points as the first one are looked at, the second may be shorter.
bool are_usable(const char *function, const BND_CURVE *a, const BND_CURVE *b, bool any_second)
{
    if (!a || !b) return refuse(function, a ? "no second bnd passed" : "no first bnd passed");
    if (a->geom != b->geom) return refuse(function, "bnd's point to different geom structures\n");
    return is_usable(function, a) && (any_second ? has_sound_vertices(b) : is_usable(function, b));
}

bool correspond(const char *function, const BND_CURVE *a, const BND_CURVE *b)
{
    return are_usable(function, a, b, true) &&
           (a->number_of_points == b->number_of_points ||
            refuse(function, "boundaries have different length\n"));
}

double distance(const BND_CURVE *a, int i, const BND_CURVE *b, int j)
{
    return length(point_at(a->geom, a->vertex[i]) - point_at(b->geom, b->vertex[j]));
}

CurveEnds ends_of(const BND_CURVE *curve)
{
    return CurveEnds(curve->geom, curve->vertex, curve->number_of_points);
}

} // namespace

// ---- comparisons

int bndcmp(const BND_CURVE *a, const BND_CURVE *b, double eps)
{
    if (!are_usable(__func__, a, b, true) || a->number_of_points != b->number_of_points) return 0;
    const int last = a->number_of_points - 1;
    for (int direction : {1, -1}) {
        auto is_equal = [&](int i) {
            return distance(a, i, b, direction > 0 ? i : last - i) <= eps;
        };
        if (is_equal(0) && is_equal(last) && is_equal(a->number_of_points / 3)) return direction;
    }
    return 0;
}

int bndtst(const BND_CURVE *curve, double eps)
{
    if (!is_usable(__func__, curve)) return -1;
    int equal = 0;
    for (int i = 1; i < curve->number_of_points; i++) equal += distance(curve, 0, curve, i) <= eps;
    return equal ? equal == curve->number_of_points - 1 : -1;
}

int bnd_dist(const BND_CURVE *a, const BND_CURVE *b, double *dist, int *dir)
{
    if (!correspond(__func__, a, b)) return 0;
    const int last = a->number_of_points - 1;
    *dir = distance(a, 0, b, last) >= distance(a, 0, b, 0) ? 1 : -1;
    *dist = 0;
    for (int i = 0; i <= last; i++)
        *dist = std::max(*dist, distance(a, i, b, *dir > 0 ? i : last - i));
    return 1;
}

int bnd_cmp_logic(const BND_CURVE *a, const BND_CURVE *b, double eps)
{
    if (a && b && a->geom != b->geom) {
        printf("bnd_cmp_logic: bnd's point to different geom structures\n");
        return 0;
    }
    return are_usable(__func__, a, b, false) ? ends_of(a).compare(ends_of(b), eps) : 0;
}

int bnd_cmp_paste(const BND_CURVE *a, const BND_CURVE *b, double eps)
{
    if (!are_usable(__func__, a, b, false)) return 0;
    const bool one_great_circle =
        is_restricted_to(a, BND_S3LINE) && is_restricted_to(b, BND_S3LINE) &&
        std::abs(std::abs(dot(a->restriction_data, b->restriction_data)) - 1) < 1e-10;
    const CurveEnds first = ends_of(a), second = ends_of(b);
    constexpr double sharpest = 130 - 1e-9;
    for (int i : {0, 1})
        for (int j : {0, 1})
            if (first.meets(i, second, j, eps))
                return one_great_circle || first.angle(i, second, j) >= sharpest ? 11 + 10 * i + j
                                                                                 : 0;
    return 0;
}

// ---- joining

int g_bnd_curve_invert(BND_CURVE *curve)
{
    if (!curve) return error("g_bnd_curve_invert: no bnd passed");
    const int number = curve->number_of_points;
    for (double *array : {curve->x, curve->y, curve->z})
        if (array) std::reverse(array, array + number);
    if (curve->vertex) std::reverse(curve->vertex, curve->vertex + number);
    if (curve->neighbour && number) std::reverse(curve->neighbour, curve->neighbour + number - 1);
    return 1;
}

int bnd_paste(BND_CURVE *a, BND_CURVE *b, int type)
{
    if (!a || !b) return refuse(__func__, "argument boundary missing");
    if (a->geom != b->geom) return refuse(__func__, "bnd's point to different geom structures");
    if (a->number_of_points < 2 || b->number_of_points < 2)
        return refuse(__func__, "bnd's must have at least two points");
    if (type != 11 && type != 12 && type != 21 && type != 22)
        return refuse(__func__, "type must be 11, 12, 21 or 22");
    if (type / 10 == 1) g_bnd_curve_invert(a);
    if (type % 10 == 2) g_bnd_curve_invert(b);
    return send(a, "merge", b) || refuse(__func__, "merge failed");
}

// ---- sewing

namespace
{

using Replacements = std::unordered_map<int, int>;

// Whether the triangles along the curve exist and can be changed.
bool prepare_triangles(const char *function, const BND_CURVE *curve)
{
    TRIANG2D *mesh = curve->geom;
    bool known = curve->neighbour && mesh->neighbour;
    for (int i = 0; known && i < curve->number_of_points - 1; i++)
        known = curve->neighbour[i] >= 0 && curve->neighbour[i] < mesh->number_of_elements;
    if (!known) return refuse(function, "the triangles along the boundary are not known");
    return has_sound_neighbours(mesh) && own_arrays(mesh);
}

// The corner opposite the edge of a triangle between two points, or -1.
int corner_opposite(const INT3 triangle, int a, int b)
{
    for (int k = 0; k < 3; k++)
        if (std::minmax(triangle[(k + 1) % 3], triangle[(k + 2) % 3]) == std::minmax(a, b))
            return k;
    return -1;
}

// What names points and triangles of a mesh beside the curves that are sewn up. It is gathered
// before anything changes: no step may lack the memory.
struct Followers {
    std::vector<BND_CURVE *> curves;
    std::vector<CONS *> lines;

    Followers(TRIANG2D *mesh, std::initializer_list<const BND_CURVE *> sewn)
    {
        const GEOM2D *geom = as_geom2d(mesh);
        if (!geom) return;
        curves = active_curves_of(geom);
        lines = lines_of(geom);
        std::erase_if(curves, [sewn](const BND_CURVE *curve) {
            return std::ranges::find(sewn, curve) != sewn.end();
        });
    }
};

void replace_points(TRIANG2D *mesh, const Followers &followers, const Replacements &replacements)
{
    auto replace = [&](int &point) {
        if (auto found = replacements.find(point); found != replacements.end())
            point = found->second;
    };
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int &corner : mesh->vertex[e]) replace(corner);
    for (BND_CURVE *curve : followers.curves)
        if (curve->vertex) std::for_each_n(curve->vertex, curve->number_of_points, replace);
    for (CONS *line : followers.lines)
        if (line->vertex) std::for_each_n(line->vertex, line->number_of_points, replace);
}

// The edge opposite corner k has shrunk to a point: the triangles across the other two edges become
// neighbours, and a curve along one of these edges passes to the triangle across the other.
void cut_out(TRIANG2D *mesh, int triangle, int k, int point, const Followers &followers)
{
    int *across = mesh->neighbour[triangle];
    const int one = across[(k + 1) % 3], other = across[(k + 2) % 3];
    if (one >= 0) std::replace(mesh->neighbour[one], mesh->neighbour[one] + 3, triangle, other);
    if (other >= 0) std::replace(mesh->neighbour[other], mesh->neighbour[other] + 3, triangle, one);
    std::fill_n(across, 3, -1);
    mesh->vertex[triangle][k] = point;
    if (one >= 0 && other >= 0) return;
    for (BND_CURVE *curve : followers.curves)
        if (curve->neighbour && curve->number_of_points)
            std::replace(curve->neighbour, curve->neighbour + curve->number_of_points - 1, triangle,
                         std::max({one, other, -1}));
}

} // namespace

void bnd_shrink(BND_CURVE *curve)
try {
    if (!is_usable(__func__, curve) || !prepare_triangles(__func__, curve)) return;
    TRIANG2D *mesh = curve->geom;
    const Followers followers(mesh, {curve});
    const int last = curve->number_of_points - 1, point = curve->vertex[0];
    Replacements replacements;
    for (int i = 1; i <= last; i++) replacements.emplace(curve->vertex[i], point);
    for (int i = 0; i < last; i++) {
        const int triangle = curve->neighbour[i];
        const int k =
            corner_opposite(mesh->vertex[triangle], curve->vertex[i], curve->vertex[i + 1]);
        if (k >= 0) cut_out(mesh, triangle, k, point, followers);
    }
    curve->flags &= ~BND_ACTIVE;
    replace_points(mesh, followers, replacements);
} catch (...) {
    without_memory(__func__);
}

void bnd_id(BND_CURVE *a, BND_CURVE *b, int dir)
try {
    if (!correspond(__func__, a, b) || !prepare_triangles(__func__, a) ||
        !prepare_triangles(__func__, b))
        return;
    TRIANG2D *mesh = a->geom;
    const int last = a->number_of_points - 1;
    auto partner = [&](int i) { return b->vertex[dir >= 0 ? i : last - i]; };
    const Followers followers(mesh, {a, b});
    Replacements replacements;
    for (int i = 0; i <= last; i++) replacements.emplace(partner(i), a->vertex[i]);
    // `places` are the numbers in the messages for the two points.
    auto link = [&](int triangle, int from, int to, int other, std::pair<int, int> places) {
        for (auto [point, place] : {std::pair(from, places.first), std::pair(to, places.second)})
            if (corner_with(mesh->vertex[triangle], point) < 0)
                printf("bnd_id: error occured at place %d\n", place);
        const int k = corner_opposite(mesh->vertex[triangle], from, to);
        if (k >= 0) mesh->neighbour[triangle][k] = other;
    };
    for (int i = 0; i < last; i++) {
        const int at_a = a->neighbour[i], at_b = b->neighbour[dir >= 0 ? i : last - 1 - i];
        link(at_b, partner(i), partner(i + 1), at_a, dir >= 0 ? std::pair(2, 4) : std::pair(8, 10));
        link(at_a, a->vertex[i], a->vertex[i + 1], at_b,
             dir >= 0 ? std::pair(5, 6) : std::pair(12, 14));
    }
    a->flags = b->flags &= ~BND_ACTIVE;
    replace_points(mesh, followers, replacements);
} catch (...) {
    without_memory(__func__);
}

// ---- index lists

void bndsh(int k, BND_CURVE *curve)
{
    const int number = curve->number_of_points;
    for (int i = number - 1; i >= k; i--) curve->vertex[i] = curve->vertex[i - k];
    for (int i = number - 2; i >= k; i--) curve->neighbour[i] = curve->neighbour[i - k];
    std::fill_n(curve->neighbour, k, -1);
}

void bndcpy(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst)
{
    if (count <= 0) return;
    memmove(dst->vertex + to, src->vertex + from, count * sizeof(int));
    memmove(dst->neighbour + to, src->neighbour + from, count * sizeof(int));
}

void bndcp(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst)
{
    const int end = src->vertex[from + count];
    bndcpy(from, to, count, src, dst);
    dst->vertex[to + count] = end;
}

void bndinv(int from, int to, int count, const BND_CURVE *src, BND_CURVE *dst)
{
    if (from + count > src->number_of_points || to < count - 1) {
        error("bndinv: wrong offsets\n");
        return;
    }
    for (int i = 0; i < count; i++) dst->vertex[to - i] = src->vertex[from + i];
    for (int i = 0; i < count - 1; i++) dst->neighbour[to - 1 - i] = src->neighbour[from + i];
}

// ---- shapes

int g_triang1d_linear(const TRIANG1D *line)
{
    const int last = line ? line->number_of_points - 1 : 0;
    if (last < 2) return last == 1;
    const Vec3 chord = point_at(line, last) - point_at(line, 0);
    if (std::abs(chord[0]) + std::abs(chord[1]) + std::abs(chord[2]) <= 1e-10) return 0;
    constexpr double sharpest = (179 + 1e-9) * std::numbers::pi / 180;
    for (int i = 1; i < last; i++)
        if (!(g_vec3_angle(point_at(line, i), point_at(line, i - 1), point_at(line, i + 1)) >
              sharpest))
            return 0;
    return 1;
}

int g_triang1d_planar(const TRIANG1D *line)
{
    const int number = line ? line->number_of_points : 0;
    if (number <= 3) return number == 3;
    const Vec3 p = point_at(line, 1);
    const Vec3 u = p - point_at(line, number / 3 + 1), v = p - point_at(line, 2 * number / 3 + 1);
    const Vec3 across = cross(u, v);
    const double product = length(u) * length(v);
    if (across == Vec3() || dot(across, across) < 1e-10 * product * std::min(product, 1.0))
        return 0;
    const Vec3 normal = unit(across);
    const double thickness = g_triang1d_get_length(line) / 1000;
    for (int i = 0; i < number; i++)
        if (!(std::abs(dot(normal, point_at(line, i) - p)) <= thickness)) return 0;
    return 1;
}

int g_triang1d_circle(const TRIANG1D *line)
{
    if (!g_triang1d_planar(line)) return 0;
    Vec3 first_centre;
    double first_radius = 0;
    for (int i = 0; i + 2 < line->number_of_points; i++) {
        VEC3 triple[3];
        for (int k = 0; k < 3; k++) point_at(line, i + k).copy_to(triple[k]);
        Vec3 centre;
        const double radius = g_vec3_circle(centre, triple);
        if (!first_radius && radius >= 1e-10) {
            first_centre = centre;
            first_radius = radius;
        }
        const double square = first_radius * first_radius;
        if (square && g_vec3_sqrdist(centre, first_centre) - square > square / 100) return 0;
    }
    return first_radius > 0;
}
