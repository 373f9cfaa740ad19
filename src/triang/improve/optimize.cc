// Moving the inner points of a planar mesh until its triangles are as nearly equilateral, and of
// their wanted sizes, as they can be: conjugate gradients for an energy that the client chooses.
#include <numeric>

#include "triang/topology/links.hh"
#include "zolpa/triang/algorithms.h"

using namespace zl;
using namespace zl::triang;

namespace
{

using Field = std::vector<double>; // x and y of each point

double dot(const Field &a, const Field &b)
{
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// Of the barycentric coordinates in the equilateral triangle with sides 1.
constexpr double reference_gradient[3][2] = {{-1, -0.57735027}, {1, -0.57735027}, {0, 1.1547005}};
constexpr double DetR = 1.1547005; // 1 over twice its area

// The wanted side of each triangle, so that their areas add up to that of the mesh.
std::vector<double> wanted_sizes(TRIANG2D *mesh, const OPTI_PARAM &param)
{
    std::vector<double> sizes(mesh->number_of_elements);
    double area = 0, weight = 0;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        area += signed_area(mesh, e);
        weight += sizes[e] = param.concentration(mesh, e);
    }
    for (double &size : sizes) size = std::sqrt(area * DetR / weight * size);
    return sizes;
}

class Energy
{
public:
    Energy(const TRIANG2D *mesh, const OPTI_PARAM &param, const std::vector<double> &sizes)
        : mesh(mesh), param(param), sizes(sizes)
    {
    }

    // No triangle may be turned over, whatever the client's functions make of that.
    double operator()(const Field &points) const
    {
        double sum = 0;
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const Map map = map_onto(e, points);
            if (!(map.determinant > 0)) return G_FORBIDDEN_ENERGY;
            const double shape = param.F1(map.square), size = param.F2(map.determinant);
            if (shape == G_FORBIDDEN_ENERGY || size == G_FORBIDDEN_ENERGY)
                return G_FORBIDDEN_ENERGY;
            sum += shape + size;
        }
        return sum / mesh->number_of_elements;
    }

    // It is 0 at the boundary, which stays.
    void gradient(const Field &points, Field &result) const
    {
        result.assign(points.size(), 0);
        for (int e = 0; e < mesh->number_of_elements; e++) {
            const auto [J, square, determinant] = map_onto(e, points);
            const double scale = 1 / (mesh->number_of_elements * sizes[e]);
            const double a = 2 * param.DF1(square) * scale, b = param.DF2(determinant) * scale;
            const double D[2][2] = {{a * J[0][0] + b * J[1][1], a * J[0][1] - b * J[1][0]},
                                    {a * J[1][0] - b * J[0][1], a * J[1][1] + b * J[0][0]}};
            for (int k = 0; k < 3; k++)
                for (int i = 0; i < 2; i++)
                    result[2L * mesh->vertex[e][k] + i] +=
                        D[i][0] * reference_gradient[k][0] + D[i][1] * reference_gradient[k][1];
        }
        for (int e = 0; e < mesh->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                if (mesh->neighbour[e][k] < 0)
                    for (int end : {next(k), previous(k)})
                        std::fill_n(&result[2L * mesh->vertex[e][end]], 2, 0);
    }

private:
    // From the equilateral triangle of the wanted size.
    struct Map {
        double J[2][2];
        double square, determinant;
    };
    Map map_onto(int e, const Field &points) const
    {
        Map map = {};
        auto &J = map.J;
        for (int i = 0; i < 2; i++)
            for (int j = 0; j < 2; j++) {
                const double origin = points[2L * mesh->vertex[e][0] + i];
                for (int k = 1; k < 3; k++)
                    J[i][j] +=
                        (points[2L * mesh->vertex[e][k] + i] - origin) * reference_gradient[k][j];
                J[i][j] /= sizes[e];
                map.square += J[i][j] * J[i][j];
            }
        map.determinant = J[0][0] * J[1][1] - J[0][1] * J[1][0];
        return map;
    }

    const TRIANG2D *mesh;
    const OPTI_PARAM &param;
    const std::vector<double> &sizes;
};

// Conjugate gradients after Fletcher and Reeves, with steps by Goldstein's rule.
class Descent
{
public:
    Descent(const Energy &energy, Field &points)
        : energy(energy), points(points), trial(points), value(energy(points))
    {
    }

