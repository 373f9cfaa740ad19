// How two primitives of the depth sort lie to each other. Only the place where they overlap on the
// screen counts, so that nothing is cut unless it really pierces something.
//
// Lines and points are painted wider than they are. So they are also compared with triangles that
// they only come near to: a line on a surface comes after the triangles on both of its sides.
#include <algorithm>
#include <array>

#include "devices/common/polygon.hh"
#include "devices/depthsort/depth_patch.hh"

using namespace zl;
using namespace zl::depth;

namespace
{

constexpr double least_area = 1e-12; // what is smaller is seen from its edge
constexpr size_t most_regions = 200; // of a patch that may be hidden

// One side of a line on the screen. The distance is above 0 inside.
struct HalfPlane {
    double a, b, c;

    double operator()(const Vec3 &p) const { return a * p[0] + b * p[1] + c; }
    HalfPlane grown(double margin) const { return {a, b, c + margin}; }
    HalfPlane opposite() const { return {-a, -b, -c}; }
};

HalfPlane left_of(const Vec3 &from, const Vec3 &to)
{
    const double scale = 1 / xy_distance(from, to);
    const double a = (from[1] - to[1]) * scale, b = (to[0] - from[0]) * scale;
    return {a, b, -a * from[0] - b * from[1]};
}

HalfPlane inside_of_edge(const DEPTH_PATCH &triangle, int i)
{
    const HalfPlane left = left_of(triangle[i], triangle[i == 2 ? 0 : i + 1]);
    return triangle.extent > 0 ? left : left.opposite();
}

bool has_area(const DEPTH_PATCH &triangle)
{
    return std::abs(triangle.extent) > least_area;
}

// The part of a line that is left after some cuts. A point is a line without a length.
struct Stretch {
    Vec3 from, to;
    bool is_left = true;

    explicit Stretch(const DEPTH_PATCH &line) : from(line[0]), to(line[1]) {}
    Stretch &cut(const HalfPlane &side)
    {
        const double a = side(from), b = side(to);
        if (a < 0 && b < 0)
            is_left = false;
        else if (a < 0 || b < 0)
            (a < 0 ? from : to) = between(from, to, a / (a - b));
        return *this;
    }
    Vec3 middle() const { return (from + to) / 2; }
    double length() const { return xy_distance(from, to); }
};

// Of two at the same depth the one that was drawn first is seen, as in a depth buffer.
bool wins_tie(int serial, int other_serial)
{
    return serial < other_serial;
}

// By the lowest and the highest point of a primitive above another one.
Relation by_heights(double low, double high, double margin, bool can_be_cut, bool wins_ties)
{
    if (low >= -margin && (wins_ties || high > margin)) return {Relation::in_front};
    if (high <= margin) return {Relation::behind};
    if (can_be_cut) return {Relation::pierces};
    return {low + high > 0 ? Relation::in_front : Relation::behind, true};
}

Relation triangle_to_triangle(const DEPTH_PATCH &small, const DEPTH_PATCH &large)
{
    if (!has_area(large)) return {Relation::apart};
    HalfPlane sides[3];
    for (int i = 0; i < 3; i++) { // this settles it for most neighbours in a mesh
        const HalfPlane &side = sides[i] = inside_of_edge(large, i).grown(-tolerance.g_ttol);
        if (side(small[0]) < 0 && side(small[1]) < 0 && side(small[2]) < 0)
            return {Relation::apart};
    }
    Vec3 corners[9] = {small[0], small[1], small[2]}, others[9];
    int count = cut_polygon(corners, 3, sides[0], others);
    count = cut_polygon(others, count, sides[1], corners);
    count = cut_polygon(corners, count, sides[2], others);
    if (count < 3) return {Relation::apart};

    const Plane plane = large.plane();
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int i = 0; i < count; i++) {
        low = std::min(low, plane.height_of(others[i]));
        high = std::max(high, plane.height_of(others[i]));
    }
    return by_heights(low, high, tolerance.same_depth, !small.flat,
                      wins_tie(small.serial, large.serial));
}

