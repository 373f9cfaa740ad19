// Flips, refinement, smoothing, and points that become one.
#include <numeric>

#include "triang/geometry.hh"
#include "zolpa/math.h"
#include "zolpa/triang.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr double pi = std::numbers::pi;

double largest_opposite_angles(const TRIANG2D *mesh)
{
    double largest = 0;
    for (int e = 0; e < mesh->number_of_elements; e++)
        for (int k = 0; k < 3; k++)
            if (const int f = mesh->neighbour[e][k]; f >= 0)
                largest = std::max(largest, g_triang2d_get_vertex_angle(mesh, e, k) +
                                                g_triang2d_get_vertex_angle(
                                                    mesh, f, tr2d_opposite_vertex(mesh, e, k)));
    return largest;
}

TRIANG2D *make_kite()
{
    return linked(
        make_surface({{0, 0, 0}, {2, 0, 0}, {1, 0.3, 0}, {1, -0.3, 0}}, {{0, 1, 2}, {1, 0, 3}}));
}

std::vector<int> corners(const TRIANG2D *mesh)
{
    return {mesh->vertex[0], mesh->vertex[mesh->number_of_elements]};
}

TEST(Flips, MakeMeshesDelaunayAndKeepTheirArea)
{
    for (auto [method, margin] : {std::pair{"equiangulate-send", 1e-3}, {"swap-edges-send", 0.01}})
        for (Surface2d mesh : {make_sheet(12, 0.24), make_fan(400, 0.1)}) {
            for (int i = 0; i < mesh->number_of_points; i++) mesh->x[i] += 2 * mesh->y[i];
            for (double *axis : {mesh->x, mesh->y})
                for (int i = 0; i < mesh->number_of_points; i++) axis[i] *= 1e-6;
            const double area = measure(mesh);
            ASSERT_GT(largest_opposite_angles(mesh), pi + 0.1);
            printed(1, [&] { EXPECT_TRUE(send(*mesh, method)); });
            EXPECT_LE(largest_opposite_angles(mesh), pi + margin) << method;
            EXPECT_NEAR(measure(mesh) / area, 1, 1e-12);
            EXPECT_TRUE(is_conforming(*mesh));
        }
}

TEST(Flips, NumberTheCornersAndReport)
{
    Surface2d kite = make_kite(), other = make_kite();
    EXPECT_EQ(printed(1, [&] { send(*kite, "equiangulate-send"); }),
              "triang2d_equiangulate_send: 2 passes, 1 switch\n");
    EXPECT_EQ(corners(kite), (std::vector{0, 3, 2, 1, 2, 3}));
    EXPECT_EQ(printed(1, [&] { send(*kite, "equiangulate-send"); }), "");

    std::swap(other->vertex[0][0], other->vertex[0][1]); // against its neighbour
    linked(*other);
    EXPECT_EQ(printed(1, [&] { send(*other, "equiangulate-send"); }), "");
    send(*other, "swap-edges-send");
    EXPECT_EQ(corners(other), (std::vector{0, 3, 2, 1, 2, 3}));
    EXPECT_TRUE(is_conforming(*other));
}

TEST(Flips, MeasureInTheSphere)
{
    // Stereographic projection keeps circles.
    Surface2d kite = make_kite(), square = make_square();
    EXPECT_EQ(printed(1, [&] { send(*kite, "equiangulate-s3-send"); }),
              "triang2d_equiangulate_s3_send: 2 passes, 1 switch\n");
    EXPECT_EQ(printed(1, [&] { send(*square, "equiangulate-s3-send"); }), "");
}

TEST(Flips, NeverMakeAnEdgeTwice)
{
    for (const char *method : {"equiangulate-send", "swap-edges-send"})
        for (int seed = 0; seed < 20; seed++) {
            Surface2d torus = linked(make_torus(4, 4));
            std::mt19937 random(seed);
            for (int i = 0; i < 16; i++) torus->x[i] = random() % 50, torus->y[i] = random() % 3;
            printed(1, [&] { EXPECT_TRUE(send(*torus, method)); });
            EXPECT_TRUE(is_conforming(*torus)) << method << seed;
        }
}

