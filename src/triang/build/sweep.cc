// Solids from planar meshes, which are pushed along the z axis or turned about the x axis. Each
// step makes a prism of each triangle, and three tetrahedra of the prism.
#include <array>
#include <cstdio>
#include <numbers>
#include <tuple>
#include <unordered_map>

#include "kernel/objects/free_hook.hh"
#include "triang/improve/merging.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

// Tetrahedron m of a prism has the edge above corner m of the triangle, from its corner m up to its
// corner 3. The diagonals of the side faces rise from the earlier point to the later one, in an
// order of the points that is the same for all triangles: so neighbouring prisms agree.
class Sweep
{
public:
    Sweep(const TRIANG2D *base, int steps, bool closed) : base(base), steps(steps), closed(closed)
    {
        double area = 0;
        for (int t = 0; t < base->number_of_elements; t++) area += signed_area(base, t);
        sense = area < 0 ? -1 : 1;
    }

    // `place` gives the point of a layer for a point of the base.
    template <class Place> TRIANG3D *make(const char *name, Place place, bool keeps_codes)
    {
        const int points = base->number_of_points, triangles = base->number_of_elements;
        const double layers = steps + (closed ? 0.0 : 1.0);
        solid = new_mesh<TRIANG3D>(Triang3d, name, layers * points, 3.0 * steps * triangles);
        for (int i = 0; solid && i < solid->number_of_points; i++) {
            const Vec3 point = place(base->x[i % points], base->y[i % points], i / points);
            solid->x[i] = point[0];
            solid->y[i] = point[1];
            solid->z[i] = point[2];
        }
        for (int t = 0; solid && t < triangles; t++) put_prisms(t, keeps_codes);
        return solid;
    }

private:
    // The corners from the earliest to the latest.
    std::array<int, 3> ordered_corners(int t) const
    {
        auto key = [&](int k) {
            const int point = base->vertex[t][k];
            return std::tuple(base->x[point], sense * base->y[point], point);
        };
        std::array order = {0, 1, 2};
        std::ranges::sort(order, {}, key);
        return order;
    }

    // Within a step: the tetrahedron beyond side s that stands on the same point as number m.
    int beside(int t, int m, int s, bool keeps_codes) const
    {
        const Link link = across(base, t, s);
        if (link.element < 0) return keeps_codes ? link.element : -1;
        if (!share_points(base, t, s, link.element, link.side)) return -1; // a crease
        return 3 * link.element + corner_with(base->vertex[link.element], base->vertex[t][m]);
    }

    void put_prisms(int t, bool keeps_codes)
    {
        const std::array order = ordered_corners(t);
        const int points = base->number_of_points, per_step = 3 * base->number_of_elements;
        for (int rank = 0; rank < 3; rank++) { // from the top of the prism to its bottom
            const int m = order[rank];
            int sides[3];
            for (int s : {next(m), previous(m)}) sides[s] = beside(t, m, s, keeps_codes);
            for (int step = 0; step < steps; step++) {
                auto in_step = [&](int other, int number) {
                    if (closed) other = (other + steps) % steps;
                    return other < 0 || other == steps ? -1 : other * per_step + 3 * t + number;
                };
                const int lower = step * points;
                const int upper = closed && step == steps - 1 ? 0 : lower + points;
                int *vertex = solid->vertex[in_step(step, m)];
                int *neighbour = solid->neighbour[in_step(step, m)];
                for (int i = 0; i < 3; i++) {
                    const int k = order[i];
                    vertex[k] = base->vertex[t][k] + (i > rank ? upper : lower);
                    if (k != m) neighbour[k] = sides[k] < 0 ? sides[k] : sides[k] + step * per_step;
                }
                vertex[3] = base->vertex[t][m] + upper;
                neighbour[m] = rank ? in_step(step, order[rank - 1]) : in_step(step + 1, order[2]);
                neighbour[3] =
                    rank < 2 ? in_step(step, order[rank + 1]) : in_step(step - 1, order[0]);
            }
        }
    }

    const TRIANG2D *base;
    const int steps;
    const bool closed;
    int sense; // the orientation of the base, on the whole
    TRIANG3D *solid = nullptr;
};

