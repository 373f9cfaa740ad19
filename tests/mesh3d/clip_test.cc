// Sections of 3d meshes with planes and balls, and what the displays show on them.
#include <numbers>
#include <set>

#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "zolpa/colorbar.h"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"
#include "zolpa/mesh3d/clip.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;
using std::numbers::pi;

extern "C" void *genmesh3d_clip_isoline_disp(), *genmesh3d_clip_isoline_select_disp(),
    *genmesh3d_clip_isoline_multi_disp();

namespace
{

class Clip : public DisplayDesk
{
protected:
    Clip() { set_plane({0, 0, 1}, 0.3); }

    static void set_plane(Vec3 normal, double distance)
    {
        normal.copy_to(g_mplane_parm);
        g_mplane_parm[3] = distance;
    }

    static COLORBAR *plain_bar(void *(*display)(), double line_distance)
    {
        COLORBAR *bar =
            send(Colorbar, "get-stdcolorbar", reinterpret_cast<void *>(display), "test");
        bar->min = bar->line_start = 0;
        bar->max = 1;
        bar->line_distance = line_distance;
        return bar;
    }

    // Of the patches that face this way.
    double area_facing(Vec3 normal)
    {
        double sum = 0;
        for (const Patch &patch : picture().patches)
            if (dot(unit(patch.area_vector()), unit(normal)) > 0.999) sum += patch.area();
        return sum;
    }

    // Of the lines that are not on the boundary of the unit cube.
    double inner_length()
    {
        double sum = 0;
        for (const auto &line : picture().lines) {
            const Vec3 middle = (line.from + line.to) / 2;
            if (std::ranges::all_of(middle.v, [](double x) { return x > 1e-9 && x < 1 - 1e-9; }))
                sum += line.length();
        }
        return sum;
    }

