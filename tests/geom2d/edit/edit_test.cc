// Closing and repairing surfaces, writing them for the Evolver, and editing them with the mouse.
#include <fstream>
#include <random>
#include <sstream>

#include "comma_locale.hh"
#include "devices/recording_device.hh"
#include "geom2d/minimise/areas.hh"
#include "geom2d/surfaces.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "triang/geometry.hh"
#include "triang/picking/point_choice.hh"
#include "zolpa/devices/picking.h"

using namespace zl;
using namespace zl::test;

namespace
{

double area(const GEOM2D *geom)
{
    return area_of(mesh_of(geom), false);
}

std::string text_of(const char *path)
{
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}

} // namespace

// ---- closing

TEST(Closing, SewsSeamsAndPastesWhatContinues)
{
    const struct {
        Vec3 shift;
        size_t curves;
    } cases[] = {{{1, 0, 0}, 4},     // a rectangle
                 {{1.005, 0, 0}, 4}, // within the tolerance
                 {{1.5, 0, 0}, 8},
                 {{0, 1, 0}, 4}};
    for (const auto &[shift, curves] : cases) {
        const Geom geom = patch(4, 4);
        const Geom other = patch(4, 4, [by = shift](const Vec3 &p) { return p + by; });
        add_line(other, {1, 5, 9, 13});
        send(geom, "merge", other);
        printed(1, [&] { EXPECT_TRUE(send(geom, "close-send")); });
        EXPECT_TRUE(is_consistent(geom));
        EXPECT_EQ(active_curves_of(geom).size(), curves);
        send(geom, "sort-points-send");
        EXPECT_EQ(geom->number_of_points, curves == 4 ? 28 : 32);
        EXPECT_TRUE(lies_on(lines_of(geom).at(0), mesh_of(geom)));
    }
}

TEST(Closing, LeavesTheSidesOfANarrowStripApart)
{
    const Geom strip = patch(4, 4, [](const Vec3 &p) { return Vec3(p[0], p[1] / 1000, 0); });
    EXPECT_EQ(printed(1, [&] { send(strip, "close-send"); }), "");
    EXPECT_EQ(active_curves_of(strip).size(), 4u);
}

// ---- regeneration

TEST(Regeneration, ContractsNeedlesAndKeepsTheWire)
{
    const struct {
        int point, towards;
        double gap; // as a part of the edge
        int removed;
    } cases[] = {{12, 12, 0, 0},  {12, 13, 1e-4, 2}, {12, 13, 0.01, 2},
                 {2, 3, 1e-4, 1}, {7, 2, 1e-4, 2},   {17, 22, 1e-4, 2},
                 {1, 0, 1e-4, 1}, {3, 4, 1e-4, 1},   {12, 13, 0, 2}};
    for (const auto &[point, towards, gap, removed] : cases) {
        const Geom geom = patch(5, 5);
        put_point<GEOM2D>(geom, point, geom[towards] + gap * (geom[point] - geom[towards]));
        const std::string output = printed(1, [&] { EXPECT_TRUE(send(geom, "regenerate-send")); });
        EXPECT_TRUE(output.ends_with("regular on exit\n")) << output;
        EXPECT_EQ(geom->number_of_elements, 32 - removed) << point;
        EXPECT_EQ(geom->number_of_points, 25);
        EXPECT_TRUE(is_consistent(geom)) << point;
        EXPECT_NEAR(area(geom), 1, 1e-12) << point;
    }
}

TEST(Regeneration, AnyContractionsLeaveLinksThatPairUp)
{
    std::mt19937 random(1);
    for (int round = 0; round < 200; round++) {
        const Geom geom = patch(5, 5);
        while (geom->number_of_elements) {
            const int e = random() % geom->number_of_elements, k = random() % 3;
            const int i = triang::next(k), j = triang::previous(k), *v = geom->vertex[e];
            printed(1, [&] {
                EXPECT_TRUE(g_triang2d_delete_edge(mesh_of(geom), v[i], v[j], v[k], e, i, j, k));
            });
            ASSERT_TRUE(is_sound(geom) && triang::has_mutual_links<GEOM2D>(geom));
        }
    }
}

TEST(Regeneration, RefusesToLeaveNothing)
{
    const Geom strip = patch(2, 2, [](const Vec3 &p) { return Vec3(p[0], p[1] / 1000, 0); });
    EXPECT_EQ(reported([&] { send(strip, "regenerate-send"); }),
              "triang2d_regenerate_send: no triangle would be left");
    EXPECT_EQ(strip->number_of_elements, 2);
    EXPECT_TRUE(is_consistent(strip));
}

// ---- the Evolver

