// Minimal surfaces and their conjugates, against those that mathematics knows.
#include <random>

#include "geom2d/surfaces.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

class Minimise : public testing::Test
{
    void SetUp() override { g_batch_mode = 1; }
};

constexpr const char *lu = "diri-lu-send", *cg = "diri-sp-cg-send", *r4 = "diri-r4-cg-send";

double area(const Geom &geom, int mode = 0)
{
    double value;
    send(geom, "get-area", &value, mode);
    return value;
}

template <class... Arguments>
bool quietly(const Geom &geom, const char *method, Arguments... arguments)
{
    bool done;
    const std::string output = printed(1, [&] { done = bool(send(geom, method, arguments...)); });
    EXPECT_TRUE(done) << output;
    return done;
}

void minimise(const Geom &geom, const char *method, int steps)
{
    while (steps-- > 0) quietly(geom, method);
}

void expect_refused(const Geom &geom, const char *method, const char *reason)
{
    const std::vector<Vec3> before = geom.points();
    const std::string message = reported([&] { EXPECT_FALSE(send(geom, method)) << method; });
    EXPECT_NE(message.find(reason), std::string::npos) << method << ": " << message;
    EXPECT_EQ(geom.points(), before);
}

template <class Measure> double largest(const Geom &geom, Measure measure)
{
    double worst = 0;
    for (int i = 0; i < geom->number_of_points; i++) {
        const double value = std::abs(measure(geom[i]));
        if (!(value <= worst)) worst = value;
    }
    return worst;
}

// 0 on the rim of the unit square.
double bump(const Vec3 &p)
{
    return 16 * p[0] * (1 - p[0]) * p[1] * (1 - p[1]);
}

// A disc whose middle, point 0, has all points of the first ring as neighbours.
Geom wheel(int spokes)
{
    Geom disc = cylinder(spokes, 3);
    disc.move_points([](const Vec3 &p) { return (0.5 - p[2]) * Vec3(p[0], p[1], 0); });
    bnd_shrink(disc.curve(1));
    send(disc, "fix-bnd-send");
    return disc;
}

// ---- measuring

TEST_F(Minimise, CotangentsAndAreas)
{
    const Geom square = patch(2, 2, [](const Vec3 &p) { return Vec3(2 * p[0], p[1], 0); });
    const int corners[] = {0, 2, 1}, flat[] = {0, 2, 2};
    Vec3 ctg;
    EXPECT_EQ(g_triang_compute_ctg(mesh_of(square), corners, &ctg[0], &ctg[1], &ctg[2]), 1);
    EXPECT_TRUE(is_near(ctg, {0, 2, 0.5}));
    EXPECT_EQ(g_triang_compute_ctg(mesh_of(square), flat, &ctg[0], &ctg[1], &ctg[2]), 0);
    EXPECT_EQ(ctg, Vec3(1e80, 1e80, 1e80));
    EXPECT_DOUBLE_EQ(area(square), 2);

    send(Root, "set-s3-send");
    const VEC3 octant[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    double value, scale = 2;
    g_get_triangle_s3_area(octant, &value, &scale);
    EXPECT_NEAR(value, pi, 1e-12);
    g_get_triangle_R4_area(octant, &value);
    EXPECT_NEAR(value, std::sqrt(3) / 2, 1e-12);
    const Geom torus = clifford_patch(2);
    EXPECT_EQ(g_triang_compute_ctg_R4(mesh_of(torus), corners, &ctg[0], &ctg[1], &ctg[2], g_sign),
              0);
    EXPECT_TRUE(is_near(ctg, Vec3(1, 1, 1) / std::sqrt(3)));
}

// ---- R3

TEST_F(Minimise, ACylinderBecomesTheCatenoidAsItIsRefined)
{
    double waist = 1;
    for (int i = 0; i < 200; i++) waist = 1 / std::cosh(0.5 / waist);
    const double exact = pi * waist * (1 + waist * std::sinh(1 / waist));
    for (const char *method : {lu, cg}) {
        const Geom tube = cylinder(16, 4);
        double last_error = 1;
        for (int level = 0; level < 3; level++) {
            for (int step = 0; step < 12; step++) {
                const double before = area(tube);
                quietly(tube, method);
                EXPECT_LE(area(tube), before + 1e-12);
            }
            const double error = std::abs(area(tube) - exact);
            EXPECT_LT(error, last_error / 3) << method;
            last_error = error;
            refine(tube);
            refine(tube);
        }
        EXPECT_LT(last_error, 1e-3 * exact);
    }
}

TEST_F(Minimise, BothSolversFindTheSameStep)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> noise(-0.004, 0.004);
    const Geom one = patch(40, 31, [&](const Vec3 &p) {
        return p + Vec3(noise(random), noise(random), p[0] * p[1] + bump(p));
    });
    one.curve(1)->flags = 0; // its points are free
    const Geom second = cylinder(9, 3);
    send(second, "fix-bnd-send");
    send(one, "merge", second);
    const Geom other = send(one, "hardcopy");
    const Vec3 on_free_curve = one[one.curve(1)->vertex[9]];
    double before, after;
    const std::string output = printed(1, [&] { send(one, lu); });
    ASSERT_EQ(sscanf(output.c_str(), "diri-lu-send in progress ...\nenergy = %lf\nnew energy = %lf",
                     &before, &after),
              2);
    EXPECT_NEAR(before, 4 * area(other), 1e-5);
    EXPECT_LT(after, before);
    EXPECT_FALSE(is_near(one[one.curve(1)->vertex[9]], on_free_curve, 1e-3));
    quietly(other, cg);
    for (int i = 0; i < one->number_of_points; i++) ASSERT_TRUE(is_near(one[i], other[i], 1e-3));
}

