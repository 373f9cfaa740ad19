// Removing points, optimising, creases, and what the user does with the mouse.
#include "devices/recording_device.hh"
#include "kernel/memory/heap.hh"
#include "triang/geometry.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/fe/adapt.h"
#include "zolpa/manager/manager.h"
#include "zolpa/projects.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::test;

namespace
{

// The methods that the editing projects add, without their panels.
class Editing : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        g_batch_mode = 1;
        g_project_use("grid-edit", 1);
    }
    RecordingDevice device;
};

double least_signed_area(const TRIANG2D *mesh)
{
    double least = INFINITY;
    for (int e = 0; e < mesh->number_of_elements; e++) {
        const auto [a, b, c] = mesh->vertex[e];
        least = std::min(least, cross(point_at(mesh, b) - point_at(mesh, a),
                                      point_at(mesh, c) - point_at(mesh, a))[2] /
                                    2);
    }
    return least;
}

TEST_F(Editing, RemovesAllPointsButTheCorners)
{
    for (double noise : {0.0, 0.2}) {
        Surface2d sheet = make_sheet(7, noise);
        std::replace(sheet->neighbour[0], sheet->neighbour[98], -1, -3);
        std::mt19937 random(2);
        while (sheet->number_of_points > 4) {
            const int count = sheet->number_of_points, point = random() % count;
            if (std::abs(sheet->x[point] - 0.5) + std::abs(sheet->y[point] - 0.5) == 1) continue;
            const Vec3 last = point_at(*sheet, count - 1);
            ASSERT_TRUE(send(*sheet, "remove", point));
            ASSERT_EQ(sheet->number_of_points, count - 1);
            ASSERT_EQ(point_at(*sheet, point), last);
            ASSERT_TRUE(is_conforming(*sheet));
            ASSERT_NEAR(measure(sheet), 1, 1e-12);
            ASSERT_GT(least_signed_area(sheet), 1e-9);
        }
        EXPECT_EQ(count_links(*sheet, -3), 4);
    }
    Surface2d fan = make_fan(500);
    const double area = measure(fan);
    ASSERT_TRUE(send(*fan, "remove", 0));
    EXPECT_EQ(fan->number_of_elements, 498);
    EXPECT_NEAR(measure(fan), area, 1e-12);
}

TEST_F(Editing, KeepsPointsThatCannotGo)
{
    Surface2d square = make_square(), unchanged = make_square();
    EXPECT_TRUE(send(*square, "remove", 0) && same(*square, *unchanged));
    expect_refusal(*square, "remove", 4);
    Surface2d bow_tie = linked(make_surface(
        {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {-1, 0, 0}, {-1, -1, 0}}, {{0, 1, 2}, {0, 3, 4}}));
    expect_refusal(*bow_tie, "remove", 0);
    // One flip succeeds, but the rest of the rim bends towards the point.
    Surface2d dart = linked(make_surface({{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {1, 1, 0}, {0, 4, 0}},
                                         {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}}));
    expect_refusal(*dart, "remove", 0);
}

TEST_F(Editing, OptimisesWithoutTurningTrianglesOver)
{
    Surface2d fan = make_fan(6);
    fan->x[0] = 0.7;
    ASSERT_TRUE(send(*fan, "mesh-optimize-send"));
    EXPECT_LT(length(point_at(*fan, 0)), 0.01);

    for (double size : {1.0, 0.01}) {
        Surface2d sheet = make_sheet(10, 0.25);
        for (int i = 0; i < 121; i++) {
            sheet->x[i] *= size * (sheet->x[i] + 0.5);
            sheet->y[i] *= size;
        }
        const double worst = least_signed_area(sheet);
        ASSERT_TRUE(send(*sheet, "mesh-optimize-send"));
        EXPECT_GT(least_signed_area(sheet), 1.5 * worst) << size;
        EXPECT_NEAR(measure(sheet), 1.5 * size * size, 1e-12);
    }

    Surface2d square = make_square(), unchanged = make_square(); // nothing can move
    EXPECT_TRUE(send(*square, "mesh-optimize-send") && same(*square, *unchanged));
    square->x[1] = -1;
    expect_refusal(*square, "mesh-optimize-send");
}