// The line does not cross the triangle, but may be painted over its rim.
Relation line_near_triangle(const DEPTH_PATCH &line, const DEPTH_PATCH &triangle,
                            const HalfPlane sides[3], double rise)
{
    const double reach = line.reach();
    Stretch near(line);
    for (int i = 0; i < 3; i++) near.cut(sides[i].grown(reach));
    near.cut({1, 0, reach - triangle.min(0)}).cut({-1, 0, reach + triangle.max(0)});
    near.cut({0, 1, reach - triangle.min(1)}).cut({0, -1, reach + triangle.max(1)});
    if (!near.is_left) return {Relation::apart};

    const Vec3 p = near.middle();
    const double depth = std::clamp(triangle.plane().depth_at(p), triangle.min(2), triangle.max(2));
    const double own_rise =
        line.type == DEPTH_PATCH::line
            ? std::abs(line[1][2] - line[0][2]) * reach / std::max(line.extent, reach)
            : 0;
    const bool is_seen = p[2] >= depth - rise - own_rise - tolerance.on_surface;
    return {is_seen ? Relation::in_front : Relation::behind,
            triangle.flat || near.length() < 6 * reach};
}

Relation line_to_triangle(const DEPTH_PATCH &line, const DEPTH_PATCH &triangle)
{
    if (!has_area(triangle)) return {Relation::apart};
    HalfPlane sides[3];
    Stretch inside(line);
    for (int i = 0; i < 3; i++) {
        const HalfPlane &side = sides[i] = inside_of_edge(triangle, i);
        if (std::max(side(line[0]), side(line[1])) < -line.reach()) return {Relation::apart};
        inside.cut(side.grown(-tolerance.g_ttol));
    }
    // How much nearer the triangle comes within the width of the line.
    const Plane plane = triangle.plane();
    const double slope = std::sqrt(plane.slope_x * plane.slope_x + plane.slope_y * plane.slope_y);
    const double rise = std::min(slope * line.reach(), triangle.max(2) - triangle.min(2));
    if (!inside.is_left) return line_near_triangle(line, triangle, sides, rise);
    const auto [low, high] =
        std::minmax({plane.height_of(inside.from), plane.height_of(inside.to)});
    return by_heights(low, high, tolerance.on_surface + rise / 4, !line.flat, true);
}

// Of two lines that cross or run along each other.
Relation line_to_line(const DEPTH_PATCH &small, const DEPTH_PATCH &large)
{
    if (small.type != DEPTH_PATCH::line || large.flat) return {Relation::apart};
    if (small.vertex[0].color == large.vertex[0].color) return {Relation::apart};
    const HalfPlane left = left_of(large[0], large[1]);
    const double margin = tolerance.g_bigtol;
    auto beyond = [](const HalfPlane &side, const Vec3 &p) {
        return HalfPlane{side.b, -side.a, side.a * p[1] - side.b * p[0]};
    };
    Stretch common(small);
    common.cut(left.grown(margin)).cut(left.opposite().grown(margin));
    common.cut(beyond(left, large[0]).grown(-margin));
    common.cut(beyond(left.opposite(), large[1]).grown(-margin));
    if (!common.is_left) return {Relation::apart};
    const double height = large.plane().height_of(common.middle());
    return by_heights(height, height, tolerance.same_depth, false,
                      wins_tie(small.serial, large.serial));
}

Relation compare_with_larger(const DEPTH_PATCH &small, const DEPTH_PATCH &large)
{
    if (small.type == DEPTH_PATCH::triangle) return triangle_to_triangle(small, large);
    if (large.type == DEPTH_PATCH::triangle) return line_to_triangle(small, large);
    return line_to_line(small, large);
}

// ---- intersections

// The two points where the rim of a triangle passes through a plane that it straddles.
std::array<Vec3, 2> trace_on(const DEPTH_PATCH &triangle, const DEPTH_PATCH &other)
{
    const Plane plane = other.plane();
    std::array<Vec3, 2> ends;
    for (int i = 0; i < 3; i++) {
        const Vec3 &a = triangle[i], &b = triangle[(i + 1) % 3];
        const double at_a = plane.height_of(a), at_b = plane.height_of(b);
        if ((at_a < 0) != (at_b < 0)) ends[at_a < 0] = between(a, b, at_a / (at_a - at_b));
    }
    return ends;
}

// ---- hidden patches

// A convex part of a patch that nothing is known to cover yet. That of a line has two corners.
using Region = std::vector<Vec3>;

Region part_of(const Region &region, const HalfPlane &side, bool is_line)
{
    Region part(2 * region.size());
    part.resize(cut_polygon(region.data(), int(region.size()), side, part.data()));
    double size = 0;
    for (size_t i = 1; i < part.size(); i++)
        size += is_line ? xy_distance(part[0], part[i]) : turn(part[0], part[i - 1], part[i]) / 2;
    if (std::abs(size) < (is_line ? tolerance.g_ttol : least_area)) part.clear();
    if (is_line && part.size() > 2) // a cut line comes back the way it went
        part.erase(part.begin() + (side(region[0]) < 0 ? 0 : 2));
    return part;
}

