// Level surfaces and the solids beside them, against closed forms.
#include <numbers>
#include <set>

#include "mesh/reference_mesh.hh"
#include "mesh3d/cell_cut.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "zolpa/mesh.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr double pi = std::numbers::pi;

double radius(const double *p)
{
    return length(Vec3(p));
}

class Levels : public DisplayDesk
{
protected:
    // Answers what is printed.
    std::string level(ReferenceMesh &cube, double value, int side = 0, int mode = G_PATCH)
    {
        picture().forget();
        picture()->grid_patch = mode;
        return printed(1, [&] { EXPECT_TRUE(send(cube.mesh, "level", nullptr, value, side)); });
    }

    // Whether a triangle of a patch's fan folds back over the one before.
    bool has_twisted_patch()
    {
        for (const Patch &patch : picture().patches) {
            const auto spoke = [&](size_t i) {
                return patch.vertices[i].position - patch.vertices[0].position;
            };
            const auto normal = [&](size_t i) { return unit(cross(spoke(i - 1), spoke(i))); };
            for (size_t i = 3; i < patch.vertices.size(); i++)
                if (dot(normal(i - 1), normal(i)) < -0.8) return true;
        }
        return false;
    }
};

TEST_F(Levels, EverySignPatternCutsEveryTypeIntoTwoClosedSolids)
{
    for (Shape shape : {tetrahedra, hexahedra, prisms, pyramids})
        for (double low : {0, 1}) { // from 1 to 0 every element is inside out
            ReferenceMesh cube({.shape = shape, .cells = 1, .low = low, .high = 1 - low});
            int pattern = 0;
            cube.add_scalar("signs", [&](const double *p) {
                const int vertex = p[0] == 0.5 ? 8 : int(p[0] + 2 * p[1] + 4 * p[2]);
                return pattern >> vertex & 1 ? 1 : -1;
            });
            for (; pattern < (shape == pyramids ? 512 : 256); pattern++) {
                SCOPED_TRACE(testing::Message() << shape << " " << low << " " << pattern);
                double volume = 0;
                for (int side : {-1, 1}) {
                    level(cube, 0, side);
                    ASSERT_EQ(picture().open_edges(), 0);
                    ASSERT_FALSE(has_twisted_patch());
                    ASSERT_GE(picture().volume(), 0);
                    volume += picture().volume();
                }
                ASSERT_NEAR(volume, 1, 1e-12);
            }
        }
}

TEST(CellCut, TypesWithoutACaseTableAndWithFacesOfEitherWinding)
{
    // A prism over a hexagon. Its bottom runs the wrong way round.
    std::vector<std::vector<int>> faces = {{0, 1, 2, 3, 4, 5}, {6, 7, 8, 9, 10, 11}};
    for (int i = 0; i < 6; i++) faces.push_back({i, (i + 1) % 6, (i + 1) % 6 + 6, i + 6});
    int lengths[8], *vertices[8];
    for (int i = 0; i < 8; i++) lengths[i] = int(faces[i].size()), vertices[i] = faces[i].data();
    ELEMENT3D_DESCRIPTION type = {};
    type.number_of_vertices = 12;
    type.number_of_polygons = 8;
    type.polygon_length = lengths;
    type.polygon_vertex = vertices;

    display::CellCut cut(&type);
    for (unsigned pattern = 0; pattern < 4096; pattern++) {
        std::multiset<std::pair<int, int>> expected, found;
        for (const auto &face : faces)
            for (size_t i = 0; i < face.size(); i++) {
                int a = face[i], b = face[(i + 1) % face.size()];
                if (pattern >> b & 1) std::swap(a, b);
                if (pattern >> a & 1 && !(pattern >> b & 1) && !expected.count({a, b}))
                    expected.emplace(a, b);
            }
        cut.for_each_loop(pattern, [&](display::Loop loop) {
            for (size_t i = 0; i < loop.size(); i++) {
                const auto edge = loop[i], next = loop[(i + 1) % loop.size()];
                found.emplace(edge.positive, edge.negative);
                EXPECT_TRUE(std::ranges::any_of(faces, [&](const auto &face) {
                    const std::set<int> ends = {edge.positive, edge.negative, next.positive,
                                                next.negative};
                    return std::ranges::includes(std::set<int>(face.begin(), face.end()), ends);
                }));
            }
        });
        ASSERT_EQ(found, expected) << pattern;
    }
}

