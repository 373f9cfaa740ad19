// The boundary of 3d meshes, with isolines and arrows on it.
#include <numbers>

#include "devices/shapes/tube_arrow.hh"
#include "mesh/reference_mesh.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "zolpa/colorbar.h"
#include "zolpa/mesh.h"

using namespace zl;
using namespace zl::test;

extern "C" void *genmesh3d_bnd_isoline_disp(), *genmesh3d_bnd_isoline_select_disp(),
    *mesh3d_bnd_isoline_disp(), *mesh3d_bnd_isoline_select_disp();

namespace
{

using Boundary = DisplayDesk;

void rotation(const double *p, double, double *v)
{
    Vec3(-p[1], p[0], 1).copy_to(v);
}

COLORBAR *bar_of(void *(*display)())
{
    return send(Colorbar, "get-stdcolorbar", reinterpret_cast<void *>(display), "test");
}

TEST_F(Boundary, IsClosedAndFacesOutwards)
{
    for (const MeshOptions &options : std::vector<MeshOptions>{
             {pyramids, 2}, {prisms, 2, 0, 1, 0}, {mixed_3d, 2, 2}, {tetrahedra, 1, 2, 1, 0}}) {
        ReferenceMesh cube(options);
        EXPECT_TRUE(draw(cube.mesh, "display"));
        EXPECT_NEAR(picture().area(), 6, 1e-12);
        EXPECT_NEAR(picture().volume(), 1, 1e-12);
        EXPECT_EQ(picture().open_edges() + picture().inward_normals(), 0);
    }
    ReferenceMesh cube({hexahedra, 1, 5});
    draw(cube.mesh, "display", G_GRID);
    EXPECT_NEAR(picture().length(), 6 * 4 * 32, 1e-9);
    EXPECT_LT(cube.visited, cube.elements(5) / 2);
}

TEST_F(Boundary, IsSmoothedMaskedAndBrokenOff)
{
    ReferenceMesh cube({hexahedra, 2, 1, -1, 1});
    draw(cube.mesh, "display");
    set_control("flat", 0);
    draw(cube.mesh, "display");
    EXPECT_NEAR(picture().area(), 24, 1e-9);
    for (const Patch &patch : picture().patches)
        for (const Vertex &corner : patch.vertices)
            if (length(corner.position) > 1.7) {
                EXPECT_NEAR(dot(unit(corner.normal), unit(corner.position)), 1, 1e-9);
            }
    set_control("mollify", 1);
    draw(cube.mesh, "display");
    EXPECT_LT(picture().area(), 23.9);

    picture().interrupted = true;
    cube.add_function("v", 3, rotation);
    for (const char *method : {"display", "bnd-isoline-disp", "bnd-vect-disp"}) {
        g_user_break_last_time = g_time - 1;
        EXPECT_FALSE(draw(cube.mesh, method));
        EXPECT_TRUE(picture().patches.empty());
    }
    picture().interrupted = false;

    cube.add_scalar("nowhere", [](const double *) { return -1; });
    send(cube.mesh, "get-function", "DAT set", nullptr);
    send(cube.mesh, "select-function", "DAT set", "nowhere");
    EXPECT_TRUE(draw(cube.mesh, "display"));
    EXPECT_TRUE(picture().patches.empty());
}

TEST_F(Boundary, IsFineOnlyInTheLens)
{
    ReferenceMesh cube({hexahedra, 1, 4});
    cube.add_function("v", 3, rotation, {.curvature = 0})->threshold = 1;
    cube.mesh3d()->get_geometry_element_estimate = nullptr;
    cube.mesh3d()->get_geometry_vertex_estimate = nullptr;
    LENS *lens = send(Mesh3d_Lens, "get-lens", "test");
    Vec3().copy_to(lens->center);
    lens->scale = lens->intermediate_zone = 0.2;
    lens->h_inside = 0.01;
    lens->h_outside = 1;
    for (const char *method : {"display", "bnd-isoline-disp", "bnd-vect-disp"}) {
        draw(cube.mesh, method);
        set_control("use-lens", 1);
        set_control("Activate Lens", 1);
        draw(cube.mesh, method); // computes the estimates
        cube.visited = 0;
        EXPECT_TRUE(draw(cube.mesh, method));
        EXPECT_GT(cube.visited, 1 + 4 * 8) << method;
        EXPECT_LT(cube.visited, 1000) << method;
    }
}

TEST_F(Boundary, AsksAMeshForItsBoundaryElementsAlone)
{
    for (int levels : {0, 1}) {
        ReferenceMesh cube({hexahedra, 2, levels});
        cube.mesh->access_capability = MESH_ACCESS_BOUNDARY;
        cube.add_scalar("mode", [&](const double *) {
            EXPECT_EQ(cube.mesh->access_mode, MESH_ACCESS_BOUNDARY);
            return 0;
        });
        draw(cube.mesh, "bnd-isoline-disp");
        EXPECT_NEAR(picture().area(), 6, 1e-12);
        EXPECT_EQ(cube.mesh->access_mode, 0);
    }
}

TEST_F(Boundary, IsolinesRunRoundTheCube)
{
    for (int levels : {0, 1}) {
        ReferenceMesh cube({mixed_3d, 3, levels});
        cube.add_scalar("x", [](const double *p) { return p[0] - 1; });

        COLORBAR *bar = bar_of(levels ? genmesh3d_bnd_isoline_disp : mesh3d_bnd_isoline_disp);
        for (auto [distance, rings] : {std::pair(0.3, 3), {0, 0}, {1e-9, 0}}) {
            bar->line_distance = distance;
            EXPECT_TRUE(draw(cube.mesh, "bnd-isoline-disp", G_GRID));
            std::erase_if(picture().lines, [](auto &line) { return line.to[0] > 0.99; });
            EXPECT_NEAR(picture().length(), 4 * rings, 1e-9);
        }
        for (int mode : {G_PATCH, G_TEXTURE}) {
            draw(cube.mesh, "bnd-isoline-disp", mode);
            EXPECT_TRUE(picture().lines.empty());
            EXPECT_NEAR(picture().area(), 6, 1e-12);
            for (const Patch &patch : picture().patches)
                for (const Vertex &corner : patch.vertices) {
                    const double value = corner.position[0] - 1;
                    Vec3 color;
                    g_get_color_for_value(bar, value, color);
                    EXPECT_NEAR(patch.texture ? corner.texture_coord[0] - value
                                              : length(corner.color - color),
                                0, 1e-9);
                    EXPECT_FALSE(patch.lit);
                }
        }

        bar = bar_of(levels ? genmesh3d_bnd_isoline_select_disp : mesh3d_bnd_isoline_select_disp);
        g_colorbar_value_alloc(bar, 1);
        bar->values[0] = -0.25;
        draw(cube.mesh, "bnd-isoline-select-disp");
        set_control("offset", 0.1);
        draw(cube.mesh, "bnd-isoline-select-disp");
        EXPECT_NEAR(picture().length(), 4, 1e-9);
        EXPECT_NEAR(length(picture().lowest() - Vec3(0, -0.1, -0.1)), 0, 1e-9);
        EXPECT_EQ(picture().lines[0].color, Vec3(0.3, 0.3, 0.3));
    }
}

TEST_F(Boundary, ArrowsHaveTheirDensityAndFollowTheField)
{
    for (int levels : {0, 1}) {
        ReferenceMesh cube({tetrahedra, 2, levels});
        cube.add_function("v", 3, rotation);
        draw(cube.mesh, "bnd-vect-disp");
        if (levels) set_control("vector discr", 1);
        set_control("vector density", 15.01);
        draw(cube.mesh, "bnd-vect-disp", G_GRID);
        const auto arrows = picture().lines;
        ASSERT_EQ(arrows.size(), 90u);
        draw(cube.mesh, "bnd-vect-disp", G_GRID);
        for (size_t i = 0; const auto &[from, to, color, width] : arrows) {
            EXPECT_EQ(from, picture().lines[i++].from);
            EXPECT_NEAR(length(to - from - 0.05 * Vec3(-from[1], from[0], 1)), 0, 1e-12);
        }
        set_control("vector density", 1e30);
        draw(cube.mesh, "bnd-vect-disp", G_GRID);
        EXPECT_EQ(picture().lines.size(), 500u * 48 << 2 * levels);
        set_control("vector density", 15);
    }
}

TEST_F(Boundary, CurvedArrowsArePathsOfSecondOrder)
{
    ReferenceMesh cube({hexahedra, 1, 1});
    cube.add_function("v", 3, rotation);
    draw(cube.mesh, "bnd-vect-disp");
    set_control("Use Second Order", 1);
    set_control("vector discr", 1);
    draw(cube.mesh, "bnd-vect-disp", G_GRID);
    EXPECT_TRUE(control_named("max time") && !control_named("vector length"));
    ASSERT_GT(picture().lines.size(), 800u);
    for (size_t i = 0; i < picture().lines.size(); i += 10) {
        const Vec3 p = picture().lines[i].from;
        const Vec3 end = p + 0.1 * Vec3(-p[1], p[0], 1) - 0.005 * Vec3(p[0], p[1], 0);
        EXPECT_NEAR(length(picture().lines[i + 9].to - end), 0, 1e-12);
    }
}

TEST_F(Boundary, ScalarsBecomeArrowsAlongTheNormals)
{
    for (int levels : {0, 1}) {
        ReferenceMesh cube({prisms, 2, levels, 1, -1});
        cube.add_function("v", 3, rotation);
        draw(cube.mesh, "bnd-vect-disp");
        if (levels) set_control("Use Normal Vectors", 0), set_control("vector discr", 1);
        cube.add_scalar("s", [](const double *) { return -2; });
        for (bool warns : {true, false}) {
            const std::string text = printed(2, [&] { draw(cube.mesh, "bnd-vect-disp", G_GRID); });
            EXPECT_EQ(text.find("dimension_of_value < 3") != std::string::npos, warns);
            EXPECT_NEAR(length(picture().highest() - Vec3(1.1, 1.1, 1.1)), 0, 1e-12);
            EXPECT_NEAR(picture().length(), 0.1 * picture().lines.size(), 1e-9);
        }
    }
}

TEST(TubeArrow, IsAClosedSolidAlsoRoundACornerAndWithRepeatedPoints)
{
    constexpr double pi = std::numbers::pi, r = 0.1;
    for (const std::vector<Vec3> &path :
         {std::vector<Vec3>{{0, 0, 0}, {2, 0, 0}},
          {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}},
          {{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 1, 0}, {0, 1, 0}, {0, 2, 0}}}) {
        RecordingDevice device;
        render_arrow(path, 100, r, device);
        const double dome = 2 * pi / 3 * r * r * r, cone = 8 * pi / 3 * r * r * r;
        EXPECT_NEAR(std::abs(device.volume()), 2 * pi * r * r + dome + cone, 1e-4);
    }
    RecordingDevice device;
    const Vec3 still[3] = {};
    EXPECT_EQ(printed(2, [&] { render_arrow(still, 8, r, device); }),
              "render_arrow: all points are identical\n");
}

} // namespace
