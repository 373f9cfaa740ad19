// Regular grids of triangles between three or four corners, or inside three or four boundary
// curves. The methods belong to the project "build".
#include "geom2d/build/grids.hh"

#include <cstdio>

#include "projects/project.hh"

using namespace zl;
using namespace zl::geom2d;
using namespace zl::triang;

namespace
{

template <class Grid> bool is_possible(const Grid &grid)
{
    if (grid.side_length(0) < 2 || grid.side_length(1) < 2)
        return error("a grid needs at least two points on each side");
    constexpr long most = 1 << 29; // twice as many are still counted by an int
    return (grid.points() < most && grid.triangles() < most) || error("the grid is too large");
}

bool has_four_curves(GEOM2D *geom)
{
    if (!geom->bnd_curve || geom->bnd_curve->maximum != 4) return false;
    count_all_curves(geom);
    return has_curves(geom, 4);
}

// ---- triangles

template <class Grid> bool connect(GEOM2D *geom, const Grid &grid)
{
    if (!is_possible(grid)) return false;
    bool fits =
        geom->number_of_points >= grid.points() && geom->max_number_of_elements >= grid.triangles();
    for (int side = 0; side < grid.sides; side++) {
        const BND_CURVE *curve = curve_at(geom, side);
        fits = fits && curve->vertex && curve->max_number_of_points >= grid.side_length(side);
    }
    if (!fits) return error("the surface or its boundary curves have no room for the grid");
    if (!own_arrays(mesh_of(geom))) return false;
    int e = 0;
    grid.list_triangles([&](int a, int b, int c) {
        int *corner = geom->vertex[e++];
        corner[0] = a, corner[1] = b, corner[2] = c;
    });
    forget_refinement(geom);
    clear_links(geom->neighbour, 0, e);
    if (!send(geom, "make-neighbour-send")) return false;
    attach_curves(geom);
    for (int side = 0; side < grid.sides; side++) {
        BND_CURVE *curve = curve_at(geom, side);
        for (int k = 0; k < grid.side_length(side); k++)
            curve->vertex[k] = grid.side_point(side, k);
        send(curve, "make-neighbour-send");
    }
    return true;
}

// ---- points

Vec3 between(const Vec3 &from, const Vec3 &to, int step, int steps)
{
    return step ? from + double(step) / steps * (to - from) : from;
}

// The mean of the straight ways along the row and along the column. The corners are those of the
// second and fourth curve, in the grid with middles those of the others.
Vec3 inside(const QuadrangleGrid &grid, const std::vector<BND_CURVE *> &side, int i, int j)
{
    const int last_row = grid.rows - 1, last_column = grid.columns - 1;
    const Vec3 in_row =
        between(point_at(side[0], i), point_at(side[2], last_row - i), j, last_column);
    const Vec3 in_column =
        between(point_at(side[3], last_column - j), point_at(side[1], j), i, last_row);
    const bool outer_row = i == 0 || i == last_row, outer_column = j == 0 || j == last_column;
    if (outer_column && (grid.with_middles || !outer_row)) return in_row;
    return outer_row ? in_column : (in_row + in_column) / 2;
}

// The mean of the straight ways along the three lines of the grid through an inner point.
Vec3 inside(const TriangleGrid &grid, const std::vector<BND_CURVE *> &side, int r, int k)
{
    const int last = grid.rows - 1, d = r + k;
    return (between(point_at(side[0], r), point_at(side[1], last - r), k, last - r) +
            between(point_at(side[1], k), point_at(side[2], last - k), last - d, last - k) +
            between(point_at(side[2], last - d), point_at(side[0], d), r, d)) /
           3;
}

bool fill_quadrangle(GEOM2D *geom, bool with_middles)
{
    const std::vector<BND_CURVE *> side = curves_of(geom);
    const QuadrangleGrid grid = {side[0]->number_of_points, side[1]->number_of_points,
                                 with_middles};
    if (side[2]->number_of_points != grid.rows || side[3]->number_of_points != grid.columns)
        return error("opposite boundary curves need the same number of points");
    if (!is_possible(grid) || !make_room(geom, grid, with_middles ? 1 : 2)) return false;
    for (int i = 0; i < grid.rows; i++)
        for (int j = 0; j < grid.columns; j++)
            put_point(geom, grid.at(i, j), inside(grid, side, i, j));
    auto at = [&](int i, int j) { return point_at(geom, grid.at(i, j)); };
    for (int i = 0; with_middles && i < grid.rows - 1; i++)
        for (int j = 0; j < grid.columns - 1; j++)
            put_point(geom, grid.middle(i, j),
                      (at(i, j) + at(i, j + 1) + at(i + 1, j) + at(i + 1, j + 1)) / 4);
    return connect(geom, grid) && send(geom, "assign-bnd-send");
}

} // namespace

/// Writes the triangles of a grid of so many rows and columns, and the points and triangles of its
/// four boundary curves. The caller has made the room and set the counts. Returns the receiver, or
/// NULL.
extern "C" void *geom2d_create_quadr_conn(int rows, int columns)
{
    ZL_RECEIVER(GEOM2D);
    if (!has_four_curves(self))
        return self.fail("geom2d_create_quadr_conn: wrong number of boundaries?");
    return self.done_if(connect(self, QuadrangleGrid{rows, columns}));
}
ZL_PROJECT_METHOD("build", Geom2d, "create-quadr-conn", geom2d_create_quadr_conn, changes);

