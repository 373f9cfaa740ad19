// Better triangles by flips: the common side of two neighbours gives way to the other diagonal of
// their quadrilateral. Points never move.
#include <cstdio>
#include <numbers>

#include "projects/project.hh"
#include "triang/picking/pick_loop.hh"
#include "triang/topology/links.hh"
#include "zolpa/math.h"
#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

constexpr double pi = std::numbers::pi;

// Two triangles at their common side, from p1 to p3. p0 belongs to the first, p2 to the second.
struct Quadrilateral {
    int p0, p1, p2, p3;
    bool is_oriented; // the triangles run along the side in opposite directions
    bool is_whole;    // they have the same points there, and meet nowhere else

    Quadrilateral(const TRIANG2D *mesh, int e, int k, Link link)
    {
        const int *first = mesh->vertex[e], *second = mesh->vertex[link.element];
        p0 = first[k], p1 = first[next(k)], p2 = second[link.side], p3 = first[previous(k)];
        const int a = second[next(link.side)], b = second[previous(link.side)];
        is_oriented = a == p3 && b == p1;
        is_whole = (is_oriented || (a == p1 && b == p3)) && !repeats_a_point({p0, p1, p2, p3}) &&
                   std::ranges::count(mesh->neighbour[e], link.element) == 1;
    }
};

// On a curved surface the other diagonal may be an edge already, which would get four triangles.
bool has_edge(const TRIANG2D *mesh, int e, int k, int far_point, Star &star)
{
    star.collect(mesh, e, k, next(k)); // as far as it gets
    bool found = false;
    star.for_each_rim_point(mesh, [&](int point) { found |= point == far_point; });
    return found;
}

// The same when an end of the side has three triangles only, which shows without a walk.
bool has_end_of_degree_3(const TRIANG2D *mesh, int e, int k, Link link)
{
    const int *first = mesh->neighbour[e], *second = mesh->neighbour[link.element];
    return (first[next(k)] >= 0 && first[next(k)] == second[previous(link.side)]) ||
           (first[previous(k)] >= 0 && first[previous(k)] == second[next(link.side)]);
}

// Passes over all inner edges until one flips nothing.
class Passes
{
public:
    explicit Passes(TRIANG2D *mesh) : mesh(mesh), changed_in(mesh->number_of_elements) {}

    int passes = 0;
    long flips = 0, skipped = 0;

    // `first` and `second` are those of flip_side; -1 leaves that corner where it is.
    template <class Criterion> void run(Criterion should_flip, int first = -1, int second = -1)
    {
        // Far more than any mesh needs; rounding might flip a side to and fro for ever.
        const long most_passes = 100 + 2L * mesh->number_of_elements;
        long before;
        do {
            passes++;
            before = flips;
            for (int e = 0; e < mesh->number_of_elements; e++)
                for (int k = 0; k < 3; k++) examine(e, k, should_flip, first, second);
        } while (flips > before && passes < most_passes);
    }

private:
    template <class Criterion>
    void examine(int e, int k, Criterion &should_flip, int first, int second)
    {
        const int other = mesh->neighbour[e][k];
        if (other < 0 || other >= e) return;
        const Link link = across(mesh, e, k);
        if (link.side < 0) return;
        if (has_end_of_degree_3(mesh, e, k, link)) {
            skipped++;
            return;
        }
        // What the pass before has left alone is as good as it was.
        if (std::max(changed_in[e], changed_in[other]) < passes - 1) return;
        const Quadrilateral quad(mesh, e, k, link);
        if (!quad.is_whole || !should_flip(quad)) return;
        changed_in[e] = changed_in[other] = passes;
        if (has_edge(mesh, e, k, quad.p2, star)) {
            skipped++;
            return;
        }
        flip_side(mesh, e, k, first < 0 ? k : first, second < 0 ? link.side : second);
        flips++;
    }

    TRIANG2D *mesh;
    std::vector<int> changed_in; // the last pass in which a triangle was flipped, or should be
    Star star;
};

// Delaunay's criterion: the angles opposite the side add up to more than pi.
template <class Distance> bool equiangulate(TRIANG2D *mesh, const char *prefix, Distance square)
{
    if (!has_mutual_links(mesh)) {
        fprintf(stderr, "%sneighbours not correct, returning\n", prefix);
        return false;
    }
    if (!begin_change(mesh)) return false;
    Passes passes(mesh);
    passes.run([&](const Quadrilateral &quad) {
        if (!quad.is_oriented) return false;
        const double diagonal = square(quad.p1, quad.p3);
        auto twice_cosine = [&](int corner) {
            const double a = square(corner, quad.p1), b = square(corner, quad.p3);
            return a * b > 0 ? (a + b - diagonal) / std::sqrt(a * b) : NAN;
        };
        return twice_cosine(quad.p0) + twice_cosine(quad.p2) < -1e-6;
    });
    if (!passes.flips && !passes.skipped) return true;
    printf("%s%d passes, %ld switch%s", prefix, passes.passes, passes.flips,
           passes.flips > 1 ? "es" : "");
    if (passes.skipped) printf(", %ld skipped", passes.skipped);
    printf("\n");
    fflush(stdout);
    return !passes.flips || send(mesh, "follow-elements");
}