TEST(EvolverFile, FacesRunAroundTheirTrianglesAndRingsKeepToTheirPlanes)
{
    ScratchDirectory directory;
    const Geom tube = cylinder(8, 2);
    ASSERT_TRUE(send(tube, "export-evolver-send"));
    const std::string text = text_of("zolpa.fe");
    EXPECT_NE(text.find("\nconstraint 2\nformula: "), std::string::npos);
    EXPECT_NE(text.find("\n1\t1.000000 0.000000 -0.500000\tconstraints 1\n"), std::string::npos);
    std::istringstream edge_lines(text.substr(text.find("\nedges\n") + 7));
    std::vector<std::pair<int, int>> edges;
    int constrained = 0;
    for (std::string line; getline(edge_lines, line) && !line.empty();) {
        auto &[from, to] = edges.emplace_back();
        ASSERT_EQ(sscanf(line.c_str(), "%*d %d %d", &from, &to), 2);
        constrained += line.find("constraint") != std::string::npos;
    }
    EXPECT_EQ(edges.size(), 56u);
    EXPECT_EQ(constrained, 16);
    std::istringstream faces(text.substr(text.find("\nfaces\n") + 7));
    for (int e = 0, number; e < 32 && faces >> number; e++)
        for (int k = 0; k < 3 && faces >> number; k++) {
            const auto [from, to] = edges.at(std::abs(number) - 1);
            EXPECT_EQ((number > 0 ? from : to) - 1, tube->vertex[e][k]);
            EXPECT_EQ((number > 0 ? to : from) - 1, tube->vertex[e][triang::next(k)]);
        }
    EXPECT_TRUE(faces);

    EXPECT_EQ(reported([] { EXPECT_FALSE(send(patch(4, 4), "export-evolver-send")); }),
              "geom2d_export_evolver_send: found non-planar boundary");
    EXPECT_EQ(text_of("zolpa.fe"), text);
}

TEST(EvolverFile, PlanesAreWrittenAsEquations)
{
    ScratchDirectory directory;
    const std::pair<std::function<Vec3(double, double)>, const char *> cases[] = {
        {[](double s, double t) { return Vec3(2, s, t); }, "x = 2\n"},
        {[](double s, double t) { return Vec3(2, t, s); }, "-x = -2\n"},
        {[](double s, double t) { return Vec3(3 * s, 4 * s, t); }, "0.8*x-0.6*y = 0\n"}};
    for (const auto &[plane, equation] : cases) {
        const Geom geom = patch(5, 5, [f = plane](const Vec3 &p) { return f(p[0], p[0] * p[0]); });
        FILE *file = fopen("plane", "w");
        EXPECT_EQ(write_planar_constraint(file, geom.curve(0)), 1);
        fclose(file);
        EXPECT_EQ(text_of("plane"), equation);
    }
}

TEST(EvolverFile, IsTheSameInEveryLanguage)
{
    ScratchDirectory directory;
    const Geom tube = cylinder(8, 2);
    ASSERT_TRUE(send(tube, "export-evolver-send"));
    const std::string plain = text_of("zolpa.fe");
    const CommaLocale german;
    if (!german) GTEST_SKIP() << "no German to be had";
    ASSERT_TRUE(send(tube, "export-evolver-send"));
    EXPECT_EQ(text_of("zolpa.fe"), plain);
}

// ---- the editors. The window shows x and y from -1 to 1.

namespace
{

class Editors : public testing::Test
{
protected:
    Editors() { use_without_panels("grid-edit"); }

    std::string use(Name editor, std::initializer_list<Pick> picks)
    {
        device.picks = picks;
        return reported([&] { EXPECT_TRUE(send(geom, editor)); });
    }
    static Pick left(double x, double y) { return {x, y, G_PICK_LEFT}; }
    static constexpr Pick middle = {0, 0, G_PICK_MIDDLE};

    RecordingDevice device;
    const Geom geom = patch(3, 3, [](const Vec3 &p) { return 0.8 * p; });
};

} // namespace

TEST_F(Editors, ErasedTrianglesTakeTheirOwnPointsAlong)
{
    const Pick one = left(0.2, 0.05), other = left(0.2, 0.35), far = left(0.7, 0.6);
    use("erase-triangle", {middle, one, far, other, far, left(-0.5, 0), middle});
    EXPECT_EQ(geom->number_of_elements, 6);
    EXPECT_EQ(geom->number_of_points, 8);
    EXPECT_NEAR(area(geom), 0.48, 1e-12);
    EXPECT_TRUE(is_sound(geom) && triang::has_mutual_links<GEOM2D>(geom));
    EXPECT_TRUE(is_near(geom[geom.curve(0)->vertex[0]], {0.4, 0, 0})) << "the wire is shorter";
}