/// Writes the triangles of a triangular grid with so many points on each of its three sides, and
/// the points and triangles of its three boundary curves. The caller has made the room and set the
/// counts. Returns the receiver, or NULL.
extern "C" void *geom2d_create_triang_conn(int side_length)
{
    ZL_RECEIVER(GEOM2D);
    if (!has_curves(self, 3))
        return self.fail("geom2d_create_triang_conn: wrong number of boundaries?");
    return self.done_if(connect(self, TriangleGrid{side_length}));
}
ZL_PROJECT_METHOD("build", Geom2d, "create-triang-conn", geom2d_create_triang_conn, changes);

/// Makes the surface a bilinear grid between four corners, with a boundary curve from each corner
/// to the next. There are `rows` points from the first corner to the second. The last two arguments
/// must be 0. Returns the receiver, or NULL.
extern "C" void *geom2d_build_quadr(const VEC3 *corner, int rows, int columns, int sub_rows,
                                    int sub_columns)
{
    ZL_RECEIVER(GEOM2D);
    if (!corner) return self.fail("geom2d_build_quadr: corners missing");
    if (sub_rows || sub_columns)
        printf("geom2d_build_quadr: sub points currently not allowed, set to 0\n");
    const QuadrangleGrid grid = {rows, columns};
    if (!is_possible(grid) || !make_curves(self, grid) || !make_room(self, grid, 2))
        return self.done(nullptr);
    for (int i = 0; i < rows; i++) {
        const Vec3 left = between(corner[0], corner[1], i, rows - 1);
        const Vec3 right = between(corner[3], corner[2], i, rows - 1);
        for (int j = 0; j < columns; j++)
            put_point<GEOM2D>(self, grid.at(i, j), between(left, right, j, columns - 1));
    }
    return self.done_if(connect(self, grid) && send(self, "assign-bnd-send"));
}
ZL_PROJECT_METHOD("build", Geom2d, "build-quadr", geom2d_build_quadr, changes);

/// Makes the surface a flat grid between three corners, with a boundary curve of `side_length`
/// points from each corner to the next. The last argument must be 0. Returns the receiver, or NULL.
extern "C" void *geom2d_build_triang(const VEC3 *corner, int side_length, int sub_points)
{
    ZL_RECEIVER(GEOM2D);
    if (!corner) return self.fail("geom2d_build_triang: corners missing");
    if (sub_points) printf("build_triang: sub points currently not allowed, set=0\n");
    const TriangleGrid grid = {side_length};
    if (!is_possible(grid) || !make_curves(self, grid) || !make_room(self, grid, 2))
        return self.done(nullptr);
    const int last = side_length - 1;
    for (int r = 0; r <= last; r++) {
        const Vec3 left = between(corner[0], corner[1], r, last);
        const Vec3 right = between(corner[2], corner[1], r, last);
        for (int k = 0; k <= last - r; k++)
            put_point<GEOM2D>(self, grid.at(r, k), between(left, right, k, last - r));
    }
    return self.done_if(connect(self, grid) && send(self, "assign-bnd-send"));
}
ZL_PROJECT_METHOD("build", Geom2d, "build-triang", geom2d_build_triang, changes);

/// Spans a grid in the four boundary curves of the surface, which form a loop. Opposite curves have
/// the same number of points. Returns the receiver, or NULL.
extern "C" void *geom2d_build_quadr_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_four_curves(self)) return self.fail("geom->bnd_curve not correct, return");
    return self.done_if(fill_quadrangle(self, false));
}
ZL_PROJECT_METHOD("build", Geom2d, "build-quadr-bnd-send", geom2d_build_quadr_bnd_send, changes);

/// Like "build-quadr-bnd-send", with a point in the middle of each cell, so that the grid has no
/// preferred diagonal.
extern "C" void *geom2d_build_sym_quadr_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_curves(self, 4))
        return self.fail("geom2d_build_sym_quadr_bnd_send: incorrect boundary");
    return self.done_if(fill_quadrangle(self, true));
}
ZL_PROJECT_METHOD("build", Geom2d, "build-sym-quadr-bnd-send", geom2d_build_sym_quadr_bnd_send,
                  changes);

/// Spans a grid in the three boundary curves of the surface, which form a loop and have the same
/// number of points. Returns the receiver, or NULL.
extern "C" void *geom2d_build_triang_bnd_send()
{
    ZL_RECEIVER(GEOM2D);
    if (!has_curves(self, 3)) return self.fail("geom2d_build_triang_bnd_send: incorrect boundary");
    const std::vector<BND_CURVE *> side = curves_of(self);
    const TriangleGrid grid = {side[0]->number_of_points};
    if (side[1]->number_of_points != grid.rows || side[2]->number_of_points != grid.rows)
        return self.fail("geom2d_build_triang_bnd_send: need same nop on each edge");
    if (!is_possible(grid) || !make_room(self, grid, 2)) return self.done(nullptr);
    for (int r = 1; r < grid.rows; r++)
        for (int k = 1; r + k < grid.rows - 1; k++)
            put_point<GEOM2D>(self, grid.at(r, k), inside(grid, side, r, k));
    for (int s = 0; s < grid.sides; s++)
        for (int k = 0; k < grid.rows; k++)
            put_point<GEOM2D>(self, grid.side_point(s, k), point_at(side[s], k));
    return self.done_if(connect(self, grid) && send(self, "assign-bnd-send"));
}
ZL_PROJECT_METHOD("build", Geom2d, "build-triang-bnd-send", geom2d_build_triang_bnd_send, changes);
