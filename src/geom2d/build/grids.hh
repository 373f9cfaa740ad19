// The numbering of regular grids of triangles, and the room that a surface needs for one.
#pragma once

#include "geom2d/core/parts.hh"

namespace zl::geom2d
{

// ---- the numbering of the grids. Their sides form one loop.

// Rows and columns; a cell has two triangles, or four around a point in its middle.
struct QuadrangleGrid {
    static constexpr int sides = 4;
    int rows, columns;
    bool with_middles = false;

    int at(int row, int column) const { return row * columns + column; }
    int middle(int row, int column) const { return rows * columns + row * (columns - 1) + column; }
    long cells() const { return (rows - 1L) * (columns - 1L); }
    long points() const { return long(rows) * columns + (with_middles ? cells() : 0); }
    long triangles() const { return (with_middles ? 4 : 2) * cells(); }

    int side_length(int side) const { return side % 2 ? columns : rows; }
    int side_point(int side, int k) const
    {
        return side == 0   ? at(k, 0)
               : side == 1 ? at(rows - 1, k)
               : side == 2 ? at(rows - 1 - k, columns - 1)
                           : at(0, columns - 1 - k);
    }

    template <class Add> void list_triangles(Add add) const
    {
        for (int i = 0; i < rows - 1; i++)
            for (int j = 0; j < columns - 1; j++) {
                const int a = at(i, j), b = at(i + 1, j), c = at(i + 1, j + 1), d = at(i, j + 1);
                if (with_middles) {
                    for (auto [from, to] : {std::pair(d, a), {a, b}, {b, c}, {c, d}})
                        add(middle(i, j), from, to);
                } else {
                    add(a, b, d);
                    add(d, b, c);
                }
            }
    }
};

// Each row has one point less than the one before it.
struct TriangleGrid {
    static constexpr int sides = 3;
    int rows;

    int at(int row, int k) const { return int(long(row) * rows - row * (row - 1L) / 2) + k; }
    long points() const { return rows * (rows + 1L) / 2; }
    long triangles() const { return (rows - 1L) * (rows - 1L); }

    int side_length(int) const { return rows; }
    int side_point(int side, int k) const
    {
        return side == 0 ? at(k, 0) : side == 1 ? at(rows - 1 - k, k) : at(0, rows - 1 - k);
    }

    template <class Add> void list_triangles(Add add) const
    {
        for (int r = 0; r < rows - 1; r++)
            for (int k = 0; k < rows - 1 - r; k++) {
                add(at(r, k), at(r + 1, k), at(r, k + 1));
                if (k < rows - 2 - r) add(at(r, k + 1), at(r + 1, k), at(r + 1, k + 1));
            }
    }
};

// ---- room

inline bool has_curves(const GEOM2D *geom, int count)
{
    if (curve_count(geom) != count) return false;
    return int(curves_of(geom).size()) == count;
}

// A list that was shortened to three curves by its count still has the fourth.
inline void count_all_curves(GEOM2D *geom)
{
    LIST_OF_INST *list = geom->bnd_curve;
    while (list && list->number < list->maximum && list->entries[list->number]) list->number++;
}

// The room is `spare` times what is needed, for refinement.
template <class Grid> bool make_room(GEOM2D *geom, const Grid &grid, int spare)
{
    const int points = int(grid.points()), triangles = int(grid.triangles());
    if (!triang::has_places(triang::points_of(geom)) || !triang::own_arrays(mesh_of(geom)))
        return false;
    for (const BND_CURVE *curve : curves_of(geom))
        if (!triang::has_places(triang::points_of(curve))) return false;
    if (triang::is_planar(geom)) send(geom, "point-list-free");
    if (geom->max_number_of_points < points || geom->max_number_of_elements < triangles) {
        geom->number_of_points = geom->number_of_elements = 0;
        if (!send(geom, "list-alloc", spare * points, spare * triangles)) return false;
    }
    geom->number_of_points = points;
    geom->number_of_elements = triangles;
    geom->flag &= ~GEOM2D_NORMALS_VALID;
    for (BND_CURVE *curve : curves_of(geom)) curve->flags |= BND_ACTIVE;
    attach_curves(geom);
    return true;
}

template <class Grid> bool make_curves(GEOM2D *geom, const Grid &grid)
{
    if (!geom->bnd_curve) geom->bnd_curve = send(List_Of_Inst, "new-instance", "bnd");
    if (!geom->bnd_curve) return false;
    count_all_curves(geom);
    if (geom->bnd_curve->maximum != grid.sides || !has_curves(geom, grid.sides)) {
        send(geom->bnd_curve, "list-free");
        if (!send(geom->bnd_curve, "list-alloc", grid.sides, Bnd_Curve, "")) return false;
    }
    for (int side = 0; side < grid.sides; side++) {
        BND_CURVE *curve = curve_at(geom, side);
        const int number = grid.side_length(side);
        if (!send(curve, "list-alloc", std::max(number, curve->max_number_of_points))) return false;
        curve->number_of_points = number;
    }
    return true;
}

} // namespace zl::geom2d
