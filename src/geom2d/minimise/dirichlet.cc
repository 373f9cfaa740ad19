// What the steps towards a minimal surface share: the energy, the freedom of the boundary, and the
// care that a surface does not collapse. The step that solves its equations directly.
#include "geom2d/minimise/dirichlet.hh"

#include <cstdio>
#include <map>
#include <numeric>

#include "geom2d/minimise/areas.hh"
#include "kernel/system/text.hh"
#include "math/linear/box.hh"
#include "projects/project.hh"
#include "zolpa/math/vectors.h"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

// ---- the energy

namespace
{

// A triangle without area would get infinite weights. It is taken as just not flat: its edges are
// then very stiff, and the equations can still be solved.
std::array<double, 3> cotangents(const Vec4 &p, const Vec4 &q, const Vec4 &r)
{
    const double a = g_vec4_sqrdist(q.data(), r.data()), b = g_vec4_sqrdist(r.data(), p.data()),
                 c = g_vec4_sqrdist(p.data(), q.data());
    const double area4 =
        2 * std::max(twice_area_r4(p.data(), q.data(), r.data()), 1e-8 * std::max({a, b, c}));
    if (area4 == 0) return {1, 1, 1};
    return {(b + c - a) / area4, (c + a - b) / area4, (a + b - c) / area4};
}

SparseMatrix energy_matrix(const GEOM2D *geom, const std::vector<Vec4> &images)
{
    // Every triangle adds two entries to the row of each corner.
    std::vector<size_t> end(geom->number_of_points + 1);
    for (int e = 0; e < geom->number_of_elements; e++)
        if (!repeats_a_point(geom->vertex[e]))
            for (int corner : geom->vertex[e]) end[corner + 1] += 2;
    std::partial_sum(end.begin(), end.end(), end.begin());
    std::vector<SparseMatrix::Entry> parts(end.back());
    for (int e = 0; e < geom->number_of_elements; e++) {
        const INT3 &v = geom->vertex[e];
        if (repeats_a_point(v)) continue;
        const auto weight = cotangents(images[v[0]], images[v[1]], images[v[2]]);
        for (int k = 0; k < 3; k++) {
            parts[end[v[next(k)]]++] = {v[previous(k)], -weight[k]};
            parts[end[v[previous(k)]]++] = {v[next(k)], -weight[k]};
        }
    }
    SparseMatrix matrix;
    for (int i = 0; i < geom->number_of_points; i++) {
        const auto first = parts.begin() + (i ? end[i - 1] : 0), last = parts.begin() + end[i];
        std::sort(first, last, [](auto &a, auto &b) { return a.column < b.column; });
        double sum = 0;
        for (auto part = first; part != last; part++) {
            if (part == first || part->column != part[-1].column)
                matrix.entries.push_back({part->column, 0});
            matrix.entries.back().value += part->value;
            sum += part->value;
        }
        matrix.end_row(-sum);
    }
    return matrix;
}

std::vector<Vec3> all_points(const GEOM2D *geom)
{
    std::vector<Vec3> points(geom->number_of_points);
    for (int i = 0; i < geom->number_of_points; i++) points[i] = point_at(geom, i);
    return points;
}

} // namespace

std::vector<Vec4> zl::geom2d::flat_images(const GEOM2D *geom)
{
    std::vector<Vec4> images(geom->number_of_points);
    for (int i = 0; i < geom->number_of_points; i++)
        images[i] = {0, geom->x[i], geom->y[i], geom->z[i]};
    return images;
}

DirichletStep::DirichletStep(GEOM2D *geom, const char *method, const std::vector<Vec4> &images)
    : geom(geom), start(all_points(geom)), matrix(energy_matrix(geom, images)),
      freedom(start.size()), method(method), triangles(geom->number_of_elements),
      piece(start.size(), -1)
{
    find_pieces();
    for (size_t i = 0; i < start.size(); i++)
        if (piece[i] < 0) freedom[i].kind = Freedom::fixed;
}

// ---- not collapsing

void DirichletStep::find_pieces()
{
    std::vector<int> waiting;
    for (int first = 0; first < matrix.size(); first++) {
        if (piece[first] >= 0 || !matrix.row(first).size()) continue;
        piece[first] = pieces;
        for (waiting = {first}; !waiting.empty();) {
            const int point = waiting.back();
            waiting.pop_back();
            for (const auto &[other, value] : matrix.row(point))
                if (piece[other] < 0) {
                    piece[other] = pieces;
                    waiting.push_back(other);
                }
        }
        pieces++;
    }
}