    void expect_only_numbers()
    {
        EXPECT_TRUE(std::isfinite(picture().area() + picture().length()));
    }
};

double x_of(const double *p)
{
    return p[0];
}

void add_field(ReferenceMesh &cube, std::function<Vec3(Vec3)> field)
{
    cube.add_function("v", 3, [=](const double *p, double, double *v) { field(p).copy_to(v); });
}

const std::vector<MeshOptions> all_kinds = {{tetrahedra, 3},   {hexahedra, 3}, {prisms, 3},
                                            {pyramids, 3},     {mixed_3d, 3},  {tetrahedra, 1, 2},
                                            {hexahedra, 1, 2}, {prisms, 2, 1}, {mixed_3d, 2, 1}};

TEST_F(Clip, PlanesCutEveryTypeOfElement)
{
    const struct {
        Vec3 normal;
        double distance, area, kept_volume;
        double size = 1;
    } planes[] = {{{1, 1, 1}, 1.5, 3 * sqrt(3) / 4, 0.5}, // the regular hexagon
                  {{0, 0, 2}, 1, 1, 0.5},                 // through vertices, in the hierarchies
                  {{-1, -1, 0}, -0.7, 0.7 * sqrt(2), 1 - 0.49 / 2},
                  {{1, 1, 1}, 1.5, 3 * sqrt(3) / 4, 0.5, 1e-6}};
    for (MeshOptions options : all_kinds)
        for (const auto &plane : planes) {
            const double size = options.high = plane.size;
            ReferenceMesh cube(options);
            cube.add_scalar("x", x_of);
            set_plane(plane.normal, plane.distance * size);
            EXPECT_TRUE(draw(cube.mesh, "clip-plane-disp"));
            EXPECT_NEAR(area_facing(plane.normal) / (size * size), plane.area, 1e-3)
                << options.shape;
            EXPECT_EQ(picture().inward_normals(), 0);
            if (options.levels) // a flat mesh closes the section with its boundary
                EXPECT_NEAR(picture().area() / (size * size), plane.area, 1e-3);
            else
                EXPECT_NEAR(picture().volume() / std::pow(size, 3), plane.kept_volume, 1e-4)
                    << options.shape;
        }
}

TEST_F(Clip, BallsAreClosedEvenInsideOneMacroElement)
{
    for (MeshOptions options : {MeshOptions{tetrahedra, 1, 5}, {hexahedra, 1, 5}, {mixed_3d, 2, 4}})
        for (double side : {1, -1}) {
            ReferenceMesh cube(options);
            cube.add_scalar("x", x_of);
            std::ranges::copy(std::array{0.47, 0.52, 0.4, side * 0.09}, mball_parm);
            EXPECT_TRUE(draw(cube.mesh, "clip-ball-disp"));
            EXPECT_NEAR(picture().area(), 4 * pi * 0.09, 0.02);
            EXPECT_NEAR(picture().volume(), side * 4 * pi * 0.027 / 3, 0.003);
            EXPECT_EQ(picture().open_edges(), 0);
            EXPECT_LT(cube.visited, cube.elements(options.levels) / 3);
        }
    EXPECT_TRUE(control_named("radius") && !control_named("distance"));
}

struct Tally {
    int polygons = 0, calls = 0;
    double worst = 0; // of the values against x * x
};

Tally tally_of(ReferenceMesh &cube)
{
    Tally tally;
    CLIPM_VALUE_FUNCTION height = [](double *p, void *data) {
        static_cast<Tally *>(data)->calls++;
        return p[2] - 0.3;
    };
    CLIPM_CALLBACK count = [](CLIPM_SECTION *at) {
        Tally &tally = *static_cast<Tally *>(at->callback_data);
        tally.polygons++;
        for (int i = 0; i < at->count; i++) {
            Vec3 world;
            at->element->descr->coord_to_world(
                at->element, at->coords + i * at->element->descr->dimension_of_coord, world);
            EXPECT_LT(length(world - Vec3(at->points[i])), 1e-12);
            if (at->values)
                tally.worst = std::max(tally.worst, std::abs(at->values[i] - world[0] * world[0]));
        }
    };
    EXPECT_EQ(send(cube.mesh, "clip", height, &tally, count, &tally), cube.mesh);
    return tally;
}

TEST_F(Clip, DescendsAndSplitsOnlyAsFarAsTheFunctionAsks)
{
    const auto square = [](const double *p) { return p[0] * p[0]; };
    ReferenceMesh cube({hexahedra, 1, 4});
    EXPECT_EQ(printed(2, [&] { tally_of(cube); }),
              "genmesh3d_clip: no f_data, skipping to prevent crash\n");
    auto *function = reinterpret_cast<F_HDATA3D *>(
        cube.add_scalar("square", square, {.degree = 2, .curvature = 1}));
    function->threshold = function->hp_max_level = 0;
    EXPECT_EQ(tally_of(cube).polygons, 256);
    EXPECT_LT(cube.visited, 8 * 100);
    EXPECT_LT(tally_of(cube).worst, 1e-12);
    function->threshold = 0.1; // reached with cells of 1/4
    EXPECT_EQ(tally_of(cube).polygons, 16);

    function->threshold = 0;
    cube.mesh->level_of_interest = 0; // that of displays
    EXPECT_EQ(tally_of(cube).polygons, 256);
    draw(cube.mesh, "clip-plane-disp");
    EXPECT_EQ(picture().patches.size(), 1u);
    cube.mesh->max_level = 1;
    function->hp_max_level = 2;
    function->hp_threshold = 0;
    EXPECT_EQ(tally_of(cube).polygons, 4 * 2 * 16);
    EXPECT_LT(tally_of(cube).worst, 1e-12);
    function->hp_max_level = 8;
    function->hp_threshold = 0.02; // a chord of length h is h * h / 4 off
    EXPECT_EQ(tally_of(cube).polygons, 4 * 2 * 4);

    ReferenceMesh flat({tetrahedra, 3});
    EXPECT_EQ(tally_of(flat).calls, 4 * 4 * 4);
}

// Also round its centre, where small elements are as round as large ones.
TEST_F(Clip, ARefinedBallIsCutWhereItIsRound)
{
    for (Shape shape : {hexahedra, tetrahedra})
        for (int cells : {1, 2}) {
            ReferenceMesh ball({.shape = shape,
                                .cells = cells,
                                .levels = 5 - cells,
                                .low = -1,
                                .bend = make_round});
            ball.add_scalar("x", x_of, {.curvature = 0})->threshold = 1; // good enough everywhere
            for (Vec3 normal : {Vec3(0, 0, 2), Vec3(-0.4, 0.5, 0.1)})
                for (double distance : {0.1, 0.6, 0.985}) { // the macro cube ends at 0.577
                    const double area = pi * (1 - distance * distance);
                    set_plane(normal, length(normal) * distance);
                    draw(ball.mesh, "clip-plane-disp");
                    EXPECT_NEAR(picture().area(), area, 0.05) << cells << ' ' << distance;
                    draw(ball.mesh, "clip-isoline-multi-disp");
                    set_control("normal_x", normal[0]);
                    set_control("normal_y", normal[1]);
                    set_control("normal_z", normal[2]);
                    set_control("clip_dist", distance);
                    draw(ball.mesh, "clip-isoline-multi-disp");
                    EXPECT_NEAR(picture().area(), area, 0.05) << cells << ' ' << distance;
                }
        }
}

// A knob on one of many elements, and a wave whose nodes are the vertices of the first refinement.
TEST_F(Clip, WhatBulgesOutOfAFewElementsIsCutToo)
{
    const auto knob = [](double *p) {
        if (length(Vec3(p[0], p[1], 0) - Vec3(0.5, 0.5, 0)) < 0.07 && p[2] == 1) p[2] = 1.04;
    };
    const auto wave = [](double *p) { p[2] += 0.15 * sin(2 * pi * p[0]); };
    ReferenceMesh block({.shape = hexahedra, .cells = 7, .levels = 1, .bend = knob});
    ReferenceMesh sheet({.shape = hexahedra, .cells = 1, .levels = 4, .bend = wave});
    // Half way up, the knob is a square on its tip, and the crest a third of the wave.
    for (auto [cube, height, area] :
         {std::tuple(&block, 1.02, 2 / 784.0), {&sheet, 1.075, 1 / 3.0}}) {
        cube->add_scalar("x", x_of);
        set_plane({0, 0, 1}, height);
        draw(cube->mesh, "clip-plane-disp");
        EXPECT_NEAR(picture().area(), area, 0.02 * area);
        draw(cube->mesh, "clip-isoline-multi-disp");
        set_control("normal_x", 0);
        set_control("normal_z", 1);
        set_control("clip_dist", height);
        draw(cube->mesh, "clip-isoline-multi-disp");
        EXPECT_NEAR(picture().area(), area, 0.02 * area);
    }
}

// Left of x = 0.5 the client says that large elements are good enough.
struct GoodOnTheLeft {
    template <class Element> static double element(Element *at, auto...)
    {
        double right = 0;
        for (int i = 0; i < at->descr->number_of_vertices; i++)
            right = std::max(right, at->vertex[i][0]);
        return right > 0.5 + 1e-9 ? 2 : 0;
    }
    template <class Element> static void vertices(Element *at, double *errors, auto...)
    {
        for (int i = 0; i < at->descr->number_of_vertices; i++)
            errors[i] = at->vertex[i][0] > 0.5 + 1e-9 ? 2 : 0;
    }
    template <class Element> static void tell(auto *mesh, auto *function)
    {
        function->get_element_estimate = [](Element *at, void *) { return element(at); };
        function->get_vertex_estimate = [](Element *at, double *errors, void *) {
            vertices(at, errors);
        };
        mesh->get_geometry_element_estimate = [](Element *at) { return element(at); };
        mesh->get_geometry_vertex_estimate = [](Element *at, double *errors) {
            vertices(at, errors);
        };
        mesh->threshold = function->threshold = 1;
    }
};

// The sides are straight, and lines within are bent: a gap or an overlap would change the area.
TEST_F(Clip, LargeAndSmallElementsMeetWithoutCracks)
{
    const auto bend = [](double *p) { p[1] += 0.2 * sin(pi * p[0]) * sin(pi * p[1]); };
    ReferenceMesh square({.shape = quadrilaterals, .levels = 3, .bend = bend});
    ReferenceMesh cube({.shape = hexahedra, .levels = 3, .bend = bend});
    const auto field = [](const double *p, double, double *v) { Vec3(p).copy_to(v); };
    GoodOnTheLeft::tell<HELEMENT2D>(
        square.mesh2d(), reinterpret_cast<F_HDATA2D *>(square.add_function("v", 3, field)));
    GoodOnTheLeft::tell<HELEMENT3D>(
        cube.mesh3d(), reinterpret_cast<F_HDATA3D *>(cube.add_function("v", 3, field)));
    draw(square.mesh, "rgb-disp");
    EXPECT_EQ(picture().patches.size(), 2u + 2 * 64);
    EXPECT_NEAR(picture().area(), 1, 1e-9);
    draw(cube.mesh, "clip-plane-disp");
    EXPECT_EQ(picture().patches.size(), 2u + 2 * 64);
    EXPECT_NEAR(picture().area(), 1, 1e-9);
}

// A client that computes its points anew for each element may close a ring with sin(2 pi).
TEST_F(Clip, AFaceInThePlaneIsSeenHoweverItsPointsAreRounded)
{
    int count = 0;
    const auto bend = [&](double *p) { p[2] += (count++ % 3 - 1) * 1e-16; };
    for (MeshOptions options : all_kinds) {
        options.bend = bend;
        options.cells = 2;
        ReferenceMesh cube(options);
        cube.add_scalar("x", x_of);
        set_plane({0, 0, 1}, 0.5);
        draw(cube.mesh, "clip-isoline-disp");
        EXPECT_NEAR(area_facing({0, 0, 1}), 1, 1e-6) << options.shape;
        draw(cube.mesh, "clip-isoline-multi-disp");
        set_control("normal_x", 0);
        set_control("normal_z", 1);
        set_control("clip_dist", 0.25);
        set_control("clip_inc", 0.25);
        set_control("clip_num", 2);
        draw(cube.mesh, "clip-isoline-multi-disp");
        EXPECT_NEAR(picture().area(), 2, 1e-6) << options.shape;
    }
}

TEST_F(Clip, IsolinesAndColoursFollowTheFunction)
{
    COLORBAR *bar = plain_bar(genmesh3d_clip_isoline_disp, 0.2);
    bar->line_start = 0.1;
    for (const MeshOptions &options : all_kinds) {
        ReferenceMesh cube(options);
        cube.add_scalar("twice", [](const double *p) { return 2 * p[0] + 0.013; });
        draw(cube.mesh, "clip-isoline-disp", G_GRID);
        EXPECT_NEAR(inner_length(), 5, 1e-9);         // those in the bar's range
        EXPECT_NEAR(picture().length(), 5 + 4, 1e-9); // and the rim
        draw(cube.mesh, "clip-isoline-disp");
        for (const Patch &patch : picture().patches) {
            EXPECT_EQ(patch.lit, patch.area_vector()[2] <= 0);
            for (const Vertex &corner : patch.vertices) {
                Vec3 color;
                g_get_color_for_value(bar, 2 * corner.position[0] + 0.013, color);
                EXPECT_TRUE(patch.lit || length(color - corner.color) < 1e-9);
            }
        }
    }

    ReferenceMesh cube({prisms, 1, 1});
    cube.add_scalar("x", x_of);
    add_field(cube, [](Vec3) { return Vec3(3, 0, 4); });
    set_plane({0, 0, 2}, 0.6);
    set_control("graph height", 0.1);
    draw(cube.mesh, "clip-isoline-disp", G_TEXTURE);
    EXPECT_NEAR(picture().lowest()[2], 0.3 + 2 * 0.1 * 5, 1e-12);
    EXPECT_TRUE(picture().patches.at(0).texture);
    send(cube.mesh, "select-function", "scalar", "x");
    set_control("hp disp", 1);
    draw(cube.mesh, "clip-isoline-disp", G_TEXTURE);
    EXPECT_NEAR(picture().highest()[2], 0.3 + 2 * 0.1, 1e-12);
    EXPECT_TRUE(control_named("p-deg"));
    EXPECT_STREQ(cube.mesh->f_data->name, "v");

    COLORBAR *selecting = plain_bar(genmesh3d_clip_isoline_select_disp, 1e-9);
    g_colorbar_value_alloc(selecting, 2);
    selecting->values[0] = 0.2, selecting->values[1] = 0.7;
    set_control("graph height", 0);
    for (int mode : {G_GRID, G_PATCH, G_TEXTURE}) {
        draw(cube.mesh, "clip-isoline-select-disp", mode);
        EXPECT_NEAR(inner_length(), 2, 1e-9);
        EXPECT_NEAR(picture().area(), mode != G_GRID, 1e-9);
    }
}

TEST_F(Clip, ShowsTheSelectedFunctionAndUntilThenTheNewest)
{
    for (int levels : {0, 1})
        for (bool has_own : {true, false}) {
            ReferenceMesh cube({hexahedra, 2, levels});
            if (has_own) {
                cube.add_scalar("twice x", [](const double *p) { return 2 * p[0]; });
                cube.add_scalar("half y", [](const double *p) { return p[1] / 2; });
            }
            for (auto [selected, factor] : {std::pair("zero", Vec3(0, 0.5 * has_own, 0)),
                                            {"twice x", Vec3(2 * has_own, 0, 0)},
                                            {"y", Vec3(0, 1, 0)}}) {
                if (!has_own && factor == Vec3()) continue;
                send(cube.mesh, "select-function", "default", selected);
                const COLORBAR *bar = plain_bar(genmesh3d_clip_isoline_disp, 0.2);
                draw(cube.mesh, "clip-isoline-disp");
                int corners = 0;
                for (const Patch &patch : picture().patches)
                    for (const Vertex &corner : patch.vertices) {
                        if (patch.lit) continue; // the boundary of a flat mesh
                        Vec3 color;
                        g_get_color_for_value(bar, dot(factor, corner.position), color);
                        EXPECT_LT(length(color - corner.color), 1e-9) << selected;
                        corners++;
                    }
                EXPECT_EQ(corners, levels ? 4 * 16 : 4 * 4);
            }
        }
}

TEST_F(Clip, ColoursTellTheSizeOfElements)
{
    ReferenceMesh cube({hexahedra, 2, 1, 0, 1, false, true, false,
                        [](const double *centre, int) { return centre[0] < 0.5; }});
    cube.add_scalar("x", x_of);
    draw(cube.mesh, "clip-deg-fine-disp");
    set_control("deg-fine min", log(1 / 64.0));
    set_control("deg-fine max", log(1.0));
    set_control("nvert", 1);
    draw(cube.mesh, "clip-deg-fine-disp");
    ASSERT_EQ(picture().patches.size(), 8u + 2);
    for (const Patch &patch : picture().patches) // yellow and red, turned
        EXPECT_LT(length(patch.vertices[0].color - Vec3(0, 1, patch.area() < 0.1)), 1e-6);
    draw(cube.mesh, "clip-deg-fine-disp", G_GRID);
    EXPECT_NEAR(inner_length(), 0.9 * (8 + 2 * 2), 1e-9);
}

TEST_F(Clip, ArrowsStandOnALatticeWhateverTheMesh)
{
    for (MeshOptions options : all_kinds) {
        options.low = 0.013, options.high = 1.013;
        ReferenceMesh cube(options);
        add_field(cube, [](Vec3) { return Vec3(0.3, 0, 0.4); });
        draw(cube.mesh, "clip-3d-vect-disp", G_GRID);
        set_control("mesh width", log(0.2));
        draw(cube.mesh, "clip-3d-vect-disp", G_GRID);
        std::set<std::pair<long, long>> feet;
        for (const auto &line : picture().lines)
            if (length(line.to - line.from - Vec3(0.03, 0, 0.04)) < 1e-12)
                feet.insert({lround(line.from[0] * 1000), lround(line.from[1] * 1000)});
        EXPECT_EQ(feet.size(), 25u);
        EXPECT_TRUE(feet.contains({200, 1000}));

        set_control("vect length", 10); // as long as they may be
        draw(cube.mesh, "clip-vect-disp");
        EXPECT_NEAR(picture().highest()[0], 1 + 0.8 * 0.2, 1e-9);
        EXPECT_NEAR(picture().highest()[2], 0.301, 1e-9);
        const std::vector<Vec3> colors = picture().colors();
        EXPECT_TRUE(std::ranges::any_of(
            colors, [](Vec3 color) { return length(color - Vec3(0.1, 0.9, 0.9)) < 1e-9; }));
        set_control("vect length", 0.1);
    }
}

TEST_F(Clip, ArrowsInSpaceBendAndAreLit)
{
    ReferenceMesh cube({hexahedra, 1, 1, 0.995, 1.3}); // the arrow stands close to three sides
    add_field(cube, [](Vec3 p) { return Vec3(-p[1], p[0], 0); });
    set_plane({0, 0, 1}, 1);
    draw(cube.mesh, "clip-3d-vect-disp");
    set_control("second order on/off", 1);
    set_control("clipping plane on/off", 1);
    draw(cube.mesh, "clip-3d-vect-disp");
    EXPECT_STREQ(reinterpret_cast<INTERACTIVE *>(control_named("vect length"))->label, "max-time");
    EXPECT_TRUE(control_named("path steps") && control_named("plane opacity"));
    EXPECT_EQ(picture().patches.back().vertices[0].opacity, 0.5);

    const auto lit_lines = [&] {
        return printed(2, [&] { draw(cube.mesh, "clip-3d-vect-disp", G_TEXTURE); });
    };
    EXPECT_NE(lit_lines().find("new texture"), std::string::npos);
    EXPECT_EQ(lit_lines().find("new texture"), std::string::npos);
    ASSERT_EQ(picture().lines.size(), 9u);
    // (1, 1) turned by the angle 0.1, to second order
    EXPECT_LT(length(picture().lines.back().to - Vec3(0.895, 1.095, 1.002)), 1e-9);
    set_control("max vect length", 0.05);
    lit_lines();
    EXPECT_NEAR(picture().length(), 0.05, 1e-12);
}

TEST_F(Clip, ParallelPlanesAreMasked)
{
    COLORBAR *bar = plain_bar(genmesh3d_clip_isoline_multi_disp, 0.3);
    bar->max = 0.65;
    for (const MeshOptions &options : all_kinds) {
        ReferenceMesh cube(options);
        cube.add_scalar("mask", [](const double *p) { return 0.7 - p[1]; });
        cube.add_scalar("y", [](const double *p) { return p[1] + 0.01; });
        draw(cube.mesh, "clip-isoline-multi-disp");
        set_control("clip_dist", -0.25);
        set_control("clip_inc", 0.375); // the second plane that meets the cube has vertices in it
        set_control("clip_num", 4);
        EXPECT_TRUE(draw(cube.mesh, "clip-isoline-multi-disp", G_TEXTURE));
        EXPECT_NEAR(picture().area(), 3, 1e-6);
        send(cube.mesh, "select-function", "DAT set", "mask");
        draw(cube.mesh, "clip-isoline-multi-disp");
        EXPECT_NEAR(picture().area(), 3 * 0.7, 1e-6);
        for (const Patch &patch : picture().patches)
            for (const Vertex &corner : patch.vertices) {
                Vec3 color;
                g_get_color_for_value(bar, corner.position[1] + 0.01, color);
                EXPECT_LT(length(color - corner.color), 1e-6);
            }
        draw(cube.mesh, "clip-isoline-multi-disp", G_GRID);
        EXPECT_NEAR(picture().length(), 3 * 2, 1e-6);
    }

    VEC3 square[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    double mask[] = {3, -1, -1, 1}, values[] = {0, 4, 8, 6}, at_a, at_b;
    Vec3 a, b;
    int from, to;
    EXPECT_EQ(g_clip_polygon_else(square, mask, values, 4, a, b, &at_a, &at_b, &from, &to), 0);
    EXPECT_EQ(std::tuple(a, at_a, from, b, at_b, to),
              std::tuple(Vec3(0.5, 1, 0), 7.0, 3, Vec3(0.75, 0, 0), 3.0, 1));
    EXPECT_EQ(g_clip_polygon_else(square, mask + 1, values, 2, a, b, &at_a, &at_b, &from, &to), -1);
}

TEST_F(Clip, PlanesOnWhichTheFunctionIsConstantHaveNoIsolines)
{
    plain_bar(genmesh3d_clip_isoline_multi_disp, 0.1);
    for (const MeshOptions &options : all_kinds) {
        ReferenceMesh cube(options);
        cube.add_scalar("x", x_of);
        draw(cube.mesh, "clip-isoline-multi-disp");
        set_control("clip_dist", 0.1);
        set_control("clip_inc", 0.1);
        set_control("clip_num", 9);
        draw(cube.mesh, "clip-isoline-multi-disp", G_GRID);
        EXPECT_EQ(picture().lines.size(), 0u);
    }
}

TEST_F(Clip, SpadesStandOnThePickedLine)
{
    ReferenceMesh cube({tetrahedra, 2, 2});
    cube.add_scalar("x", x_of);
    const auto pick = [&](std::deque<Pick> picks) {
        MATRIX44 identity;
        g_matrix44_set_identity(identity);
        for (int matrix = 1; matrix <= 3; matrix++)
            picture()->transform(G_MODE_SET, matrix, identity);
        picture().picks = picks;
        return bool(send(cube.mesh, "sp-pick-polygon"));
    };
    const auto panel_area = [&] {
        double sum = 0;
        for (const Patch &patch : picture().patches) sum += patch.lit ? 0 : patch.area();
        return sum;
    };
    const Pick start = {0.1, 0.2, G_PICK_LEFT}, corner = {0.9, 0.2, G_PICK_LEFT};
    const Pick end = {0.6, 0.6, G_PICK_LEFT}, miss = {2, 2, G_PICK_LEFT},
               accept = {0, 0, G_PICK_RIGHT};
    EXPECT_FALSE(pick({start, start, miss, accept}));
    EXPECT_TRUE(draw(cube.mesh, "spades-disp") && control_named("pick spades"));
    EXPECT_NEAR(area_facing({0, 0, 1}), 1, 1e-9);

    EXPECT_TRUE(pick({start, miss, corner, corner, end, accept}));
    EXPECT_FALSE(pick({start, end, {0, 0, G_PICK_MIDDLE}}));
    EXPECT_TRUE(draw(cube.mesh, "spades-disp") && control_named("edit ground plane"));
    EXPECT_NEAR(panel_area(), 0.8 + 0.5, 1e-9);
    EXPECT_NEAR(picture().highest()[2], 1.01, 1e-3); // the posts
    set_control("rotate flat", 1);
    draw(cube.mesh, "spades-disp", G_GRID);
    EXPECT_LT(length(picture().highest() - Vec3(1.4, 0.2, 1)), 0.02);
    send(cube.mesh, "sp-set-mode-to-plane");
    draw(cube.mesh, "spades-disp");
    EXPECT_NEAR(picture().area(), 1, 1e-9);
}

// The button is pressed when the scene's matrix no longer holds.
TEST_F(Clip, SpadesArePickedWhereTheSceneShowsTheMesh)
{
    ReferenceMesh cube({tetrahedra, 2, 2});
    cube.add_scalar("x", x_of);
    SCENE *scene = send(Scene, "new-instance", "moved");
    send(scene, "set-object", cube.mesh);
    scene->matrix[0][3] = -0.5;
    for (int kind : {G_MATRIX_MODEL, G_MATRIX_VIEW}) {
        scene->matrix_flag = kind;
        draw(scene, "spades-disp");
        picture().picks = {{-0.4, 0.2, G_PICK_LEFT}, {0.4, 0.2, G_PICK_LEFT}, {0, 0, G_PICK_RIGHT}};
        send(control_named("pick spades"), "perform-action");
        draw(scene, "spades-disp");
        double left = HUGE_VAL, right = -HUGE_VAL;
        for (const Patch &patch : picture().patches)
            for (const Vertex &corner : patch.vertices) {
                left = std::min(left, corner.position[0]);
                right = std::max(right, corner.position[0]);
            }
        const double shift = kind == G_MATRIX_VIEW ? 0.5 : 0; // recorded before the view
        EXPECT_NEAR(left, shift - 0.4, 0.02) << kind;         // with a post
        EXPECT_NEAR(right, shift + 0.4, 0.02) << kind;
        send(cube.mesh, "sp-set-mode-to-plane");
    }
    send(scene, "delete");
}

TEST_F(Clip, SurvivesDegenerateSettingsAndBreaks)
{
    const char *displays[] = {
        "clip-plane-disp", "clip-isoline-disp", "clip-isoline-select-disp", "clip-deg-fine-disp",
        "clip-vect-disp",  "clip-3d-vect-disp", "clip-isoline-multi-disp"};
    ReferenceMesh cube({tetrahedra, 1, 2});
    add_field(cube, [](Vec3 p) {
        return Vec3(p[0] < 0.5 ? NAN : p[1] < 0.5 ? HUGE_VAL : p[0], 0, 0);
    });
    plain_bar(genmesh3d_clip_isoline_disp, 0);
    plain_bar(genmesh3d_clip_isoline_multi_disp, 0);
    const auto draw_all = [&](bool is_empty) {
        for (const char *display : displays)
            for (int mode : {G_GRID, G_PATCH, G_TEXTURE}) {
                printed(2, [&] { EXPECT_TRUE(draw(cube.mesh, display, mode)) << display; });
                expect_only_numbers();
                EXPECT_TRUE(!is_empty || picture().area() + picture().length() == 0) << display;
            }
    };
    draw(cube.mesh, "clip-isoline-multi-disp");
    set_control("clip_dist", 0.6);
    for (double width : {-2.0, -1000.0, 1000.0, double(NAN)}) {
        draw(cube.mesh, "clip-vect-disp");
        set_control("mesh width", width);
        draw_all(false);
    }
    for (const char *display : displays) {
        picture().interrupted = true;
        g_user_break_last_time = g_time - 1;
        EXPECT_FALSE(draw(cube.mesh, display)) << display;
        EXPECT_EQ(cube.outstanding(), 0);
        picture().interrupted = false;
    }
    for (const auto &[control, value] :
         {std::pair{"clip_inc", 0.0}, {"normal_x", 0.0}, {"clip_dist", double(NAN)}}) {
        set_control("clip_inc", 1);
        set_control("normal_x", 1);
        set_control(control, value);
        set_plane({0, 0, value}, value);
        draw_all(true);
    }
}

} // namespace
