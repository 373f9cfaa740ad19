// Graphs, arrows, particles and inspectors of 2d call-back meshes, and the displays of hp meshes
// and of curved elements.
#include <numbers>
#include <set>

#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/colorbar.h"
#include "zolpa/meshdisp.h"

using namespace zl;
using namespace zl::test;

extern "C" void *genmesh2d_geometry_graph_disp(), *mesh2d_geometry_graph_disp();
extern "C" void *hpmesh2d_isoline_disp(), *hpmesh2d_pdegfine_disp(), *mesh2d_vect_disp();

namespace
{

COLORBAR *bar_of(void *(*display)())
{
    return send(Colorbar, "get-stdcolorbar", display, "bar");
}

Vec3 color_in(const COLORBAR *bar, double value)
{
    Vec3 color;
    g_get_color_for_value(bar, value, color);
    return color;
}

double r2(const double *p)
{
    return p[0] * p[0] + p[1] * p[1];
}

class Displays2d : public DisplayDesk
{
protected:
    static void SetUpTestSuite()
    {
        send(Mesh2d, "add-method", "curved-disp", mesh2d_display);
        send(Mesh2d, "add-method", "own-shrink-disp", mesh2d_shrink_disp);
        send(Mesh2d, "add-method", "curved-isoline-disp", mesh2d_isoline_disp);
        send(Mesh2d, "add-method", "curved-select-disp", mesh2d_isoline_select_disp);
        send(Mesh2d, "add-method", "isoline", mesh2d_isoline);
    }

