// Time series of solids and of finite-element functions: what lies between their steps borrows from
// them, and stays whole whatever happens to the steps.
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

#include "devices/recording_device.hh"
#include "math/linear/box.hh"
#include "objects.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/scene/time_series.h"

namespace zl::test
{
namespace
{

// A cube with its lowest corner at `height`.
TRIANG3D *cube_at(double height)
{
    TRIANG3D *cube = make_cube(2);
    send(cube, "identify-nbs-send");
    for (int i = 0; i < cube->number_of_points; i++) cube->z[i] += height;
    return cube;
}

TIMESTEP *put(const void *where, void *object, double time)
{
    TIMESTEP *step = send(where, "put", object, nullptr, time);
    send(object, "delete");
    return step;
}

class RisingCube : public testing::Test
{
protected:
    TIMESTEP *first = put(TimeStep, cube_at(0), 0);
    TIMESTEP *last = put(first, cube_at(1), 1);
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");

    RisingCube()
    {
        send(scene, "set-dynamic", first);
        send(first, "delete");
        scene->time = 0.25;
        EXPECT_EQ(drawn_from(), 0.25);
    }
    ~RisingCube() override
    {
        send(scene, "delete");
        EXPECT_EQ(count(Triang3d) + count(TimeStep), 0);
    }
    // Draws the whole cube. Answers where it begins.
    double drawn_from()
    {
        RecordingDevice device;
        EXPECT_TRUE(send(scene, "display"));
        EXPECT_NEAR(device.volume(), 1, 1e-12);
        return device.lowest()[2];
    }
    TRIANG3D *shown() { return reinterpret_cast<TRIANG3D *>(scene->object); }
    static TRIANG3D *cube(TIMESTEP *step) { return reinterpret_cast<TRIANG3D *>(step->pre_object); }
};

TEST_F(RisingCube, BorrowsWhatDoesNotMove)
{
    EXPECT_EQ(shown()->vertex, cube(first)->vertex);
    EXPECT_NE(shown()->z, cube(first)->z);
    scene->time = 0;
    EXPECT_EQ(drawn_from(), 0);
    EXPECT_EQ(shown()->z, cube(first)->z);
    for (double time : {0.5, 1.0, 0.75}) {
        scene->time = time;
        EXPECT_EQ(drawn_from(), time);
    }
}

TEST_F(RisingCube, StaysWholeWhenAStepIsResized)
{
    send(cube(first), "list-alloc", 1000, 1000);
    EXPECT_EQ(drawn_from(), 0.25);
    send(cube(first), "list-free");
    EXPECT_EQ(drawn_from(), 0.25);
    scene->time = 0.5;
    EXPECT_EQ(reported([this] { EXPECT_EQ(drawn_from(), 0.25); }),
              "interpol : objects of different discretization");
}

// Clients do with the arrays as they please.
TEST_F(RisingCube, FollowsArraysThatAClientReplaces)
{
    scene->time = 0;
    EXPECT_EQ(drawn_from(), 0);
    TRIANG3D *lender = cube(first);
    auto lift = [=] {
        const int number = lender->max_number_of_points;
        double *higher = double_alloc(number);
        for (int i = 0; i < number; i++) higher[i] = lender->z[i] + 3;
        double_free(lender->z, number);
        lender->z = higher;
    };
    lift();
    EXPECT_EQ(drawn_from(), 3);
    lift();
    EXPECT_EQ(Box(scene).min[2], 6);
    TRIANG3D *state = send(first, "get-object", nullptr, 0.0); // which no scene looks after
    lift();
    TIMESCENE *copy = send(scene, "hardcopy");
    EXPECT_EQ(Box(copy).min[2], 9);
    {
        RecordingDevice device;
        send(state, "display");
        EXPECT_TRUE(device.patches.empty());
    }
    send(copy, "delete");
    send(state, "delete");

    lender->vertex = int4_free(lender->vertex, lender->max_number_of_elements);
    lender->neighbour = int4_free(lender->neighbour, lender->max_number_of_elements);
    lender->number_of_elements = lender->max_number_of_elements = 0;
    scene->time = 0.5;
    EXPECT_EQ(reported([this] { send(scene, "display"); }),
              "interpol : objects of different discretization");
    EXPECT_EQ(shown()->number_of_elements, 0);
}

TEST_F(RisingCube, StaysWholeWhenAStepIsReplaced)
{
    TRIANG3D *higher = cube_at(4);
    for (INSTANCE **place : {&first->pre_object, &first->post_object}) {
        send(*place, "delete");
        *place = reinterpret_cast<INSTANCE *>(higher);
        higher->refcount++;
    }
    send(higher, "delete");
    EXPECT_EQ(drawn_from(), 0.25);
    scene->time = 0.5;
    EXPECT_EQ(drawn_from(), 2.5);
}

TEST_F(RisingCube, StaysWholeWhenTheSeriesIsDeleted)
{
    send(scene, "set-dynamic", nullptr);
    EXPECT_EQ(count(TimeStep), 0);
    EXPECT_EQ(drawn_from(), 0.25);
}

TEST_F(RisingCube, CanBeChangedWhileItIsShown)
{
    send(shown(), "list-growto", 100, 100);
    shown()->vertex[0][0] = shown()->vertex[0][1];
    EXPECT_NE(cube(first)->vertex[0][0], cube(first)->vertex[0][1]);
    scene->time = 0.5;
    EXPECT_EQ(drawn_from(), 0.5);
}

TEST_F(RisingCube, ComesBackFromAFile)
{
    const std::string path = testing::TempDir() + "cube_" + std::to_string(getpid());
    EXPECT_TRUE(write_object(path, scene));
    send(scene, "delete");
    scene = nullptr;
    EXPECT_TRUE(read_object(path, &scene));
    std::filesystem::remove(path);
    EXPECT_EQ(drawn_from(), 0.25);
    scene->time = 0.75;
    EXPECT_EQ(drawn_from(), 0.75);
}

// ---- functions

void double_element(FE2D *self, int element, const double *coord, double *values)
{
    values[0] = 2 * element + coord[0];
    values[1] = self->polynomial_order;
}

FE2D *new_function(int order)
{
    FE2D *function = send(Fe2d, "new-instance", "function");
    TRIANG2D *square = make_square();
    send(square, "softcopy", function);
    send(square, "delete");
    function->dimension_of_value = 2;
    function->polynomial_order = order;
    function->f = double_element;
    return function;
}

TEST(Functions, AreMixedWhenTheyAreEvaluated)
{
    FE2D *before = new_function(1), *after = new_function(5);
    TIMESTEP *series = put(TimeStep, before, 0);
    put(series, after, 1);
    const double coord[] = {0.5, 0.25, 0.25};
    double values[2];
    FE2D *between = send(series, "get-object", nullptr, 0.25);
    between->f(between, 1, coord, values);
    EXPECT_EQ(values[0], 2.5);
    EXPECT_EQ(values[1], 2);

    // They outlive the series, and an element that is no longer there.
    send(series, "delete");
    before->number_of_elements = 1;
    between->f(between, 1, coord, values);
    EXPECT_EQ(values[1], 1.25);
    send(between, "delete");
    EXPECT_EQ(count(Fe2d), 0);
}

// The file has the state that was shown last, too, which knows nothing of functions set later.
TEST(Functions, AreSetAfterASeriesWasRead)
{
    const std::string path = testing::TempDir() + "series_" + std::to_string(getpid());
    TIMESTEP *series = put(TimeStep, new_function(1), 0);
    put(series, new_function(5), 1);
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene"), *read = nullptr;
    send(scene, "set-dynamic", series);
    send(series, "delete");
    scene->time = 0.25;
    const RecordingDevice device;
    send(scene, "display");
    EXPECT_TRUE(write_object(path, scene) && read_object(path, &read));
    std::filesystem::remove(path);
    auto *first = reinterpret_cast<TIMESTEP *>(read->dynamic);
    for (const TIMESTEP *step : {first, first->post_step})
        reinterpret_cast<FE2D *>(step->pre_object)->f = double_element;
    send(read, "display");
    auto *shown = reinterpret_cast<FE2D *>(read->object);
    const double coord[] = {0.5, 0.25, 0.25};
    double values[2] = {};
    shown->f(shown, 1, coord, values);
    EXPECT_EQ(values[1], 2);
    send(scene, "delete");
    send(read, "delete");
    EXPECT_EQ(count(Fe2d), 0);
}

} // namespace
} // namespace zl::test
