// The corrections of corners. They know the boundary curves by their places in the list, four for
// each part: left, bottom, right and top.
#include "surfaces/catalogue/corners.hh"

#include "surfaces/catalogue/catalogue.hh"

namespace zl::minimal
{
namespace
{

using Sources = std::array<int, 3>; // for x, y and z: the curve whose second point has it

class Corners
{
public:
    // `first_number` is what the reports call the first curve that is asked for.
    Corners(const DEDEVEZ *owner, const char *name, int first_number = 1)
        : surface(present_grid(owner, owner->geometry)),
          conjugate(present_grid(owner, owner->conjugate)), name(name), number(first_number)
    {
        usable = owner->task == G_TASK_GEOMETRY && (surface || complain("can't get surface")) &&
                 (conjugate || complain("can't get conjugate")) &&
                 (surface->bnd_curve || complain("can't get list of boundaries"));
    }

    bool has(std::initializer_list<int> curves)
    {
        for (int c : curves)
            usable = usable && (is_there(c) || complain(format("b%d failed", number))), number++;
        return usable;
    }

    int first(int c) const { return curve(c)->vertex[0]; }
    int second(int c) const { return curve(c)->vertex[1]; }
    int last(int c) const { return curve(c)->vertex[curve(c)->number_of_points - 1]; }

    void copy(GEOM2D *grid, int axis, int from_curve, std::initializer_list<int> points) const
    {
        double *values = axis == 0 ? grid->x : axis == 1 ? grid->y : grid->z;
        for (int point : points) values[point] = values[second(from_curve)];
    }

    // The corner of two parts: in each, one curve ends there and the next one begins.
    void join(int a, int b, Sources for_surface, Sources for_conjugate)
    {
        if (!has({a, a + 1, b, b + 1})) return;
        for (auto [grid, sources] : {std::pair(surface, for_surface), {conjugate, for_conjugate}})
            for (int axis = 0; axis < 3; axis++)
                copy(grid, axis, sources[axis], {last(a), first(a + 1), last(b), first(b + 1)});
    }

    // The same where one curve gives x, the other y and z, and the other way round in the
    // conjugate.
    void join(int a, int b, int x, int yz) { join(a, b, {x, yz, yz}, {yz, x, x}); }

    GEOM2D *const surface, *const conjugate;

private:
    const BND_CURVE *curve(int c) const { return geom2d::curve_at(surface, c); }

    bool is_there(int c) const
    {
        return c < geom2d::curve_count(surface) && curve(c) && curve(c)->number_of_points > 1 &&
               geom2d::lies_on(curve(c), geom2d::mesh_of(surface)) &&
               geom2d::lies_on(curve(c), geom2d::mesh_of(conjugate));
    }

    bool complain(const std::string &what) const
    {
        return error(Report("%s_correct: %s", name, what.c_str()));
    }

    const char *name;
    int number;
    bool usable;
};

} // namespace

void FsymSTsymP_correct(DEDEVEZ *surface)
{
    Corners(surface, "FsymSTsymP").join(2, 5, {2, 2, 6}, {6, 6, 2});
}

void FsymSTsymL_correct(DEDEVEZ *surface)
{
    Corners(surface, "FsymSTsymL").join(1, 4, 1, 5);
}

void FSTsymL_correct(DEDEVEZ *surface)
{
    Corners corners(surface, "FSTsymL");
    corners.join(1, 4, 1, 5);
    if (d(0) + d(1) <= pi / 2)
        corners.join(13, 16, 17, 13);
    else
        corners.join(5, 8, 9, 5);
}

void FSTsymL_cat_correct(DEDEVEZ *surface)
{
    Corners corners(surface, "FSTsymL_cat");
    const bool is_wide = d(0) > pi / 4;
    corners.join(1, 4, is_wide ? 5 : 1, is_wide ? 1 : 5);
    corners.join(9, 12, is_wide ? 9 : 13, is_wide ? 13 : 9);
}

// The plane of curve 3 meets the straight line of curve 15, and in the conjugate the line meets the
// plane.
void riemann_correct(DEDEVEZ *surface)
{
    Corners c(surface, "riemann", 0);
    if (!c.has({3, 10, 11, 12, 15})) return;
    for (GEOM2D *grid : {c.surface, c.conjugate})
        for (int axis = 0; axis < 3; axis++) {
            const bool from_3 = (axis == 1) == (grid == c.surface);
            c.copy(grid, axis, from_3 ? 3 : 15, {c.last(15), c.first(12), c.first(11), c.last(10)});
            if (from_3) c.copy(grid, axis, 3, {c.first(3)});
        }
}

// Both parts have the branch point at their top left.
void schwarz_correct(DEDEVEZ *surface)
{
    if (surface->domain_parm->num_parts != 2) return;
    Corners c(surface, "schwarz");
    if (!c.has({0, 3, 4, 7})) return;
    const Vec3 p = point_at(c.surface, c.second(7)), q = point_at(c.surface, c.second(3));
    const float a = float(p[0] - p[1]), b = float(-q[0] - q[1]), height = float(q[2]);
    for (int curve : {0, 4})
        geom2d::put_point(c.surface, c.first(curve), Vec3(0.5 * (a - b), -0.5 * (a + b), height));
}

} // namespace zl::minimal
