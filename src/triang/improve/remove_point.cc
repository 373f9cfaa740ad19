// Removing a point from a planar mesh. Flips take edges from it until few triangles are left around
// it; these merge, and the last triangles and the last point fill the gaps.
#include <map>
#include <numeric>

#include "projects/project.hh"
#include "triang/storage/point_data.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

class Removal
{
public:
    Removal(TRIANG2D *mesh, int point) : mesh(mesh), point(point) {}

    // Finds the triangles around the point. Answers what is in the way, or NULL.
    const char *survey()
    {
        int uses = 0;
        for (int e = mesh->number_of_elements - 1; e >= 0; e--)
            if (corner_with(mesh->vertex[e], point) >= 0) uses++, current = e;
        if (!uses) return "remove : no triangle has this point";
        Star star;
        if (!star.collect(mesh, current, corner(current), previous(corner(current))) ||
            int(star.members.size()) != uses)
            return "remove : the triangles at this point do not hang together";
        inner = star.closed;
        count = uses;
        if (!inner) current = star.members[0].element;
        double area = 0;
        for (const Star::Member &member : star.members) {
            const int outer = mesh->neighbour[member.element][member.corner];
            if (member.exit != (inner ? previous(member.corner) : next(member.corner)) ||
                (outer >= 0 && corner(outer) >= 0))
                return "remove : the triangles at this point do not fit together";
            remember(member.element);
            area += signed_area(mesh, member.element);
        }
        sense = area < 0 ? -1 : 1;
        return nullptr;
    }

    // A corner with a single triangle stays.
    bool is_possible() const { return count >= (inner ? 3 : 2); }

    // Puts everything back when the hole cannot be filled.
    bool run()
    {
        if ((inner ? reduce_inner() : reduce_at_boundary()) && merge()) return true;
        for (const auto &[e, was] : before) {
            std::copy_n(was.vertex, 3, mesh->vertex[e]);
            std::copy_n(was.neighbour, 3, mesh->neighbour[e]);
        }
        return false;
    }

private:
    // A triangle at the point: its two other corners, and the triangles beyond its sides.
    struct Sector {
        int element, from, to;
        Link before, outer, after;
    };

    int corner(int e) const { return corner_with(mesh->vertex[e], point); }
    Sector sector(int e) const
    {
        const int k = corner(e);
        return {e,
                mesh->vertex[e][next(k)],
                mesh->vertex[e][previous(k)],
                across(mesh, e, previous(k)),
                across(mesh, e, k),
                across(mesh, e, next(k))};
    }

    // Whether a triangle would have the orientation of the others, by more than rounding.
    bool is_proper(int a, int b, int c) const
    {
        const double ux = mesh->x[b] - mesh->x[a], uy = mesh->y[b] - mesh->y[a];
        const double vx = mesh->x[c] - mesh->x[a], vy = mesh->y[c] - mesh->y[a];
        return sense * (ux * vy - uy * vx) > 1e-12 * std::hypot(ux, uy) * std::hypot(vx, vy);
    }

    // Keeps the neighbours of a triangle as they are now, and itself.
    void remember(int element)
    {
        const auto [a, b, c] = mesh->neighbour[element];
        for (int e : {element, a, b, c}) {
            if (e < 0) continue;
            std::copy_n(mesh->vertex[e], 3, before[e].vertex);
            std::copy_n(mesh->neighbour[e], 3, before[e].neighbour);
        }
    }

    // Whether the edge between two sectors can be flipped.
    bool swaptest(const Sector &first, const Sector &second) const
    {
        return is_proper(point, first.from, second.to) &&
               is_proper(first.to, second.to, first.from);
    }

    bool reduce_inner()
    {
        for (int failures = 0; count > 4;) {
            const Sector here = sector(current);
            if (swaptest(sector(here.before.element), here)) {
                flip_side(mesh, current, previous(corner(current)), 0, 1);
                count--;
                failures = 0;
            } else {
                current = here.before.element;
                if (++failures > count) return false;
            }
        }
        return true;
    }

