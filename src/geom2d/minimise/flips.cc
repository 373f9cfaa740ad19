// Better triangles for a discrete surface by flipping edges: towards equal angles, or towards equal
// numbers of triangles at all points.
#include <cstdio>
#include <set>

#include "geom2d/core/parts.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

std::vector<BND_CURVE *> attached_curves(const GEOM2D *geom)
{
    std::vector<BND_CURVE *> curves = active_curves_of(geom);
    std::erase_if(curves, [&](const BND_CURVE *curve) { return curve->geom != mesh_of(geom); });
    return curves;
}

// Flips the edge that evens out the numbers of triangles at its four points most, again and again.
// A point of a boundary curve counts twice, as it would in the reflected surface; the ends of
// curves are left alone.
class Equinumeration
{
public:
    explicit Equinumeration(GEOM2D *geom)
        : mesh(mesh_of(geom)), triangles_at(geom->number_of_points),
          step(geom->number_of_points, 1), gains(3 * size_t(geom->number_of_elements))
    {
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int corner : mesh->vertex[e]) triangles_at[corner].push_back(e);
    }

    bool add_curve(const BND_CURVE *curve)
    {
        const int last = curve->number_of_points - 1;
        if (last >= 0) step[curve->vertex[0]] = step[curve->vertex[last]] = 0;
        for (int i = 1; i < last; i++) {
            const int point = curve->vertex[i];
            if (step[point] != 1 || triangles_at[point].empty()) return false;
            step[point] = 2;
        }
        return true;
    }

    // Answers the number of flips.
    int run()
    {
        for (int e = 0; e < mesh->number_of_elements; e++) rate(e);
        int flips = 0;
        while (!candidates.empty()) {
            const size_t side = candidates.begin()->second;
            if (flip(int(side / 3), int(side % 3)))
                flips++;
            else
                set_gain(side, 0);
        }
        return flips;
    }

private:
    int weight(int point) const { return step[point] * int(triangles_at[point].size()); }

    // Of the edge opposite corner j of triangle e, which is rated from the later of its triangles.
    int gain(int e, int j) const
    {
        const auto [t, k] = across(mesh, e, j);
        if (t < 0 || t >= e || k < 0) return 0;
        const int *p = mesh->vertex[e], *q = mesh->vertex[t];
        const int a = p[next(j)], b = p[previous(j)], c = p[j], d = q[k];
        if (q[next(k)] != b || q[previous(k)] != a || c == d) return 0;
        if (!step[a] || !step[b] || !step[c] || !step[d] || step[c] + step[d] == 4) return 0;
        if (mesh->neighbour[e][next(j)] == mesh->neighbour[t][previous(k)] ||
            mesh->neighbour[e][previous(j)] == mesh->neighbour[t][next(k)])
            return 0;
        const int surplus = weight(a) + weight(b) - weight(c) - weight(d);
        return step[a] + step[b] + step[c] + step[d] < 2 * surplus ? surplus : 0;
    }

    void set_gain(size_t side, int value)
    {
        if (gains[side] == value) return;
        candidates.erase({-gains[side], side});
        gains[side] = value;
        if (value) candidates.insert({-value, side});
    }

    void rate(int e)
    {
        for (int j = 0; j < 3; j++) set_gain(3 * size_t(e) + j, gain(e, j));
    }

    // Whether the triangles (c, a, d) and (c, d, b) look to the side of those that they replace.
    bool is_convex(int a, int b, int c, int d) const
    {
        auto area = [this](int i, int j, int k) {
            const Vec3 p = point_at(mesh, i);
            return cross(point_at(mesh, j) - p, point_at(mesh, k) - p);
        };
        const Vec3 whole = area(c, a, b) + area(d, b, a);
        const double least = 1e-9 * dot(whole, whole);
        return dot(area(c, a, d), whole) > least && dot(area(c, d, b), whole) > least;
    }

    // Not when that folds the surface, nor when the other diagonal is an edge already.
    bool flip(int e, int j)
    {
        const auto [t, k] = across(mesh, e, j);
        const int a = mesh->vertex[e][next(j)], b = mesh->vertex[e][previous(j)];
        const int c = mesh->vertex[e][j], d = mesh->vertex[t][k];
        if (!is_convex(a, b, c, d)) return false;
        for (int other : triangles_at[c])
            if (corner_with(mesh->vertex[other], d) >= 0) return false;
        flip_side(mesh, e, j, j, k);
        std::erase(triangles_at[a], t);
        std::erase(triangles_at[b], e);
        triangles_at[c].push_back(t);
        triangles_at[d].push_back(e);
        for (int point : {a, b, c, d})
            for (int near : triangles_at[point]) {
                rate(near);
                const int beyond = mesh->neighbour[near][corner_with(mesh->vertex[near], point)];
                if (beyond >= 0) rate(beyond);
            }
        return true;
    }

    TRIANG2D *const mesh;
    std::vector<std::vector<int>> triangles_at;
    std::vector<int> step; // what a triangle counts at each point
    std::vector<int> gains;
    std::set<std::pair<int, size_t>> candidates; // the best first, and of those the first side
};

int lastswitched;

} // namespace

/// Sends `method`, which flips edges, to the surface, and lets what belongs to it follow. Returns
/// the receiver, or NULL when the method does.
extern "C" void *geom2d_equiangulate(const char *method)
{
    ZL_RECEIVER(GEOM2D);
    if (!method) return self.fail("geom2d_equiangulate: method missing");
    auto corners = [&] {
        const int *first = reinterpret_cast<const int *>(self->vertex);
        return std::vector<int>(first, first + 3 * size_t(self->number_of_elements));
    };
    const std::vector<int> before = corners();
    if (!send(self, method)) return self.done(nullptr);
    return self.done_if(corners() == before || send(self, "follow-elements"));
}
ZL_METHOD(Geom2d, "equiangulate", geom2d_equiangulate, changes);

/// Flips edges until the numbers of triangles at the points are as even as single flips can make
/// them. Returns the receiver, or NULL.
extern "C" void *geom2d_equinumerate_send()
{
    ZL_RECEIVER(GEOM2D);
    lastswitched = 0;
    if (!self->number_of_elements) return self.done();
    TRIANG2D *mesh = mesh_of(self);
    if (!is_sound(self) || !has_neighbours(mesh) || !begin_change(mesh)) return self.done(nullptr);
    if (!has_mutual_links(mesh)) {
        fprintf(stderr, "geom2d_equinumerate_send: neighbours not correct, returning\n");
        return self.done(nullptr);
    }
    Equinumeration work(self);
    for (const BND_CURVE *curve : attached_curves(self))
        if (!work.add_curve(curve)) return self.fail("geom2d_equinumerate_send: nneigh <= 0?");
    lastswitched = work.run();
    if (lastswitched)
        printf("geom2d_equinumerate_send: %d edge%s switched\n", lastswitched,
               lastswitched > 1 ? "s" : "");
    return self.done_if(!lastswitched || send(self, "follow-elements"));
}
ZL_METHOD(Geom2d, "equinumerate-send", geom2d_equinumerate_send, changes);

/// Stores how many edges the last "equinumerate-send" flipped, on whichever surface.
extern "C" void *geom2d_get_equinumerate_counter(int *count)
{
    ZL_RECEIVER(INSTANCE, on_both);
    *count = lastswitched;
    return self.done();
}
ZL_METHOD(Geom2d, "get-equinumerate-counter", geom2d_get_equinumerate_counter, 0);