// In a gutter of two planes, a film that hangs on a slanted wire turns to meet them at right
// angles.
TEST_F(Minimise, BoundariesSlideOnTheirPlanesAndLines)
{
    const Geom film =
        patch(9, 9, [](const Vec3 &p) { return Vec3(p[0], p[1], 0.5 * (1 - p[0]) * (1 - p[1])); });
    set_restriction(film.curve(0), BND_PLANE, Vec3(0, 1, 0), 3); // they are straight as yet
    set_restriction(film.curve(3), BND_PLANE, Vec3(1, 0, 0), 3);
    set_restriction(film.curve(1), BND_STRAIGHT);
    const std::string output = printed(1, [&] { send(film, cg); });
    EXPECT_NE(output.find("bnd[0] is planar\nbnd[1] is straight\nbnd[2] is curved\n"),
              std::string::npos);
    minimise(film, cg, 5);
    EXPECT_LT(largest(film, [](const Vec3 &p) { return p[2]; }), 1e-3);
    EXPECT_NEAR(area(film), 1, 1e-5);
    for (int i = 0; i < 9; i++) {
        EXPECT_EQ(film.curve(0)->y[i], 0);
        EXPECT_EQ(film.curve(1)->x[i], 1);
        EXPECT_EQ(point_at(film.curve(2), i), Vec3(1 - i / 8.0, 1, 0));
    }
}

TEST_F(Minimise, WhatWouldCollapseIsRefused)
{
    send(Root, "set-s3-send");
    const Geom loose = patch(5, 5), held = patch(5, 5);
    for (BND_CURVE *curve : curves_of(loose)) curve->flags = 0;
    send(held, "merge", loose);
    for (const char *method : {lu, cg, r4}) {
        expect_refused(loose, method, "no boundary curve holds");
        expect_refused(held, method, "no boundary curve holds");
    }
    loose.curve(0)->flags = BND_ACTIVE;
    for (const char *method : {lu, cg, r4}) expect_refused(loose, method, "would collapse");
    const Geom tube = cylinder(12, 4);
    for (int c : {0, 1}) set_restriction(tube.curve(c), BND_PLANE, Vec3(0, 0, 1), 3);
    expect_refused(tube, cg, "would collapse");
    held.curve(0)->vertex[2] = 1000;
    expect_refused(held, lu, "does not exist");
}

