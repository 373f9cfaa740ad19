// Meshes of rectilinear grids: of whole boxes, of the cells that a mask selects, and the image of a
// rectangle under three functions.
#include <array>
#include <span>
#include <vector>

#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

namespace
{

using Index = std::array<int, 3>;

// A grid of nx * ny * nz points, of which z counts fastest. One with nz = 1 is planar.
class Grid
{
public:
    Grid(const std::array<const double *, 3> &planes, const Index &size, const int *mask)
        : planes(planes), size(size), cells{size[0] - 1, size[1] - 1, std::max(size[2] - 1, 1)},
          mask(mask)
    {
    }

    double point_count() const { return 1.0 * size[0] * size[1] * size[2]; }

    // Numbers the cells that count, and their corners: with a mask in the order in which the cells
    // name them.
    void number()
    {
        cell_numbers.assign(size_t(cells[0]) * cells[1] * cells[2], dropped);
        point_numbers.assign(size_t(point_count()), -1);
        for_each(cells, [&](const Index &cell, int i) {
            if (mask && !mask[i]) return;
            cell_numbers[i] = used_cells++;
            if (!mask) return;
            for_each({2, 2, std::min(size[2], 2)}, [&](const Index &offset, int) {
                int &number = point_numbers[place(cell, offset, size)];
                if (number < 0) number = used_points++;
            });
        });
        if (!mask)
            for (int &number : point_numbers) number = used_points++;
    }
    int used_cells = 0, used_points = 0;

    template <class Function> void for_each_cell(Function visit) const
    {
        for_each(cells, [&](const Index &cell, int i) {
            if (cell_numbers[i] >= 0) visit(cell, cell_numbers[i]);
        });
    }

    int point_at(const Index &cell, const Index &offset) const
    {
        return point_numbers[place(cell, offset, size)];
    }

    static constexpr int outside = -1, dropped = -2;
    int cell_at(const Index &cell, const Index &offset) const
    {
        for (int d = 0; d < 3; d++)
            if (unsigned(cell[d] + offset[d]) >= unsigned(cells[d])) return outside;
        return cell_numbers[place(cell, offset, cells)];
    }

    void put_points(TRIANG1D *t) const
    {
        double *const axes[] = {t->x, t->y, t->z};
        for_each(size, [&](const Index &at, int i) {
            for (int d = 0; d < 3 && point_numbers[i] >= 0 && axes[d]; d++)
                axes[d][point_numbers[i]] = planes[d] ? planes[d][at[d]] : at[d] / (size[d] - 1.0);
        });
    }

private:
    template <class Function> static void for_each(const Index &counts, Function visit)
    {
        int i = 0;
        for (int a = 0; a < counts[0]; a++)
            for (int b = 0; b < counts[1]; b++)
                for (int c = 0; c < counts[2]; c++) visit({a, b, c}, i++);
    }
    static int place(const Index &at, const Index &offset, const Index &counts)
    {
        return at[2] + offset[2] +
               counts[2] * (at[1] + offset[1] + counts[1] * (at[0] + offset[0]));
    }