    void press(const char *button)
    {
        ASSERT_TRUE(control_named(button)) << button;
        send(control_named(button), "perform-action");
    }
};

TEST_F(Displays2d, EveryDisplayCopesWithOddMeshesAndValues)
{
    const std::vector<const char *> general = {
        "display",   "shrink-disp",   "isoline-disp", "isoline-select-disp", "function-graph-disp",
        "vect-disp", "multidim-disp", "inspect-disp", "geometry-graph-disp"};
    const std::pair<MeshOptions, std::vector<const char *>> meshes[] = {
        {{.shape = mixed_2d},
         {"curved-disp", "own-shrink-disp", "curved-isoline-disp", "curved-select-disp"}},
        {{.cells = 0, .levels = 1}, {"debug-disp"}},
        {{.shape = mixed_2d, .levels = 2, .hp = true}, {"pdegfine-disp", "debug-disp"}}};
    for (auto [options, methods] : meshes)
        for (double value : {0.0, 1e300, double(NAN)}) {
            ReferenceMesh square(options);
            square.add_function("odd", 40,
                                [=](auto, double, double *v) { std::fill_n(v, 40, value); });
            methods.insert(methods.end(), general.begin(), general.end());
            for (const char *method : methods)
                for (int mode : {G_GRID, G_PATCH, G_TEXTURE})
                    EXPECT_TRUE(draw(square.mesh, method, mode)) << method;
            EXPECT_EQ(square.outstanding(), 0);
            EXPECT_EQ(square.mesh->level_of_interest, options.levels);
        }
}

// ---- graphs

TEST_F(Displays2d, TheGraphOfALinearFunctionIsAPlane)
{
    for (const MeshOptions &options :
         {MeshOptions{.shape = mixed_2d}, {.levels = 2}, {.hp = true}}) {
        ReferenceMesh square(options);
        square.add_scalar("u", [](const double *p) { return p[0] - p[1]; });
        draw(square.mesh, "function-graph-disp");
        set_control("graph-height", 2);
        draw(square.mesh, "function-graph-disp");
        EXPECT_NEAR(picture().area(), 3, 1e-12);
        EXPECT_EQ(picture().lowest()[2], -2);
        EXPECT_EQ(picture().inward_normals(), 0);
    }
}

// Estimates say that one large element is good enough for a constant.
TEST_F(Displays2d, ADiscIsRoundWhateverTheFunction)
{
    ReferenceMesh disc(
        {.shape = quadrilaterals, .cells = 1, .levels = 4, .low = -1, .bend = make_round});
    const auto constant = [](const double *, double, double *value) { value[0] = value[1] = 0.5; };
    disc.add_function("constant", 2, constant, {.curvature = 0})->threshold = 1;
    for (const char *method : {"rgb-disp", "function-graph-disp"}) {
        draw(disc.mesh, method);
        EXPECT_NEAR(picture().area(), std::numbers::pi, 0.01) << method;
    }
}

TEST_F(Displays2d, TheGeometryGraphShowsHeights)
{
    for (int levels : {0, 1}) {
        ReferenceMesh slope({.levels = levels, .height = [](double x, double) { return x; }});
        COLORBAR *bar = bar_of(levels ? genmesh2d_geometry_graph_disp : mesh2d_geometry_graph_disp);
        bar->line_distance = 0.3;
        draw(slope.mesh, "geometry-graph-disp", G_GRID);
        EXPECT_NEAR(picture().length(), 3, 1e-12);
        EXPECT_NEAR(picture().highest()[2], 0.9, 1e-12);

        set_control("Project to x-y-Plane", 1);
        draw(slope.mesh, "geometry-graph-disp");
        EXPECT_NEAR(picture().area(), 1, 1e-12);
        const Vertex &vertex = picture().patches.back().vertices[0];
        EXPECT_LT(length(vertex.color - color_in(bar, vertex.position[0])), 1e-12);
        EXPECT_STREQ(reinterpret_cast<INTERACTIVE *>(control_named("Project to x-y-Plane"))->label,
                     "Isolines on Geometry");
    }
}

// ---- arrows

TEST_F(Displays2d, ArrowsStandOnTheGridAndPointAlongTheField)
{
    struct {
        int levels;
        std::vector<std::pair<const char *, double>> controls;
        double factor; // 0: the arrows have the length 0.1
    } const cases[] = {{0, {{"mesh width", log(0.25)}, {"vect length", log(2)}}, 2},
                       {1, {{"mesh-width", 0.25}, {"length", -0.5}}, -0.5},
                       {1, {{"length", 1}, {"max length", 0.4}}, 0}};
    for (const auto &[levels, controls, factor] : cases) {
        ReferenceMesh square({.shape = mixed_2d, .cells = 3, .levels = levels});
        auto field = [](const double *p) { return Vec3(1 + p[1], -p[0], 0); };
        square.add_function("v", 2,
                            [=](auto p, double, double *v) { std::copy_n(field(p).v, 2, v); });
        draw(square.mesh, "vect-disp");
        for (const auto &[name, value] : controls) set_control(name, value);
        draw(square.mesh, "vect-disp", G_GRID);

        double boundary = 0;
        std::set<std::pair<long, long>> feet;
        for (auto line = picture().lines.begin(); line < picture().lines.end(); ++line) {
            const Vec3 foot = line->from;
            if (foot[2] == 0) {
                boundary += line->length();
                continue;
            }
            const Vec3 wanted = factor ? factor * field(foot) : 0.1 * unit(field(foot));
            EXPECT_LT(length(line->to - foot - wanted), 1e-9);
            feet.insert({lround(foot[0] * 1e6), lround(foot[1] * 1e6)});
            line += 3; // its head
        }
        EXPECT_NEAR(boundary, 4, 1e-12);
        EXPECT_EQ(feet.size(), 25u);
    }
}

TEST_F(Displays2d, ArrowsOfAFlatMeshHaveTheColoursOfTheBarBesideThem)
{
    ReferenceMesh square({.shape = mixed_2d});
    square.add_function("v", 3, [](auto, double, double *v) { Vec3(1, 0, 0.25).copy_to(v); });
    draw(square.mesh, "vect-disp"); // makes the bar
    COLORBAR *bar = bar_of(mesh2d_vect_disp);
    Vec3(0, 1, 0).copy_to(bar->min_color);
    draw(square.mesh, "vect-disp");
    EXPECT_LT(length(picture().patches.back().vertices[0].color - color_in(bar, 0.25)), 1e-9);
}

TEST_F(Displays2d, AScalarFunctionHasNoArrowsButAGraph)
{
    for (int levels : {0, 1}) {
        ReferenceMesh square({.shape = mixed_2d, .levels = levels});
        square.add_scalar("x", [](const double *p) { return p[0]; });
        EXPECT_NE(printed(2, [&] { draw(square.mesh, "vect-disp"); }).find("ZOLPA WARNING: "),
                  std::string::npos);
        EXPECT_NEAR(picture().area(), sqrt(2), 1e-9) << levels;
    }
}

// ---- particles

TEST_F(Displays2d, ParticlesFollowTheDensityAndTheShares)
{
    ReferenceMesh square({.shape = mixed_2d, .cells = 5, .levels = 1});
    square.add_function("mix", 3, [](auto, double, double *v) { Vec3(3, 0, -1).copy_to(v); });
    draw(square.mesh, "multidim-disp");
    ASSERT_EQ(picture().texts.size(), 6u);
    const Vec3 first_color = picture().texts[0].color, second_color = picture().texts[2].color;
    set_control("particle density", 2000.5);
    set_control("legend on/off", 0);
    draw(square.mesh, "multidim-disp");
    const std::vector<Patch> discs = picture().patches;
    ASSERT_EQ(discs.size(), 2000u);
    auto share = [&](const Vec3 &color) {
        auto has_it = [&](const Patch &disc) { return disc.vertices[0].color == color; };
        return double(std::ranges::count_if(discs, has_it)) / 2000;
    };
    EXPECT_NEAR(share(first_color), 0.75, 0.05);
    EXPECT_EQ(share(second_color), 0);
    draw(square.mesh, "multidim-disp");
    EXPECT_EQ(picture().patches[1234].vertices[0].position, discs[1234].vertices[0].position);

    picture().interrupted = true;
    g_user_break_last_time = g_time - 1;
    EXPECT_FALSE(draw(square.mesh, "multidim-disp"));
}

TEST_F(Displays2d, ParticleColorsComeBackFromTheirFileOrStayAsTheyAre)
{
    const ScratchDirectory directory;
    ReferenceMesh square;
    square.add_function("mix", 3, [](auto, double, double *v) { std::fill_n(v, 3, 1); });
    auto legend = [&] {
        draw(square.mesh, "multidim-disp");
        return std::pair(picture().texts.at(1).text, picture().texts.at(1).color);
    };
    const auto saved = legend();
    press("save");
    auto *name = reinterpret_cast<INPUT *>(control_named("color name"));
    strcpy(static_cast<char *>(name->vhdl->value), "salt");
    reinterpret_cast<COLOR_SEL *>(control_named("color sel"))->variable[2] = 0.875;
    const auto edited = legend();
    EXPECT_EQ(edited.first, "salt");

    std::filesystem::copy_file("color_descr.md", "whole");
    std::filesystem::resize_file("color_descr.md", std::filesystem::file_size("whole") - 6);
    press("read");
    EXPECT_EQ(legend(), edited);
    std::filesystem::rename("whole", "color_descr.md");
    press("read");
    EXPECT_EQ(legend(), saved);
}

TEST_F(Displays2d, ALayerStaysOpenAsLongAsItsDisplayIsShown)
{
    ReferenceMesh square;
    draw(square.mesh, "multidim-disp");
    const std::string closed = order();
    press("HSI Color Scale");
    for (int frame = 0; frame < 2; frame++) draw(square.mesh, "multidim-disp");
    EXPECT_EQ(order(), closed + " HSI Color Scale");
    draw(square.mesh, "display");
    EXPECT_EQ(order(), closed);
}

// ---- hp meshes

// Degree 3 is needed in the elements, and degree 1 along edge 0.
void add_estimates(GENMESH_FDATA *function)
{
    auto *hp = reinterpret_cast<F_HPDATA2D *>(function);
    hp->threshold = 1;
    hp->hp_data = [](HELEMENT2D *, double *values, void *) {
        std::ranges::copy(std::array{0.0, 5.0, 3.0, 0.5}, values);
        return 1;
    };
    hp->get_edge_estimate = [](HELEMENT2D *, int edge, double *values, void *) {
        std::fill_n(values, 10, edge ? 5 : 0);
        return 1;
    };
}

TEST_F(Displays2d, SubsamplingFollowsTheFunctionExceptAlongLinearEdges)
{
    ReferenceMesh square({.shape = quadrilaterals, .cells = 1, .levels = 1, .hp = true});
    add_estimates(square.add_scalar("r2", r2, {.degree = 2}));
    draw(square.mesh, "function-graph-disp");
    set_control("subsampling-level", 2);
    draw(square.mesh, "function-graph-disp");
    EXPECT_EQ(picture().patches.size(), 4 * 2 * 16u);
    for (const Patch &patch : picture().patches)
        for (const auto &[p, normal, color, opacity, coord] : patch.vertices) {
            const double chord = (p[0] < 0.5 ? 0.5 * p[0] : 1.5 * p[0] - 0.5) + p[1] * p[1];
            if (p[1] != 0.5) {
                ASSERT_NEAR(p[2], p[1] == 0 ? chord : r2(p), 1e-12);
            }
            ASSERT_GT(normal[2], 0);
        }
    square.mesh->level_of_interest = 0;
    draw(square.mesh, "function-graph-disp");
    EXPECT_EQ(picture().patches.size(), 1u) << "only leaves are subsampled";
}

TEST_F(Displays2d, SubsampledIsolinesAreCircles)
{
    ReferenceMesh square({.shape = mixed_2d, .low = -1, .hp = true});
    square.add_scalar("r2", [](auto p) { return std::min(r2(p), 0.95); }, {.degree = 2});
    bar_of(hpmesh2d_isoline_disp)->line_distance = 0.4;
    draw(square.mesh, "isoline-disp");
    set_control("subsampling level", 6);
    draw(square.mesh, "isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 2 * M_PI * (sqrt(0.4) + sqrt(0.8)), 2e-3);
}

TEST_F(Displays2d, DegreesAreThoseThatTheEstimatesCallFor)
{
    ReferenceMesh square({.cells = 1, .levels = 1, .hp = true});
    add_estimates(square.add_scalar("r2", r2, {.degree = 4}));
    square.mesh->level_of_interest = 0;
    COLORBAR *bar = bar_of(hpmesh2d_pdegfine_disp);
    send(bar, "setup", CB_MIN_MAX, 1.0, 4.0, CB_END);
    draw(square.mesh, "pdegfine-disp");
    for (int cap : {2, 4}) {
        set_control("p-deg", cap);
        draw(square.mesh, "pdegfine-disp");
        ASSERT_EQ(picture().patches.size(), 8u);
        EXPECT_NEAR(picture().area(), 0.7 * 0.7, 1e-12);
        EXPECT_NEAR(picture().length(), 0.9 * 4 * (2 + sqrt(2)), 1e-12);
        EXPECT_LT(length(picture().patches[0].vertices[0].color - color_in(bar, std::min(cap, 3))),
                  1e-12);
        EXPECT_LT(length(picture().lines[0].color - color_in(bar, 1)), 1e-12);
        EXPECT_LT(length(picture().lines[1].color - color_in(bar, cap)), 1e-12);
    }
}

// ---- curved elements

// Shears the unit square, as one cell, to y + x (1 - x).
void bend(ReferenceMesh &square, int degree)
{
    static void (*straight)(HELEMENT2D *, double *, double *);
    HELEMENT2D *element = square.mesh2d()->first_macro(square.mesh2d(), FILL_ALL);
    straight = element->descr->coord_to_world;
    element->descr->parametric_degree = degree;
    element->descr->coord_to_world = [](HELEMENT2D *element, double *coord, double *world) {
        straight(element, coord, world);
        world[1] += world[0] * (1 - world[0]);
    };
    square.mesh2d()->free_element(element);
}

TEST_F(Displays2d, CurvedElementsAreRefinedByTheirDegree)
{
    struct {
        Shape shape;
        int degree;
        size_t patches, lines;
    } const cases[] = {{triangles, 1, 2, 6},
                       {triangles, 3, 32, 24},
                       {triangles, 9, 2048, 60},
                       {quadrilaterals, 2, 16, 12}};
    for (const auto &[shape, degree, patches, lines] : cases) {
        ReferenceMesh square({.shape = shape, .cells = 1});
        bend(square, degree);
        for (const char *method : {"curved-disp", "curved-isoline-disp"}) {
            draw(square.mesh, method);
            EXPECT_EQ(picture().patches.size(), patches) << method << degree;
            EXPECT_NEAR(picture().area(), 1, 1e-12);
            EXPECT_EQ(picture().highest()[1], degree > 1 ? 1.25 : 1);
        }
        draw(square.mesh, "curved-disp", G_GRID);
        EXPECT_EQ(picture().lines.size(), lines);
    }
}

TEST_F(Displays2d, IsolinesOfAFlatMeshFollowTheDegreeAndKeepToTheBarAndTheSurface)
{
    ReferenceMesh square(
        {.shape = mixed_2d, .low = -1, .height = [](double, double) { return 2; }});
    square.add_scalar("r2", r2, {.degree = 6});
    send(bar_of(mesh2d_isoline_disp), "setup", CB_MIN_MAX, 0.1, 0.9, CB_LINE_DISTANCE, 0.4, CB_END);
    draw(square.mesh, "curved-isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 8 + 2 * M_PI * (sqrt(0.4) + sqrt(0.8)), 0.01);
    draw(square.mesh, "curved-isoline-disp", G_TEXTURE);
    EXPECT_EQ(picture().lowest()[2], 2);

    COLORBAR *bar = bar_of(mesh2d_isoline_select_disp);
    g_colorbar_value_alloc(bar, 1);
    bar->values[0] = 0.49;
    draw(square.mesh, "curved-select-disp");
    EXPECT_NEAR(picture().length(), 2 * 2 * M_PI * 0.7, 0.01); // on both sides
    EXPECT_EQ(picture().lines.at(0).color, Vec3(1, 1, 1));

    square.add_scalar("steps", r2, {.degree = 0});
    draw(square.mesh, "curved-isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 8 + 0.9 * (2 * 4 + 4 * (2 + sqrt(2))), 1e-12);
}

TEST_F(Displays2d, APlateauHasAnIsolineOnlyRoundItself)
{
    ReferenceMesh square({.cells = 4});
    square.add_scalar("ramp", [](const double *p) { return std::max(p[0] - 0.5, 0.0); });
    send(bar_of(mesh2d_isoline_disp), "setup", CB_MIN_MAX, 0.0, 1.0, CB_LINE_DISTANCE, 0.9, CB_END);
    draw(square.mesh, "curved-isoline-disp", G_GRID);
    EXPECT_NEAR(picture().length(), 4 + 1, 1e-12); // with the boundary of the mesh
}

// ---- inspectors

TEST_F(Displays2d, TheInspectorStepsThroughWhicheverMeshIsShown)
{
    draw(ReferenceMesh().mesh, "inspect-disp");
    ReferenceMesh square({.shape = quadrilaterals, .cells = 1, .levels = 1});
    square.add_scalar("r2", r2);
    set_control("show mesh", 0);
    set_control("show function values", 1);
    set_control("show indeces", 1); // in the same text
    struct {
        const char *button;
        int times;
        double size; // of the element that is selected then
        const char *report;
    } const steps[] = {{"first macro", 1, 1, "Funktionswert am Knoten 2: 2.000000 \n"},
                       {"next macro", 3, 1, ""},
                       {"first child", 2, 0.5, "Knoten 2: 0.500000"},
                       {"next child", 3, 0.5, ""},
                       {"next child", 1, 1, "genmesh-inspect: next-child returned NULL.\n"}};
    draw(square.mesh, "inspect-disp");
    for (const auto &[button, times, size, report] : steps) {
        for (int i = 0; i < times; i++) press(button);
        EXPECT_NE(printed(2, [&] { draw(square.mesh, "inspect-disp"); }).find(report),
                  std::string::npos);
        EXPECT_NEAR(picture().area(), pow(size * (0.9 - 0.1 / 3), 2), 1e-12) << button;
        EXPECT_NEAR(picture().lowest()[2], 0.05, 1e-12);
        EXPECT_EQ(picture().texts.size(), 4u);
        EXPECT_EQ(square.outstanding(), 0);
    }
}

TEST_F(Displays2d, TheHierarchyDisplayVisitsEveryLeafAndBeginsAgain)
{
    ReferenceMesh square({.cells = 1, .levels = 2, .refined = [](const double *centre, int level) {
                              return level == 0 || centre[0] < 0.5;
                          }});
    draw(square.mesh, "display");
    const size_t leaves = picture().patches.size();
    draw(square.mesh, "debug-disp");
    set_control("show mesh", 0);
    std::vector<std::array<double, 6>> visited;
    control.later([&] { control.click("Ok"); });
    for (size_t i = 0; i <= leaves; i++) {
        press(i ? "next element" : "first element");
        draw(square.mesh, "debug-disp", G_GRID);
        const int level = square.mesh->level_of_interest;
        ASSERT_EQ(picture().lines.size(), 3u * (level + 1));
        EXPECT_NEAR(picture().highest()[2], 0.01 + 0.1 * level, 1e-12);
        visited.emplace_back();
        for (int k = 0; k < 6; k++) visited[i][k] = picture().lines[3 * level + k / 2].to[k % 2];
        EXPECT_EQ(control.steps.size(), i < leaves);
    }
    EXPECT_EQ(std::set(visited.begin(), visited.end()).size(), leaves);
    EXPECT_EQ(visited.back(), visited.front());
    EXPECT_EQ(square.outstanding(), 0);
}

} // namespace