    bool reduce_at_boundary()
    {
        int first = current;
        for (int failures = 0; count > 2;) {
            if (sector(current).after.element < 0) current = first;
            const Sector here = sector(current);
            if (swaptest(here, sector(here.after.element))) {
                flip_side(mesh, current, next(corner(current)), 0, 1);
                if (current == first) first = here.after.element;
                count--;
                failures = 0;
            } else if (++failures > count) {
                return false;
            }
            current = here.after.element;
        }
        current = first;
        return true;
    }

    bool merge()
    {
        const Sector a = sector(current), b = sector(a.after.element);
        if (count == 4) return merge_four(a, b, sector(b.after.element), sector(a.before.element));
        if (!is_proper(a.from, a.to, b.to)) return false;
        const Link third_side = inner ? sector(a.before.element).outer : a.before;
        put_triangle(mesh, a.element, {{a.from, a.to, b.to}, {b.outer, third_side, a.outer}});
        finish(b.element, inner ? a.before.element : -1);
        return true;
    }

    bool merge_four(const Sector &a, const Sector &b, const Sector &c, const Sector &d)
    {
        const int r1 = a.from, r2 = b.from, r3 = c.from, r4 = d.from;
        if (is_proper(r1, r2, r4) && is_proper(r3, r4, r2)) {
            put_triangle(mesh, a.element, {{r1, r2, r4}, {{b.element}, d.outer, a.outer}});
            put_triangle(mesh, b.element, {{r2, r3, r4}, {c.outer, {a.element}, b.outer}});
        } else if (is_proper(r2, r3, r1) && is_proper(r4, r1, r3)) {
            put_triangle(mesh, a.element, {{r1, r3, r4}, {c.outer, d.outer, {b.element}}});
            put_triangle(mesh, b.element, {{r1, r2, r3}, {b.outer, {a.element}, a.outer}});
        } else {
            return false;
        }
        finish(c.element, d.element);
        return true;
    }

    // Closes the gaps. The second triangle may be -1.
    void finish(int one, int other)
    {
        drop_triangle(std::max(one, other));
        if (other >= 0) drop_triangle(std::min(one, other));
        const int last = --mesh->number_of_points;
        for (double *axis : {mesh->x, mesh->y, mesh->z})
            if (axis) axis[point] = axis[last];
        PointData(mesh).move(last, point);
        std::replace(mesh->vertex[0], mesh->vertex[mesh->number_of_elements], last, point);
        std::vector<int> numbers(last + 1);
        std::iota(numbers.begin(), numbers.end(), 0);
        numbers[last] = point;
        numbers[point] = -1;
        send(mesh, "follow-numbers", numbers.data(), last + 1);
        send(mesh, "follow-elements");
    }

    void drop_triangle(int e)
    {
        const int last = --mesh->number_of_elements;
        if (e == last) return;
        std::copy_n(mesh->vertex[last], 3, mesh->vertex[e]);
        std::copy_n(mesh->neighbour[last], 3, mesh->neighbour[e]);
        for (int other : mesh->neighbour[e])
            if (other >= 0) std::ranges::replace(mesh->neighbour[other], last, e);
        send(mesh, "follow-element", last, e);
    }

    TRIANG2D *mesh;
    const int point;
    int current = -1; // a triangle at the point
    int count = 0;    // of all those
    bool inner = false;
    int sense = 1;
    struct Rows {
        INT3 vertex, neighbour;
    };
    std::map<int, Rows> before;
};

} // namespace

/// Removes a point and fills the hole with fewer triangles, in the plane of x and y. The last point
/// gets its number. A corner of the boundary with a single triangle stays. Returns the receiver, or
/// NULL, with the mesh unchanged, when the hole cannot be filled.
extern "C" void *triang2d_remove(int point)
{
    ZL_RECEIVER(TRIANG2D);
    TRIANG2D *mesh = self;
    if (!is_manifold(mesh) || !begin_change(mesh)) return self.done(nullptr);
    Removal removal(mesh, point);
    if (const char *obstacle = removal.survey()) return self.fail(obstacle);
    if (removal.is_possible() && !removal.run())
        return self.fail("remove : the hole can't be filled with proper triangles");
    return self.done();
}
ZL_PROJECT_METHOD("tr2d-edit", Triang2d, "remove", triang2d_remove, changes);