TEST_F(Editors, NewTrianglesJoinOldPointsAndSnapToTheGrid)
{
    use("grid", {left(0.01, 0.02), middle, middle}); // nodes 0.1 apart
    EXPECT_EQ(use("add-triangle", {left(0.01, 0), left(0.41, 0.02), left(0.22, -0.28), // clockwise
                                   left(-0.5, -0.5), left(-0.7, -0.5), left(-0.6, -0.3), // alone
                                   left(0.5, -0.5), left(0.7, -0.5)}), // unfinished
              "");
    use("grid", {middle, middle, middle});
    ASSERT_EQ(geom->number_of_points, 13);
    EXPECT_EQ(geom->number_of_elements, 10);
    EXPECT_TRUE(is_near(geom[9], {0.2, -0.3, 0}));
    EXPECT_TRUE(is_consistent(geom));
    EXPECT_TRUE(use("add-triangle", {left(-0.5, 0), left(-0.6, 0), left(-0.7, 0)})
                    .starts_with("add triangle : two or more equal points"));
    EXPECT_EQ(geom->number_of_points, 13);
}

TEST_F(Editors, SmallTrianglesAreTrianglesToo)
{
    const VEC3 closer = {50, 50, 50};
    MATRIX44 view;
    g_build_transform_matrix(G_TRANSFORM_SCALE, view, closer);
    device->transform(G_MODE_SET, G_MATRIX_VIEW, view);
    const double accuracy = std::exchange(g_gridedit_eps, 1e-4);
    EXPECT_EQ(use("add-triangle", {left(0.1, 0.5), left(0.4, 0.5), left(0.2, 0.8)}), "");
    g_gridedit_eps = accuracy;
    EXPECT_EQ(geom->number_of_elements, 9);
}

// The mesh is planar, or has heights.
TEST_F(Editors, InATurnedViewNewPointsLieUnderThePointer)
{
    MATRIX44 turned = {{0.6, 0, 0.8, 0}, {0, 1, 0, 0}, {-0.8, 0, 0.6, 0}, {0, 0, 0, 1}};
    device->transform(G_MODE_SET, G_MATRIX_VIEW, turned);
    const test::Surface2d square = test::make_square();
    g_mem_free(std::exchange(square->z, nullptr), MEM_UNKNOWN_SIZE);
    for (TRIANG2D *mesh : {reinterpret_cast<TRIANG2D *>(static_cast<GEOM2D *>(geom)), *square}) {
        const int before = mesh->number_of_points;
        device.picks = {left(-0.3, -0.5), left(-0.42, -0.5), left(-0.36, -0.3)};
        send(mesh, "add-triangle");
        ASSERT_EQ(mesh->number_of_points, before + 3);
        const auto place = WindowPlaces(device).of(point_at(mesh, before + 1));
        EXPECT_TRUE(is_near(*place, {-0.42, -0.5, (*place)[2]}));
    }
}

TEST_F(Editors, APointMovesOnlyIntoItsOwnTrianglesOrOutside)
{
    use("modify-triangle", {left(0, 0), left(0.7, 0.6), middle, left(0, 0), left(-0.1, -0.2)});
    EXPECT_EQ(geom[0], Vec3());
    use("modify-triangle",
        {left(0, 0), left(-0.1, -0.2), middle, left(0.4, 0.4), left(0.45, 0.42), middle});
    EXPECT_TRUE(is_near(geom[0], {-0.1, -0.2, 0}));
    EXPECT_TRUE(is_near(geom[4], {0.45, 0.42, 0}));
    EXPECT_EQ(geom.curve(0)->x[0], geom->x[0]);
}

TEST_F(Editors, CurvesFollowTheNumbersWhenAPointIsRemoved)
{
    set_restriction(geom.curve(0), BND_STRAIGHT);
    use("remove-point", {left(0.4, 0.4), middle, middle});
    EXPECT_EQ(geom->number_of_points, 8);
    EXPECT_NEAR(area(geom), 0.64, 1e-12);
    EXPECT_TRUE(is_consistent(geom));
    EXPECT_EQ(geom.curve(0)->restriction, BND_STRAIGHT);
}