TEST_F(Editing, LetsAdaptiveMeshesKeepTheirSizesAndCurves)
{
    Owned<ADAPT2D> disc = send(Adapt2d, "new-instance", "disc");
    send(*disc, "merge", *Surface2d(make_fan(6)));
    send(*disc, "set-rfc-field-send");
    disc->refine[1].level = 2; // above the centre
    ASSERT_TRUE(send(*disc, "mesh-optimize-send"));
    EXPECT_GT(disc->y[0], 0.2);

    BND_FUNCTION curves[3] = {};
    curves[2].f = [](double x, double y, double, void *, ADAPT2D *) { return x * x + y * y - 1; };
    disc->bnd_function = curves;
    disc->max_nr_of_bnd_func = 3;
    disc->neighbour[0][0] = disc->neighbour[1][0] = -2;
    disc->x[2] = 0.8, disc->y[2] = 0.6;
    ASSERT_TRUE(send(*disc, "mollify-send"));
    EXPECT_NEAR(std::hypot(disc->x[2], disc->y[2]), 1, 1e-5);
    EXPECT_LT(disc->x[2], 0.6);
    EXPECT_EQ(point_at(*disc, 1), Vec3(1, 0, 0));
}

TEST_F(Editing, GivesCreasesPointsOfTheirOwn)
{
    Solid cube = linked(make_cube(1));
    Surface2d skin = send(*cube, "generate-boundary");
    EXPECT_EQ(printed(1, [&] { send(*skin, "edges", 91.0); }), "");
    EXPECT_EQ(printed(1, [&] { send(*skin, "show-edges-send"); }),
              "\nGenerated 16 new points on TRIANG2D.\n");
    send(*skin, "display");
    for (const Patch &patch : device.patches)
        for (const Vertex &vertex : patch.vertices)
            EXPECT_EQ(vertex.normal, unit(patch.area_vector()));

    Surface2d before = send(*skin, "hardcopy");
    EXPECT_EQ(reported([&] { send(*skin, "show-edges-send"); }),
              "Cannot show edges of this triangulation");
    for (const char *method : {"mollify-send", "swap-edges-send"}) send(*skin, method);
    EXPECT_TRUE(same(*skin, *before));
    EXPECT_TRUE(send(*skin, "refine4-send") && is_conforming(*skin));

    Surface2d pleats = make_fan(200);
    for (int i = 1; i <= 200; i++) pleats->z[i] = i % 2;
    EXPECT_EQ(printed(1, [&] { send(*pleats, "show-edges-send"); }),
              "\nGenerated 399 new points on TRIANG2D.\n");
}

TEST_F(Editing, SwapsAndSplitsWhereTheUserClicks)
{
    Surface2d square = make_square();
    device.picks = {{0.4, 0.05, G_PICK_LEFT},
                    {-0.5, 0, G_PICK_LEFT},
                    {0.45, 0.5, 'x'},
                    {0.45, 0.5, G_PICK_LEFT}};
    ASSERT_TRUE(send(*square, "swap-pick"));
    EXPECT_EQ(device.frames, 1);
    EXPECT_EQ(std::vector(square->vertex[0], square->vertex[2]), (std::vector{1, 3, 0, 2, 0, 3}));

    const Pick upper = {0.2, 0.8, G_PICK_LEFT}, lower = {0.8, 0.2, G_PICK_LEFT},
               split = {0, 0, G_PICK_MIDDLE};
    device.picks = {split, upper, lower, upper, split, upper, lower, split, upper};
    printed(1, [&] { EXPECT_TRUE(send(*square, "refine-center-triangle")); });
    EXPECT_EQ(square->number_of_elements, 8);
    EXPECT_LT(length(point_at(*square, 4) - Vec3(2, 1, 0) / 3), 1e-12);
    EXPECT_NEAR(measure(square), 1, 1e-12);
    EXPECT_TRUE(is_conforming(*square));
}

