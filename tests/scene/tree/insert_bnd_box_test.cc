// The box around the current object, as lines in the next scene.
#include "manager/desk.hh"
#include "printed.hh"
#include "triang/mesh.hh"
#include "zolpa/kernel/value_lists.h"
#include "zolpa/scene/scene.h"
#include "zolpa/triang/triang_queries.h"

using namespace zl;
using namespace zl::test;

namespace
{
struct InsertBndBox : Desk {
};
} // namespace

TEST_F(InsertBndBox, SurroundsTheObjectWhereItIsDrawn)
{
    SCENE *scene = send(Scene, "new-instance", "scene");
    TRIANG3D *cube = make_cube(1);
    auto insert = [&] { return send(cube, "insert-bnd-box-send"); };
    EXPECT_EQ(reported([&] { EXPECT_FALSE(insert()); }),
              "insert_bnd_box_send: need a scene to insert bnd box");
    send(manager, "push-instance", scene, ' ');
    send(scene, "set-object", cube);
    cube->number_of_points = 0;
    EXPECT_EQ(reported([&] { EXPECT_FALSE(insert()); }),
              "insert_bnd_box_send: no correct box found");
    EXPECT_EQ(scene->next_scene, nullptr);

    cube->number_of_points = 8;
    scene->matrix[0][3] = 5;
    scene->matrix_flag = G_MATRIX_MODEL;
    EXPECT_TRUE(insert());
    const SCENE *box = scene->next_scene;
    ASSERT_TRUE(box);
    EXPECT_EQ(box->matrix[0][3], 5);
    const auto *edges = reinterpret_cast<LIST_OF_INST *>(box->object);
    ASSERT_EQ(edges->number, 12);
    double total = 0;
    for (int i = 0; i < 12; i++)
        total += g_triang1d_get_length(reinterpret_cast<TRIANG1D *>(edges->entries[i]));
    EXPECT_NEAR(total, 12 * 0.98, 1e-12);
    send(manager, "pop-instance");
    send(scene, "delete");
    send(cube, "delete");
    EXPECT_EQ(Triang1d->first_instance, nullptr);
    EXPECT_EQ(Triang3d->first_instance, nullptr);
}