// Not a number beside an edge without a length: no flip makes such a triangle better.
double angle_at(const TRIANG2D *mesh, int corner, int a, int b)
{
    const Vec3 u = point_at(mesh, a) - point_at(mesh, corner);
    const Vec3 v = point_at(mesh, b) - point_at(mesh, corner);
    const double lengths = std::sqrt(dot(u, u) * dot(v, v));
    return lengths > 0 ? std::acos(std::clamp(dot(u, v) / lengths, -1.0, 1.0)) : NAN;
}

// When the quadrilateral is convex, with a margin.
bool swap_side(TRIANG2D *mesh, int e, int k)
{
    const Link link = across(mesh, e, k);
    if (link.side < 0) return false;
    const Quadrilateral quad(mesh, e, k, link);
    auto is_convex_at = [&](int end, int other_end) {
        return angle_at(mesh, end, quad.p0, other_end) + angle_at(mesh, end, other_end, quad.p2) <
               0.9 * pi;
    };
    Star star;
    if (!quad.is_whole || !is_convex_at(quad.p1, quad.p3) || !is_convex_at(quad.p3, quad.p1) ||
        has_edge(mesh, e, k, quad.p2, star))
        return false;
    flip_side(mesh, e, k, 2, 2);
    return true;
}

} // namespace

double vec2_angle(const VEC2 a, const VEC2 b, const VEC2 c)
{
    const VEC2 u = {b[0] - a[0], b[1] - a[1]}, v = {c[0] - a[0], c[1] - a[1]};
    const double lengths = std::sqrt(g_vec2_sqrabs(u) * g_vec2_sqrabs(v));
    if (!(lengths > 1e-10)) {
        error("vec2_angle: length of vectors < ZERO_MACHINE");
        return pi;
    }
    const double cosine = g_vec2_skp(u, v) / lengths;
    return cosine + 1 < 1e-10 ? pi : std::acos(std::min(cosine, 1.0));
}

/// Flips edges until the two angles opposite each of them add up to at most 180 degrees, and prints
/// how many. Neighbours of opposite orientation are left alone. Returns the receiver, or NULL when
/// the neighbours are not correct.
extern "C" void *triang2d_equiangulate_send()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    auto square = [=](int a, int b) {
        return g_vec3_sqrdist(point_at(mesh, a), point_at(mesh, b));
    };
    return self.done_if(is_linked(mesh) &&
                        equiangulate(mesh, "triang2d_equiangulate_send: ", square));
}
ZL_METHOD(Triang2d, "equiangulate-send", triang2d_equiangulate_send, changes);

/// Like "equiangulate-send", for the stereographic image of a surface in the 3-sphere.
extern "C" void *triang2d_equiangulate_s3_send()
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_linked(mesh)) return self.done(nullptr);
    std::vector<double> lifted(4 * size_t(mesh->number_of_points));
    for (int i = 0; i < mesh->number_of_points; i++)
        g_proj_stereo_inv(&lifted[4L * i], point_at(mesh, i));
    auto square = [&](int a, int b) { return g_vec4_sqrdist(&lifted[4L * a], &lifted[4L * b]); };
    return self.done_if(equiangulate(mesh, "triang2d_equiangulate_s3_send: ", square));
}
ZL_METHOD(Triang2d, "equiangulate-s3-send", triang2d_equiangulate_s3_send, changes);

/// Like "equiangulate-send", but silent, with a margin of 0.01 radians, and whatever the
/// orientation of the triangles is.
extern "C" void *triang2d_swap_edges_send()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("swap-edges-send : can't manage classes");
    TRIANG2D *mesh = self;
    if (!is_manifold(mesh) || !begin_change(mesh)) return self.done(nullptr);
    auto should_flip = [=](const Quadrilateral &quad) {
        return angle_at(mesh, quad.p0, quad.p1, quad.p3) +
                   angle_at(mesh, quad.p2, quad.p1, quad.p3) >
               pi + 0.01;
    };
    Passes passes(mesh);
    passes.run(should_flip, 2, 2);
    return self.done_if(!passes.flips || send(mesh, "follow-elements"));
}
ZL_METHOD(Triang2d, "swap-edges-send", triang2d_swap_edges_send, changes);

/// Flips the edges beside which the user clicks, until the right mouse button is pressed.
extern "C" void *triang2d_swap_pick()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("swap-pick-send : can't manage classes");
    TRIANG2D *mesh = self;
    if (!is_manifold(mesh) || !begin_change(mesh)) return self.done(nullptr);
    PickLoop picks(mesh, "left  : pick for swapping", "", "right : exit");
    while (picks.next()) {
        VEC3 c;
        const int e = picks.key == G_PICK_LEFT ? picks.picked_triangle(c) : -1;
        if (e < 0) continue;
        const int nearest_side = c[1] <= c[0] ? (c[1] < c[2] ? 1 : 2) : (c[0] < c[2] ? 0 : 2);
        if (swap_side(mesh, e, nearest_side) && send(mesh, "follow-elements")) picks.redraw();
    }
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "swap-pick", triang2d_swap_pick, changes);
