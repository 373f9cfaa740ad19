// Gradients of functions on tetrahedra: at any point, and averaged at the points of the mesh.
#include "zolpa/fe/functions/gradients.h"

#include <vector>

#include "fe/functions/vertex_values.hh"
#include "triang/topology/links.hh"

using namespace zl;
using namespace zl::triang;

int calc_inverse(const double m[3][3], double *volume, double inverse[3][3])
{
    const Vec3 columns[] = {cross(m[1], m[2]), cross(m[2], m[0]), cross(m[0], m[1])};
    const double determinant = dot(m[0], columns[0]);
    *volume = std::abs(determinant) / 6;
    if (!(std::abs(determinant) > 1e-12)) return -1;
    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++)
            inverse[row][column] = columns[column][row] / determinant;
    return 0;
}

int calc_inverse_fe3d_grad(const double *m, double *volume, double *inverse)
{
    return calc_inverse(reinterpret_cast<const VEC3 *>(m), volume,
                        reinterpret_cast<VEC3 *>(inverse));
}

// A small tetrahedron is enlarged first, so that only its shape decides whether it is flat.
int calc_refmap(const TRIANG3D *mesh, int element, REFMAP *map)
{
    const int *corner = mesh->vertex[element];
    Vec3 edges[3];
    double size = 0;
    for (int k = 0; k < 3; k++) {
        edges[k] = point_at(mesh, corner[k + 1]) - point_at(mesh, corner[0]);
        size = std::max(size, dot(edges[k], edges[k]));
    }
    size = size > 0 && size < 1 ? std::sqrt(size) : 1;
    double m[3][3], inverse[3][3] = {};
    for (int k = 0; k < 3; k++)
        for (int axis = 0; axis < 3; axis++) m[axis][k] = edges[k][axis] / size;
    const int result = calc_inverse(m, &map->volume, inverse);
    map->volume *= size * size * size;
    for (int k = 0; k < 3; k++) (Vec3(inverse[k]) / size).copy_to(map->gradient[k + 1]);
    (-(Vec3(map->gradient[1]) + map->gradient[2] + map->gradient[3])).copy_to(map->gradient[0]);
    return result;
}

namespace
{

// Of the quadratic function with the values u(i, i) at the corners and u(i, j) on the edges.
Vec3 gradient_at_corner(const REFMAP &map, int k, auto u)
{
    Vec3 sum;
    for (int j = 0; j < 4; j++) sum += (4 * u(k, j) - u(j, j)) * Vec3(map.gradient[j]);
    return sum;
}

Vec3 gradient_at(const REFMAP &map, const double *coord, auto u)
{
    Vec3 sum;
    for (int k = 0; k < 4; k++) sum += coord[k] * gradient_at_corner(map, k, u);
    return sum;
}

constexpr int most_components = 10;

// The values of a function at the ten nodes of a tetrahedron.
class Samples
{
public:
    void take(FE3D *function, int element, FE3D_FUNCTION f)
    {
        for (int i = 0; i < 4; i++)
            for (int j = 0; j <= i; j++) {
                double coord[4] = {};
                coord[i] += 0.5;
                coord[j] += 0.5;
                f(function, element, coord, values[i][j]);
            }
    }
    auto component(int d) const
    {
        return [this, d](int i, int j) { return values[std::max(i, j)][std::min(i, j)][d]; };
    }

private:
    double values[4][4][most_components] = {};
};

const TRIANG3D *mesh_of(const FE3D *function)
{
    return reinterpret_cast<const TRIANG3D *>(function);
}

long gradient_count(const FE3D *function, int points)
{
    return long(points) * std::max(function->dimension_of_value, 0);
}

void average_gradients(FE3D *function, Vec3 *gradients)
{
    const int dimension = function->dimension_of_value;
    std::fill_n(gradients, gradient_count(function, function->number_of_points), Vec3());
    std::vector<double> weights(function->number_of_points);
    Samples samples;
    for (int e = 0; e < function->number_of_elements; e++) {
        REFMAP map;
        if (calc_refmap(mesh_of(function), e, &map) < 0) continue;
        samples.take(function, e, function->f);
        for (int k = 0; k < 4; k++) {
            const long point = function->vertex[e][k];
            weights[point] += map.volume;
            for (int d = 0; d < dimension; d++)
                gradients[point * dimension + d] +=
                    map.volume * gradient_at_corner(map, k, samples.component(d));
        }
    }
    for (long point = 0; point < function->number_of_points; point++)
        for (int d = 0; weights[point] > 0 && d < dimension; d++)
            gradients[point * dimension + d] = gradients[point * dimension + d] / weights[point];
}

} // namespace