bool can_be_swept(TRIANG2D *base, int steps, double step)
{
    if (steps < 1 || !std::isfinite(step)) return error("a sweep needs at least one finite step");
    if (!is_manifold(base)) return false;
    for (int t = 0; t < base->number_of_elements; t++)
        if (repeats_a_point(base->vertex[t]) || !std::isfinite(signed_area(base, t))) {
            printf("Ist das Dreieck kollinear ?\nDreiecksnummer: %d\n", t);
            return error("a triangle without three proper corners can't be swept");
        }
    return true;
}

// For the solids that "rot" made: where their tetrahedra and points came from.
struct Origins {
    std::vector<int> triangles, points;
};
auto &origins = *new std::unordered_map<const void *, Origins>;

Origins &note_origins(const TRIANG3D *solid, const TRIANG2D *base)
{
    Origins &maps = origins[solid];
    when_freed(
        solid, [](INSTANCE *freed, void *) { origins.erase(freed); }, nullptr);
    for (int e = 0; e < solid->number_of_elements; e++)
        maps.triangles.push_back(e / 3 % base->number_of_elements);
    for (int i = 0; i < solid->number_of_points; i++)
        maps.points.push_back(i % base->number_of_points);
    return maps;
}

// A solid that has grown beyond a map has no use for it.
int *if_large_enough(std::vector<int> &map, int count)
{
    return int(map.size()) >= count ? map.data() : nullptr;
}

} // namespace

/// Returns a new `Triang3d` that the caller owns, or NULL: the mesh pushed along the z axis in
/// `layers` layers of the given height. The side walls keep the boundary codes.
extern "C" void *triang2d_shift(const char *name, int layers, double height)
{
    ZL_RECEIVER(TRIANG2D);
    if (!can_be_swept(self, layers, height)) return self.done(nullptr);
    auto place = [=](double x, double y, int layer) { return Vec3(x, y, layer * height); };
    return self.done(Sweep(self, layers, false).make(name, place, true));
}
ZL_METHOD(Triang2d, "shift", triang2d_shift, METHOD_UPDATES);

/// Returns a new `Triang3d` that the caller owns, or NULL: the mesh turned about the x axis in
/// `steps` steps of the given angle. A full turn closes, and points on the axis stay single.
/// `*triangles` and `*points` are set to arrays that tell for each tetrahedron and point where it
/// came from. They last as long as the solid; both arguments may be NULL.
extern "C" void *triang2d_rot(const char *name, int steps, double angle, int **triangles,
                              int **points)
{
    ZL_RECEIVER(TRIANG2D);
    if (!can_be_swept(self, steps, angle)) return self.done(nullptr);
    const bool closed = std::abs(std::abs(steps * angle) - 2 * std::numbers::pi) < 1e-8;
    if (closed && steps < 3) return self.fail("a full turn needs at least three steps");
    auto place = [=](double x, double y, int step) {
        return Vec3(x, y * std::cos(step * angle), y * std::sin(step * angle));
    };
    TRIANG3D *solid = Sweep(self, steps, closed).make(name, place, false);
    if (!solid) return self.done(nullptr);
    Origins &maps = note_origins(solid, self);
    send(solid, "identify", 1e-16);
    if (triangles) *triangles = maps.triangles.data();
    if (points) *points = maps.points.data();
    return self.done(solid);
}
ZL_METHOD(Triang2d, "rot", triang2d_rot, METHOD_UPDATES);

/// Removes the edges that are shorter than `eps`, with the tetrahedra around them.
extern "C" void *triang3d_identify(double eps)
{
    Self<TRIANG3D> self(on_instance);
    if (!self) return self.fail("cant manage classes");
    TRIANG3D *mesh = self;
    if (!(mesh->neighbour ? is_manifold(mesh) : is_readable(mesh)) || !begin_change(mesh))
        return self.done(nullptr);
    Origins none;
    Origins &maps = origins.contains(mesh) ? origins[mesh] : none;
    collapse_short_edges(mesh, eps, if_large_enough(maps.triangles, mesh->number_of_elements),
                         if_large_enough(maps.points, mesh->number_of_points));
    return self.done();
}
ZL_METHOD(Triang3d, "identify", triang3d_identify, changes);
