// Finite-element functions: their range, copies and files, their gradients, and what they sweep.
#include "objects.hh"
#include "triang/geometry.hh"
#include "zolpa/fe.h"
#include "zolpa/geom2d/geom2d.h"
#include "zolpa/manager/manager.h"

using namespace zl;
using namespace zl::test;

namespace
{

// A function on a copy of the mesh, which is deleted.
template <class Fe> Fe *function_on(CLASS *isa, auto *mesh, int dimension, decltype(Fe::f) f)
{
    Fe *function = send(isa, "new-instance", "function");
    send(mesh, "softcopy", function);
    send(mesh, "delete");
    function->dimension_of_value = dimension;
    function->polynomial_order = 1;
    function->f = f;
    return function;
}

template <class Fe> Vec3 position(const Fe *function, int e, const double *coord)
{
    Vec3 sum;
    for (int point : function->vertex[e]) sum += *coord++ * point_at(function, point);
    return sum;
}

std::pair<double, double> range_of(void *function)
{
    std::pair range(1e37, -1e37);
    send(function, "get-min-max", &range.first, &range.second);
    return range;
}

void *read_back(void *function)
{
    const std::string path = testing::TempDir() + "function" + std::to_string(getpid());
    void *read = nullptr;
    EXPECT_TRUE(write_object(path, function) && read_object(path, &read));
    remove(path.c_str());
    return read;
}

// The coordinates of the points, with which each function begins that is tested for its copies.
FE2D *coordinates_on(CLASS *isa, TRIANG2D *mesh)
{
    FE2D *function = function_on<FE2D>(isa, mesh, 2, fe2d_function);
    function->size_of_data = function->number_of_points * 2 * sizeof(double);
    function->data = g_mem_alloc(function->size_of_data);
    for (int i = 0; i < function->number_of_points; i++)
        std::copy_n(point_at(function, i).v, 2, static_cast<double *>(function->data) + 2 * i);
    return function;
}

template <class Fe> double error_of(Fe *function)
{
    double worst = function->f && function->number_of_elements ? 0 : INFINITY;
    for (int e = 0; e < function->number_of_elements && std::isfinite(worst); e++) {
        const double coord[] = {0.1, 0.2, 0.7, 0};
        double values[2] = {NAN, NAN};
        function->f(function, e, coord, values);
        const Vec3 p = position(function, e, coord);
        worst = std::max(worst, std::hypot(values[0] - p[0], values[1] - p[1]));
    }
    return worst;
}

template <class Fe> void expect_same_copies(Fe *function)
{
    for (void *copy : {static_cast<void *>(send(function, "softcopy", nullptr)),
                       static_cast<void *>(send(function, "hardcopy")), read_back(function)}) {
        EXPECT_LT(error_of(static_cast<Fe *>(copy)), 1e-12);
        send(copy, "delete");
    }
}

// Whether the values are those of the object, of others, or in an array of the client.
TEST(Functions, GoAlongIntoCopiesAndFiles)
{
    g_batch_mode = 1;
    for (CLASS *isa : {Fe2d, Adapt2d, Geom2d}) {
        const Owned<FE2D> function = coordinates_on(isa, make_sheet(3));
        expect_same_copies<FE2D>(function);
        const Owned<FE3D> solid = send(*function, "shift", "solid", 2, 0.5);
        expect_same_copies<FE3D>(solid);

        const Owned<FE2D> other = coordinates_on(isa, make_sheet(3));
        const Owned<FE2D> between = send(isa, "new-instance", "between");
        send(*between, "interpol", *function, *other, 0.5);
        expect_same_copies<FE2D>(between);
    }
    const double line[] = {0, 1, 2};
    double grid[27][2];
    for (int i = 0; i < 27; i++) grid[i][0] = grid[i][1] = 0;
    for (CLASS *isa : {Fe3d, Adapt3d}) {
        const Owned<FE3D> solid =
            send(isa, "make6", line, line, line, 3, 3, 3, grid[0], 2, "made with values");
        for (int i = 0; i < 27; i++) std::copy_n(point_at(*solid, i).v, 2, grid[i]);
        expect_same_copies<FE3D>(solid);
        if (isa != Adapt3d) continue;
        EXPECT_TRUE(send(*solid, "refine-global-send"));
        EXPECT_LT(error_of<FE3D>(solid), 1e-12);
    }
}

// Its data may mean anything, so that copies are 0, and what was read waits for him.
TEST(Functions, OfAClientAreHisMatter)
{
    g_batch_mode = 1;
    auto first = [](FE2D *self, int, const double *, double *values) {
        *values = *static_cast<double *>(self->data);
    };
    const Owned<FE2D> function = function_on<FE2D>(Fe2d, make_square(), 1, first);
    function->data = g_mem_alloc(function->size_of_data = sizeof(double));
    *static_cast<double *>(function->data) = 7;
    const Owned<FE2D> hard = send(*function, "hardcopy"), named = send(*function, "copy", "copy"),
                      read = static_cast<FE2D *>(read_back(*function));
    EXPECT_EQ(range_of(*hard), std::pair(0.0, 0.0));
    EXPECT_EQ(range_of(*named), std::pair(7.0, 7.0));
    EXPECT_EQ(read->f, nullptr);
    read->f = first;
    EXPECT_EQ(range_of(*read), std::pair(7.0, 7.0));
}

TEST(Fe3d, GradientsOfQuadraticFunctionsAreExactAtAnyScale)
{
    auto quadratic = [](FE3D *self, int e, const double *coord, double *values) {
        const Vec3 p = position(self, e, coord) / self->x[2];
        values[0] = p[0] * p[1] + p[2] * p[2];
        values[1] = 3 * p[1];
    };
    for (double scale : {1.0, 1e-5}) {
        const Owned<FE3D> function = function_on<FE3D>(Fe3d, make_cube(2), 2, quadratic);
        for (double *array : {function->x, function->y, function->z})
            for (int i = 0; i < function->number_of_points; i++) array[i] *= scale;
        function->data = g_mem_alloc(function->size_of_data = 5);
        ASSERT_TRUE(send(*function, "add-grad-send"));
        const double coord[] = {0.1, 0.2, 0.3, 0.4};
        for (int e = 0; e < function->number_of_elements; e++) {
            double u[10], values[2], *next = u;
            for (auto [i, j] : {std::pair(0, 0),
                                {1, 1},
                                {2, 2},
                                {3, 3},
                                {0, 1},
                                {2, 3},
                                {1, 3},
                                {0, 3},
                                {1, 2},
                                {0, 2}}) {
                double node[4] = {};
                node[i] += 0.5, node[j] += 0.5;
                quadratic(function, e, node, values);
                *next++ = values[0];
            }
            VEC3 direct[2], averaged[2], from_nodes;
            g_fe3d_grad(function, e, coord, function->f, 2, direct);
            g_fe3d_gradient(function, e, coord, 2, averaged);
            g_fe3d_mm_grad(reinterpret_cast<TRIANG3D *>(*function), e, coord, 1, from_nodes, u);
            const Vec3 p = position(*function, e, coord) / scale;
            for (const double *found : {direct[0], averaged[0], from_nodes})
                EXPECT_LT(length(Vec3(found) * scale - Vec3(p[1], p[0], 2 * p[2])), 1e-9);
            EXPECT_LT(length(Vec3(averaged[1]) * scale - Vec3(0, 3, 0)), 1e-9);
        }
    }
}

// The solid outlives its source, whose triangles run either way round.
TEST(Fe2d, SweepsItsFunctionThroughSpace)
{
    auto identity = [](FE2D *self, int e, const double *coord, double *values) {
        std::copy_n(position(self, e, coord).v, 2, values);
    };
    for (bool turned : {false, true})
        for (double mirror : {1, -1}) {
            FE2D *source = function_on<FE2D>(Fe2d, make_sheet(6, 0.2), 2, identity);
            for (int i = 0; i < source->number_of_points; i++) source->x[i] *= mirror;
            int *triangles, *points;
            const Owned<FE3D> solid =
                turned ? send(source, "rot", "solid", 12, std::numbers::pi / 6, &triangles, &points)
                       : send(source, "shift", "solid", 2, 0.5);
            send(source, "delete");
            ASSERT_EQ(solid->dimension_of_value, turned ? 3 : 2);
            double worst = 0;
            for (int e = 0; e < solid->number_of_elements; e++)
                for (auto coord :
                     {std::array{0.0, 0.0, 1.0, 0.0}, {0.5, 0, 0, 0.5}, {0.1, 0.2, 0.3, 0.4}}) {
                    const Vec3 p = position(*solid, e, coord.data());
                    Vec3 value = p;
                    value[0] = value[1] = 9;
                    solid->f(solid, e, coord.data(), value);
                    worst = std::max(worst, length(value - p));
                }
            // Beside a corner its value is taken.
            EXPECT_LT(worst, turned ? 0.01 : 1e-12);
        }
    EXPECT_EQ(count(Fe2d) + count(Triang3d), 0);
}

} // namespace
