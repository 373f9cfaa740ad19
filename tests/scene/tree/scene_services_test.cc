// Operations that change the chain of scenes, or add scenes for what is made from a mesh.
#include "devices/recording_device.hh"
#include "kernel/objects/refer.hh"
#include "objects.hh"
#include "triang/geometry.hh"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

ZL_CLASS(Clippable, Triang2d, TRIANG2D);
extern "C" void *clippable_fix_clip_send()
{
    Self<TRIANG2D> self(on_instance);
    return self.done(make_square());
}
ZL_METHOD(Clippable, "fix-clip-send", clippable_fix_clip_send, 0);

namespace
{

// The scene owns both.
SCENE *scene_of(void *object, SCENE *next = nullptr)
{
    SCENE *scene = send(Scene, "new-instance", "scene");
    scene->object = static_cast<INSTANCE *>(object);
    scene->next_scene = next;
    return scene;
}

void move_right(SCENE *scene, double way)
{
    scene->matrix[0][3] = way;
    scene->matrix_flag = G_MATRIX_MODEL;
}

std::pair<double, double> drawn_range(SCENE *scene)
{
    RecordingDevice device;
    send(scene, "display");
    return {device.lowest()[0], device.highest()[0]};
}

TEST(Scenes, KeepTheirPictureWhenExpandedOrBaked)
{
    TRIANG2D *square = make_square();
    Owned<SCENE> scene = scene_of(square, scene_of(make_square()));
    move_right(scene, 5);
    ASSERT_TRUE(send(*scene, "expand"));
    EXPECT_EQ(scene->next_scene, nullptr);
    ASSERT_TRUE(send(*scene, "matrix-mult-send") && send(scene->object, "matrix-mult-send"));
    EXPECT_EQ(square->x[0], 5);
    EXPECT_EQ(drawn_range(scene), std::pair(0.0, 6.0));

    move_right(scene, 1); // now for both
    EXPECT_NE(reported([&] { EXPECT_FALSE(send(*scene, "matrix-mult-send")); }), "");
    EXPECT_EQ(drawn_range(scene), std::pair(1.0, 7.0));
}

TEST(Scenes, ShareMaterialsAndDrawingModes)
{
    SCENE *last = scene_of(nullptr), *below = scene_of(nullptr), *middle = scene_of(below, last);
    Owned<SCENE> first = scene_of(nullptr, middle);
    for (SCENE *scene : {*first, middle, below}) scene->suprop = send(Suprop, "new-instance", "");
    EXPECT_EQ(send(*first, "spread-suprop-send"), last);
    EXPECT_EQ(last->suprop, first->suprop);
    EXPECT_NE(middle->suprop, first->suprop);
    for (auto [method, mode] : {std::pair{"all2grid-send", G_GRID}, {"all2patch-send", G_PATCH}}) {
        send(*first, method);
        for (SCENE *scene : {*first, middle, below}) EXPECT_EQ(scene->suprop->grid_patch, mode);
    }
}

TEST(Scenes, AreAddedForTheBoundaryAndItsPieces)
{
    {
        Owned<SCENE> scene = scene_of(linked(make_cube(3)));
        EXPECT_EQ(reported([&] { send(*scene, "split-surfaces-send"); }),
                  "The object-class has to be Triang2d.");
        ASSERT_TRUE(send(*scene, "generate-boundary-send"));
        ASSERT_TRUE(send(scene->next_scene, "split-surfaces-send"));
        int number = 6;
        for (SCENE *at = scene->next_scene->next_scene; at; at = at->next_scene, number--) {
            const auto *side = reinterpret_cast<TRIANG2D *>(at->object);
            EXPECT_EQ(at->name, "scene_b" + std::to_string(number));
            EXPECT_EQ(side->name, "cube_b" + std::to_string(number));
            EXPECT_EQ(side->number_of_points, 16);
            EXPECT_NEAR(measure(side), 1, 1e-12);
            EXPECT_TRUE(is_conforming(side));
        }
        EXPECT_EQ(number, 0);

        Owned<SCENE> smooth = scene_of(make_sheet(300));
        EXPECT_EQ(printed(1, [&] { send(*smooth, "split-surfaces-send"); }),
                  "\nCannot found any edge!\n");
        EXPECT_EQ(smooth->next_scene, nullptr);
    }
    EXPECT_EQ(count(Scene) + count(Triang2d), 0);
}

TEST(Scenes, FixWhatIsClipped)
{
    Owned<SCENE> scene = scene_of(send(Clippable, "new-instance", "empty"));
    move_right(scene, 2);
    EXPECT_TRUE(send(*scene, "fix-clip-send"));
    EXPECT_EQ(scene->next_scene, nullptr);
    send(*scene, "set-method", "clip-ball-disp");
    EXPECT_TRUE(send(*scene, "fix-clip-send"));
    EXPECT_EQ(drawn_range(scene->next_scene), std::pair(2.0, 3.0));
}

} // namespace
