// Functions on the tetrahedra of a box, linear between values at the grid points. The values stay
// in the client's array, so that it can change them.
#include <unordered_map>

#include "fe/functions/copied_values.hh"
#include "kernel/objects/free_hook.hh"

using namespace zl;

namespace
{

struct GridValues {
    const double *values;
    int points, dimension;
};
auto &grid_values = *new std::unordered_map<const void *, GridValues>;

// Points and components that were added later count as 0.
void vector(FE3D *self, int element, const double *coord, double *values)
{
    std::fill_n(values, std::max(self->dimension_of_value, 0), 0);
    const auto entry = grid_values.find(self);
    if (entry == grid_values.end()) return;
    const GridValues &grid = entry->second;
    for (int k = 0; k < 4; k++) {
        const int point = self->vertex[element][k];
        if (point >= grid.points) continue;
        for (int c = 0; c < std::min(grid.dimension, self->dimension_of_value); c++)
            values[c] += coord[k] * grid.values[c + long(grid.dimension) * point];
    }
}

void *attach(Self<CLASS> &self, FE3D *function, const double *values, int dimension)
{
    if (!function) return self.fail("make : can't build triang3d structure");
    function->dimension_of_value = dimension;
    function->polynomial_order = 1;
    function->f = vector;
    grid_values[function] = {values, values ? function->number_of_points : 0, dimension};
    when_freed(
        function, [](INSTANCE *freed, void *) { grid_values.erase(freed); }, nullptr);
    return self.done(function);
}

} // namespace

bool fe::reads_grid(const FE3D *function)
{
    return function->f == vector && grid_values.contains(function);
}

/// Like "make" of `Triang3d`, with a function that has `dim` values at each grid point, point after
/// point. The array is not copied before the mesh changes: it must last as long as the function.
extern "C" void *fe3d_make(const double *xs, const double *ys, const double *zs, int nx, int ny,
                           int nz, const double *values, int dim, const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("make : can't manage instances");
    return attach(self, send(self, "^make", xs, ys, zs, nx, ny, nz, name), values, dim);
}
ZL_METHOD(Fe3d, "make", fe3d_make, changes);

/// Like "make", with six tetrahedra in each cell.
extern "C" void *fe3d_make6(const double *xs, const double *ys, const double *zs, int nx, int ny,
                            int nz, const double *values, int dim, const char *name)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("make6 : can't manage instances");
    return attach(self, send(self, "^make6", xs, ys, zs, nx, ny, nz, name), values, dim);
}
ZL_METHOD(Fe3d, "make6", fe3d_make6, changes);