TEST_F(Editors, CurvesFollowTheMethodsOfPlainTriangulations)
{
    set_restriction(geom.curve(0), BND_STRAIGHT);
    const size_t curves = active_curves_of(geom).size();
    auto expect_after = [&](const char *method, std::initializer_list<Pick> picks, int triangles) {
        EXPECT_EQ(use(method, picks), "") << method;
        EXPECT_EQ(geom->number_of_elements, triangles) << method;
        EXPECT_TRUE(is_consistent(geom)) << method;
        EXPECT_EQ(active_curves_of(geom).size(), curves) << method;
        EXPECT_EQ(geom.curve(0)->restriction, BND_STRAIGHT) << method;
    };
    expect_after("swap-pick", {left(0.21, 0.18), left(0.61, 0.18)}, 8);
    expect_after("refine-center-triangle", {left(0.2, 0.05), left(0.2, 0.75), middle}, 12);
    expect_after("refine4-send", {}, 48);
    expect_after("swap-edges-send", {}, 48);
    EXPECT_NEAR(area(geom), 0.64, 1e-12);
}

TEST_F(Editors, ColoursStayWithTheirPointsAndTriangles)
{
    geom->color_vertex = vec3_alloc(geom->max_number_of_points);
    for (int i = 0; i < 9; i++) geom[i].copy_to(geom->color_vertex[i]);
    // Each of the four cells has its own.
    auto color_of = [&](int e) {
        Vec3 centre;
        for (int corner : geom->vertex[e]) centre += geom[corner] / 3;
        return Vec3(centre[0] > 0.4, centre[1] > 0.4, 0.5);
    };
    geom->color_patch = vec3_alloc(geom->max_number_of_elements);
    for (int e = 0; e < 8; e++) color_of(e).copy_to(geom->color_patch[e]);
    auto expect_after = [&](const char *method, std::initializer_list<Pick> picks, int points) {
        use(method, picks);
        ASSERT_EQ(geom->number_of_points, points) << method;
        for (int i = 0; i < points; i++)
            EXPECT_TRUE(is_near(geom->color_vertex[i], geom[i])) << method << " " << i;
        for (int e = 0; e < geom->number_of_elements; e++)
            EXPECT_EQ(Vec3(geom->color_patch[e]), color_of(e)) << method << " " << e;
    };
    expect_after("refine-center-triangle", {left(0.2, 0.05), middle}, 10);
    expect_after("refine4-send", {}, 29);
    expect_after("remove-point", {left(0.2, 0.2), middle}, 28);
    expect_after("erase-triangle", {left(0.78, 0.79), middle}, 27);
}

TEST(Editing, ALineEndsAtAHole)
{
    const Geom sheet = patch(5, 5);
    add_line(sheet, {10, 11, 12, 13, 14});
    for (int e = sheet->number_of_elements; e--;)
        if (corner_with(sheet->vertex[e], 12) >= 0) g_triang2d_delete_triangle(mesh_of(sheet), e);
    ASSERT_TRUE(send(sheet, "sort-points-send"));
    EXPECT_EQ(sheet->number_of_points, 24);
    EXPECT_EQ(lines_of(sheet).size(), 2u);
    EXPECT_TRUE(has_whole_lines(sheet));
}

TEST(Editing, ARingKeepsToItsCircleBesideAHole)
{
    const Geom tube = cylinder(24, 4);
    ASSERT_EQ(g_triang2d_delete_triangle(mesh_of(tube), tube.curve(0)->neighbour[5]), 1);
    int arcs = 0;
    for (const BND_CURVE *curve : active_curves_of(tube)) arcs += curve->restriction == BND_CIRCLE;
    EXPECT_GT(arcs, 0);
    EXPECT_TRUE(is_consistent(tube));
}

TEST(Quartering, CarriesTheValuesAtThePointsAlong)
{
    const Geom geom = patch(3, 3);
    auto height = [&](int i) { return geom->x[i] + 2 * geom->y[i]; };
    geom->f = fe2d_function;
    geom->dimension_of_value = 1;
    geom->data = g_mem_alloc(geom->size_of_data = 9 * sizeof(double));
    auto value = [&](int i) -> double & { return static_cast<double *>(geom->data)[i]; };
    for (int i = 0; i < 9; i++) value(i) = height(i);
    ASSERT_TRUE(send(geom, "refine4-send"));
    ASSERT_GE(geom->size_of_data, int(25 * sizeof(double)));
    for (int i = 0; i < 25; i++) EXPECT_NEAR(value(i), height(i), 1e-12) << i;
}

TEST_F(Editors, PickedTrianglesAreRefinedAndCoarsenedAgain)
{
    use("refine-pick-disp", {left(-0.5, 0), middle, left(0.2, 0.05)});
    EXPECT_EQ(geom->number_of_elements, 10);
    use("coarsen-pick-disp", {left(0.2, 0.05)});
    EXPECT_EQ(geom->number_of_elements, 8);
    EXPECT_TRUE(is_consistent(geom));
}
