// The boundary of a discrete surface: keeping its curves in step with the points, and finding them
// anew from the triangles.
#include <cstdio>
#include <map>
#include <numbers>
#include <utility>

#include "geom2d/core/curve_ends.hh"
#include "geom2d/core/parts.hh"
#include "geom2d/core/upkeep.hh"
#include "zolpa/math/vectors.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

bool has_list(const GEOM2D *geom)
{
    return geom->bnd_curve && geom->bnd_curve->entries;
}

} // namespace

/// Returns the address of the place in `bnd_curve` of the first active curve through `point`, or
/// NULL. The number is valid until this message is sent again.
extern "C" void *geom2d_get_bnd_index(const VEC3 point)
{
    ZL_RECEIVER(GEOM2D);
    if (!has_list(self)) {
        printf("geom2d_get_bnd_index: no bnd curve for this object\n");
        return self.done(nullptr);
    }
    static int bnd_index;
    for (int c = 0; c < curve_count(self); c++) {
        const BND_CURVE *curve = curve_at(self, c);
        for (int i = 0; is_active(curve) && i < curve->number_of_points; i++)
            if (g_vec3_cmp(point_at(curve, i), point, 1e-8)) return self.done(&(bnd_index = c));
    }
    printf("geom2d_get_bnd_index: point belongs to no bnd_curve\n");
    return self.done(nullptr);
}
ZL_METHOD(Geom2d, "get-bnd-index", geom2d_get_bnd_index, METHOD_UPDATES);

/// Copies the coordinates of the surface into its active curves. Returns the receiver, or NULL when
/// it has no curves.
extern "C" void *geom2d_assign_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_list(self)) printf("geom2d_assign_bnd: no bnd curve for this object\n");
    for (BND_CURVE *curve : active_curves_of(self)) send(curve, "assign-curve-send");
    return self.done_if(has_list(self));
}
ZL_METHOD(Geom2d, "assign-bnd-send", geom2d_assign_bnd_send, changes);

/// Takes the restrictions from all curves: their points do not slide any more.
extern "C" void *geom2d_fix_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    for (BND_CURVE *curve : curves_of(self)) send(curve, "delete-restrict");
    return self.done();
}
ZL_METHOD(Geom2d, "fix-bnd-send", geom2d_fix_bnd_send, changes);

/// Moves the points of each active curve onto its restriction.
extern "C" void *geom2d_restrict_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    for (BND_CURVE *curve : active_curves_of(self)) send(curve, "restrict-send");
    return self.done();
}
ZL_METHOD(Geom2d, "restrict-bnd-send", geom2d_restrict_bnd_send, changes);

/// Prints the length of each active curve. Returns the receiver, or NULL when it has no curves.
extern "C" void *geom2d_compute_bndlen_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_list(self)) return self.done(nullptr);
    for (const BND_CURVE *curve : active_curves_of(self))
        printf("%.8f ", g_triang1d_get_length(points_of(curve)));
    printf("\n");
    return self.done();
}
ZL_METHOD(Geom2d, "compute-bndlen-send", geom2d_compute_bndlen_send, METHOD_UPDATES);

/// Deletes the inactive curves. Returns the receiver, or NULL when it has no curves.
extern "C" void *geom2d_skip_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    const int number = curve_count(self);
    if (!number) return self.done(nullptr);
    LIST_OF_INST *list = self->bnd_curve;
    int kept = 0;
    for (int c = 0; c < number; c++) {
        const bool keeps = is_active(curve_at(self, c));
        INSTANCE *entry = std::exchange(list->entries[c], nullptr);
        if (keeps) {
            list->flags[kept] = list->flags[c];
            list->entries[kept++] = entry;
        } else if (entry) {
            send(entry, "delete");
        }
    }
    list->number = kept;
    if (kept < number) printf("geom2d_skip_bnd: removed inactive bnd's = %d\n", number - kept);
    return self.done();
}
ZL_METHOD(Geom2d, "skip-bnd-send", geom2d_skip_bnd_send, changes);

