// The volume display by the splats that it draws.
#include <span>

#include "mesh3d/volume.hh"
#include "meshdisp/display_desk.hh"
#include "printed.hh"
#include "zolpa/colorbar.h"
#include "zolpa/mesh3d/footprint.h"

using namespace zl;
using namespace zl::test;

extern "C" void *genmesh3d_volume_disp();

namespace
{

class Volume : public DisplayDesk
{
protected:
    ~Volume() override { send(GenMesh3d, "vol-set-splat-type", 1); }

    // Answers the counts that are printed.
    std::string show(ReferenceMesh &cube, int type, int mode = G_TEXTURE)
    {
        cube.mesh->access_capability = MESH_ACCESS_SORTED;
        send(GenMesh3d, "vol-set-splat-type", type);
        const std::string counts =
            printed(2, [&] { EXPECT_TRUE(draw(cube.mesh, "volume-disp", mode)); });
        EXPECT_EQ(cube.mesh->access_mode, 0);
        return counts;
    }

    void look_at(TurnedCube &view) { picture()->transform(G_MODE_SET, G_MATRIX_MODEL, view.turn); }

    // The sum of the optical depths of the splats over a point.
    double depth_at(double x, double y)
    {
        double sum = 0;
        const auto turn = [&](const Vertex &a, const Vertex &b) {
            return cross(a.position - Vec3(x, y, 0), b.position - Vec3(x, y, 0))[2];
        };
        for (const Patch &patch : picture().patches)
            for (size_t i = 2; i < patch.vertices.size(); i++) {
                const Vertex &a = patch.vertices[0], &b = patch.vertices[i - 1],
                             &c = patch.vertices[i];
                const Vec3 areas(turn(b, c), turn(c, a), turn(a, b));
                const Vec3 depths(a.texture_coord[0], b.texture_coord[0], c.texture_coord[0]);
                if (std::ranges::min(areas.v) > 0)
                    sum += dot(areas, depths) / dot(areas, Vec3(1, 1, 1));
            }
        return sum;
    }
};

TEST_F(Volume, TheSplatsOverAPointAddUpToTheWayThroughTheCube)
{
    TurnedCube views[] = {{{1, 2, 3}, 1},
                          {{1, 0, 0}, 0},
                          {{0, 1, 0}, M_PI / 4},
                          {{1, 2, 0}, 3e-6},
                          {{1, -1, 0}, std::acos(1 / std::sqrt(3))}};
    for (const MeshOptions &options :
         std::vector<MeshOptions>{{tetrahedra, 2, 0, -0.5, 0.5},
                                  {tetrahedra, 1, 1, 0.5, -0.5},
                                  {pyramids, 2, 0, 0.5, -0.5},
                                  {mixed_3d, 2, 1, -0.5, 0.5, false, true, false,
                                   [](const double *p, int) { return p[0] < 0; }}})
        for (int setting = 0; setting < 4; setting++) {
            ReferenceMesh cube(options);
            show(cube, 2);
            set_control("shape-cache", setting & 1);
            set_control("poly-merge", setting >> 1);
            for (TurnedCube &view : views) {
                SCOPED_TRACE(testing::Message()
                             << options.shape << " " << setting << " " << &view - views);
                look_at(view);
                show(cube, 2);
                for (double x = -0.8317; x < 0.9; x += 0.1219)
                    for (double y = -0.8043; y < 0.9; y += 0.1471)
                        ASSERT_NEAR(depth_at(x, y), view.depth_at(x, y), 1e-6);
            }
        }
}

TEST_F(Volume, TheCacheSharesShapesButNotTheTestOfSight)
{
    ReferenceMesh cube({hexahedra, 4, 0, -3.9, 3.9});
    const std::string all = show(cube, 1);
    EXPECT_TRUE(all.ends_with("8 shapes\n8 patches, 16 triangles\n")) << all;
    set_control("shape-cache", 1);
    EXPECT_EQ(show(cube, 1), "1 shape\n8 patches, 16 triangles\n");
    EXPECT_NEAR(std::abs(picture().patches[0].area_vector()[2]), 1.95 * 1.95, 1e-9);
    EXPECT_NEAR(picture().patches[0].vertices[0].opacity, 1 - std::exp(-1.95 * std::sqrt(2.0 / 3)),
                1e-6);
}

TEST_F(Volume, ColoursComeFromTheFunction)
{
    ReferenceMesh cube({tetrahedra, 1, 1});
    cube.add_scalar("x", [](const double *p) { return p[0]; });
    show(cube, 4);
    COLORBAR *bar =
        send(Colorbar, "get-stdcolorbar", reinterpret_cast<void *>(genmesh3d_volume_disp), "");
    bar->min_opacity = 0;
    bar->max_opacity = 1;
    set_control("fctcolors", 1);
    TurnedCube view({1, 0, 0}, 0.4); // a viewing line keeps its x
    look_at(view);
    show(cube, 4);
    ASSERT_FALSE(picture().patches.empty());
    for (const Patch &patch : picture().patches)
        for (const Vertex &corner : patch.vertices) {
            VEC4 rgba;
            g_get_rgba_for_value(bar, corner.position[0], rgba);
            EXPECT_NEAR(length(corner.color - Vec3(rgba)) + std::abs(corner.opacity - rgba[3]), 0,
                        1e-6);
            EXPECT_FALSE(patch.lit);
        }

    set_control("cbnormals", 1);
    show(cube, 4, G_PATCH);
    EXPECT_EQ(picture().patches.size(), 48u); // outlines
    for (const Patch &patch : picture().patches) {
        EXPECT_TRUE(patch.lit);
        EXPECT_NEAR(patch.area(), -patch.area_vector()[2], 1e-9); // facing the screen, clockwise
        EXPECT_GT(patch.vertices[0].normal[0], 0.9);
    }
}

TEST_F(Volume, ABallStaysRoundWhereLargeElementsAreGoodEnoughForTheFunction)
{
    ReferenceMesh ball(
        {.shape = hexahedra, .cells = 1, .levels = 2, .low = -1, .bend = make_round});
    ball.add_scalar("x", [](const double *p) { return p[0]; }, {.curvature = 0})->threshold = 1;
    show(ball, 1);
    set_control("fctcolors", 1);
    show(ball, 1);
    EXPECT_NEAR(picture().highest()[0], 1, 1e-9);
}

TEST_F(Volume, FallsBackToWhatIsCheaper)
{
    ReferenceMesh cube({hexahedra, 1, 2});
    EXPECT_FALSE(draw(cube.mesh, "volume-disp")); // it cannot sort
    EXPECT_NEAR(picture().area(), 6, 1e-9);
    set_control("unsort-volume", 1);
    EXPECT_TRUE(draw(cube.mesh, "volume-disp"));
    EXPECT_EQ(picture().patches.size(), 64u);

    show(cube, 2, G_GRID);
    EXPECT_TRUE(picture().patches.empty() && !picture().lines.empty());
    show(cube, 3);
    EXPECT_EQ(picture().texts.size(), 64u * 5);

    manager->mouse_active = reinterpret_cast<ITEM *>(manager);
    manager->display_quality = 0.7;
    show(cube, 2);
    EXPECT_EQ(picture().patches[0].texture, 0);
    manager->display_quality = 0.4;
    EXPECT_EQ(show(cube, 2), "");
    EXPECT_NEAR(picture().area(), 6, 1e-9);
    manager->mouse_active = nullptr;

    cube.add_scalar("x", [](const double *p) { return p[0]; }, {.curvature = 1})->threshold = 0.9;
    show(cube, 1);
    set_control("fctcolors", 1);
    show(cube, 1);
    EXPECT_LE(picture().patches.size(), 8u);
}

// The mean thickness of a polygon times its area is the volume over it.
TEST(Footprint, HoldsTheVolumeOfHexahedraWhoseFacesAreNotPlane)
{
    int faces[6][4] = {{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4},
                       {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}};
    int sizes[6], *face_rows[6], edges[12][2], numbers[8][8], *number_rows[8], count = 0;
    double *points[8];
    Vec3 corners[8];
    for (int i = 0; i < 6; i++) sizes[i] = 4, face_rows[i] = faces[i];
    for (int a = 0; a < 8; a++) {
        number_rows[a] = numbers[a], points[a] = corners[a];
        for (int b : {a | 1, a | 2, a | 4})
            if (b != a)
                edges[count][0] = a, edges[count][1] = b, numbers[a][b] = numbers[b][a] = count++;
    }
    const PRJ_ELEMENT element = {8, points, points, 6, sizes, face_rows, 12, edges, number_rows};
    static PRJ_RESULT result;
    for (int round = 0; round < 300; round++) {
        TurnedCube view({drand48(), drand48(), drand48()}, 6 * drand48());
        for (int i = 0; i < 8; i++) {
            const Vec3 noise(drand48(), drand48(), drand48());
            g_matrix44_proj_vec3(corners[i], view.turn,
                                 Vec3(i & 1, i >> 1 & 1, i >> 2) + 0.2 * noise);
        }
        double expected = 0;
        for (const auto &face : faces)
            for (int k : {2, 3})
                expected +=
                    dot(corners[face[0]], cross(corners[face[k - 1]], corners[face[k]])) / 6;

        g_project_element(&result, &element, round % 2 ? PRJ_MERGE : 0);
        double volume = 0;
        for (const PRJ_POLYGON &polygon : std::span(result.polygon, result.polygon_count))
            for (int k = 2; k < polygon.vertex_count; k++) {
                const PRJ_VERTEX &a = result.vertex[polygon.vertex[0]],
                                 &b = result.vertex[polygon.vertex[k - 1]],
                                 &c = result.vertex[polygon.vertex[k]];
                const double area =
                    cross(Vec3(b.offset) - a.offset, Vec3(c.offset) - a.offset)[2] / 2;
                EXPECT_GE(area, -1e-9);
                volume += area * (a.thickness + b.thickness + c.thickness) / 6;
            }
        ASSERT_NEAR(volume, expected, 1e-6) << round << " " << result.vertex_count;
    }
}

} // namespace
