// What clouds, polygons and triangulations answer in order to drift: they copy themselves, enter
// their points into the movers' list, and become finer where the flow has stretched them.
#include <algorithm>
#include <cstdio>
#include <numeric>
#include <vector>

#include "flow/common/runs.hh"
#include "flow/moving/moving.hh"
#include "scene/tracks/polyline.hh"
#include "triang/topology/links.hh"
#include "zolpa/fe/adapt.h"
#include "zolpa/scene/tracks.h"

using namespace zl;
using namespace zl::flow;
using namespace zl::triang;

namespace
{

constexpr const char *cannot_copy = "copy-moving-object : can't handle classes\n";
constexpr const char *cannot_refine = "refine-moving-object : can't handle classes\n";
constexpr const char *no_points = "order-moving-points : no points to order";

template <class Object> bool can_order(const Object *object, MOVING_INFO *info)
{
    if (!object || object->number_of_points < 1) return error(no_points);
    if (!object->z) return error("order-moving-points : z component is essential");
    return set_point_count(info, object->number_of_points);
}

// ---- polygons

std::vector<Vec3> points_in(const TRIANG1D *line)
{
    std::vector<Vec3> points(line->number_of_points);
    for (int i = 0; i < line->number_of_points; i++) points[i] = point_at(line, i);
    return points;
}

TRIANG1D *new_polygon(CLASS *isa, const std::vector<Vec3> &points, int capacity)
{
    TRIANG1D *line = new_path(isa, "", capacity - 1);
    if (!line) return nullptr;
    for (const Vec3 &point : points) tracks::set_point(line, line->number_of_points++, point);
    return line;
}

// Long segments are halved, and those at the sharpest bends.
std::vector<Vec3> with_midpoints(const std::vector<Vec3> &points, double fraction)
{
    const int segments = int(points.size()) - 1;
    std::vector<double> lengths(segments), bends(segments + 1);
    Vec3 previous;
    for (int s = 0; s < segments; s++) {
        const Vec3 way = points[s + 1] - points[s];
        lengths[s] = length(way);
        const Vec3 direction = lengths[s] > 0.0001 ? way / lengths[s] : way;
        if (s) bends[s] = (1 - dot(previous, direction)) * (lengths[0] + lengths[s]);
        if (std::abs(bends[s]) < 1e-12 * (lengths[0] + lengths[s])) bends[s] = 0; // rounding
        previous = direction;
    }
    const double mean = std::accumulate(lengths.begin(), lengths.end(), 0.0) / segments;
    const double sharp = (1 - fraction) * std::ranges::max(bends);
    const double too_long = mean * ((1 - fraction) * 0.5 + 1.25);

    std::vector<Vec3> finer = {points[0]};
    for (int s = 0; s < segments; s++) {
        const bool is_bent = std::max(bends[s], bends[s + 1]) > sharp && lengths[s] > 0.5 * mean;
        if (is_bent || (fraction > 0 && lengths[s] > too_long))
            finer.push_back((points[s] + points[s + 1]) / 2);
        finer.push_back(points[s + 1]);
    }
    return finer;
}

// ---- triangulations

Vec3 centroid(const TRIANG2D *mesh, int element)
{
    if (element < 0) return {1e10, 1e10, 1e10};
    const auto [a, b, c] = mesh->vertex[element];
    return (point_at(mesh, a) + point_at(mesh, b) + point_at(mesh, c)) / 3;
}

// The neighbours of a triangle, the one nearest to a point first.
std::array<int, 3> neighbours_towards(const TRIANG2D *mesh, int element, const Vec3 &point)
{
    std::array<int, 3> order;
    double distance[3];
    for (int k = 0; k < 3; k++) {
        order[k] = mesh->neighbour ? mesh->neighbour[element][k] : -1;
        const Vec3 way = centroid(mesh, order[k]) - point;
        distance[k] = dot(way, way);
    }
    for (int i = 0; i < 2; i++)
        for (int j = i + 1; j < 3; j++) {
            if (!(distance[j] < distance[i])) continue;
            std::swap(distance[i], distance[j]);
            std::swap(order[i], order[j]);
        }
    return order;
}

// A walk through neighbouring triangles, so that each point lies near the one before it.
int list_vertices(const TRIANG2D *mesh, MOVING_POINT *points)
{
    int count = 0;
    std::vector<bool> is_listed(mesh->number_of_points);
    std::vector<int> waiting;
    for (int start = 0; start < mesh->number_of_elements; start++) {
        const Vec3 centre = centroid(mesh, start);
        for (waiting = {start}; !waiting.empty();) {
            const int element = waiting.back(), before = count;
            waiting.pop_back();
            if (element < 0) continue;
            for (int vertex : mesh->vertex[element]) {
                if (!is_listed[vertex]) points[count++] = moving_point(mesh, vertex);
                is_listed[vertex] = true;
            }
            if (count == before) continue;
            const auto next = neighbours_towards(mesh, element, centre);
            waiting.insert(waiting.end(), next.rbegin(), next.rend());
        }
    }
    return count;
}

// The mesh whose triangles these are. A copy borrows from it, so that no loan depends on another.
const TRIANG2D *owner_of_triangles(const TRIANG2D *mesh)
{
    const Loan *loan = mesh->borrowed ? loan_of(mesh) : nullptr;
    return loan && loan->before ? reinterpret_cast<const TRIANG2D *>(loan->before) : mesh;
}

// The triangles that are much larger than the others, or flat.
std::vector<int> stretched_triangles(const TRIANG2D *mesh, double fraction)
{
    const int count = mesh->number_of_elements;
    std::vector<double> sizes(count), longest_squared(count);
    for (int e = 0; e < count; e++) {
        const auto [i, j, k] = mesh->vertex[e];
        const Vec3 a = point_at(mesh, j) - point_at(mesh, i),
                   b = point_at(mesh, k) - point_at(mesh, i);
        sizes[e] = length(cross(a, b));
        longest_squared[e] = std::max({dot(a, a), dot(b, b), dot(a - b, a - b)});
    }
    const double mean = std::accumulate(sizes.begin(), sizes.end(), 0.0) / count;
    std::vector<int> marked;
    int large = 0;
    for (int e = 0; e < count; e++) {
        const bool is_large = fraction * sizes[e] > 1.5 * mean;
        large += is_large;
        if (is_large || sizes[e] / longest_squared[e] < 0.6 * fraction) marked.push_back(e);
    }
    printf("Local refine: %d + (%d,%d)\n", count, large, int(marked.size()) - large);
    return marked;
}

} // namespace

