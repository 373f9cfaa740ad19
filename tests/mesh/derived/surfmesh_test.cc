// Surfaces that are collected from polygons: shared vertices, cracks, smoothing and clip planes.
#include "zolpa/mesh/surfmesh.h"

#include "manager/desk.hh"
#include "objects.hh"
#include "printed.hh"
#include "zolpa/scene/scene.h"
#include "zolpa/widgets/function_bars.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Surface : public Desk
{
protected:
    Surface() { g_InitSurfaceMesh(); }
    ~Surface() override
    {
        if (surface()) send(surface(), "delete");
    }

    static SURFMESH *surface() { return reinterpret_cast<SURFMESH *>(SurfMesh->first_instance); }

    static SURFMESH_CORNER *insert(std::vector<Vec3> points)
    {
        const Vec3 normal = unit(cross(points[1] - points[0], points[2] - points[0]));
        return g_SurfMeshInsertPatch(&points[0].v, points.size(), normal);
    }
    static void insert_octahedron()
    {
        for (double x : {-1, 1})
            for (double y : {-1, 1})
                for (double z : {-1, 1})
                    x *y *z > 0 ? insert({{x, 0, 0}, {0, y, 0}, {0, 0, z}})
                                : insert({{0, y, 0}, {x, 0, 0}, {0, 0, z}});
    }
    static int vertex_count()
    {
        int count = 0;
        for (auto *vertex = surface()->vertices; vertex; vertex = vertex->next) count++;
        return count;
    }
    void draw()
    {
        device.forget();
        g_DisplayCurrSurfMesh();
    }
};

TEST_F(Surface, PatchesShareVerticesAndAreDrawnClosed)
{
    insert_octahedron();
    EXPECT_EQ(vertex_count(), 6);
    EXPECT_EQ(g_PostProcessCurrSurfMesh(), 0);
    draw();
    EXPECT_NEAR(device.volume(), 4.0 / 3, 1e-12);
    EXPECT_EQ(device.open_edges() + device.inward_normals(), 0);
    const Vertex &corner = device.patches[0].vertices[0];
    EXPECT_LT(length(unit(corner.normal) - corner.position), 1e-12);
    device->grid_patch = G_GRID;
    draw();
    EXPECT_NEAR(device.length(), 24 * sqrt(2), 1e-12);
}

TEST_F(Surface, ALargeGridFarAwayIsSmoothedAndItsBlocksAreUsedAgain)
{
    const auto collect = [] {
        g_InitSurfaceMesh();
        const auto at = [](int i, int j) { return Vec3(1e6 + i, j, i == 20 && j == 20); };
        for (int i = 0; i < 40; i++)
            for (int j = 0; j < 40; j++)
                insert({at(i, j), at(i + 1, j), at(i + 1, j + 1), at(i, j + 1)});
    };
    EXPECT_NE(printed(1, collect), "");
    EXPECT_EQ(printed(1, collect), "");
    EXPECT_EQ(vertex_count(), 41 * 41);
    EXPECT_EQ(printed(1, g_MollifyCurrSurfMesh), "");
    draw();
    EXPECT_LT(device.highest()[2], 0.4);
    EXPECT_NEAR(device.area(), 1600, 1); // the boundary stays
    for (auto *vertex = surface()->vertices; vertex; vertex = vertex->next)
        ASSERT_TRUE(vertex->normal[2] > 0.9 && std::abs(length(vertex->normal) - 1) < 1e-12);
}

TEST_F(Surface, UpToThreeHangingVerticesCloseACrack)
{
    for (int pieces = 2; pieces <= 5; pieces++) {
        g_InitSurfaceMesh();
        const SURFMESH_CORNER *start = insert({{0, 0, 0}, {1, 0, 0}, {0.5, 1, 0}});
        for (double i = 0; i < pieces; i++)
            insert({{(i + 1) / pieces, 0, 0}, {i / pieces, 0, 0}, {0.5, -1, 0}});
        EXPECT_EQ(g_PostProcessCurrSurfMesh(), pieces < 5);
        EXPECT_EQ(g_PostProcessCurrSurfMesh(), 0);
        const SURFMESH_CORNER *corner = start;
        for (double i = 1; i <= pieces && pieces < 5; i++) {
            EXPECT_EQ(corner->next->previous, corner);
            corner = corner->next;
            EXPECT_EQ(Vec3(corner->vertex->point), Vec3(i / pieces, 0, 0));
        }
    }
}

TEST_F(Surface, TheUserAddsMovesAndRemovesClipPlanes)
{
    insert_octahedron();
    const double whole = 4 * sqrt(3);
    act = g_SetPostProcessingSurfMesh;
    add_button(add_layer("tools", 6, 20), "planes");
    control.later([&] { control.click("planes"); });
    control.later([&] { control.click("add plane"); });
    control.later([&] {
        EXPECT_EQ(g_CheckSurfMeshPostProcess(), 1);
        draw();
        EXPECT_NEAR(device.area(), whole / 2, 1e-3);
        BAR1D *distance = reinterpret_cast<BAR1D *>(Function_Ruler->first_instance);
        ASSERT_STREQ(distance->name, "distance");
        g_vhdl_set_double(distance->vhdl, 0.5);
        draw();
        EXPECT_NEAR(device.area(), whole / 8, 1e-12);
        EXPECT_EQ(device.patches.size(), 4u);
        send(surface(), "reset-post-processing");
    });
    show();
    EXPECT_EQ(g_CheckSurfMeshPostProcess(), 0);
    draw();
    EXPECT_NEAR(device.area(), whole, 1e-12);
}

TEST_F(Surface, AFixedSurfaceBelongsToItsScene)
{
    insert_octahedron();
    SCENE *scene = send(Scene, "new-instance", "scene");
    EXPECT_TRUE(send(scene, "fix-surfmesh-send"));
    EXPECT_FALSE(send(scene, "fix-surfmesh-send"));
    EXPECT_FALSE(g_DisplayCurrSurfMesh());
    g_InitSurfaceMesh();
    send(scene, "display");
    EXPECT_EQ(device.patches.size(), 8u);
    send(scene, "delete");
    EXPECT_EQ(count(SurfMesh), 1);
    send(surface(), "delete");
    EXPECT_FALSE(insert({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}));
}

} // namespace
