// Whole sessions at the standard menus with a real mouse and keyboard, each in a process of its
// own.
#include <gtest/gtest.h>

#include <cmath>
#include <unistd.h>

#include "kernel/system/text.hh"
#include "menus/menu.hh"
#include "real_user.hh"
#include "scratch_directory.hh"
#include "zolpa.h"

namespace zl::test
{
namespace
{

// A saddle that is far too large for the window, and far from it.
SCENE *new_saddle()
{
    constexpr int side = 12;
    TRIANG2D *mesh = send(Triang2d, "new-instance", "saddle");
    send(mesh, "list-alloc", side * side, 2 * side * side);
    for (int p = 0; p < side * side; p++) {
        const double u = p % side - 5.5, v = p / side - 5.5;
        mesh->x[p] = 1000 + 10 * u, mesh->y[p] = 10 * v, mesh->z[p] = u * u - v * v;
        if (u > 5 || v > 5) continue;
        for (const auto &corners :
             {std::array{p, p + 1, p + side}, {p + 1, p + side + 1, p + side}})
            std::ranges::copy(corners, mesh->vertex[mesh->number_of_elements++]);
    }
    mesh->number_of_points = side * side;
    SCENE *scene = send(Scene, "new-instance", "saddle");
    scene->object = (INSTANCE *)mesh;
    return scene;
}

class Session : public testing::Test
{
protected:
    Session() { setenv("HOME", directory.path.c_str(), 1); }

    // What the user did last has changed the picture.
    void expect_change(const char *what)
    {
        user.then([=, this] {
            const std::string before = std::exchange(picture, graphic_window());
            EXPECT_TRUE(picture != before) << what;
        });
        user.save_picture(what);
    }
    void keep_picture()
    {
        user.then([] { std::ofstream("picture") << graphic_window(); });
    }
    void expect_kept_picture()
    {
        user.then([] {
            std::ifstream file("picture");
            EXPECT_TRUE(graphic_window() == std::string(std::istreambuf_iterator<char>(file), {}));
        });
    }

    void fit_turn_relight_and_copy()
    {
        expect_change("empty");
        user.click("/main/top-row/trans");
        user.click("/main/trans/fit2window/fit2window");
        expect_change("fitted");
        user.drag_in_picture(0.1, -0.2, 0.4, 0.3);
        expect_change("turned");
        user.key("l");
        user.click("/main/light/light-color", 0.6, 0.3);
        expect_change("relit");
        user.key("m");
        for (const char *button : {"object-tree/mark", "object-tree/hardcopy", "bigbutton[2][1]"})
            user.click(std::string("/main/manag/") + button);
        user.click("/main/manag/scene/trans");
        user.click("/scene-trans/mode");
        user.click("/combo-box/combo-list", 0.5, 0.37); // "model"
        user.click("/scene-trans/matrix/ruler/trans/z", 0.6);
        user.save_picture("scene-trans");
        user.click("/scene-trans/dismiss");
        user.click("/main/manag/bigbutton[0][1]");
        expect_change("copied");
    }

    void choose_file(const std::string &list, const char *name)
    {
        user.click("/main/manag/misc/" + list);
        user.enter(name);
    }

    ScratchDirectory directory;
    RealUser user;
    std::string picture;
};

TEST_F(Session, StatusAndGeometryBringThePictureBack)
{
    in_own_process([&] {
        fit_turn_relight_and_copy();
        choose_file("write-st", "my.st");
        choose_file("write-gr", "my.gr");
        keep_picture();
        user.key("alt+x");
        user.click("/msgbox/Alert/Yes");
        user.use(new_saddle());
    });
    in_own_process([&] {
        choose_file("read-gr", "my.gr");
        choose_file("read-st", "my.st");
        expect_kept_picture();
        user.use(send(Scene, "new-instance", "empty"));
    });
}

TEST_F(Session, TheLogIsReplayedToTheSamePicture)
{
    in_own_process([&] {
        std::ofstream(".zolparc") << "Manager = { log_events = 2; }";
        fit_turn_relight_and_copy();
        keep_picture();
        user.use(new_saddle());
        std::filesystem::rename(format("manager.%d.log", getpid()), "manager.replay");
    });
    in_own_process([&] {
        std::ofstream(".zolparc") << "Manager = { replay_scale = 0.1; }";
        expect_kept_picture();
        user.use(new_saddle());
    });
}

// From the middle to half of the radius, the sphere turns by 2 atan(1/2).
TEST_F(Session, DraggingTurnsThePictureOnBothDevices)
{
    for (CLASS *isa : {GraphicOgl, GraphicX11})
        in_own_process([&] {
            if (isa == GraphicX11) setenv("NoGraphicOgl", "", 1);
            MATRIX44 view;
            auto look = [&] {
                ASSERT_EQ(standard_manager->graphic->isa, isa);
                EXPECT_EQ(standard_manager->mouse_active, nullptr);
                standard_manager->graphic->transform(G_MODE_GET, G_MATRIX_VIEW, view);
            };
            user.drag_in_picture(0, 0, 0.5, 0);
            user.then([&] {
                look();
                EXPECT_NEAR(view[0][2], 0.8, 0.01);
            });
            user.drag_in_picture(0.5, 0, 0, 0);
            user.then([&] {
                look();
                EXPECT_NEAR(view[0][0], 1, 1e-4);
            });
            user.then([] { // the click is the pick's, and turns nothing
                EXPECT_EQ(system("(sleep 1; xdotool mousemove_relative 45 0 click 1) &"), 0);
                send(standard_manager->current, "pick-center-send");
            });
            user.then([&] {
                look();
                EXPECT_NEAR(view[0][0], 1, 1e-4);
                EXPECT_LT(view[0][3], -0.1);
            });
            user.use(new_saddle());
        });
}

} // namespace
} // namespace zl::test