    const std::array<const double *, 3> planes; // NULL: evenly from 0 to 1
    const Index size, cells;
    const int *mask;
    std::vector<int> cell_numbers, point_numbers;
};

void make_planar(TRIANG2D *mesh)
{
    free_array(mesh->z, mesh->max_number_of_points);
}

// ---- cubes

// The corners of a tetrahedron in its cell, and for each the tetrahedron opposite: its cell and its
// number there.
struct Tetrahedron {
    Index corners[4];
    struct {
        Index cell;
        int number;
    } beyond[4];
};

struct Split {
    std::span<const Tetrahedron> tetrahedra;
    bool alternates; // every other cell is reflected in its centre, so that the diagonals match
    int code_of_dropped;
};

constexpr Index same = {0, 0, 0}, left = {-1, 0, 0}, right = {1, 0, 0}, front = {0, -1, 0},
                back = {0, 1, 0}, below = {0, 0, -1}, above = {0, 0, 1};

// clang-format off
constexpr Tetrahedron five_tetrahedra[] = {
    {{{0,0,0}, {1,0,0}, {0,1,0}, {0,0,1}}, {{same, 2}, {left, 4}, {front, 1}, {below, 3}}},
    {{{1,0,1}, {0,0,1}, {1,1,1}, {1,0,0}}, {{same, 2}, {right, 3}, {front, 0}, {above, 4}}},
    {{{1,1,1}, {0,0,1}, {0,1,0}, {1,0,0}}, {{same, 0}, {same, 3}, {same, 1}, {same, 4}}},
    {{{1,1,0}, {1,1,1}, {0,1,0}, {1,0,0}}, {{same, 2}, {below, 0}, {right, 1}, {back, 4}}},
    {{{0,1,1}, {0,1,0}, {1,1,1}, {0,0,1}}, {{same, 2}, {above, 1}, {left, 0}, {back, 3}}}};
constexpr Tetrahedron six_tetrahedra[] = {
    {{{0,0,0}, {1,0,0}, {0,1,1}, {0,0,1}}, {{same, 2}, {left, 5}, {front, 3}, {same, 1}}},
    {{{0,0,0}, {0,1,1}, {1,0,0}, {0,1,0}}, {{same, 3}, {below, 2}, {left, 4}, {same, 0}}},
    {{{1,0,0}, {1,0,1}, {0,1,1}, {0,0,1}}, {{above, 1}, {same, 0}, {front, 4}, {same, 5}}},
    {{{1,0,0}, {1,1,0}, {0,1,0}, {0,1,1}}, {{back, 0}, {same, 1}, {same, 4}, {below, 5}}},
    {{{1,0,0}, {1,1,0}, {0,1,1}, {1,1,1}}, {{back, 2}, {same, 5}, {right, 1}, {same, 3}}},
    {{{1,0,0}, {1,1,1}, {0,1,1}, {1,0,1}}, {{above, 3}, {same, 2}, {right, 0}, {same, 4}}}};
// clang-format on

constexpr Split into_five = {five_tetrahedra, true, -1}, into_six = {six_tetrahedra, false, -2};

void split_cube(TRIANG3D *mesh, const Grid &grid, const Split &split, const Index &cell, int number)
{
    const int count = split.tetrahedra.size();
    const bool reflected = split.alternates && (cell[0] + cell[1] + cell[2]) % 2;
    auto image = [=](const Index &offset, int sum) {
        return reflected ? Index{sum - offset[0], sum - offset[1], sum - offset[2]} : offset;
    };
    int e = count * number;
    for (const Tetrahedron &tetrahedron : split.tetrahedra) {
        for (int k = 0; k < 4; k++) {
            mesh->vertex[e][k] = grid.point_at(cell, image(tetrahedron.corners[k], 1));
            const int other = grid.cell_at(cell, image(tetrahedron.beyond[k].cell, 0));
            mesh->neighbour[e][k] = other >= 0 ? count * other + tetrahedron.beyond[k].number
                                    : other == Grid::dropped ? split.code_of_dropped
                                                             : -1;
        }
        e++;
    }
}

void *make_solid(const Split &split, const std::array<const double *, 3> &planes, const Index &size,
                 const int *mask, bool needs_mask, const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("make : can't manage instances");
    Grid grid(planes, size, mask);
    if (std::ranges::min(size) < 2 || grid.point_count() > INT_MAX || (needs_mask && !mask))
        return self.fail("make : illegal parameters");
    grid.number();
    auto *mesh = new_mesh<TRIANG3D>(self, name, grid.used_points,
                                    double(grid.used_cells) * split.tetrahedra.size());
    if (!mesh) return self.done(nullptr);
    grid.put_points(points_of(mesh));
    grid.for_each_cell(
        [&](const Index &cell, int number) { split_cube(mesh, grid, split, cell, number); });
    return self.done(mesh);
}

// ---- rectangles

// Into four triangles around a new point in the centre.
void split_rectangle(TRIANG2D *mesh, const Grid &grid, const Index &cell, int number)
{
    constexpr Index corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    constexpr Index beyond[] = {front, right, back, left};
    const int centre = grid.used_points + number;
    const int low = grid.point_at(cell, corners[0]), high = grid.point_at(cell, corners[2]);
    for (double *axis : {mesh->x, mesh->y}) axis[centre] = (axis[low] + axis[high]) / 2;
    for (int t = 0; t < 4; t++) {
        const int other = grid.cell_at(cell, beyond[t]);
        const INT3 vertex = {centre, grid.point_at(cell, corners[t]),
                             grid.point_at(cell, corners[(t + 1) % 4])};
        const INT3 neighbour = {other < 0 ? -1 : 4 * other + (t + 2) % 4, 4 * number + (t + 1) % 4,
                                4 * number + (t + 3) % 4};
        std::copy_n(vertex, 3, mesh->vertex[4 * number + t]);
        std::copy_n(neighbour, 3, mesh->neighbour[4 * number + t]);
    }
}

// Each into two triangles. u counts fastest.
void split_rectangles(TRIANG2D *mesh, int nu, int nv)
{
    for (int j = 0, e = 0; j < nv; j++)
        for (int i = 0; i < nu; i++, e += 2) {
            const int a = i + (nu + 1) * j, b = a + 1, c = a + nu + 1, d = c + 1;
            const INT3 vertex[] = {{a, b, c}, {b, d, c}};
            const INT3 neighbour[] = {{e + 1, i > 0 ? e - 1 : -1, j > 0 ? e - 2 * nu + 1 : -1},
                                      {j + 1 < nv ? e + 2 * nu : -1, e, i + 1 < nu ? e + 2 : -1}};
            memcpy(mesh->vertex + e, vertex, sizeof vertex);
            memcpy(mesh->neighbour + e, neighbour, sizeof neighbour);
        }
}

using CoordinateFunction = double (*)(double u, double v);

} // namespace

