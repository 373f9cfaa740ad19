// Functions on solids that a plane function sweeps out: shifted along z, or turned about the x
// axis. They have no values of their own, but ask the plane function, which they keep alive.
#include <cstdio>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "fe/functions/copied_values.hh"
#include "kernel/objects/free_hook.hh"
#include "triang/topology/links.hh"
#include "zolpa/fe/functions.h"

using namespace zl;
using namespace zl::triang;

namespace
{

struct Sweep {
    FE2D *source;
    std::vector<int> triangles; // from which each tetrahedron came
    std::vector<int> points;    // and each point; only for the caller of "rot"
    std::vector<double> values = {};
};

auto &sweeps = *new std::unordered_map<const void *, Sweep>;

void end_sweep(INSTANCE *solid, void *)
{
    FE2D *source = sweeps.extract(solid).mapped().source;
    send(source, "delete");
}

// ---- finding a point in the plane

struct PlanePoint {
    int triangle;
    Vec3 lambda = {};
};

// False, with a report, for a triangle without an area.
bool tr2_bary(const FE2D *mesh, PlanePoint &at, double x, double y)
{
    const int *corner = mesh->vertex[at.triangle];
    for (int k = 0; k < 3; k++) {
        const int p = corner[next(k)], q = corner[previous(k)];
        at.lambda[k] = (mesh->x[p] - x) * (mesh->y[q] - y) - (mesh->y[p] - y) * (mesh->x[q] - x);
    }
    const auto *triangles = reinterpret_cast<const TRIANG2D *>(mesh);
    const double area = signed_area(triangles, at.triangle);
    const Vec3 &l = at.lambda = at.lambda / area;
    const double excess = l[0] + l[1] + l[2] - 1;
    if (std::abs(excess) <= 1e-6) return true;
    printf("tr2_bary: Fehler bei Berechnung der baryz. Koor. Nr. %d\n", at.triangle);
    printf("Summe=%6g,x=%6g,y=%6g,la=%6g,%6g,%6g,Flaeche=%6g\n", excess, x, y, l[0], l[1], l[2],
           std::abs(area));
    tr2d_print(triangles, at.triangle);
    return false;
}

// So far outside its element a point still counts as inside.
constexpr double rounding = 1e-8;

bool is_inside(const Vec3 &lambda)
{
    return std::min({lambda[0], lambda[1], lambda[2]}) >= -rounding;
}

// For a point outside its triangle: the neighbour in which to look next, or -1 when the point has
// been moved to the triangle's boundary instead.
int step_towards(const FE2D *mesh, PlanePoint &at, int came_from)
{
    Vec3 &lambda = at.lambda;
    const auto [lowest, highest] = std::minmax_element(lambda.v, lambda.v + 3);
    const int side = int(lowest - lambda.v), corner = int(highest - lambda.v);
    const bool near_corner = std::abs(*highest - 1) < 0.01 && *lowest > -0.01;
    const int other = mesh->neighbour ? mesh->neighbour[at.triangle][side] : -1;
    if (!near_corner && other >= 0 && other < mesh->number_of_elements && other != came_from)
        return other;
    const double share = *lowest / 2;
    if (near_corner || lambda[3 - side - corner] + share < 0) {
        lambda = {};
        lambda[corner] = 1;
    } else {
        lambda += {share, share, share};
        lambda[side] = 0;
    }
    return -1;
}

// Tetrahedra are straight where the sweep is round: their points may lie over other triangles, or
// beside all. Answers a complaint, or NULL.
const char *search(const FE2D *mesh, PlanePoint &at, double x, double y)
{
    constexpr int most_steps = 1000;
    for (int step = 0, came_from = -1; step < most_steps; step++) {
        if (!tr2_bary(mesh, at, x, y)) return "Fehler bei baryz. koor\n";
        const int other = is_inside(at.lambda) ? -1 : step_towards(mesh, at, came_from);
        if (other < 0) return nullptr;
        came_from = std::exchange(at.triangle, other);
    }
    return "Dreieck zum Tetraeder nicht gefunden, k=10\n";
}

// ---- evaluation

struct Request {
    Sweep &sweep;
    Vec3 point;
    PlanePoint at;

