// The panels of surfaces, and the progress window of a minimisation, as the user meets them.
#include "geom2d/surface/films.hh"
#include "manager/desk.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

TEST_F(Desk, TheUserShowsTheWireAloneAndPausesAndAbortsAMinimisation)
{
    ASSERT_TRUE(g_project_use("dual", 0));
    const Film film({patch(15, 15, [](const Vec3 &p) {
        return p + Vec3(0, 0, std::sin(pi * p[0]) * std::sin(pi * p[1]) + p[0] * p[1]);
    })});
    CLASS *window = class_named("MinInfo");
    send(window, "set-loops", 10000);
    int drawn_before_pause = 0;
    control.later([&] { control.click("bnd"); });
    control.later([&] { control.click("geom"); });
    control.later([&] {
        EXPECT_EQ(film.grid()->flag & (GEOM2D_SHOW_SURFACE | GEOM2D_SHOW_BND), GEOM2D_SHOW_BND);
        control.click("CG-step");
    });
    control.later([&] { control.click("Stop/Cont"); });
    control.later([&] {
        drawn_before_pause = device.frames;
        EXPECT_TRUE(control.shows("Dirichlet CG Info"));
        control.click("LU-step"); // which cannot be used now
    });
    control.later([&] {
        EXPECT_EQ(device.frames, drawn_before_pause);
        control.click("Abort");
    });
    const std::string output = printed(1, [&] { send(manager, "handle", film); });
    EXPECT_TRUE(control.steps.empty());
    EXPECT_EQ(output.find("diri-lu"), std::string::npos);
    EXPECT_EQ(order().find("Wait"), std::string::npos);
    EXPECT_TRUE(is_consistent(film.grid()));
    EXPECT_TRUE(send(window, "get-abort"));

    send(window, "open", "outer");
    send(window, "open", "inner");
    EXPECT_FALSE(send(window, "get-abort"));
    send(window, "close");
    EXPECT_TRUE(control.shows("outer"));
    send(window, "close");
    EXPECT_EQ(reported([&] { send(window, "close"); }), "mininfo_close: info layer not open");
    EXPECT_EQ(reported([&] { send(window, "set-loops", 0); }),
              "mininfo_set_loops: loops must be positive");
}

TEST_F(Desk, ACurveThatHasShrunkToAPointGoesOnRequest)
{
    const Geom fan = patch(4, 4, [](const Vec3 &p) { return Vec3(p[0] * p[1], p[1], 0); });
    printed(1, [&] { send(fan, "close-send"); });
    EXPECT_TRUE(is_active(fan.curve(0)));
    ASSERT_TRUE(send(Geom2d, "close-config-send"));
    control.later([&] { control.click("remove small"); });
    show();
    printed(1, [&] { send(fan, "close-send"); });
    EXPECT_FALSE(is_active(fan.curve(0)));
}
