// The primitives of the depth sort: where they are kept, and how they are cut by the cube and by
// each other's planes. Cuts interpolate the colours, and remember which edges the display drew.
#include "devices/depthsort/depth_patch.hh"

#include <algorithm>

#include "devices/common/polygon.hh"
#include "devices/images/readdisplay.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::depth;

double g_depthsort_z_interval = 2;
double g_depthsort_z_magic_1 = 0, g_depthsort_z_magic_2 = 1;
int g_depthsort_raw_clipping;
double g_depthsort_tolerance_factor = 1;

Tolerances zl::depth::tolerance;
PatchStore zl::depth::patches;

namespace
{

// Half of a line of width 1: a little more than on usual screens and on paper.
constexpr double half_line = 0.002;

struct PolygonCorner : Vertex {
    bool edge;
};

PolygonCorner between(const PolygonCorner &a, const PolygonCorner &b, double t)
{
    return {{zl::between(a.position, b.position, t), zl::between(a.color, b.color, t)}, false};
}

// A line or a triangle while it is cut.
class Piece
{
public:
    explicit Piece(const DEPTH_PATCH &whole) : whole(whole), count(is_line() ? 2 : 3)
    {
        for (int i = 0; i < count; i++) corners[i] = {whole.vertex[i], whole.edge[i]};
    }

    // Keeps the part where `distance` is not negative.
    template <class Distance> Piece &cut(Distance distance)
    {
        auto at = [&](const PolygonCorner &corner) { return distance(corner.position); };
        if (is_line()) {
            const double a = at(corners[0]), b = at(corners[1]);
            if (a < 0 && b < 0)
                count = 0;
            else if (a < 0 || b < 0)
                corners[a < 0 ? 0 : 1] = between(corners[0], corners[1], a / (a - b));
        } else if (count <= most_corners * 2 / 3) {
            PolygonCorner left[most_corners];
            count = cut_polygon(corners, count, at, left);
            std::copy_n(left, count, corners);
        }
        return *this;
    }

    // A quadrilateral is better divided along its shorter diagonal.
    Piece &begin_at_shorter_diagonal()
    {
        auto diagonal = [this](int i) {
            return length(corners[i].position - corners[i + 2].position);
        };
        if (count == 4 && diagonal(1) < diagonal(0)) std::rotate(corners, corners + 1, corners + 4);
        return *this;
    }

    void store() const
    {
        DEPTH_PATCH piece = whole;
        piece.is_piece = true;
        if (is_line() && count) {
            piece.vertex[0] = corners[0];
            piece.vertex[1] = piece.vertex[2] = corners[1];
            patches.add(piece);
        }
        for (int i = 2; i < count; i++) {
            piece.vertex[0] = corners[0];
            piece.vertex[1] = corners[i - 1];
            piece.vertex[2] = corners[i];
            piece.edge[0] = i == 2 && corners[0].edge;
            piece.edge[1] = corners[i - 1].edge;
            piece.edge[2] = i == count - 1 && corners[i].edge;
            patches.add(piece);
        }
    }

private:
    static constexpr int most_corners = 15;
    bool is_line() const { return whole.type == DEPTH_PATCH::line; }

    const DEPTH_PATCH &whole;
    int count;
    PolygonCorner corners[most_corners];
};

// Answers false for a triangle with two corners in one place.
bool measure(DEPTH_PATCH &patch)
{
    if (patch.type == DEPTH_PATCH::line) {
        patch.extent = xy_distance(patch[0], patch[1]);
        patch.flat = patch.extent <= tolerance.g_min_edge_length;
    } else if (patch.type == DEPTH_PATCH::triangle) {
        patch.extent = turn(patch[0], patch[1], patch[2]) / 2;
        patch.flat = std::abs(patch.extent) <= tolerance.g_min_area;
        for (int i = 0; i < 3; i++) {
            const Vec3 &a = patch[i], &b = patch[(i + 1) % 3];
            const double on_screen = xy_distance(a, b);
            if (on_screen + std::abs(a[2] - b[2]) <= tolerance.g_ttol) return false;
            if (on_screen <= tolerance.g_min_edge_length) patch.flat = true;
        }
    } else {
        patch.flat = true;
    }
    return true;
}

void clip_depth_patch(const DEPTH_PATCH &patch)
{
    if (patch.type != DEPTH_PATCH::triangle && patch.type != DEPTH_PATCH::line) return;
    Piece piece(patch);
    for (int axis : {2, 1, 0})
        for (double side : {1, -1}) piece.cut([=](const Vec3 &p) { return 1 - side * p[axis]; });
    piece.store();
}

double snapped_height(const Plane &plane, const Vec3 &p)
{
    const double height = plane.height_of(p);
    return std::abs(height) <= tolerance.same_depth ? 0 : height;
}

} // namespace