TEST(UntidyMeshes, AreRefusedAndStayAsTheyWere)
{
    Surface2d book = make_book(), copy = make_book();
    EXPECT_EQ(printed(2, [&] { EXPECT_FALSE(send(*book, "equiangulate-send")); }),
              "triang2d_equiangulate_send: neighbours not correct, returning\n");
    EXPECT_TRUE(same(*book, *copy));
    for (const char *method : {"swap-edges-send", "refine4-send"}) expect_refusal(*book, method);

    for (const char *method : {"equiangulate-send", "equiangulate-s3-send", "swap-edges-send",
                               "refine4-send", "mollify-send"}) {
        Surface2d bad_corner = make_kite(), bad_link = make_kite();
        bad_corner->vertex[1][2] = 4;
        bad_link->neighbour[0][0] = 2;
        expect_refusal(*bad_corner, method);
        expect_refusal(*bad_link, method);
    }
}

TEST(Refinement, QuartersTrianglesAndKeepsBoundaryCodes)
{
    Surface2d one = make_surface({{0, 0, 0}, {2, 0, 0}, {0, 2, 2}}, {{0, 1, 2}});
    one->neighbour[0][1] = -7;
    ASSERT_TRUE(send(*one, "refine4-send"));
    EXPECT_EQ(corners(one), (std::vector{3, 4, 5, 0, 5, 4, 1, 3, 5, 2, 4, 3}));
    EXPECT_EQ(point_at(*one, 3), Vec3(1, 1, 1));
    EXPECT_EQ(count_links(*one, -7), 2);

    Surface2d torus = linked(make_torus(5, 4));
    std::swap(torus->vertex[7][0], torus->vertex[7][1]);
    const double area = measure(linked(*torus));
    send(*torus, "refine4-send");
    send(*torus, "refine4-send");
    EXPECT_EQ(torus->number_of_elements, 640);
    EXPECT_EQ(torus->number_of_points, 320);
    EXPECT_NEAR(measure(torus), area, 1e-10);
    EXPECT_TRUE(is_conforming(*torus));
}

TEST(Polygons, AreHalvedAndSmoothed)
{
    Owned<TRIANG1D> line = make_line({{0, 0, 0}, {2, 4, 0}, {4, 0, 8}}),
                    point = make_line({{1, 1, 1}});
    Owned<TRIANG1D> halved = make_line({{0, 0, 0}, {1, 2, 0}, {2, 4, 0}, {3, 2, 4}, {4, 0, 8}});
    Owned<TRIANG1D> smooth = make_line({{0, 0, 0}, {1, 2, 0}, {2, 2, 2}, {3, 1, 5}, {4, 0, 8}});
    EXPECT_TRUE(send(*line, "refine-global-send") && same(*line, *halved));
    EXPECT_TRUE(send(*line, "mollify-send") && same(*line, *smooth));
    EXPECT_FALSE(send(*point, "refine-global-send"));
}

TEST(Smoothing, LeadsToTheRegularGrid)
{
    Surface2d mesh = make_sheet(5, 0.3), regular = make_sheet(5);
    for (int pass = 0; pass < 80; pass++) send(*mesh, "mollify-send");
    for (int i = 0; i < mesh->number_of_points; i++)
        EXPECT_LT(length(point_at(*mesh, i) - point_at(*regular, i)), 1e-9);

    Surface2d fan = make_fan(700);
    fan->z[0] = fan->x[0] = 0.5;
    send(*fan, "mollify-send");
    EXPECT_LT(length(point_at(*fan, 0)), 1e-12);
}

TEST(Points, AreFittedToCurves)
{
    Surface2d mesh = make_surface({{1, 0, 0}, {0, 1, 0}, {0.6, 0.6, 0}}, {{0, 2, 1}});
    G_IMPLICIT_CURVE circle = [](double x, double y, double, void *radius) {
        return std::hypot(x, y) - *static_cast<double *>(radius);
    };
    double radius = 1;
    ASSERT_TRUE(send(*mesh, "fit-boundary", circle, &radius, 0, 1, 2));
    EXPECT_LT(length(point_at(*mesh, 2) - Vec3(1, 1, 0) / std::sqrt(2)), 1e-5);
    expect_refusal(*mesh, "fit-boundary", circle, &radius, 0, 0, 2);
    expect_refusal(*mesh, "fit-boundary", circle, &radius, 0, 1, 3);
}