TEST_F(Minimise, HugeValenceAndTrianglesWithoutAreaDoNoHarm)
{
    for (const char *method : {lu, cg}) {
        const Geom disc = wheel(3000);
        disc.move_points([](const Vec3 &p) { return Vec3(p[0], p[1], 0.2 * (1 - dot(p, p))); });
        minimise(disc, method, 3);
        EXPECT_NEAR(area(disc), pi, 1e-3) << method;

        const Geom sheet = patch(7, 7, [](const Vec3 &p) { return p + Vec3(0, 0, 0.2 * bump(p)); });
        put_point<GEOM2D>(sheet, 24, sheet[25]);
        minimise(sheet, method, 4);
        EXPECT_NEAR(area(sheet), 1, 1e-3) << method;
    }
}

// ---- S3 and H3

TEST_F(Minimise, GreatCirclesOfS3SpanTheCliffordTorus)
{
    send(Root, "set-s3-send");
    const Geom film = clifford_patch(13, 0.3);
    send(film, "fix-bnd-send");
    send(class_named("MinInfo"), "set-iterations", 2);
    EXPECT_NE(printed(1, [&] { send(film, r4); }).find("iterations = 2\n"), std::string::npos);
    send(class_named("MinInfo"), "set-iterations", 500);
    for (int step = 0; step < 8; step++) {
        const double before = area(film, 1);
        quietly(film, r4);
        EXPECT_LE(area(film, 1), before + 1e-12);
    }
    EXPECT_LT(largest(film, off_clifford_torus), 0.01);
    EXPECT_NEAR(area(film, 1), pi * pi / 4, 0.02);
}

TEST_F(Minimise, AnArcOfWireHoldsItsPoints)
{
    const Geom lid = patch(9, 9, [](const Vec3 &p) {
        const Vec3 arc(std::cos(pi * p[0]), std::sin(pi * p[0]), 0), chord(1 - 2 * p[0], -1, 0.3);
        return (1 - p[1]) * arc + p[1] * chord;
    });
    const double circle[] = {0, 0, 0, 0, 0, 1, 1};
    set_restriction(lid.curve(0), BND_CIRCLE, circle, 7);
    const std::vector<Vec3> before = lid.points();
    for (int step = 0; step < 3; step++) quietly(lid, cg);
    for (int i = 0; i < 9; i++) EXPECT_TRUE(is_near(lid[i], before[i]));
}

// An edge whose two triangles form no convex quadrilateral stays, however uneven the points are.
TEST_F(Minimise, EvenerNumbersFoldNoSurface)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> shift(-0.01, 0.01);
    for (int round = 0; round < 20; round++) {
        const Geom grid = patch(13, 13, [&](const Vec3 &p) {
            const bool inside = std::min({p[0], p[1], 1 - p[0], 1 - p[1]}) > 1e-6;
            return inside ? p + Vec3(shift(random), shift(random), 0) : p;
        });
        for (const char *method : {"equiangulate-send", "equinumerate-send"}) quietly(grid, method);
        EXPECT_NEAR(area(grid), 1, 1e-12) << round;
    }
}

TEST_F(Minimise, APlanarWireOfH3SpansAPlaneOfTheKleinBall)
{
    send(Root, "set-h3-send");
    const Geom film = wheel(24);
    film.move_points([](const Vec3 &p) { return 0.7 * p + Vec3(0, 0, 0.6 - 0.3 * dot(p, p)); });
    const double circle[] = {0, 0, 0.3, 0, 0, 1, 0.7};
    set_restriction(film.curve(0), BND_CIRCLE, circle, 7);
    send(film, "sort-points-send");
    for (int step = 0; step < 6; step++) quietly(film, r4);
    EXPECT_LT(largest(film, [](const Vec3 &p) { return p[2] - 0.3; }), 5e-3);
    for (int i = 0; i < 24; i++)
        EXPECT_NEAR(length(point_at(film.curve(0), i) - Vec3(circle)), 0.7, 1e-12);
    expect_refused(cylinder(8, 2), r4, "unit ball");
}