// ---- clouds

/// Returns a new cloud of the receiver's class with the same points.
extern "C" void *cloud_copy_moving_object()
{
    Self<CLOUD> self(on_instance);
    if (!self) return self.fail(cannot_copy);
    CLOUD *copy = send(self->isa, "new-instance", "");
    const int count = self->number_of_points;
    if (!copy || count < 1 || !self->position) return self.done(copy);
    copy->position = vec3_alloc(count);
    if (!copy->position) return send(copy, "delete"), self.done(nullptr);
    copy->number_of_points = count;
    memcpy(copy->position, self->position, count * sizeof(VEC3));
    return self.done(copy);
}
ZL_METHOD(Cloud, "copy-moving-object", cloud_copy_moving_object, METHOD_UPDATES);

/// Makes the record's list point to the cloud's coordinates, whose array must stay while they move.
extern "C" void *cloud_order_moving_points(MOVING_INFO *info)
{
    Self<CLOUD> self(on_instance);
    if (!self || self->number_of_points < 1) return self.fail(no_points);
    if (!set_point_count(info, self->number_of_points)) return self.done(nullptr);
    for (int i = 0; i < self->number_of_points; i++) {
        double *point = self->position[i];
        info->points[i] = {point, point + 1, point + 2, -1, 0, {}};
    }
    return self.done();
}
ZL_METHOD(Cloud, "order-moving-points", cloud_order_moving_points, METHOD_UPDATES);

/// Returns NULL: a cloud has nothing to refine.
extern "C" void *cloud_refine_moving_object(double)
{
    Self<CLOUD> self(on_instance);
    return self ? self.done(nullptr) : self.fail(cannot_refine);
}
ZL_METHOD(Cloud, "refine-moving-object", cloud_refine_moving_object, METHOD_UPDATES);

// ---- polygons

/// Returns a new polygon of the receiver's class with the same points. It is never planar.
extern "C" void *triang1d_copy_moving_object()
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail(cannot_copy);
    if (!triang::has_places(self)) return self.done(nullptr);
    return self.done(new_polygon(self->isa, points_in(self), self->number_of_points));
}
ZL_METHOD(Triang1d, "copy-moving-object", triang1d_copy_moving_object, METHOD_UPDATES);

