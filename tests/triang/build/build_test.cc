// Grids, sweeps, boundaries and level sets, against their volumes and Euler numbers.
#include "devices/recording_device.hh"
#include "triang/geometry.hh"
#include "zolpa/fe/functions.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr double pi = std::numbers::pi;

int inverted(const TRIANG3D *solid)
{
    int count = 0;
    for (int e = 0; e < solid->number_of_elements; e++) count += !(tr3d_volume(solid, e) > 0);
    return count;
}

TEST(Grids, FillBoxes)
{
    const double xs[] = {0, 1, 3}, zs[] = {-1, 0, 0.5, 1};
    for (auto [method, count] : {std::pair{"make", 5}, {"make6", 6}}) {
        Solid box = send(Triang3d, method, xs, nullptr, zs, 3, 5, 4, "box");
        EXPECT_EQ(box->number_of_elements, count * 24);
        EXPECT_EQ(point_at(*box, 2 + 4 * (1 + 5 * 2)), Vec3(3, 0.25, 0.5));
        EXPECT_NEAR(measure(box), 6, 1e-12);
        EXPECT_EQ(inverted(box), count == 5 ? 60 : 0);
        EXPECT_TRUE(is_conforming(*box));
        EXPECT_EQ(euler_number(*box), 1);
        for (int planes : {1, 50'000})
            EXPECT_EQ(reported([&] {
                          EXPECT_FALSE(send(Triang3d, method, nullptr, nullptr, nullptr, planes,
                                            planes, 2, ""));
                      }),
                      "make : illegal parameters");
    }
}

TEST(Grids, LeaveMaskedCellsOut)
{
    const int ring[] = {1, 1, 1, 1, 0, -3, 1, 1, 1, 0, 0, 0}; // and a row of nothing
    Surface2d flat = send(Triang2d, "mask-make", nullptr, nullptr, 5, 4, ring, "ring");
    EXPECT_EQ(flat->number_of_points, 16 + 8);
    EXPECT_EQ(flat->z, nullptr);
    EXPECT_EQ(point_at(*flat, 1), Vec3(0, 1 / 3.0, 0));
    EXPECT_NEAR(measure(flat), 8 / 12.0, 1e-12);
    EXPECT_TRUE(is_conforming(*flat));
    EXPECT_EQ(euler_number(*flat), 0);
    for (auto [method, towards_dropped] : {std::pair{"mask-make", 0}, {"mask-make6", 14}}) {
        Solid solid = send(Triang3d, method, nullptr, nullptr, nullptr, 5, 2, 4, ring, "ring");
        EXPECT_EQ(solid->number_of_points, 32);
        EXPECT_NEAR(measure(solid), 8 / 12.0, 1e-12);
        EXPECT_TRUE(is_conforming(*solid));
        EXPECT_EQ(euler_number(*solid), 0);
        EXPECT_EQ(count_links(*solid, -2), towards_dropped);
    }
}

TEST(Grids, SampleFormulas)
{
    auto *fx = +[](double u, double) { return u; }, *fy = +[](double, double v) { return v; };
    Surface2d flat = send(Triang2d, "explicit", "flat", fx, fy, nullptr, 0.0, 2.0, 1.0, 4.0, 4, 3);
    Surface2d slope = send(Triang2d, "explicit", "slope", fx, fy, fx, 0.0, 1.0, 0.0, 1.0, 1, 1);
    EXPECT_EQ(flat->z, nullptr);
    EXPECT_EQ(point_at(*flat, 7), Vec3(1, 2, 0));
    EXPECT_NEAR(measure(flat), 6, 1e-12);
    EXPECT_TRUE(is_conforming(*flat));
    EXPECT_NEAR(measure(slope), std::sqrt(2), 1e-12);
}

TEST(Grids, CarryTheValuesOfTheClient)
{
    double values[16] = {};
    for (const char *method : {"make", "make6"}) {
        Owned<FE3D> box = send(Fe3d, method, nullptr, nullptr, nullptr, 2, 2, 2, values, 2, "box");
        for (int i = 0; i < 8; i++) values[2 * i] = box->x[i], values[2 * i + 1] = 1 + box->z[i];
        const Vec3 point(0.3, 0.6, 0.8);
        double coords[4], result[2];
        int element = -1;
        send(*box, "search", point.v, coords, &element);
        box->f(box, element, coords, result);
        EXPECT_NEAR(result[0], 0.3, 1e-12);
        EXPECT_NEAR(result[1], 1.8, 1e-12);
    }
}

TEST(Sweeps, PushMeshesOfAnyOrientation)
{
    Surface2d one = make_surface({{0, 0, 0}, {2, 0, 0}, {1, 0.5, 0}}, {{0, 1, 2}});
    one->neighbour[0][2] = -4;
    Solid prism = send(*one, "shift", nullptr, 1, 2.0);
    EXPECT_EQ(std::vector(prism->vertex[0], prism->vertex[3]),
              (std::vector{0, 4, 5, 3, 0, 1, 2, 4, 0, 4, 2, 5}));
    EXPECT_EQ(count_links(*prism, -4), 2);

    Surface2d sheet = make_sheet(4); // with equal x
    for (int turned : {0, 11}) {
        for (int e = 0; e < turned; e++)
            std::swap(sheet->vertex[3 * e][0], sheet->vertex[3 * e][1]);
        Solid block = send(linked(*sheet), "shift", "block", 3, 0.5);
        EXPECT_NEAR(measure(block), 1.5, 1e-12);
        EXPECT_EQ(inverted(block), 9 * turned);
        EXPECT_TRUE(is_conforming(*block));
        EXPECT_EQ(count_links(*block, -1), 2 * 32 + 2 * 3 * 16);
    }
    expect_refusal(*sheet, "shift", "none", 0, 1.0);
    expect_refusal(*sheet, "shift", "huge", 1 << 30, 1.0);
    expect_refusal(*Surface2d(make_book()), "shift", "book", 1, 1.0);
    sheet->x[3] = INFINITY;
    expect_refusal(*sheet, "rot", "nowhere", 4, 1.0, nullptr, nullptr);
}

TEST(Sweeps, TurnMeshesAboutTheAxis)
{
    const struct {
        double distance, angle;
        int euler, points;
    } cases[] = {{1, 2 * pi, 0, 16 * 50},
                 {1, -2 * pi, 0, 16 * 50},
                 {1, 2, 1, 16 * 51},
                 {0, 2 * pi, 1, 12 * 50 + 4},
                 {0, 2, 1, 12 * 51 + 4}};
    for (const auto &[distance, angle, euler, point_count] : cases) {
        Surface2d sheet = make_sheet(3, 0.2);
        for (int i = 0; i < 16; i++) sheet->y[i] += distance;
        int *triangles, *points;
        Solid solid = send(*sheet, "rot", "ring", 50, angle / 50, &triangles, &points);
        EXPECT_EQ(solid->number_of_points, point_count);
        EXPECT_NEAR(measure(solid), std::abs(50 * std::sin(angle / 50)) * (distance + 0.5), 1e-9);
        EXPECT_TRUE(is_conforming(*solid));
        EXPECT_EQ(euler_number(*solid), euler);
        for (int e = 0; e < solid->number_of_elements; e++)
            for (int point : solid->vertex[e]) {
                ASSERT_EQ(solid->x[point], sheet->x[points[point]]);
                ASSERT_EQ(std::ranges::count(sheet->vertex[triangles[e]], points[point]), 1);
            }
        Surface2d skin = send(*solid, "generate-boundary");
        EXPECT_EQ(euler_number(*skin), 2 * euler);
        EXPECT_NEAR(enclosed_volume(skin), measure(solid), 1e-9);
    }
}

TEST(Sweeps, LoseShortEdgesWithManyTetrahedraAround)
{
    Solid column = send(*Surface2d(make_fan(40)), "shift", "column", 3, 1.0);
    column->z[2 * 41] = 1; // two points of the axis
    ASSERT_TRUE(send(*column, "identify", 1e-3));
    EXPECT_EQ(column->number_of_elements, 8 * 40);
    EXPECT_NEAR(measure(column), 60 * std::sin(pi / 20), 1e-9);
    EXPECT_TRUE(is_conforming(*column));
}

TEST(Boundary, IsClosedAndFacesOutwards)
{
    Solid box = send(Triang3d, "make", nullptr, nullptr, nullptr, 4, 4, 4, "box");
    Surface2d skin = send(*box, "generate-boundary");
    EXPECT_STREQ(skin->name, "box_b");
    EXPECT_EQ(skin->number_of_points, 56);
    EXPECT_NEAR(enclosed_volume(skin), 1, 1e-12);
    EXPECT_TRUE(is_conforming(*skin));
    EXPECT_EQ(count_links(*skin, -1), 0);
    box->vertex[0][0] = 64;
    expect_refusal(*box, "generate-boundary");
}

TEST(Boundary, KeepsSolidsApartThatTouchAtAnEdge)
{
    const int diagonal[] = {1, 0, 0, 1};
    Solid cubes = send(Triang3d, "mask-make6", nullptr, nullptr, nullptr, 3, 3, 2, diagonal, "two");
    Surface2d skin = send(*cubes, "generate-boundary");
    ASSERT_EQ(skin->number_of_elements, 24);
    for (int e = 0; e < 24; e++)
        for (int k = 0; k < 3; k++) {
            EXPECT_EQ(skin->neighbour[e][k] / 12, e / 12);
            EXPECT_GE(tr2d_opposite_vertex(skin, e, k), 0);
        }
}

// Values x and y, or only x.
FE2D *make_function(int dimension)
{
    FE2D *function = send(Fe2d, "new-instance", "function");
    Surface2d sheet = make_sheet(20, 0.2);
    send(function, "merge", *sheet);
    function->dimension_of_value = dimension;
    function->f = [](FE2D *self, int e, const double *coord, double *values) {
        std::fill_n(values, self->dimension_of_value, 0);
        for (int k = 0; k < 3; k++) {
            values[0] += coord[k] * self->x[self->vertex[e][k]];
            if (self->dimension_of_value > 1) values[1] += coord[k] * self->y[self->vertex[e][k]];
        }
    };
    return function;
}

TEST(Levels, CutASurfaceInTwo)
{
    Owned<FE2D> ramp = make_function(1), cone = make_function(150);
    Surface2d above = send(*ramp, "fix-super-level", nullptr, 0.33);
    Surface2d below = send(*ramp, "fix-sub-level", nullptr, 0.33);
    Surface2d flat = send(*ramp, "fix-sub-level", ramp->f, 0.33);
    Surface2d none = send(*ramp, "fix-sub-level", nullptr, -1.0);
    EXPECT_STREQ(above->name, "Super-level");
    EXPECT_STREQ(below->name, "Sub-level");
    EXPECT_NEAR(measure(above), 0.67 * std::sqrt(2), 1e-9);
    EXPECT_NEAR(measure(below), 0.33 * std::sqrt(2), 1e-9);
    EXPECT_NEAR(measure(flat), 0.33, 1e-9);
    EXPECT_TRUE(is_conforming(*below));
    EXPECT_EQ(euler_number(*below), 1);
    EXPECT_EQ(none->number_of_points, 0);

    Surface2d quarter = send(*cone, "fix-sub-level", nullptr, 0.8);
    EXPECT_NEAR(*std::max_element(quarter->z, quarter->z + quarter->number_of_points), 0.64, 1e-4);
    std::fill_n(quarter->z, quarter->number_of_points, 0);
    EXPECT_NEAR(measure(quarter), pi * 0.16, 2e-3);
    EXPECT_FALSE(send(*flat, "fix-sub-level", nullptr, 0.0));
}

TEST(Levels, AreDrawnAsLinesOrWhiteParts)
{
    Owned<FE2D> ramp = make_function(1);
    for (int mode : {G_GRID, G_PATCH}) {
        RecordingDevice device(mode);
        ASSERT_TRUE(send(*ramp, "level", ramp->f, 0.33));
        EXPECT_NEAR(device.length(), mode == G_GRID ? 5 : 4, 1e-9);
        EXPECT_NEAR(device.area(), mode == G_GRID ? 0 : 0.33, 1e-9);
        for (const Patch &patch : device.patches) EXPECT_FALSE(patch.lit);
        EXPECT_EQ(device.attribute<int>(G_LIGHT_MODEL), 1);
    }
}

} // namespace