void zl::depth::get_tolerance_values(double factor, double depth_of_scene)
{
    const double f = factor > 1e-10 ? std::min(factor, 100.0) : 1e-10;
    tolerance.g_min_edge_length = 2e-4 * f;
    tolerance.g_min_area = 4e-6 * f * f;
    tolerance.g_bigtol = 1e-4 * f;
    tolerance.g_ttol = std::min(2.220446049250313e-13 / tolerance.g_min_edge_length, 1e-6);
    // Projections scale the depth as they like.
    tolerance.same_depth = tolerance.g_ttol + tolerance.g_bigtol * depth_of_scene / 100;
    tolerance.on_surface = tolerance.g_ttol + tolerance.g_bigtol * depth_of_scene * 5;
}

double DEPTH_PATCH::reach() const
{
    if (type == triangle) return 0;
    const double width = type == line ? std::abs(double(extra)) : type == point ? extent : 1;
    return half_line * (width > 1 ? std::min(width, 16.0) : 1);
}

Plane DEPTH_PATCH::plane() const
{
    const Vec3 &p = (*this)[0];
    const Vec3 u = (*this)[1] - p, v = (*this)[2] - p;
    if (type != triangle)
        return {p[0], p[1], p[2], u[0] * u[2] / (extent * extent), u[1] * u[2] / (extent * extent)};
    const Vec3 normal = cross(u, v);
    return {p[0], p[1], p[2], -normal[0] / normal[2], -normal[1] / normal[2]};
}

void PatchStore::add(DEPTH_PATCH patch)
{
    if (!measure(patch)) return;
    if (count == int(blocks.size()) * block_size)
        blocks.push_back(std::make_unique_for_overwrite<DEPTH_PATCH[]>(block_size));
    (*this)[count++] = patch;
}

void zl::depth::new_depth_patch(DEPTH_PATCH patch)
{
    constexpr double inside = 0.99999, outside = 1.00001, far_off = 1e100;
    bool leaves_cube = false;
    for (Vertex &vertex : patch.vertex)
        for (double &x : vertex.position.v) {
            if (!(std::abs(x) < far_off)) return;
            if (std::abs(x) >= outside)
                leaves_cube = true;
            else if (std::abs(x) > inside)
                x = std::copysign(inside, x);
        }
    if (!leaves_cube || (patch.type == DEPTH_PATCH::text && is_reading_back))
        patches.add(patch);
    else if (!g_depthsort_raw_clipping)
        clip_depth_patch(patch);
}

bool zl::depth::reaches(const DEPTH_PATCH &patch, const Plane &plane, int side)
{
    return std::ranges::any_of(patch.vertex, [&](const Vertex &vertex) {
        return side * snapped_height(plane, vertex.position) > 0;
    });
}

bool zl::depth::straddles(const DEPTH_PATCH &patch, const Plane &plane)
{
    double low = 0, high = 0;
    for (const Vertex &vertex : patch.vertex) {
        const double height = snapped_height(plane, vertex.position);
        low = std::min(low, height);
        high = std::max(high, height);
    }
    return low < 0 && high > 0;
}

void zl::depth::split_patch(const DEPTH_PATCH &patch, const Plane &plane)
{
    for (double side : {-1, 1})
        Piece(patch)
            .cut([&](const Vec3 &p) { return side * snapped_height(plane, p); })
            .begin_at_shorter_diagonal()
            .store();
}
