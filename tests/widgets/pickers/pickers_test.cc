// The plane and the sphere.
#include "devices/recording_device.hh"
#include "widgets/widget_window.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

// Has one point, which is found wherever the user picks.
ZL_CLASS(Picked, Scene, SCENE);

extern "C" void *picked_find_pick(double *point, double, double, void **found, double *)
{
    Self<SCENE> self(on_instance);
    point[0] = 1;
    point[1] = 2;
    *found = static_cast<SCENE *>(self);
    return self.done();
}
ZL_METHOD(Picked, "find-pick", picked_find_pick, 0);

namespace
{

class Pickers : public WidgetWindow
{
protected:
    PLANE *show_plane()
    {
        PLANE *plane = send(Plane, "new-instance", &whole[0], &whole[1], "plane");
        send(plane, "set-instance", client);
        send(plane, "set-method", "count");
        return show(plane, 10, 10);
    }
    static Spot on_pad(PLANE *plane, double x, double y)
    {
        return spot_in(plane, x, y, 0.25 + 2.0 / 28);
    }

    int whole[2] = {};
    VEC2 point = {0.8, 0.8};
};

TEST_F(Pickers, APlaneWrapsOrStopsAtItsEdges)
{
    PLANE *plane = show_plane();
    send(plane, "set-wrapping", 1, 0);
    click(on_pad(plane, 0.501, 0.251));
    EXPECT_EQ(whole[0], 180);
    EXPECT_EQ(whole[1], 90);
    EXPECT_EQ(client->calls, 1);

    drag(on_pad(plane, 0.9, 0.9), on_pad(plane, 1.02, 1.02));
    EXPECT_EQ(plane->offset[0], 360);
    EXPECT_EQ(plane->relative[0], 0);
    EXPECT_EQ(whole[0], 360);
    EXPECT_EQ(plane->offset[1], 0);
    EXPECT_EQ(whole[1], 360);
}

TEST_F(Pickers, APlaneFindsThePeriodOfItsVariables)
{
    PLANE *plane = show_plane();
    send(plane, "set-offset", -180.0, -180.0);
    send(plane, "set-min-max", -1000.0, -20.0, 1000.0, 20.0);
    whole[0] = whole[1] = -200;
    send(plane, "update");
    EXPECT_EQ(plane->offset[0], -360);
    EXPECT_EQ(plane->part[0], 160);
    EXPECT_EQ(plane->value[1], -20);
}

TEST_F(Pickers, ThePlanesSettingsRefuseNoScaleAndEndWithIt)
{
    PLANE *plane = show_plane();
    click(spot_in(plane), EV_BUTTON3);
    ASSERT_TRUE(plane->config_layer);
    for (auto [typed, scale] : {std::pair{"90", 90}, {"0", 90}}) {
        click(spot_in(member(plane->config_layer, "i-yscale")));
        enter(typed);
        EXPECT_EQ(plane->scale[1], scale);
    }
    click(spot_in(member(plane->config_layer, "cb-xwrapping")));
    EXPECT_EQ(plane->wrapping, PLANE_WRAP_Y);
    send(menu, "remove-inter", plane);
    EXPECT_EQ(menu->above, nullptr);
}

TEST_F(Pickers, ASphereMarksAPointOfTheDisc)
{
    SPHERE *sphere = send(Sphere, "new-instance", point, point + 1, nullptr, nullptr, "sphere");
    EXPECT_EQ(point[0], 0); // it was outside
    show(sphere, 8, 6);
    const double rim = std::sqrt(0.5);
    const double cases[][4] = {{0.75, 0.5, 0.5, 0}, {0.5, 1.05, 0, 1}, {1, 0, rim, -rim}};
    for (const auto &[x, y, u, v] : cases) {
        click(spot_in(sphere, x, y, 0.5));
        EXPECT_NEAR(point[0], u, 1e-12);
        EXPECT_NEAR(point[1], v, 1e-12);
    }
}

TEST_F(Pickers, ASphereTakesItsCentreFromThePicture)
{
    RecordingDevice device;
    SCENE *scene = send(Picked, "new-instance", "scene");
    scene->matrix[1][3] = 2; // the answer is the point after it
    scene->matrix_flag = G_MATRIX_MODEL;
    send(manager, "set-current-object", scene);
    VEC3 half = {0.5, 0.5, 0.5};
    device->transform(G_TRANSFORM_SCALE, G_MATRIX_VIEW, half);
    SPHERE *sphere = show<SPHERE>(send(Sphere, "new-item", "sphere"), 8, 8);

    device.picks = {{0, 0, G_PICK_RIGHT}, {0, 0, G_PICK_LEFT}};
    send(sphere, "default-set-center");
    EXPECT_EQ(g_vec3_abs(sphere->center), 0);
    send(sphere, "default-set-center");
    EXPECT_EQ(sphere->center[0], 0.5);
    EXPECT_EQ(sphere->center[1], 1);
    send(scene, "delete");
}

TEST_F(Pickers, TheSphereOfTheGraphicWindowFillsTheUsersBox)
{
    SPHERE *sphere = send(Gd_Sphere, "new-instance", point, point + 1, nullptr, nullptr, "sphere");
    auto press = [&](double x, double y, int state) {
        CTL_EVENT event = {EV_PRESS, EV_BUTTON1, state, x, y, 0, 0, nullptr, 0, nullptr, nullptr};
        send(sphere, "cause-action", &event);
    };
    press(2, 0.5, 0);
    EXPECT_EQ(point[0], 1);
    press(10, 10, EV_CONTROL);
    press(12, 12, 0); // the box has no area yet
    EXPECT_EQ(point[0], 1);
    press(20, 30, EV_SHIFT);
    press(15, 25, 0);
    EXPECT_EQ(point[0], 0);
    EXPECT_EQ(point[1], 0.5);
    send(sphere, "delete");
}

} // namespace