    void run(int iterations, double tolerance)
    {
        energy.gradient(points, gradient);
        direction = gradient;
        double old_square = dot(gradient, gradient);
        for (int j = 1; j <= iterations && search_line(tolerance); j++) {
            energy.gradient(points, gradient);
            const double square = dot(gradient, gradient);
            if (square < tolerance) break;
            const double memory = j % 8 ? square / old_square : 0;
            for (size_t i = 0; i < points.size(); i++)
                direction[i] = memory * direction[i] + gradient[i];
            if (!(dot(gradient, direction) > 0)) direction = gradient; // it would lead uphill
            old_square = square;
        }
    }

private:
    double try_step(double t)
    {
        for (size_t i = 0; i < points.size(); i++) trial[i] = points[i] - t * direction[i];
        return energy(trial);
    }

    // Answers false when no step leads down.
    bool search_line(double tolerance)
    {
        const double slope = dot(gradient, direction);
        if (!(slope > 0)) return false;
        // The parabola through a probe tells a first step, unless the probe turns a triangle over.
        double probe = std::sqrt(tolerance / slope), beyond;
        while ((beyond = try_step(probe)) >= G_FORBIDDEN_ENERGY && probe > 0) probe /= 2;
        double t = slope * probe * probe / (2 * (beyond - value + slope * probe));
        if (!(t > 0 && std::isfinite(t))) t = last_step;

        // A step is too long with less than a quarter of the gain that the slope promises, and too
        // short with more than three quarters.
        double too_short = 0, too_long = INFINITY;
        for (int attempt = 0; attempt < 200; attempt++) {
            const double gain = value - try_step(t);
            if (!(gain >= 0.25 * t * slope))
                too_long = t;
            else if (gain > 0.75 * t * slope)
                too_short = t;
            else
                return accept(t);
            t = too_long == INFINITY ? 2 * t : (too_short + too_long) / 2;
        }
        return too_short > 0 && accept(too_short);
    }

    bool accept(double t)
    {
        value = try_step(last_step = t);
        points = trial;
        return true;
    }

    const Energy &energy;
    Field &points;
    Field trial, gradient, direction;
    double value; // of the energy at the points
    static inline double last_step = 0.001;
};

} // namespace

/// Moves the inner points, in the plane of x and y, to lower the energy that `param` describes.
/// Without `compute_sizes` the triangles aim for the sizes of the run before. Returns the receiver,
/// or NULL unless all triangles run counter-clockwise.
extern "C" void *triang2d_mesh_optimize(const OPTI_PARAM *param, int compute_sizes)
{
    Self<TRIANG2D> self(on_instance);
    if (!self || !param || !param->F1 || !param->DF1 || !param->F2 || !param->DF2 ||
        !param->concentration)
        return self.fail("mesh-optimize : failed");
    TRIANG2D *mesh = self;
    if (!is_linked(mesh) || !own_arrays(mesh)) return self.done(nullptr);
    for (int e = 0; e < mesh->number_of_elements; e++)
        if (!(signed_area(mesh, e) > 0))
            return self.fail("Your triangulation is not correct for opti ");
    static auto &sizes = *new std::vector<double>;
    if (compute_sizes || int(sizes.size()) < mesh->number_of_elements)
        sizes = wanted_sizes(mesh, *param);

    Field points;
    for (int i = 0; i < mesh->number_of_points; i++)
        points.insert(points.end(), {mesh->x[i], mesh->y[i]});
    const Energy energy(mesh, *param, sizes);
    Descent(energy, points).run(param->max_iterations, param->tolerance);
    for (int i = 0; i < mesh->number_of_points; i++) {
        mesh->x[i] = points[2L * i];
        mesh->y[i] = points[2L * i + 1];
    }
    return self.done();
}
ZL_METHOD(Triang2d, "mesh-optimize", triang2d_mesh_optimize, changes);
