// The page "trans" and the camera, by where they bring points in the window.
#include "menus/menu_desk.hh"
#include "printed.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"
#include "zolpa/menus.h"
#include "zolpa/scene/camera.h"

namespace zl::test
{
namespace
{

class View : public MenuDesk
{
protected:
    View() { begin_with(mesh); }

    testing::AssertionResult appears(Vec3 point, const Vec3 &expected)
    {
        for (int type : {G_MATRIX_VIEW, G_MATRIX_PROJECTION}) {
            MATRIX44 matrix;
            device->transform(G_MODE_GET, type, matrix);
            g_matrix44_mult_vec3(matrix, point);
        }
        if (length(point - expected) < 1e-4) return testing::AssertionSuccess();
        return testing::AssertionFailure() << point[0] << " " << point[1] << " " << point[2];
    }
    void set_ruler(const std::string &path, double value)
    {
        g_bar1d_put_bar_value(item_at<BAR1D>(path), value);
    }

    TRIANG2D *mesh = new_triangle("far away", 6e5);
};

TEST_F(View, FitsAMeshOfAnySizeAndPlace)
{
    for (int i = 0; i < 3; i++) mesh->x[i] += 1e7, mesh->y[i] *= 4.0 / 3;
    MATRIX44 turned = {{0, -3, 0, 5}, {3, 0, 0, 6}, {0, 0, 3, 7}, {0, 0, 0, 1}};
    device->transform(G_MODE_SET, G_MATRIX_VIEW, turned);
    for (int twice = 0; twice < 2; twice++) {
        click_at("/main/trans/fit2window/fit2window");
        EXPECT_TRUE(appears({1e7, 0, 0}, {0.8, -0.6, 0}));
    }
    device.picks = {{0.8, -0.6, G_PICK_LEFT}};
    send(mesh, "pick-center-send");
    EXPECT_TRUE(appears({1e7, 0, 0}, {0, 0, 0}));
    mesh->x[1] = mesh->x[0], mesh->y[2] = 0; // a single point
    EXPECT_NE(reported([&] { send(mesh, "fit2window-send"); }), "");
    EXPECT_TRUE(appears({1e7, 0, 0}, {0, 0, 0}));
}

TEST_F(View, ACameraLooksInPerspective)
{
    CAMERA *camera = send(Camera, "new-instance", "camera");
    send(camera, "push");
    EXPECT_TRUE(appears({0.5, 0.25, 0}, {0.5, 0.25, -0.5}));
    send(camera, "delete");
    // From the right, with an up vector that leans.
    send(Camera, "set", 5.0, 1.0, 0.0, 1.0, 1.0, 0.0, 3.0, 1.0, 0.0, 2.0, 7.0, 8.0);
    EXPECT_TRUE(appears({2, 1.3, -0.6}, {0.4, 0.2, 1}));

    control.later([&] { control.click(1, 1, EV_BUTTON2); });
    send(mesh, "virtual-inter-send");
    EXPECT_EQ(device.patches.size(), 3u); // one for each eye, and the mark
    EXPECT_TRUE(appears({2, 1.3, -0.6}, {0.4, 0.2, 1}));
}

TEST_F(View, TheCameraPageMovesTheEye)
{
    const std::string page = "/main/trans/camera/view/";
    show_page("trans");
    click_at("/main/trans/trans-row/camera");
    click_at("/main/trans/trans-row/use");
    EXPECT_TRUE(appears({0.5, 0, 0}, {0.5, 0, -0.25}));
    set_ruler(page + "up", 90);
    set_ruler(page + "focal", 2);
    set_ruler(page + "look-point/x", -0.5);
    EXPECT_TRUE(appears({0.5, 0, 0}, {0, 0.5, -0.25}));
    click_at(page + "camera-position/mode/reset");
    auto *editor = item_at<MATRIX_EDIT>(page + "camera-position");
    editor->current.rotation[1] = 90;
    send(editor, "compute-matrix", 0);
    EXPECT_TRUE(appears({0, 0, -0.5}, {0.5, 0, -0.25}));
    click_at("/main/trans/trans-row/use");
    z_scale = 2;
    send(Camera, "set-def-stereo-proj", -1);
    EXPECT_TRUE(appears({0, 0, 0.25}, {-0.05, 0, 0.5}));
    z_scale = 1;
}

TEST_F(View, ASpaceballTurnsMovesAndScales)
{
    static const struct Case {
        Vec3 force, torque;
        int button;
        Vec3 image; // of (1, 0, 0)
    } cases[] = {{{149, 0, 0}, {140, 140, 140}, 0, {1, 0, 0}},
                 {{200, 0, -400}, {}, 0, {1, 0, 0.25}},
                 {{}, {0, 0, -400}, 0, {0, 1, 0}},
                 {{0, 0, 1300}, {}, 1, {0.5, 0, 0}}},
      *now;
    control->spaceball = [](double *time, VEC3 *force, VEC3 *torque, int *button) {
        *time = 1e5, *button = now->button;
        now->force.copy_to(*force);
        now->torque.copy_to(*torque);
    };
    for (now = cases; now != std::end(cases); now++) {
        click_at("/main/trans/object/mode/reset");
        send(manager, "calc-spaceball");
        EXPECT_TRUE(appears({1, 0, 0}, now->image)) << now - cases;
    }
}

} // namespace
} // namespace zl::test