// ---- conjugates

Vec3 catenoid(const Vec3 &p)
{
    const double u = 1.5 * p[0], v = 0.8 * p[1];
    return {std::cosh(v) * std::cos(u), std::cosh(v) * std::sin(u), v};
}

Vec3 helicoid(const Vec3 &p)
{
    const double u = 1.5 * p[0], v = 0.8 * p[1];
    return {-std::sinh(v) * std::sin(u), std::sinh(v) * std::cos(u), -u};
}

// The largest distance of corresponding points, when their means agree.
double mismatch(const Geom &a, const Geom &b, double sign)
{
    Vec3 shift;
    for (int i = 0; i < a->number_of_points; i++)
        shift += (a[i] - sign * b[i]) / a->number_of_points;
    double worst = 0;
    for (int i = 0; i < a->number_of_points; i++) {
        const double distance = length(a[i] - sign * b[i] - shift);
        if (!(distance <= worst)) worst = distance;
    }
    return worst;
}

TEST_F(Minimise, TheConjugateOfACatenoidIsAHelicoid)
{
    for (const std::string kind : {"own", "flat domain", "curved"}) {
        double errors[2];
        for (int side : {17, 33}) {
            const Geom geom = patch(side, side, catenoid);
            const Geom domain = patch(
                side, side, [](const Vec3 &p) { return Vec3(1.5 * p[0] + 7, 0.8 * p[1], 0); });
            for (int c = 0; c < 4 && kind != "curved"; c++)
                set_restriction(geom.curve(c), BND_PLANE,
                                plane_normal(geom.curve(c), mesh_of(geom)), 3);
            set_restriction(geom.curve(2), BND_NONE);
            kind == "own" ? quietly(geom, "dual-send") : quietly(geom, "dual-harm", domain);
            errors[side > 17] = mismatch(geom, patch(side, side, helicoid), 1);
            if (kind != "flat domain") continue;
            EXPECT_EQ(geom.curve(0)->restriction, BND_STRAIGHT);
            EXPECT_TRUE(is_near(point_at(geom.curve(1), 3), geom[geom.curve(1)->vertex[3]]));
        }
        EXPECT_LT(errors[1], kind == "own" ? 0.02 : 0.001) << kind;
        EXPECT_LT(errors[1], errors[0] / 1.8) << kind;
    }
}

TEST_F(Minimise, StraightLinesBecomePlanarCurvesAndBack)
{
    const double height = std::sqrt(0.5); // all corners have 60 degrees
    const VEC3 corners[] = {{0, 0, 0}, {1, 0, 1}, {1, 1, 0}, {0, 1, 1}};
    const Geom film = patch(2, 2);
    send(film, "build-quadr", corners, 17, 17, 0, 0);
    for (BND_CURVE *curve : curves_of(film)) set_restriction(curve, BND_STRAIGHT);
    minimise(film, cg, 10);
    const Geom domain = send(film, "hardcopy");
    quietly(film, cg); // the map from the one to the other is harmonic
    const Geom dual = send(film, "hardcopy");
    quietly(dual, "dual-harm", domain);
    EXPECT_NEAR(area(dual), area(film), 0.02);
    for (const BND_CURVE *curve : curves_of(dual)) {
        ASSERT_TRUE(is_restricted_to(curve, BND_PLANE));
        EXPECT_NEAR(std::abs(curve->restriction_data[2]), height, 1e-12);
        for (int i = 1; i < 17; i++)
            EXPECT_NEAR(dot(point_at(curve, i) - point_at(curve, 0), curve->restriction_data), 0,
                        3e-4);
    }
    const Geom twice = send(dual, "hardcopy");
    quietly(twice, "dual-harm", domain);
    EXPECT_EQ(twice.curve(0)->restriction, BND_STRAIGHT);
    EXPECT_LT(mismatch(twice, film, -1), 0.03);
}