/// Returns a new mesh of the box with these nx, ny and nz grid planes, or NULL. Each cell is cut
/// into five tetrahedra. A NULL array stands for even steps from 0 to 1. The point (i, j, k) has
/// the number k + nz * (j + ny * i). The caller owns the mesh.
extern "C" void *triang3d_make(const double *xs, const double *ys, const double *zs, int nx, int ny,
                               int nz, const char *name)
{
    return make_solid(into_five, {xs, ys, zs}, {nx, ny, nz}, nullptr, false, name);
}
ZL_METHOD(Triang3d, "make", triang3d_make, changes);

/// Like "make", with six tetrahedra in each cell.
extern "C" void *triang3d_make6(const double *xs, const double *ys, const double *zs, int nx,
                                int ny, int nz, const char *name)
{
    return make_solid(into_six, {xs, ys, zs}, {nx, ny, nz}, nullptr, false, name);
}
ZL_METHOD(Triang3d, "make6", triang3d_make6, changes);

/// Like "make", for the cells (a, b, c) whose entry c + (nz - 1) * (b + (ny - 1) * a) of the mask
/// is not 0. Only their corners become points.
extern "C" void *triang3d_mask_make(const double *xs, const double *ys, const double *zs, int nx,
                                    int ny, int nz, const int *mask, const char *name)
{
    return make_solid(into_five, {xs, ys, zs}, {nx, ny, nz}, mask, true, name);
}
ZL_METHOD(Triang3d, "mask-make", triang3d_mask_make, changes);

/// Like "mask-make", with six tetrahedra in each cell. Faces towards the cells that are left out
/// have the boundary code -2.
extern "C" void *triang3d_mask_make6(const double *xs, const double *ys, const double *zs, int nx,
                                     int ny, int nz, const int *mask, const char *name)
{
    return make_solid(into_six, {xs, ys, zs}, {nx, ny, nz}, mask, true, name);
}
ZL_METHOD(Triang3d, "mask-make6", triang3d_mask_make6, changes);

/// Returns a new planar mesh of the cells (a, b) of a grid whose entry b + (ny - 1) * a of the mask
/// is not 0, or NULL. Each is cut into four triangles. A NULL array of grid lines stands for even
/// steps from 0 to 1. The caller owns the mesh.
extern "C" void *triang2d_mask_make(const double *xs, const double *ys, int nx, int ny,
                                    const int *mask, const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("make : can't manage instances");
    Grid grid({xs, ys, nullptr}, {nx, ny, 1}, mask);
    if (nx < 2 || ny < 2 || grid.point_count() > INT_MAX || !mask)
        return self.fail("make : illegal parameters");
    grid.number();
    auto *mesh = new_mesh<TRIANG2D>(self, name, double(grid.used_points) + grid.used_cells,
                                    4.0 * grid.used_cells);
    if (!mesh) return self.done(nullptr);
    make_planar(mesh);
    grid.put_points(points_of(mesh));
    grid.for_each_cell(
        [&](const Index &cell, int number) { split_rectangle(mesh, grid, cell, number); });
    return self.done(mesh);
}
ZL_METHOD(Triang2d, "mask-make", triang2d_mask_make, changes);

/// Returns the surface (fx(u, v), fy(u, v), fz(u, v)) over a rectangle of nu by nv cells as a new
/// mesh that the caller owns, or NULL. Without `fz` it is planar.
extern "C" void *triang2d_explicit(const char *name, CoordinateFunction fx, CoordinateFunction fy,
                                   CoordinateFunction fz, double umin, double umax, double vmin,
                                   double vmax, int nu, int nv)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("explicit : can't manage instances");
    if (nu <= 0 || nv <= 0 || !fx || !fy) return self.fail("explicit : illegal parameters");
    auto *mesh = new_mesh<TRIANG2D>(self, name, (nu + 1.0) * (nv + 1.0), 2.0 * nu * nv);
    if (!mesh) return self.done(nullptr);
    if (!fz) make_planar(mesh);
    double u = umin;
    for (int i = 0; i <= nu; i++, u += (umax - umin) / nu) {
        double v = vmin;
        for (int j = 0; j <= nv; j++, v += (vmax - vmin) / nv) {
            const int point = i + (nu + 1) * j;
            mesh->x[point] = fx(u, v);
            mesh->y[point] = fy(u, v);
            if (fz) mesh->z[point] = fz(u, v);
        }
    }
    split_rectangles(mesh, nu, nv);
    return self.done(mesh);
}
ZL_METHOD(Triang2d, "explicit", triang2d_explicit, changes);