void g_fe3d_mm_grad(const TRIANG3D *mesh, int element, const double barycentric[4], int,
                    double gradient[3], const double u[10])
{
    static constexpr int node[4][4] = {{0, 4, 9, 7}, {4, 1, 8, 6}, {9, 8, 2, 5}, {7, 6, 5, 3}};
    REFMAP map;
    calc_refmap(mesh, element, &map);
    gradient_at(map, barycentric, [=](int i, int j) { return u[node[i][j]]; }).copy_to(gradient);
}

VEC3 *g_fe3d_grad(FE3D *self, int element, const double *coord, FE3D_FUNCTION f, int n, VEC3 *out)
{
    if (self->dimension_of_value > most_components || n > most_components) return nullptr;
    if (n < 1) return out;
    REFMAP map;
    if (calc_refmap(mesh_of(self), element, &map) < 0) return nullptr;
    Samples samples;
    samples.take(self, element, f);
    for (int d = 0; d < n; d++) gradient_at(map, coord, samples.component(d)).copy_to(out[d]);
    return out;
}

// The gradients end the data block. What stands before them may have any length.
VEC3 *g_fe3d_gradient(const FE3D *self, int element, const double *coord, int most, VEC3 *out)
{
    const long dimension = self->dimension_of_value, size = sizeof(VEC3);
    const long start = self->size_of_data - gradient_count(self, self->number_of_points) * size;
    for (int d = 0; d < std::min<long>(dimension, most); d++) {
        Vec3 sum, stored;
        for (int k = 0; self->data && start >= 0 && k < 4; k++) {
            const long place = start + (self->vertex[element][k] * dimension + d) * size;
            memcpy(stored.v, static_cast<const char *>(self->data) + place, size);
            sum += coord[k] * stored;
        }
        sum.copy_to(out[d]);
    }
    return out;
}

/// Writes a gradient for each point and component, point after point: the mean over the tetrahedra
/// at the point, weighted by their volumes. For NULL an array for `max_number_of_points` is
/// allocated, which the caller releases with `double_free`. Returns the array, or NULL.
extern "C" void *fe3d_calc_gradient(double *gradients)
{
    Self<FE3D> self(on_instance);
    if (!self || !self->f) return self.fail("no function on Fe3d instance found");
    if (self->dimension_of_value > most_components)
        return self.fail("dim too large, ruled out (warning)");
    if (!is_readable<FE3D>(self)) return self.done(nullptr);
    if (!gradients) gradients = double_alloc(3 * gradient_count(self, self->max_number_of_points));
    if (gradients) average_gradients(self, reinterpret_cast<Vec3 *>(gradients));
    return self.done(gradients);
}
ZL_METHOD(Fe3d, "calc-gradient", fe3d_calc_gradient, METHOD_UPDATES);

/// Appends the gradients of "calc-gradient" to the data block, for g_fe3d_gradient.
extern "C" void *fe3d_add_grad_send()
{
    Self<FE3D> self(on_instance);
    if (!self) return self.fail("add-grad-send: ...");
    const long old_size = self->data ? std::max(self->size_of_data, 0) : 0;
    const long added = gradient_count(self, self->number_of_points) * long(sizeof(VEC3));
    const char *complaint = "add-grad-send: not enough mem";
    if (old_size + added > INT_MAX) return self.fail(complaint);
    std::vector<double> gradients(added / sizeof(double) + 1);
    if (!send(self, "calc-gradient", gradients.data())) return self.done(nullptr);
    if (!added) return self.done();
    char *block = static_cast<char *>(g_mem_alloc(old_size + added));
    if (!block) return self.fail(complaint);
    if (old_size) memcpy(block, self->data, old_size);
    memcpy(block + old_size, gradients.data(), added);
    fe::free_data<FE3D>(self);
    self->data = block;
    self->size_of_data = int(old_size + added);
    return self.done();
}
ZL_METHOD(Fe3d, "add-grad-send", fe3d_add_grad_send, changes);