TEST_F(Minimise, ConjugatesTakeAnyValenceButNoSharpCorner)
{
    const Geom disc = wheel(400), turned = wheel(400), flat = wheel(400);
    turned.move_points([](const Vec3 &p) { return Vec3(p[1], -p[0], 0); });
    quietly(disc, "dual-harm", flat);
    for (const Geom &each : {disc, turned}) send(each, "sort-points-send");
    EXPECT_LT(mismatch(disc, turned, 1), 1e-9);

    const Geom wedge = patch(4, 4, [](const Vec3 &p) { return Vec3(p[0] + p[1], 0.3 * p[1], 0); });
    expect_refused(wedge, "dual-send", "too sharp");
    put_point<GEOM2D>(flat, 1, flat[2]);
    expect_refused(flat, "dual-send", "degenerated");
}

// ---- better triangles

TEST_F(Minimise, FlipsRestoreARegularGrid)
{
    for (const char *method : {"equinumerate-send", "equiangulate-send"}) {
        auto skew = [](const Vec3 &p) { return Vec3(p[0] + p[1] / 2, p[1] * std::sqrt(0.75), 0); };
        const Geom grid = patch(9, 9, skew);
        EXPECT_EQ(printed(1, [&] { send(grid, "equinumerate-send"); }), "");
        for (int cell : {4, 27, 45}) triang::flip_side(mesh_of(grid), 2 * cell, 0, 0, 2);
        quietly(grid, method);
        EXPECT_TRUE(is_consistent(grid));
        for (int e = 0; e < grid->number_of_elements; e++)
            for (int k = 0; k < 3; k++)
                ASSERT_NEAR(length(grid[grid->vertex[e][k]] - grid[grid->vertex[e][(k + 1) % 3]]),
                            0.125, 1e-12)
                    << method;
    }
    const Geom disc = wheel(200);
    quietly(disc, "equinumerate-send");
    int flips;
    send(Geom2d, "get-equinumerate-counter", &flips);
    EXPECT_GT(flips, 150);
    EXPECT_TRUE(triang::has_mutual_links(mesh_of(disc)));
}

TEST_F(Minimise, SmoothingKeepsBoundaryPointsOnTheirLinesOfSymmetry)
{
    for (int on : {0, 5}) {
        send(Geom2d, "set-mollify-bnd", on);
        const Geom sheet = patch(5, 5, [](const Vec3 &p) {
            return Vec3(p[0] * p[0], p[1] * p[1], (1 - p[0]) * p[1] * (1 - p[1]));
        });
        set_restriction(sheet.curve(0), BND_STRAIGHT);
        set_restriction(sheet.curve(3), BND_PLANE, Vec3(1, 0, 0), 3);
        const std::vector<Vec3> before = sheet.points();
        EXPECT_EQ(printed(1, [&] { EXPECT_TRUE(send(sheet, "mollify-send")); }), "");
        for (int point : {10, 2}) EXPECT_EQ(sheet[point] != before[point], on != 0);
        for (int point : {0, 22}) EXPECT_EQ(sheet[point], before[point]);
        EXPECT_TRUE(is_near(sheet[10], {sheet[10][0], 0, 0}));
        EXPECT_NEAR(sheet[2][0], 0, 1e-15);

        const Geom torus = clifford_patch(7, 0.3), dented = clifford_patch(7, -0.3);
        const Vec3 on_circle = torus[3];
        for (int pass = 0; pass < 100; pass++)
            for (const Geom &each : {torus, dented}) quietly(each, "mollify-s3-send");
        EXPECT_TRUE(is_near(torus[24], dented[24], 1e-3));
        EXPECT_NEAR(std::hypot(torus[3][0], torus[3][2]), 0, 1e-12);
        EXPECT_EQ(torus[3] != on_circle, on != 0);
        EXPECT_EQ(point_at(torus.curve(3), 3), torus[3]);
    }
}

} // namespace