/// Makes the record's list point to the polygon's coordinates, whose arrays must stay while they
/// move. Fails for a planar polygon.
extern "C" void *triang1d_order_moving_points(MOVING_INFO *info)
{
    Self<TRIANG1D> self(on_instance);
    if (!can_order<TRIANG1D>(self, info)) return self.done(nullptr);
    for (int i = 0; i < self->number_of_points; i++)
        info->points[i] = moving_point<TRIANG1D>(self, i);
    return self.done();
}
ZL_METHOD(Triang1d, "order-moving-points", triang1d_order_moving_points, METHOD_UPDATES);

/// Returns a new polygon with midpoints on the long segments and at the sharp bends: the more, the
/// nearer the fraction is to 1. Returns NULL for 0, and for a single point.
extern "C" void *triang1d_refine_moving_object(double fraction)
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail(cannot_refine);
    const int count = self->number_of_points;
    if (count <= 1 || fraction == 0 || count > INT_MAX / 2 || !triang::has_places(self))
        return self.done(nullptr);
    const std::vector<Vec3> points = with_midpoints(points_in(self), fraction);
    printf("Local refine: %d + (%d)\n", count, int(points.size()) - count);
    // The objects of a series have one class.
    TRIANG1D *finer = new_polygon(self->isa, points, 2 * count - 1);
    if (finer && !self->z) free_array(finer->z, finer->max_number_of_points);
    return self.done(finer);
}
ZL_METHOD(Triang1d, "refine-moving-object", triang1d_refine_moving_object, METHOD_UPDATES);

// ---- triangulations

/// Returns a new Adapt2d, or one of the receiver's subclass of it, with the same points. It borrows
/// the receiver's triangles, and is never planar.
extern "C" void *triang2d_copy_moving_object()
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail(cannot_copy);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    CLASS *isa = g_has_superclass(self, Adapt2d) ? self->isa : Adapt2d;
    TRIANG2D *copy = new_mesh<TRIANG2D>(isa, "", self->max_number_of_points, 0);
    if (!copy) return self.done(nullptr);
    copy->number_of_points = self->number_of_points;
    for (int i = 0; i < self->number_of_points; i++)
        tracks::set_point(copy, i, point_at<TRIANG2D>(self, i));
    if (!self->vertex) return self.done(copy);
    borrow_elements(copy, owner_of_triangles(self));
    copy->number_of_elements = self->number_of_elements;
    return self.done(copy);
}
ZL_METHOD(Triang2d, "copy-moving-object", triang2d_copy_moving_object, METHOD_UPDATES);

/// Makes the record's list point to the coordinates, whose arrays must stay while they move, in an
/// order that keeps neighbours together. Points that belong to no triangle are left out. Fails for
/// a planar triangulation.
extern "C" void *triang2d_order_moving_points(MOVING_INFO *info)
{
    Self<TRIANG2D> self(on_instance);
    if (!can_order<TRIANG2D>(self, info)) return self.done(nullptr);
    const bool is_sound = is_readable<TRIANG2D>(self) && has_sound_neighbours<TRIANG2D>(self);
    info->point_count = is_sound ? list_vertices(self, info->points) : 0;
    return self.done_if(is_sound);
}
ZL_METHOD(Triang2d, "order-moving-points", triang2d_order_moving_points, METHOD_UPDATES);

/// Returns a new triangulation in which the large and the flat triangles are bisected: the more,
/// the nearer the fraction is to 1. Returns NULL when there are none.
extern "C" void *adapt2d_refine_moving_object(double fraction)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail(cannot_refine);
    if (!is_readable<TRIANG2D>(self)) return self.done(nullptr);
    const std::vector<int> marked = stretched_triangles(self, std::clamp(fraction, 0.0, 1.0));
    if (marked.empty()) return self.done(nullptr);
    ADAPT2D *finer = send(self, "copy-moving-object");
    if (!finer) return self.done(nullptr);
    if (own_arrays(reinterpret_cast<TRIANG2D *>(finer)) && send(finer, "set-rfc-field-send")) {
        for (int e = 0; e < finer->number_of_elements; e++) finer->refine[e].flag = 0;
        for (int e : marked) finer->refine[e].flag = G_REFINE;
        if (send(finer, "refine-local")) return self.done(finer);
    }
    send(finer, "delete");
    return self.done(nullptr);
}
ZL_METHOD(Adapt2d, "refine-moving-object", adapt2d_refine_moving_object, METHOD_UPDATES);
