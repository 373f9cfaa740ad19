// The three ways to cut a picture with a plane, with a real mouse and OpenGL.
#include "fe/clip/solids.hh"
#include "menus/menu.hh"
#include "projects/project.hh"
#include "real_user.hh"
#include "zolpa/scene/scene.h"

using namespace zl;
using namespace zl::test;

TEST(Planes, RulersEditorAndDeviceCutThePicture)
{
    const Function3d cube = make_cube(4, radius, 1, 0.6);
    const Surface2d sphere = send(cube, "fix-level", nullptr, 0.9);
    const Owned<SCENE> scene = send(Scene, "new-instance", "scene");
    send(scene, "set-object", cube);
    send(scene, "set-method", "clip-isoline-disp");
    ASSERT_TRUE(send(Manager, "get-stdmgr"));
    send(send(GraphicDevice, "get-stddev"), "set-grid-patch", G_PATCH);

    RealUser user;
    std::string before;
    auto expect_change = [&](const char *what) {
        user.then([&, what] {
            const std::string now = graphic_window();
            EXPECT_TRUE(now != before) << what;
            before = now;
        });
    };
    user.click("/main/top-row/opts");
    expect_change("the first picture");
    user.click("/main/opts/opt-0/clip-planes/distance", 0.25);
    expect_change("the ruler");

    user.then([&] {
        send(scene, "set-object", sphere);
        send(scene, "set-method", "clip-plane-disp");
        g_ctl_draw_procedure(standard_manager);
    });
    user.click("/main/opts/opt-0/triang2d-clip-plane/clip-plane-editor");
    expect_change("the surface");
    for (const char *control : {"options/show", "force-yz", "invert", "options/show"}) {
        user.click(std::string("/plane-editor-layer/") + control);
        expect_change(control);
    }
    user.click("/plane-editor-layer/dismiss");

    user.then([] { ASSERT_TRUE(g_project_use("clipogl", 1)); });
    user.click("/clip-editor/cb-enabled");
    user.click("/clip-editor/i-normaly");
    user.enter("1");
    expect_change("the device's plane");
    user.use(scene);
}