TEST_F(Levels, ASphereIsClosedOnEveryMesh)
{
    for (const MeshOptions &options : std::vector<MeshOptions>{{tetrahedra, 16, 0, -1, 1},
                                                               {pyramids, 12, 0, -1, 1},
                                                               {mixed_3d, 2, 3, -1, 1},
                                                               {tetrahedra, 1, 4, -1, 1}}) {
        SCOPED_TRACE(options.shape);
        ReferenceMesh cube(options);
        cube.add_function("x", 3, [](const double *p, double, double *v) { std::copy_n(p, 3, v); });
        level(cube, 0.8);
        EXPECT_EQ(picture().open_edges(), 0);
        EXPECT_NEAR(picture().area(), 4 * pi * 0.64, 0.2);
        EXPECT_NEAR(picture().volume(), -4 * pi / 3 * 0.512, 0.08); // it faces the lower values
        EXPECT_EQ(picture().inward_normals(), 0);
        level(cube, -0.8, 0, G_GRID); // a flat mesh compares the squares
        EXPECT_EQ(picture().lines.empty(), options.levels > 0);
    }
}

TEST_F(Levels, TheRulersOfAFlatMeshShowSurfaceAndSolids)
{
    ReferenceMesh cube({.shape = mixed_3d, .cells = 4}); // the level runs through vertices
    cube.add_scalar("x", [](const double *p) { return p[0]; });
    for (int mode : {G_PATCH, G_TEXTURE})
        for (auto [method, area, from, to] : {std::tuple("level-disp", 1, 0.5, 0.5),
                                              {"sub-level-disp", 4, 0, 0.5},
                                              {"super-level-disp", 4, 0.5, 1}}) {
            EXPECT_TRUE(draw(cube.mesh, method, mode));
            EXPECT_NEAR(picture().area(), area, 1e-4) << method;
            EXPECT_NEAR(picture().lowest()[0], from, 1e-4);
            EXPECT_NEAR(picture().highest()[0], to, 1e-4);
        }
    set_control("super level", 0.9);
    draw(cube.mesh, "super-level-disp", G_GRID);
    EXPECT_TRUE(picture().patches.empty());
    EXPECT_NEAR(picture().lowest()[0], 0.9, 1e-9);

    auto height = [](HELEMENT3D *element, int vertex, double *, double *value, void *) {
        *value = 1e-9 * element->vertex[vertex][2]; // far below the margin
    };
    picture().forget();
    send(cube.mesh, "level", +height, 0.3e-9, 0);
    EXPECT_NEAR(picture().lowest()[2], 0.3, 1e-9);
}

TEST_F(Levels, AFlatMeshIsShadedSmoothlyUntilItIsSwitched)
{
    ReferenceMesh cube({tetrahedra, 12, 0, -1, 1});
    cube.add_scalar("r", radius);
    auto normals_for_each_point = [&] {
        level(cube, 0.8);
        std::set<std::array<double, 3>> points, normals;
        for (const Patch &patch : picture().patches)
            for (const auto &[p, n, color, opacity, texture] : patch.vertices) {
                points.insert({p[0], p[1], p[2]});
                normals.insert({p[0] + pi * n[0], p[1] + pi * n[1], p[2] + pi * n[2]});
                EXPECT_LT(dot(n, unit(p)), -0.9);
            }
        return double(normals.size()) / points.size();
    };
    EXPECT_EQ(normals_for_each_point(), 1);
    EXPECT_EQ(cube.evaluations, 13 * 13 * 13);
    send(cube.mesh, "level-switch-send");
    EXPECT_GT(normals_for_each_point(), 2);
    send(cube.mesh, "level-switch-send");
}

TEST_F(Levels, OnlyElementsNearTheSurfaceAreEntered)
{
    ReferenceMesh cube({hexahedra, 1, 6, -1, 1});
    GENMESH_FDATA *function = cube.add_scalar("r", radius, {.slope = 1, .curvature = 1});
    function->threshold = 0;
    const std::string table = level(cube, 0.51);
    EXPECT_NE(table.find("\n                1               8           0           0\n"),
              std::string::npos)
        << table;
    EXPECT_LT(cube.visited, cube.elements(6) / 10);
    EXPECT_NEAR(picture().area(), 1.02 * 1.02 * pi, 0.01);

    // With a threshold the finest vertices are interpolated, and still nothing is missing.
    const long exact = std::exchange(cube.evaluations, 0);
    function->threshold = 0.02;
    level(cube, 0.51);
    EXPECT_LT(cube.evaluations, exact / 8);
    EXPECT_EQ(picture().open_edges(), 0);
    EXPECT_NEAR(picture().area(), pi, 0.15);
}

// 1 and 0 like a chessboard of 64 cells.
void chessboard(void *record, int, double *, double *value, void *)
{
    const auto *cell = static_cast<HELEMENT3D *>(record);
    const Vec3 centre = (Vec3(cell->vertex[0]) + cell->vertex[7]) / 2;
    *value = (int(centre[0] * 4) + int(centre[1] * 4) + int(centre[2] * 4)) % 2;
}