bool DirichletStep::is_held() const
{
    std::vector<bool> held(pieces);
    for (size_t i = 0; i < start.size(); i++)
        if (piece[i] >= 0 && freedom[i].kind != Freedom::free) held[piece[i]] = true;
    return std::find(held.begin(), held.end(), false) == held.end() ||
           give_up("no boundary curve holds the surface, it would shrink to a point");
}

// A piece has collapsed when next to nothing is left of its area, and that is not because its wire
// is small: it has become a line, or a point where no wire holds it open.
bool DirichletStep::collapses(const std::vector<Vec3> &points) const
{
    struct Size {
        double area_before = 0, area = 0;
        Box before, after, wire;
    };
    std::vector<Size> sizes(pieces);
    for (size_t i = 0; i < start.size(); i++) {
        if (piece[i] < 0) continue;
        sizes[piece[i]].before.add(start[i]);
        sizes[piece[i]].after.add(points[i]);
        if (freedom[i].kind >= Freedom::on_circle) sizes[piece[i]].wire.add(start[i]);
    }
    for (int e = 0; e < triangles; e++) {
        if (repeats_a_point(geom->vertex[e])) continue;
        const auto [a, b, c] = geom->vertex[e];
        sizes[piece[a]].area_before += length(cross(start[b] - start[a], start[c] - start[a])) / 2;
        sizes[piece[a]].area += length(cross(points[b] - points[a], points[c] - points[a])) / 2;
    }
    return std::any_of(sizes.begin(), sizes.end(), [](const Size &size) {
        constexpr double nothing = 1e-3;
        const bool held_open = !size.wire.is_empty() && size.wire.size() != Vec3();
        const Vec3 extent = (held_open ? size.after : size.before).size();
        return !std::isfinite(size.area) ||
               size.area < nothing * std::min(size.area_before, dot(extent, extent));
    });
}

// The user may have done anything while the step was shown.
bool DirichletStep::is_unchanged() const
{
    return geom->number_of_points == int(start.size()) && geom->number_of_elements == triangles;
}

void DirichletStep::put_points(const Vec3 *points) const
{
    for (int i = 0; is_unchanged() && i < geom->number_of_points; i++)
        put_point(geom, i, points[i]);
}

bool DirichletStep::give_up(const char *reason) const
{
    put_points(start.data());
    return error(Report("geom2d_%s: %s", method, reason));
}

bool DirichletStep::finish(const std::vector<Vec3> &points) const
{
    if (!is_unchanged()) return give_up("the surface was changed meanwhile");
    if (collapses(points)) return give_up("the boundary is too loose, the surface would collapse");
    put_points(points.data());
    return bool(send(geom, "follow-points"));
}

// ---- sliding boundaries

namespace
{

// A curve that spans no line or plane stays where it is.
Freedom along(Freedom::Kind kind, const Vec3 &direction)
{
    return {direction == Vec3() ? Freedom::fixed : kind, direction};
}

Freedom freedom_of(const GEOM2D *geom, int index, bool on_circles)
{
    const BND_CURVE *curve = curve_at(geom, index);
    auto is = [&](const char *shape, const Freedom &freedom) {
        printf("bnd[%d] is %s\n", index, shape);
        return freedom;
    };
    const int kind = curve->restriction;
    const Vec3 chord = point_at(geom, curve->vertex[0]) -
                       point_at(geom, curve->vertex[curve->number_of_points - 1]);
    const Freedom line = along(Freedom::on_line, unit(chord));
    const Freedom plane = along(Freedom::in_plane, plane_normal(curve, mesh_of(geom)));
    const bool closed = length(chord) <= 1e-6 * Box(curve).reduction();
    if (kind == BND_STRAIGHT) return is("straight", line);
    if (kind == BND_PLANE) return is("planar", plane);
    if (kind == BND_CIRCLE && on_circles && !is_helix(curve))
        return is("circle", along(Freedom::on_circle, unit(Circle(curve).axis)));
    // A wire holds its points. A ring that may slide in its plane would shrink to a point.
    const bool is_wire = kind == BND_CIRCLE || kind == BND_S3LINE;
    if (kind != BND_NONE && !is_wire && !closed) {
        if (g_triang1d_linear(points_of(curve))) return is("found to be straight", line);
        if (g_triang1d_planar(points_of(curve))) return is("found to be planar", plane);
    }
    return is("curved", {Freedom::fixed, {}});
}

// Only where two planes meet, the end of a curve has a line to slide on.
Freedom at_corner(const std::vector<Freedom> &curves)
{
    if (curves.size() == 2 && curves[0].kind == Freedom::in_plane &&
        curves[1].kind == Freedom::in_plane) {
        const Vec3 common = cross(curves[0].direction, curves[1].direction);
        if (length(common) > 1e-6) return {Freedom::on_line, unit(common)};
    }
    return {Freedom::fixed, {}};
}

} // namespace