// Adds to `left` what of a region lies outside a triangle.
void cut_off(const Region &region, const DEPTH_PATCH &triangle, bool is_line,
             std::vector<Region> &left)
{
    const size_t before = left.size();
    Region inside = region;
    for (int i = 0; i < 3 && !inside.empty(); i++) {
        const HalfPlane side = inside_of_edge(triangle, i).grown(tolerance.g_ttol);
        Region outside = part_of(inside, side.opposite(), is_line);
        if (!outside.empty()) left.push_back(std::move(outside));
        inside = part_of(inside, side, is_line);
    }
    if (!inside.empty()) return;
    left.resize(before); // nothing is covered: the region stays in one piece
    left.push_back(region);
}

} // namespace

bool zl::depth::is_larger(const DEPTH_PATCH &a, const DEPTH_PATCH &b)
{
    if (a.type != b.type) return a.type < b.type;
    const double of_a = std::abs(a.extent), of_b = std::abs(b.extent);
    return of_a != of_b ? of_a > of_b : a.serial < b.serial;
}

Relation zl::depth::compare(const DEPTH_PATCH &a, const DEPTH_PATCH &b)
{
    if (a.serial == b.serial) return {Relation::apart};
    if (is_larger(b, a)) return compare_with_larger(a, b);
    Relation relation = compare_with_larger(b, a);
    if (relation.side == Relation::behind)
        relation.side = Relation::in_front;
    else if (relation.side == Relation::in_front)
        relation.side = Relation::behind;
    return relation;
}

Shadow::Shadow(const DEPTH_PATCH &patch)
    : is_known(patch.type == DEPTH_PATCH::triangle && has_area(patch)), serial(patch.serial)
{
    if (!is_known) return;
    for (int i = 0; i < 3; i++) {
        const HalfPlane inside = inside_of_edge(patch, i);
        edges[i] = {{inside.a, inside.b, 0}, -inside.c};
    }
    const Plane own = patch.plane();
    const Vec3 backwards = {own.slope_x, own.slope_y, -1};
    plane = {backwards, dot(backwards, patch[0])};
}

bool Shadow::misses(const DEPTH_PATCH &other) const
{
    if (!is_known || other.type != DEPTH_PATCH::triangle) return false;
    const double depth =
        wins_tie(other.serial, serial) ? tolerance.same_depth : -tolerance.same_depth;
    return plane.misses(other, depth) || std::ranges::any_of(edges, [&](const Side &edge) {
               return edge.misses(other, tolerance.g_ttol);
           });
}

void zl::depth::add_cut_line(const DEPTH_PATCH &a, const DEPTH_PATCH &b)
{
    if (!has_area(a) || !has_area(b) || !straddles(a, b.plane()) || !straddles(b, a.plane()))
        return;
    // Both traces lie on the line where the planes meet.
    const auto [start, end] = trace_on(a, b);
    const auto [one, other] = trace_on(b, a);
    const double whole = length(end - start);
    if (whole <= 1e-7) return;
    const Vec3 along = (end - start) / whole;
    const auto [low, high] = std::minmax({dot(one - start, along), dot(other - start, along)});
    const double from = std::max(low, 0.0), to = std::min(high, whole);
    if (to - from <= 1e-7) return;
    const Vertex first = {start + from * along, {}}, last = {start + to * along, {}};
    patches.add({{first, last, last}, 0, cut_line_serial, 1, DEPTH_PATCH::line, false, {true}});
}

bool zl::depth::obscured(const DEPTH_PATCH &patch,
                         const std::vector<const DEPTH_PATCH *> &triangles)
{
    const bool is_line = patch.type == DEPTH_PATCH::line;
    if (!is_line && patch.type != DEPTH_PATCH::triangle) return false;
    if (!is_line && !has_area(patch)) return true;
    std::vector<Region> regions = {{patch[0], patch[1]}}, left;
    if (!is_line) regions[0].push_back(patch[2]);
    for (const DEPTH_PATCH *triangle : triangles) {
        if (compare(patch, *triangle).side == Relation::apart) continue;
        left.clear();
        for (const Region &region : regions) cut_off(region, *triangle, is_line, left);
        regions.swap(left);
        if (regions.empty() || regions.size() > most_regions) break;
    }
    return regions.empty();
}
