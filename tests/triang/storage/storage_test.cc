// Room, copies and borrowed arrays of polygons and meshes.
#include <climits>
#include <cstring>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/fe/functions.h"

using namespace zl;
using namespace zl::test;

TEST(Storage, NeverCutsOffPointsInUse)
{
    TRIANG1D *line = send(Triang1d, "new-instance", "line");
    send(line, "list-alloc", 10);
    line->number_of_points = 8;
    for (int i = 0; i < 8; i++) line->x[i] = line->y[i] = line->z[i] = i;
    send(line, "list-alloc", 5);
    EXPECT_EQ(line->max_number_of_points, 10);
    send(line, "list-alloc", 9);
    EXPECT_EQ(line->max_number_of_points, 9);
    send(line, "list-growto", 100);
    EXPECT_EQ(line->max_number_of_points, 100);
    EXPECT_EQ(line->z[7], 7);
    EXPECT_EQ(line->z[99], 0);
    send(line, "list-free");
    EXPECT_EQ(line->max_number_of_points + line->number_of_points, 0);
    EXPECT_EQ(line->x, nullptr);
    send(line, "delete");
}

TEST(Storage, WhatIsMissingStaysMissing)
{
    TRIANG2D *square = make_square();
    square->z = double_free(square->z, square->max_number_of_points);
    square->neighbour = int3_free(square->neighbour, square->max_number_of_elements);
    send(square, "list-alloc", 10, 10);
    EXPECT_EQ(square->z, nullptr);
    EXPECT_EQ(square->neighbour, nullptr);

    TRIANG2D *solid = make_square();
    send(square, "softcopy", solid);
    EXPECT_EQ(solid->z, nullptr);
    EXPECT_EQ(solid->neighbour, nullptr);
    TRIANG2D *full = make_square();
    send(full, "softcopy", solid); // and comes back
    EXPECT_TRUE(same(solid, full));
    for (auto *mesh : {square, solid, full}) send(mesh, "delete");
}

TEST(Storage, NewElementsHaveNoNeighbours)
{
    TRIANG3D *mesh = send(Triang3d, "new-instance", "mesh");
    send(mesh, "list-alloc", 0, 5);
    for (int e = 0; e < 5; e++)
        for (int side : mesh->neighbour[e]) EXPECT_EQ(side, -1);
    send(mesh, "delete");

    // Also after borrowing from a mesh without neighbours.
    TRIANG2D *lender = make_square(), *borrower = send(Triang2d, "new-instance", "borrower");
    borrower->vertex = lender->vertex;
    borrower->max_number_of_elements = 2;
    borrower->borrowed = 2;
    send(borrower, "list-alloc", 0, 3);
    ASSERT_TRUE(borrower->neighbour);
    EXPECT_EQ(borrower->neighbour[2][2], -1);
    send(borrower, "delete");
    send(lender, "delete");
}

TEST(Storage, PointsForTheTrianglesOfAnother)
{
    TRIANG2D *square = make_square(), *state = send(Triang2d, "new-instance", "state");
    send(state, "point-list-alloc", 4, square);
    EXPECT_EQ(state->number_of_elements, 0);
    state->number_of_elements = 2;
    EXPECT_TRUE(same_array(state->vertex, square->vertex, 2));
    EXPECT_TRUE(same_array(state->neighbour, square->neighbour, 2));
    send(state, "point-list-free");
    EXPECT_EQ(state->max_number_of_points, 0);
    EXPECT_EQ(state->max_number_of_elements, 2);
    send(square, "delete");
    send(state, "delete");
}

TEST(Storage, CopiesAreEqualAndIndependent)
{
    TRIANG2D *square = make_square();
    send(square, "list-alloc", 7, 9);
    TRIANG2D *hard = send(square, "hardcopy"), *soft = send(square, "softcopy", nullptr);
    EXPECT_TRUE(same(square, hard) && same(square, soft));
    EXPECT_EQ(hard->max_number_of_points, 7);
    EXPECT_EQ(hard->max_number_of_elements, 9);
    EXPECT_STREQ(hard->name, "H: square");
    hard->x[0] = 17;
    EXPECT_EQ(square->x[0], 0);

    TRIANG1D *planar = send(Triang1d, "new-instance", "planar");
    send(planar, "list-alloc", 2);
    planar->z = double_free(planar->z, 2);
    TRIANG1D *copy = send(planar, "hardcopy");
    EXPECT_EQ(copy->z, nullptr);
    EXPECT_EQ(copy->max_number_of_points, 2);
    for (void *mesh : {(void *)square, (void *)hard, (void *)soft, (void *)planar, (void *)copy})
        send(mesh, "delete");
}

// Whoever lends arrays keeps them as they are, whatever happens to the borrower.
TEST(Storage, BorrowedArraysAreLeftAlone)
{
    TRIANG2D *lender = make_square(), *other = make_square();
    for (const char *change : {"list-free", "delete", "softcopy"}) {
        TRIANG2D *borrower = send(Triang2d, "new-instance", "borrower");
        memcpy(&borrower->number_of_points, &lender->number_of_points,
               sizeof(TRIANG2D) - offsetof(TRIANG2D, number_of_points));
        borrower->borrowed = 1;
        if (change == std::string("softcopy")) {
            other->x[0] = 5;
            send(other, "softcopy", borrower);
            EXPECT_EQ(borrower->x[0], 5);
        } else {
            send(borrower, change);
        }
        EXPECT_EQ(lender->x[0], 0);
        if (change == std::string("delete")) continue;
        EXPECT_EQ(borrower->borrowed, 0);
        send(borrower, "delete");
    }
    send(lender, "delete");
    send(other, "delete");
}

TEST(Storage, TooLittleMemoryChangesNothing)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer ends the process";
#endif
    TRIANG2D *square = make_square(), *before = send(square, "hardcopy");
    rlimit limit, low;
    getrlimit(RLIMIT_AS, &limit);
    low = {1ul << 32, limit.rlim_max};
    setrlimit(RLIMIT_AS, &low);
    std::string message = reported([&] { EXPECT_FALSE(send(square, "list-alloc", INT_MAX, 2)); });
    setrlimit(RLIMIT_AS, &limit);
    EXPECT_EQ(message, "couldn't get new memory for x-points");
    EXPECT_EQ(square->max_number_of_points, 4);
    EXPECT_TRUE(same(square, before));
    send(square, "delete");
    send(before, "delete");
}

// The copy has the mesh, but not the data of the client's function: it is zero.
TEST(Storage, CopiesOfFiniteElementFunctions)
{
    FE2D *function = make_mesh<FE2D>(Fe2d, "u", {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    function->dimension_of_value = 2;
    function->size_of_data = 100;
    function->data = g_mem_alloc(100);
    function->f = [](FE2D *, int, const double *, double *values) { values[0] = values[1] = 7; };
    FE2D *copy = send(function, "hardcopy");
    send(function, "softcopy", copy);
    ASSERT_EQ(copy->isa, Fe2d);
    EXPECT_TRUE(same(copy, function));
    EXPECT_EQ(copy->data, nullptr);
    const double centre[] = {1 / 3., 1 / 3., 1 / 3.};
    double values[3] = {5, 5, 5};
    copy->f(copy, 0, centre, values);
    EXPECT_TRUE(std::ranges::equal(values, VEC3{0, 0, 5}));
    send(function, "optimize-mem-send"); // subclasses are left alone
    EXPECT_EQ(function->max_number_of_points, 3);
    send(function, "delete");
    send(copy, "delete");
}