void zl::geom2d::let_boundary_slide(DirichletStep &step, bool on_circles)
{
    std::map<int, std::vector<Freedom>> corners;
    for (int c = 0; c < curve_count(step.geom); c++) {
        const BND_CURVE *curve = curve_at(step.geom, c);
        if (!is_active(curve) || !curve->number_of_points) continue;
        const Freedom freedom = freedom_of(step.geom, c, on_circles);
        const int last = curve->number_of_points - 1;
        for (int i = 1; i < last; i++) {
            Freedom &own = step.freedom[curve->vertex[i]];
            own = own.kind == Freedom::free ? freedom : Freedom{Freedom::fixed, {}};
        }
        for (int end : {0, last}) corners[curve->vertex[end]].push_back(freedom);
    }
    for (const auto &[point, curves] : corners) {
        Freedom &own = step.freedom[point];
        own = own.kind == Freedom::free ? at_corner(curves) : Freedom{Freedom::fixed, {}};
    }
}

// ---- the direct step

namespace
{

// At the minimum each free point is the weighted mean of its neighbours.
bool solve(const DirichletStep &step, std::vector<Vec3> &points)
{
    std::vector<int> unknown(points.size(), -1), free_points;
    for (size_t i = 0; i < points.size(); i++)
        if (step.freedom[i].kind == Freedom::free) {
            unknown[i] = int(free_points.size());
            free_points.push_back(int(i));
        }
    SparseMatrix system;
    std::vector<Vec3> moves; // at first the forces that cause them
    for (int i : free_points) {
        Vec3 force;
        for (const auto &[j, value] : step.matrix.row(i)) {
            force += value * (points[i] - points[j]);
            if (unknown[j] >= 0) system.entries.push_back({unknown[j], value});
        }
        system.end_row(step.matrix.diagonal[i]);
        moves.push_back(force);
    }
    if (!solve_positive_definite(system, moves)) return false;
    for (int i : free_points) points[i] += moves[unknown[i]];
    return true;
}

} // namespace

/// One step towards a minimal surface in R3, solved exactly. The points of the active boundary
/// curves stay. Returns the receiver, or NULL with the points as they were when the surface would
/// collapse.
extern "C" void *geom2d_diri_lu_send()
{
    Self<GEOM2D> self(on_instance);
    if (!self) return self.fail("geom2d_diri-lu-send : no instance passed");
    printf("diri-lu-send in progress ...\n");
    if (!is_sound(self) || !own_points(self)) return self.done(nullptr);
    try {
        DirichletStep step(self, "diri_lu_send", flat_images(self));
        for (const BND_CURVE *curve : active_curves_of(self))
            for (int i = 0; i < curve->number_of_points; i++)
                step.freedom[curve->vertex[i]].kind = Freedom::fixed;
        if (!step.is_held()) return self.done(nullptr);
        std::vector<Vec3> points = step.start;
        printf("energy = %f\n", step.energy_r3(points.data()));
        if (!solve(step, points)) return self.done_if(step.give_up("singular matrix"));
        if (!step.finish(points)) return self.done(nullptr);
        printf("new energy = %f\n       ... finished diri-lu-send\n",
               step.energy_r3(points.data()));
    } catch (const std::bad_alloc &) {
        return self.fail("geom2d_diri_lu_send: can't allocate memory");
    }
    return self.done();
}
ZL_PROJECT_METHOD("dual", Geom2d, "diri-lu-send", geom2d_diri_lu_send, changes);