// ---- curves from triangles

namespace
{

struct Trace {
    std::vector<int> points, triangles;
};

using Edge = std::pair<int, int>; // the lower point first

// With the triangle of each.
std::map<Edge, int> boundary_edges(const GEOM2D *geom)
{
    std::map<Edge, int> edges;
    for (int e = 0; e < geom->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            if (geom->neighbour[e][k] < 0)
                edges[std::minmax({geom->vertex[e][next(k)], geom->vertex[e][previous(k)]})] = e;
    return edges;
}

// Boundary edges of a surface, cut into pieces that run from corner to corner.
class BoundaryTracer
{
public:
    explicit BoundaryTracer(const GEOM2D *geom) : geom(geom), edges_at(geom->number_of_points) {}

    void add_all()
    {
        for (int e = 0; e < geom->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                if (geom->neighbour[e][k] < 0)
                    add_edge(geom->vertex[e][next(k)], geom->vertex[e][previous(k)], e);
    }
    void add_edge(int from, int to, int triangle)
    {
        if (from == to) return; // of a triangle that has shrunk to a point
        for (int end : {from, to}) edges_at[end].push_back(int(edges.size()));
        edges.push_back({from, to, triangle});
    }

    std::vector<Trace> trace_all()
    {
        const std::vector<int> corners = find_corners();
        std::vector<Trace> traces;
        for (int corner : corners)
            for (int edge : edges_at[corner])
                if (!edges[edge].used) traces.push_back(trace(corner, edge));
        return traces;
    }

private:
    struct Segment {
        int from, to, triangle;
        bool used = false;
        int other_end(int point) const { return point == from ? to : from; }
    };

    // Sharper than 125 degrees, or the boundary branches or ends. In the order of their first two
    // edges.
    std::vector<int> find_corners()
    {
        std::vector<int> corners;
        is_corner.assign(edges_at.size(), false);
        for (int point = 0; point < int(edges_at.size()); point++) {
            const std::vector<int> &at = edges_at[point];
            auto end = [&](int k) { return point_at(geom, edges[at[k]].other_end(point)); };
            is_corner[point] =
                at.size() > 2 || at.size() == 1 ||
                (at.size() == 2 && g_vec3_angle(point_at(geom, point), end(0), end(1)) <
                                       125 * std::numbers::pi / 180);
            if (is_corner[point]) corners.push_back(point);
        }
        std::stable_sort(corners.begin(), corners.end(),
                         [&](int a, int b) { return edges_at[a] < edges_at[b]; });
        return corners;
    }

    Trace trace(int point, int edge)
    {
        Trace trace = {{point}, {}};
        for (;;) {
            edges[edge].used = true;
            point = edges[edge].other_end(point);
            trace.points.push_back(point);
            trace.triangles.push_back(edges[edge].triangle);
            if (is_corner[point]) return trace;
            const std::vector<int> &at = edges_at[point];
            edge = at[0] == edge ? at.back() : at[0];
            if (edges[edge].used) {
                printf("no edge found, error\n");
                return trace;
            }
        }
    }

    const GEOM2D *geom;
    std::vector<Segment> edges;
    std::vector<std::vector<int>> edges_at;
    std::vector<bool> is_corner;
};

bool assign(BND_CURVE *curve, GEOM2D *geom, const Trace &trace)
{
    const int number = int(trace.points.size());
    if (!send(curve, "list-alloc", std::max(number, curve->max_number_of_points))) return false;
    curve->number_of_points = number;
    std::copy(trace.points.begin(), trace.points.end(), curve->vertex);
    std::copy(trace.triangles.begin(), trace.triangles.end(), curve->neighbour);
    send(curve, "delete-restrict");
    return send(curve, "set-geom", geom) && send(curve, "assign-curve-send");
}

// The ends of an old curve. When its points have been renumbered, only its own coordinates tell.
CurveEnds old_ends(const BND_CURVE *curve, const GEOM2D *geom)
{
    const int number = curve->number_of_points;
    if (lies_on(curve, mesh_of(geom))) return CurveEnds(mesh_of(geom), curve->vertex, number);
    return CurveEnds(number, [&](int i) { return point_at(curve, i); });
}

// Every trace goes into the old curve that ran there, in its direction. The others get the curves
// that are left then, from the last one on.
bool assign_to_curves(GEOM2D *geom, std::vector<Trace> &traces)
{
    std::vector<BND_CURVE *> waiting = curves_of(geom);
    std::vector<const Trace *> unmatched;
    for (Trace &trace : traces) {
        const CurveEnds ends(mesh_of(geom), trace.points.data(), int(trace.points.size()));
        int direction = 0;
        auto match = std::find_if(waiting.begin(), waiting.end(), [&](const BND_CURVE *curve) {
            return curve->number_of_points > 1 &&
                   (direction = old_ends(curve, geom).compare(ends, 0.01));
        });
        if (match == waiting.end()) {
            printf("geom2d_make_bnd: could not find new bnd in old list\n"
                   "                 new_bnd : index i = %d\n",
                   int(&trace - traces.data()));
            unmatched.push_back(&trace);
            continue;
        }
        if (direction < 0) {
            std::reverse(trace.points.begin(), trace.points.end());
            std::reverse(trace.triangles.begin(), trace.triangles.end());
        }
        if (!assign(*match, geom, trace)) return false;
        waiting.erase(match);
    }
    for (const Trace *trace : unmatched) {
        if (!assign(waiting.back(), geom, *trace)) return false;
        waiting.pop_back();
    }
    return true;
}

} // namespace

/// Makes the boundary curves from the triangles: they run from corner to corner, where the boundary
/// turns by more than 55 degrees or branches. A loop without a corner gets no curve. When there are
/// as many as before, the old curves keep their places, directions and flags, but not their
/// restrictions. Returns the receiver, or NULL.
extern "C" void *geom2d_make_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    if (self->number_of_elements && !self->neighbour) send(self, "make-neighbour-send");
    if (!is_readable(mesh_of(self)) || (self->number_of_elements && !self->neighbour))
        return self.done(nullptr);
    BoundaryTracer tracer(self);
    tracer.add_all();
    std::vector<Trace> traces = tracer.trace_all();
    if (!self->bnd_curve) self->bnd_curve = send(List_Of_Inst, "new-instance", "bnd");
    if (!self->bnd_curve) return self.done(nullptr);
    send(self, "skip-bnd-send");
    if (curve_count(self) != int(traces.size())) {
        if (curve_count(self))
            printf("geom2d_make_bnd: could not use old boundary, flags maybe lost\n");
        send(self->bnd_curve, "list-free");
        if (!send(self->bnd_curve, "list-alloc", traces.size(), Bnd_Curve, "mk-bnd"))
            return self.done(nullptr);
    }
    return self.done_if(assign_to_curves(self, traces));
}
ZL_METHOD(Geom2d, "make-bnd-send", geom2d_make_bnd_send, changes);

// ---- curves after triangles have changed

namespace
{

// The runs of a curve along the boundary, with the triangles that they have now.
std::vector<Trace> runs_of(const BND_CURVE *curve, const std::map<Edge, int> &boundary)
{
    std::vector<Trace> runs(1);
    for (int i = 1; i < curve->number_of_points; i++) {
        const int from = curve->vertex[i - 1], to = curve->vertex[i];
        const auto found = boundary.find(std::minmax({from, to}));
        if (found == boundary.end()) {
            runs.emplace_back();
            continue;
        }
        if (runs.back().points.empty()) runs.back().points.push_back(from);
        runs.back().points.push_back(to);
        runs.back().triangles.push_back(found->second);
    }
    std::erase_if(runs, [](const Trace &run) { return run.points.empty(); });
    return runs;
}

// The curve has the room.
void set_run(BND_CURVE *curve, const Trace &run)
{
    curve->number_of_points = int(run.points.size());
    std::ranges::copy(run.points, curve->vertex);
    std::ranges::copy(run.triangles, curve->neighbour);
}

// Takes the curve over, which may be NULL.
bool add_curve(GEOM2D *geom, BND_CURVE *curve)
{
    LIST_OF_INST *list = geom->bnd_curve;
    const int number = list->number;
    if (!curve || !send(curve, "set-geom", geom) ||
        (number == list->maximum && !send(list, "list-alloc", number + 4, nullptr, nullptr)))
        return false;
    list->entries[number] = reinterpret_cast<INSTANCE *>(curve);
    list->flags[number] = LIST_ENTRY_ACTIVE;
    list->number++;
    return true;
}

// What is left of a curve keeps its restriction.
bool cut_curve(GEOM2D *geom, BND_CURVE *curve, const std::vector<Trace> &runs)
{
    for (size_t i = 1; i < runs.size(); i++) {
        BND_CURVE *piece = send(curve, "hardcopy");
        if (!add_curve(geom, piece)) return false;
        set_run(piece, runs[i]);
    }
    if (!runs.empty()) set_run(curve, runs[0]);
    if (runs.empty()) curve->flags &= ~BND_ACTIVE;
    return true;
}

// Boundary without a curve, when it goes on where one ends.
bool is_continued(const BND_CURVE *curve, const std::map<Edge, int> &uncovered)
{
    if (!curve->vertex || !curve->number_of_points) return false;
    const int first = curve->vertex[0], last = curve->vertex[curve->number_of_points - 1];
    return std::ranges::any_of(uncovered, [=](const auto &entry) {
        const auto [a, b] = entry.first;
        return first != last && (a == first || a == last || b == first || b == last);
    });
}

} // namespace

bool zl::geom2d::find_triangles_of_curves(GEOM2D *geom)
{
    if (!geom->neighbour) return true;
    const std::map<Edge, int> boundary = boundary_edges(geom);
    for (BND_CURVE *curve : active_curves_of(geom)) {
        if (!lies_on(curve, mesh_of(geom))) return false;
        for (int i = 1; i < curve->number_of_points; i++) {
            const auto found = boundary.find(std::minmax({curve->vertex[i - 1], curve->vertex[i]}));
            if (found == boundary.end()) return false;
            curve->neighbour[i - 1] = found->second;
        }
    }
    return true;
}

bool zl::geom2d::mend_curves(GEOM2D *geom)
{
    if (!geom->neighbour || !curve_count(geom)) return true;
    std::map<Edge, int> uncovered = boundary_edges(geom);
    const std::map<Edge, int> boundary = uncovered;
    for (BND_CURVE *curve : curves_of(geom)) {
        if (!curve->vertex) continue;
        const std::vector<Trace> runs = runs_of(curve, boundary);
        for (const Trace &run : runs)
            for (size_t i = 1; i < run.points.size(); i++)
                uncovered.erase(std::minmax({run.points[i - 1], run.points[i]}));
        if (is_active(curve) && !cut_curve(geom, curve, runs)) return false;
    }
    const std::vector<BND_CURVE *> curves = active_curves_of(geom);
    if (std::ranges::none_of(curves, [&](auto *curve) { return is_continued(curve, uncovered); }))
        return true;
    BoundaryTracer tracer(geom);
    for (const auto &[edge, triangle] : uncovered)
        tracer.add_edge(edge.first, edge.second, triangle);
    for (const Trace &trace : tracer.trace_all()) {
        BND_CURVE *curve = send(Bnd_Curve, "new-instance", "mk-bnd");
        if (!add_curve(geom, curve) || !assign(curve, geom, trace)) return false;
    }
    return true;
}