TEST_F(Levels, AFunctionThatJumpsPassesNoValueBetweenItsCells)
{
    for (int levels : {0, 2}) {
        ReferenceMesh cube({hexahedra, 4 >> levels, levels});
        GENMESH_FDATA *function = cube.add_scalar("cells", radius, {.continuous = false});
        function->f = [](auto... arguments) { chessboard(arguments...); };
        level(cube, 0.5);
        EXPECT_TRUE(picture().patches.empty()) << levels;
        if (levels) continue;
        level(cube, 0.5, 1);
        EXPECT_NEAR(picture().area(), 3, 1e-12);
    }
}

TEST_F(Levels, ABentMeshHasNoCracksWhereTheLensEnds)
{
    const auto bend = [](double *p) { p[2] += 0.3 * p[0] * p[0]; };
    ReferenceMesh cube({.shape = tetrahedra, .cells = 4, .levels = 2, .low = -1, .bend = bend});
    cube.add_scalar("r", radius, {.slope = 1, .curvature = 1})->threshold = 10;
    GENMESH3D *mesh = cube.mesh3d();
    mesh->get_geometry_element_estimate = nullptr;
    mesh->get_geometry_vertex_estimate = nullptr;

    LENS *lens = send(Mesh3d_Lens, "get-lens", "test");
    Vec3(0.8, 0, 0).copy_to(lens->center);
    lens->scale = lens->intermediate_zone = 0.2;
    lens->h_inside = 0.01;
    lens->h_outside = 1;
    draw(cube.mesh, "level-disp");
    set_control("use-lens", 1);
    set_control("level", 0.8);
    send(cube.mesh, "calc-lenstimators", lens);
    draw(cube.mesh, "level-disp");
    set_control("use-lens", 0);
    EXPECT_GT(picture().patches.size(), 200u);
    EXPECT_LT(picture().patches.size(), 2000u);
    Vec3 sum; // of a closed surface it is 0
    for (const Patch &patch : picture().patches)
        for (size_t i = 2; i < patch.vertices.size(); i++)
            sum += cross(patch.vertices[i - 1].position - patch.vertices[0].position,
                         patch.vertices[i].position - patch.vertices[0].position);
    EXPECT_LT(length(sum), 1e-9);
}

TEST_F(Levels, QualityAndUserBreakMakeTheSurfaceCoarser)
{
    ReferenceMesh cube({hexahedra, 1, 3});
    cube.add_scalar("x", [](const double *p) { return p[0]; });
    manager->mouse_active = reinterpret_cast<ITEM *>(manager);
    manager->display_quality = 0.5;
    level(cube, 0.4);
    EXPECT_EQ(picture().patches.size(), 4u);
    EXPECT_EQ(cube.mesh->level_of_interest, 3);
    manager->mouse_active = nullptr;

    draw(cube.mesh, "level-disp");
    set_control("level", 0.4);
    picture().interrupted = true;
    g_user_break_last_time = g_time - 1;
    draw(cube.mesh, "level-disp");
    EXPECT_EQ(picture().patches.size(), 1u);
    EXPECT_NEAR(picture().area(), 1, 1e-9);
}

TEST_F(Levels, ThePanelSmoothsAndShowsStatistics)
{
    ReferenceMesh cube({tetrahedra, 2, 2, -1, 1});
    cube.add_scalar("r", [](const double *p) { return radius(p) * 0.7; });
    draw(cube.mesh, "level-disp");
    const double area = picture().area();
    set_control("flat", 0);
    set_control("table", 0);
    set_control("statistics", 1);
    EXPECT_EQ(printed(1, [&] { draw(cube.mesh, "level-disp"); }).find("Statistics"),
              std::string::npos);
    EXPECT_NEAR(picture().area(), area, 1e-6);
    for (const Patch &patch : picture().patches)
        for (const Vertex &corner : patch.vertices)
            EXPECT_LT(dot(unit(corner.normal), unit(corner.position)), -0.95);
    ASSERT_EQ(picture().texts.size(), 1u);
    EXPECT_EQ(picture().texts[0].position, Vec3(-1, -1, 0.3));
    EXPECT_TRUE(control_named("stat-z"));
}

TEST_F(Levels, BadValuesAndLimitsDoNoHarm)
{
    for (int levels : {0, 1}) {
        ReferenceMesh cube({tetrahedra, 4 >> levels, levels}), empty({tetrahedra, 0, levels});
        cube.add_scalar("holes", [](const double *p) { return p[1] < 0.6 ? p[0] : p[2] / 0.0; });
        level(cube, 0.4);
        EXPECT_NEAR(picture().area(), 0.5, 1e-9);
        level(empty, 0.4, 1);
        if (!levels) continue;
        cube.mesh->level_of_interest = 2;
        EXPECT_FALSE(send(cube.mesh, "level", nullptr, 0.4, 0));
    }
}

} // namespace