TEST(Meshes, AreCentredAndReflected)
{
    Solid cube = make_cube(2);
    send(*cube, "center");
    EXPECT_EQ(point_at(*cube, 0), Vec3(-0.5, -0.5, -0.5));

    Surface2d torus = linked(make_torus(6, 5));
    const MATRIX44 mirror = {{-1, 0, 0, 9}, {0, 1, 0, 0}, {0, 0, 1, 0}, {5, 5, 5, 5}};
    for (int orientation : {0, 1}) {
        auto reflect = [&] {
            Surface2d image = send(*torus, "reflect", mirror, orientation);
            EXPECT_EQ(image->x[0], 5);
            EXPECT_NEAR(enclosed_volume(image) / enclosed_volume(torus), orientation ? -1 : 1,
                        1e-12);
            EXPECT_TRUE(is_conforming(*image));
        };
        EXPECT_EQ(printed(1, reflect),
                  orientation ? " same orientation\n" : " changing orientation\n");
    }
    Owned<TRIANG1D> line = make_line({{1, 2, 3}}), image = send(*line, "reflect", mirror);
    EXPECT_EQ(point_at(*image, 0), Vec3(8, 2, 3));
    EXPECT_STREQ(image->name, "line");
}

// Every element gets points of its own, in a random order and not quite at their places.
template <class Mesh> Mesh *torn_apart(const Mesh *whole)
{
    const int corners = sizeof *whole->vertex / sizeof(int), count = whole->number_of_elements;
    Mesh *mesh = send(whole->isa, "new-instance", "pieces");
    send(mesh, "list-alloc", corners * count, count);
    std::vector<int> order(mesh->number_of_points = corners * count);
    std::iota(order.begin(), order.end(), 0);
    std::mt19937 random(1);
    std::shuffle(order.begin(), order.end(), random);
    for (int i = 0; i < corners * count; i++) {
        const int from = whole->vertex[i / corners][i % corners];
        const int to = mesh->vertex[i / corners][i % corners] = order[i];
        mesh->x[to] = whole->x[from] + 1e-9 * (random() % 900);
        mesh->y[to] = whole->y[from] - 1e-9 * (random() % 900);
        mesh->z[to] = whole->z[from];
    }
    mesh->number_of_elements = count;
    return mesh;
}

TEST(CoincidentPoints, BecomeOne)
{
    Surface2d fan = make_fan(300);
    for (double size : {1.0, 1e-6}) {
        Surface2d pieces = torn_apart(*fan);
        for (int i = 0; i < pieces->number_of_points; i++)
            put_point(*pieces, i, size * point_at(*pieces, i));
        EXPECT_EQ(printed(1, [&] { send(*pieces, "identify-pts-send"); }),
                  "\nidentify-pts: 599 points removed\n");
        EXPECT_EQ(euler_number(*pieces), 1);
        EXPECT_NEAR(measure(pieces) / (size * size), measure(fan), 1e-4);
    }

    Solid cube = make_cube(7);
    for (bool collects : {false, true}) {
        Solid solid = torn_apart(*cube);
        printed(1, [&] {
            collects ? send(*solid, "collect", 2e-6) : send(*solid, "identify-pts-send");
        });
        EXPECT_EQ(solid->number_of_points, 512);
        EXPECT_EQ(euler_number(*solid), 1);
        EXPECT_NEAR(measure(solid), 1, 1e-4);
    }
}

TEST(CoincidentPoints, LeaveGapsThatTheLastOnesFill)
{
    Surface2d mesh =
        make_surface({{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {0, 0, 0}, {0, 1, 0}, {1, 0, 1}, {1, 0, 0}},
                     {{1, 2, 4}, {3, 6, 5}});
    printed(1, [&] { send(*mesh, "identify-pts-send"); });
    Surface2d expected =
        make_surface({{0, 0, 0}, {1, 0, 1}, {1, 0, 0}, {0, 1, 0}}, {{0, 2, 3}, {0, 2, 1}});
    EXPECT_TRUE(same(*mesh, *expected));
}

TEST(Collecting, RemovesAFlatLayerAndLinksItsSides)
{
    Solid cube = linked(make_cube(4));
    for (int i = 0; i < cube->number_of_points; i++)
        if (cube->z[i] == 0.5) cube->z[i] = 0.25 + 1e-9;
    Solid before = send(*cube, "hardcopy");
    EXPECT_TRUE(send(*cube, "collect", 0.0) && same(*cube, *before));
    ASSERT_TRUE(send(*cube, "collect", 1e-6));
    EXPECT_EQ(cube->number_of_points, 100);
    EXPECT_EQ(cube->number_of_elements, 6 * 48);
    EXPECT_NEAR(measure(cube), 1, 1e-8);
    EXPECT_TRUE(is_conforming(*cube));
}

} // namespace
