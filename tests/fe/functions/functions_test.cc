// Finite-element functions: their range, copies and files, their gradients, and what they sweep.
#include "objects.hh"
#include "triang/geometry.hh"
#include "zolpa/fe.h"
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

TEST(Fe2d, HasItsValuesInCopiesAndFiles)
{
    g_batch_mode = 1;
    const Owned<FE2D> function = function_on<FE2D>(Fe2d, make_square(), 2, fe2d_function);
    const double values[] = {0, 0, 3, 4, 3, 4, 6, 8};
    function->data = memcpy(g_mem_alloc(sizeof values), values, sizeof values);
    function->size_of_data = sizeof values;
    const Owned<FE2D> copy = send(*function, "copy", "copy");
    EXPECT_EQ(range_of(copy), std::pair(0.0, 10.0));

    const std::string path = testing::TempDir() + "function" + std::to_string(getpid());
    FE2D *read = nullptr;
    function->polynomial_order = 0;
    ASSERT_TRUE(write_object(path, function) && read_object(path, &read));
    remove(path.c_str());
    EXPECT_EQ(range_of(read), std::pair(1e37, -1e37));
    read->f = fe2d_function;
    EXPECT_NEAR(range_of(read).first, 10.0 / 3, 1e-12);
    send(read, "delete");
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