// Its value at each point is x - 3y.
template <class Fe> Fe *function_on(CLASS *isa, auto *mesh, decltype(Fe::f) f)
{
    Fe *function = send(isa, "new-instance", "function");
    send(mesh, "softcopy", function);
    send(mesh, "delete");
    function->dimension_of_value = 1;
    function->f = f;
    function->size_of_data = function->number_of_points * sizeof(double);
    auto *values = static_cast<double *>(g_mem_alloc(function->size_of_data));
    for (int i = 0; i < function->number_of_points; i++)
        values[i] = function->x[i] - 3 * function->y[i];
    function->data = values;
    return function;
}

template <class Fe> void expect_its_values(const Fe *function)
{
    ASSERT_GE(function->size_of_data, function->number_of_points * long(sizeof(double)));
    for (int i = 0; i < function->number_of_points; i++)
        ASSERT_NEAR(static_cast<double *>(function->data)[i], function->x[i] - 3 * function->y[i],
                    1e-12);
}

TEST_F(Editing, RefinesWithAllValuesOrNotAtAll)
{
    int failures = 0, allocation = 0;
    for (bool had_enough = false; !had_enough;) {
        SCOPED_TRACE(++allocation);
        const Owned<FE2D> sheet = function_on<FE2D>(Fe2d, make_sheet(3), fe2d_function);
        const void *refined;
        printed(1, [&] {
            heap::failing_allocation = allocation;
            refined = send(*sheet, "refine4-send");
            had_enough = std::exchange(heap::failing_allocation, 0) > 0;
        });
        failures += !refined;
        EXPECT_EQ(sheet->number_of_points, refined ? 49 : 16);
        EXPECT_EQ(sheet->number_of_elements, refined ? 72 : 18);
        expect_its_values(*sheet);
    }
    printf("%d of %d allocations are needed\n", failures, allocation);
}

TEST_F(Editing, TakesTheValuesAtThePointsAlong)
{
    const Owned<FE2D> sheet = function_on<FE2D>(Fe2d, make_sheet(3), fe2d_function);
    auto expect_after = [&](const char *method, int points, auto... arguments) {
        SCOPED_TRACE(method);
        printed(1, [&] { ASSERT_TRUE(send(*sheet, method, arguments...)); });
        EXPECT_EQ(sheet->number_of_points, points);
        expect_its_values(*sheet);
    };
    expect_after("refine4-send", 49);
    const Pick pick = {0.42, 0.42, G_PICK_LEFT}, split = {0, 0, G_PICK_MIDDLE};
    device.picks = {pick, split, pick, split};
    expect_after("refine-center-triangle", 51);
    expect_after("remove", 50, 8);
    sheet->number_of_elements -= 20;
    std::copy_n(sheet->vertex[3], 3, sheet->vertex[0]);
    std::fill(sheet->neighbour[0], sheet->neighbour[sheet->number_of_elements], -1);
    const int used =
        int(std::set(sheet->vertex[0], sheet->vertex[sheet->number_of_elements]).size());
    expect_after("sort-points-send", used);
    EXPECT_LT(used, 50);

    const Owned<FE3D> cubes = function_on<FE3D>(Fe3d, make_cube(2), fe3d_function);
    for (double *values : {cubes->x, cubes->y, cubes->z, static_cast<double *>(cubes->data)})
        values[7] = values[3];
    printed(1, [&] { ASSERT_TRUE(send(*cubes, "identify-pts-send")); });
    EXPECT_EQ(cubes->number_of_points, 26);
    expect_its_values(*cubes);
}

} // namespace