    // There are at least as many as the solid has.
    const double *source_values(int dimension)
    {
        sweep.values.assign(std::max({dimension, sweep.source->dimension_of_value, 2}), 0);
        if (sweep.source->f)
            sweep.source->f(sweep.source, at.triangle, at.lambda, sweep.values.data());
        return sweep.values.data();
    }
};

const TRIANG3D *mesh_of(const FE3D *solid)
{
    return reinterpret_cast<const TRIANG3D *>(solid);
}

// The values are 0 until the plane function has been asked.
std::optional<Request> begin_request(const FE3D *solid, int element, const double *coord,
                                     double *values)
{
    std::fill_n(values, std::max(solid->dimension_of_value, 0), 0);
    const auto found = sweeps.find(solid);
    if (found == sweeps.end()) return error("Couldn't find corresponding Fe2"), std::nullopt;
    if (element < 0) return error("Got negative Tetraeder"), std::nullopt;
    Sweep &sweep = found->second;
    if (element >= std::min<long>(solid->number_of_elements, sweep.triangles.size()) ||
        sweep.triangles[element] >= sweep.source->number_of_elements)
        return {};
    Vec3 point;
    for (int k = 0; k < 4; k++) {
        if (!(coord[k] >= -rounding && coord[k] <= 1 + rounding)) {
            fprintf(stderr, "Baryz. Tetraeder %d = %11.4f\n", k, coord[k]);
            tr3d_print(mesh_of(solid), element);
            return {};
        }
        point += coord[k] * point_at(solid, solid->vertex[element][k]);
    }
    if (std::abs(coord[0] + coord[1] + coord[2] + coord[3] - 1) > 1e-5)
        return putchar('.'), std::nullopt;
    return Request{sweep, point, {sweep.triangles[element]}};
}

void shifted(FE3D *solid, int element, const double *coord, double *values)
{
    std::optional<Request> request = begin_request(solid, element, coord, values);
    if (!request) return;
    const int dimension = solid->dimension_of_value;
    if (!search(request->sweep.source, request->at, request->point[0], request->point[1]))
        std::copy_n(request->source_values(dimension), dimension, values);
}

void rotated(FE3D *solid, int element, const double *coord, double *values)
{
    std::optional<Request> request = begin_request(solid, element, coord, values);
    if (!request) return;
    const auto [x, y, z] = request->point.v;
    const double radius = std::hypot(y, z), *lambda = request->at.lambda;
    if (const char *complaint = search(request->sweep.source, request->at, x, radius)) {
        error(complaint);
        tr3d_print(mesh_of(solid), element);
        fprintf(stderr, "Point was in\nBaryzentrical Coordinates: %11.8f %11.8f %11.8f %11.8f\n",
                coord[0], coord[1], coord[2], coord[3]);
        fprintf(stderr, "Cartesian Coordinates %11.8f %11.8f %11.8f\n", x, y, z);
        fprintf(stderr,
                "In plane of symmetrie in\nBaryzentrical Coordinates %11.8f %11.8f %11.8f\n",
                lambda[0], lambda[1], lambda[2]);
        fprintf(stderr, "Zylindrical Coordinates z=%11.8f r=%11.8f\n", x, radius);
        return;
    }
    const int dimension = solid->dimension_of_value;
    const double *plane = request->source_values(dimension);
    std::copy_n(plane, dimension, values);
    if (request->sweep.source->dimension_of_value != 2 || dimension != 3) return;
    values[1] = radius < 1e-12 ? 0 : plane[1] * y / radius;
    values[2] = radius < 1e-12 ? 0 : plane[1] * z / radius;
}

// ---- making them

// Takes the arrays of the mesh, which is deleted.
FE3D *new_solid(TRIANG3D *mesh, Sweep sweep, FE3D_FUNCTION f)
{
    FE3D *solid = send(Fe3d, "new-instance", mesh->name);
    if (solid) {
        auto *arrays = reinterpret_cast<TRIANG3D *>(solid);
        for (auto array : {&TRIANG3D::x, &TRIANG3D::y, &TRIANG3D::z})
            std::swap(mesh->*array, arrays->*array);
        for (auto array : {&TRIANG3D::vertex, &TRIANG3D::neighbour})
            std::swap(mesh->*array, arrays->*array);
        for (auto count : {&TRIANG3D::number_of_points, &TRIANG3D::max_number_of_points,
                           &TRIANG3D::number_of_elements, &TRIANG3D::max_number_of_elements})
            std::swap(mesh->*count, arrays->*count);
        solid->f = f;
        solid->dimension_of_value = sweep.source->dimension_of_value;
        solid->polynomial_order = sweep.source->polynomial_order;
        sweep.source->refcount++;
        sweeps.emplace(solid, std::move(sweep));
        when_freed(solid, end_sweep, nullptr);
    }
    send(mesh, "delete");
    return solid;
}

} // namespace

bool fe::sweeps_known_function(const FE3D *function)
{
    const auto found = sweeps.find(function);
    return found != sweeps.end() && (function->f == shifted || function->f == rotated) &&
           is_known(found->second.source);
}

/// Returns a new Fe3d of so many layers of this height over the mesh. Its function is the
/// receiver's, constant along z. The caller owns it.
extern "C" void *fe2d_shift(const char *name, int layers, double height)
{
    Self<FE2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    TRIANG3D *mesh = send(self, "^shift", name, layers, height);
    if (!mesh) return self.done(nullptr);
    self->dimension_of_value = std::max(self->dimension_of_value, 1);
    std::vector<int> triangles(mesh->number_of_elements);
    for (int e = 0; e < mesh->number_of_elements; e++)
        triangles[e] = e / 3 % self->number_of_elements;
    return self.done(new_solid(mesh, {self, std::move(triangles), {}}, shifted));
}
ZL_METHOD(Fe2d, "shift", fe2d_shift, METHOD_UPDATES);

/// Returns a new Fe3d that the mesh sweeps out in so many steps of this angle about the x axis. A
/// plane vector field turns with it. The caller owns it. The two maps, which belong to it, tell for
/// each tetrahedron its triangle, and for each point the plane one.
extern "C" void *fe2d_rot(const char *name, int steps, double angle, int **triangle_map,
                          int **point_map)
{
    Self<FE2D> self(on_instance);
    if (!self) return self.fail("can't manage classes");
    int *triangles = nullptr, *points = nullptr;
    TRIANG3D *mesh = send(self, "^rot", name, steps, angle, &triangles, &points);
    if (!mesh) return self.done(nullptr);
    Sweep sweep = {self, std::vector(triangles, triangles + mesh->number_of_elements),
                   std::vector(points, points + mesh->number_of_points)};
    FE3D *solid = new_solid(mesh, std::move(sweep), rotated);
    if (!solid) return self.done(nullptr);
    if (solid->dimension_of_value == 2) solid->dimension_of_value = 3;
    if (triangle_map) *triangle_map = sweeps.at(solid).triangles.data();
    if (point_map) *point_map = sweeps.at(solid).points.data();
    return self.done(solid);
}
ZL_METHOD(Fe2d, "rot", fe2d_rot, METHOD_UPDATES);
