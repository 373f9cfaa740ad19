// Isolines, colours, arrows and graphs of finite-element functions on triangles.
#include "meshdisp/display_desk.hh"
#include "scratch_directory.hh"
#include "triang/geometry.hh"
#include "zolpa/colorbar.h"
#include "zolpa/fe.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

extern "C" void *fe2d_isoline_disp();

namespace
{

using Field = Vec3 (*)(double x, double y);
Field field;

void evaluate(FE2D *fe, int e, const double *coord, double *values)
{
    double x = 0, y = 0;
    for (int point : fe->vertex[e]) {
        x += *coord * fe->x[point];
        y += *coord++ * fe->y[point];
    }
    std::copy_n(field(x, y).v, fe->dimension_of_value, values);
}

// On the unit square, without z.
FE2D *make_function(int cells, Field values, int dimension = 1, int order = 1)
{
    FE2D *fe = send(Fe2d, "new-instance", "u");
    send(*Surface2d(make_sheet(cells)), "softcopy", fe);
    g_mem_free(std::exchange(fe->z, nullptr), fe->max_number_of_points * sizeof(double));
    fe->dimension_of_value = dimension;
    fe->polynomial_order = order;
    fe->f = evaluate;
    field = values;
    return fe;
}

Vec3 paraboloid(double x, double y)
{
    return {x * x + y * y, 0, 0};
}

class Fe2dDisplays : public DisplayDesk
{
protected:
    Fe2dDisplays()
    {
        send(bar, "setup", CB_MIN_MAX, 0.0, 2.0, CB_LINE_DISTANCE, 0.2, CB_LINE_START, 0.0, CB_END);
    }
    COLORBAR *bar = send(Colorbar, "get-stdcolorbar", fe2d_isoline_disp, "bar");
};

TEST_F(Fe2dDisplays, RefinedIsolinesOfAQuadraticAreArcsOfCircles)
{
    const Owned<FE2D> fe = make_function(2, paraboloid, 1, 2);
    draw(fe, "isoline-disp");
    set_control("refinement-degree", 5);
    double arcs = 0;
    for (double level : {0.4, 0.8, 1.2, 1.6})
        arcs += sqrt(level) * (M_PI / 2 - (level > 1 ? 2 * acos(1 / sqrt(level)) : 0));
    for (const char *method : {"isoline-disp", "isoline-select-disp"}) {
        draw(fe, method, G_GRID);
        EXPECT_NEAR(picture().length(), 4 + arcs, 1e-3) << method;
        for (int mode : {G_PATCH, G_TEXTURE}) {
            draw(fe, method, mode);
            EXPECT_EQ(picture().patches.size(), 8u << 10);
            EXPECT_NEAR(picture().area(), 1, 1e-12);
            EXPECT_EQ(picture().inward_normals(), 0);
            // On both sides of the sheet.
            EXPECT_NEAR(picture().length(), strstr(method, "select") ? 2 * arcs : 0, 1e-3);
        }
    }
    set_control("height (z-value)", 0.5);
    draw(fe, "isoline-disp");
    for (const Patch &patch : picture().patches)
        for (const Vertex &vertex : patch.vertices) {
            const double value = paraboloid(vertex.position[0], vertex.position[1])[0];
            Vec3 color;
            g_get_color_for_value(bar, value, color);
            ASSERT_NEAR(vertex.position[2], value / 2, 1e-12);
            ASSERT_NEAR(length(vertex.color - color), 0, 1e-9);
        }
    fe->polynomial_order = 1;
    draw(fe, "isoline-disp");
    EXPECT_FALSE(control_named("refinement-degree"));
}

TEST_F(Fe2dDisplays, IsolinesInSpecialCases)
{
    struct {
        const char *what;
        Field field;
        int order;
        double length; // without the boundary
    } const cases[] = {
        {"a level on the lowest edge", [](double x, double) { return Vec3(0.3 * x, 0, 0); }, 1, 1},
        {"too many lines", [](double x, double) { return Vec3(100 * x, 0, 0); }, 1, 0},
        {"no numbers", [](double, double) { return Vec3(NAN, 0, 0); }, 1, 0},
        {"constant pieces", [](double, double) { return Vec3(); }, 0, 1.8 * (2 + sqrt(2))}};
    for (const auto &[what, field, order, length] : cases) {
        const Owned<FE2D> fe = make_function(1, field, 1, order);
        EXPECT_TRUE(draw(fe, "isoline-disp", G_GRID));
        EXPECT_NEAR(picture().length(), 4 + length, 1e-12) << what;
    }
    const Owned<FE2D> fe = make_function(1, paraboloid, 1, 0);
    EXPECT_EQ(reported([&] { send(*fe, "isoline", 1, nullptr, 0.1, bar); }),
              "You can't use the method isoline-select if polynomial order < 1");
}

TEST_F(Fe2dDisplays, SmallSheetsAndSmallValuesHaveIsolines)
{
    constexpr double size = 0.002, unit = 1e-4;
    const Owned<FE2D> fe = make_function(3, [](double x, double) { return Vec3(unit * x, 0, 0); });
    fe->z = static_cast<double *>(g_mem_alloc(fe->max_number_of_points * sizeof(double)));
    for (int i = 0; i < fe->number_of_points; i++) { // it stands upright
        fe->z[i] = size * fe->y[i];
        fe->y[i] = 0;
        fe->x[i] *= size;
    }
    send(bar, "setup", CB_MIN_MAX, 0.0, unit * size, CB_LINE_DISTANCE, 0.2, CB_LINE_START, 0.5,
         CB_END);
    draw(fe, "isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length() / size, 4 + 5, 1e-9);
    draw(fe, "isoline-select-disp");
    EXPECT_NEAR(picture().area() / (size * size), 1, 1e-9);
    EXPECT_NEAR(picture().length() / size, 2 * 5, 1e-9);
    EXPECT_NEAR(picture().highest()[1] / size, 0.001, 1e-9);
    EXPECT_NEAR(picture().lowest()[1] / size, -0.001, 1e-9);
}

TEST_F(Fe2dDisplays, ArrowsStandOnTheGridAndPointAlongTheField)
{
    const Field turning = [](double x, double y) { return Vec3(-y, x + 1, x); };
    const Owned<FE2D> fe = make_function(3, turning, 2);
    draw(fe, "vect-disp");
    set_control("mesh width", 0.25);
    for (int dimension : {2, 3}) {
        fe->dimension_of_value = dimension;
        draw(fe, "vect-disp");
        EXPECT_EQ(!control_named("change vector-color"), dimension == 3);
        std::set<std::pair<double, double>> feet;
        std::set<long> colors;
        for (size_t i = 18; i < picture().patches.size(); i += 2) {
            const auto &shaft = picture().patches[i].vertices;
            const Vec3 foot = (shaft[0].position + shaft[3].position) / 2;
            const Vec3 tip = picture().patches[i + 1].vertices[0].position;
            EXPECT_NEAR(length(tip - foot - 0.05 * Vec3(-foot[1], foot[0] + 1, 0)), 0, 1e-12);
            EXPECT_NEAR(foot[2], 0.01, 1e-12);
            feet.insert({round(foot[0] * 1e6), round(foot[1] * 1e6)});
            colors.insert(lround(1000 * dot(shaft[0].color, {1, 3, 7})));
        }
        EXPECT_EQ(feet.size(), 25u);
        EXPECT_EQ(colors.size(), dimension == 3 ? 5u : 1u);
    }
    set_control("mesh width", 1e-8);
    draw(fe, "vect-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 4, 1e-12);
}

TEST_F(Fe2dDisplays, TheGraphHasTheHeightsAndNormalsOfTheFunction)
{
    const Owned<FE2D> fe = make_function(
        2, [](double x, double) { return Vec3(0.6 * x, 0.8 * x, 0); }, 2);
    draw(fe, "graph-disp");
    EXPECT_NEAR(picture().area(), sqrt(2), 1e-12);
    for (const Patch &patch : picture().patches)
        for (const Vertex &vertex : patch.vertices)
            EXPECT_NEAR(length(vertex.normal - unit({-1, 0, 1})), 0, 1e-12);
    set_control("height of graph", 0);
    draw(fe, "graph-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 4 * (2 + sqrt(2)), 1e-12);
}

TEST_F(Fe2dDisplays, ALevelIsShownAndFixedAtAnyScale)
{
    for (double size : {1e-6, 1.0, 1e6}) {
        const Owned<FE2D> fe = make_function(4, [](double x, double) { return Vec3(x, 0, 0); });
        for (int i = 0; i < fe->number_of_points; i++) fe->x[i] *= size, fe->y[i] *= size;
        draw(fe, "level-disp");
        for (double level : {0.3, 0.5}) {                      // the second runs along edges
            const double area = level * sqrt(2) * size * size; // of the graph
            set_control("level", level * size);
            draw(fe, "level-disp");
            EXPECT_NEAR(picture().area() / area, 1, 1e-3) << size;
            const Surface2d above = send(*fe, "fix-super-level", nullptr, (1 - level) * size);
            EXPECT_NEAR(measure(above) / area, 1, 1e-3) << size;
        }
    }
}

TEST_F(Fe2dDisplays, ALineGraphIsDrawnWrittenAndKept)
{
    const ScratchDirectory directory;
    const Owned<SCENE> scene = send(Scene, "new-instance", "abcdefgh");
    FE2D *fe = make_function(1, [](double x, double y) { return Vec3(x + y, 0, 0); });
    scene->object = reinterpret_cast<INSTANCE *>(fe);
    draw(fe, "line-graph-disp");
    EXPECT_EQ(picture().lowest(), Vec3(0, 0.5, 0.5));
    EXPECT_EQ(picture().highest(), Vec3(1, 0.5, 1.5));

    set_control("mean y-coordinate + ruler", 0.7);
    for (int i = 0; i < 4; i++) fe->x[i] += 2; // the line follows the mesh
    send(fe, "set-name", "../u");
    for (int i = 0; i < 2; i++) send(fe, "line-graph-out-send");
    const std::string set = "2.000000 3.000000 \n2.250000 3.250000 \n2.500000 3.500000 \n"
                            "2.750000 3.750000 \n3.000000 4.000000 \n\n\n";
    EXPECT_EQ((std::stringstream() << std::ifstream(".._u.lgr").rdbuf()).str(), set + set);

    send(*scene, "fix-line-graph-send");
    ASSERT_TRUE(scene->next_scene);
    EXPECT_STREQ(scene->next_scene->name, "abcdef_LGR");
    const auto *polygon = reinterpret_cast<TRIANG1D *>(scene->next_scene->object);
    ASSERT_EQ(polygon->number_of_points, 5);
    EXPECT_EQ(Vec3(polygon->x[4], polygon->y[4], polygon->z[4]), Vec3(3, 1, 4));
}

// The middle third of the sheet is missing.
TEST_F(Fe2dDisplays, ALineGraphEndsAtAHoleAndBeginsBehindIt)
{
    FE2D *fe = make_function(3, [](double x, double) { return Vec3(x, 0, 0); });
    int kept = 0;
    for (int e = 0; e < fe->number_of_elements; e++) {
        double x = 0;
        for (int point : fe->vertex[e]) x += fe->x[point] / 3;
        if (x < 0.34 || x > 0.66) std::copy_n(fe->vertex[e], 3, fe->vertex[kept++]);
    }
    fe->number_of_elements = kept;
    draw(fe, "line-graph-disp");
    EXPECT_LT(picture().length(), 1); // of 1.41
    EXPECT_EQ(picture().highest()[0], 1);
    send(fe, "delete");
}

} // namespace
