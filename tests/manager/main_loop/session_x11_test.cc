// A whole session with a real mouse and keyboard: a client shows an object, and the user moves,
// minimizes and restores layers, answers a question, interrupts a computation and leaves.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <cmath>
#include <unistd.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "manager/control/ctl_x11.hh"
#include "menus/menu.hh"
#include "real_user.hh"
#include "scratch_directory.hh"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/vhdl.h"

using namespace zl;
using namespace zl::test;

struct GLOBE {
    INSTANCE_FIELDS
    int answer;
    int steps;       // of a long computation
    int leaves_menu; // usable meanwhile
};
ZL_CLASS(Globe, TreeObject, GLOBE);

extern "C" void *globe_display()
{
    ZL_RECEIVER(GLOBE);
    GRAPHICDEVICE *dev = send(GraphicDevice, "get-stddev");
    constexpr int steps = 24;
    for (int i = 0; i < steps; i++)
        for (int j = 0; j < steps; j++) {
            dev->begin_patch4();
            for (auto [a, b] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}}) {
                double u = 2 * M_PI * (i + a) / steps, v = M_PI * (j + b) / steps;
                VEC3 n = {std::cos(u) * std::sin(v), std::cos(v), std::sin(u) * std::sin(v)};
                VEC3 p = {0.7 * n[0], 0.7 * n[1], 0.7 * n[2]};
                dev->patch_normal(n);
                dev->patch_vertex(p);
            }
            dev->end_patch4();
        }
    return self.done();
}
ZL_METHOD(Globe, "display", globe_display, 0);

extern "C" void *globe_ask_send()
{
    ZL_RECEIVER(GLOBE);
    self->answer = g_msgbox("Question", "Is the globe round?", mbfYes | mbfNo);
    return self.done();
}
ZL_METHOD(Globe, "ask-send", globe_ask_send, 0);

// Ends when the user aborts it.
extern "C" void *globe_compute_send()
{
    ZL_RECEIVER(GLOBE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    self->steps = 0;
    send(manager, "disable-menu", &self->steps, 0.0, 400.0, int(dfInt));
    if (self->leaves_menu) send(manager, "enable-all-layers");
    while (send(manager, "process-events", nullptr)) self->steps++, usleep(1000);
    send(manager, "enable-menu");
    return self.done();
}
ZL_METHOD(Globe, "compute-send", globe_compute_send, 0);

namespace
{

// Everything in it has to be drawn anew.
void expose_window()
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    XClearArea(info.display, info.window, 0, 0, 0, 0, True);
}

class Session : public testing::Test
{
protected:
    ~Session() override
    {
        for (LAYER *layer : layers) {
            send(manager, "remove-layer", layer);
            send(layer, "delete");
        }
        send(globe, "delete");
    }

    LAYER *add_layer(const char *name, double left, double top, const char *method)
    {
        LAYER *layer = send(Layer, "new-instance", name);
        send(layer, "set-pref-size", 6.0, 5.0);
        send(layer, "set-pref-pos", left, top + 5);
        send(layer, "add-inter", send(Button, "new-instance", method, globe, method));
        send(manager, "add-layer", layer);
        layers.push_back(layer);
        return layer;
    }

    // What the window shows now has this name.
    void look(const std::string &name)
    {
        user.then([=, this] { pictures[name] = control_window(); });
        user.save_picture(name);
    }
    void expect(const std::string &name)
    {
        user.then([=, this] { EXPECT_TRUE(control_window() == pictures[name]) << name; });
    }
    // Also when everything in the window is drawn anew.
    void expect_clean(const std::string &name)
    {
        look(name);
        user.then(expose_window);
        expect(name);
    }

    MANAGER *manager = send(Manager, "get-stdmgr");
    GLOBE *globe = send(Globe, "new-instance", "globe");
    std::vector<LAYER *> layers;
    std::map<std::string, std::string> pictures;
    RealUser user;
};

} // namespace

TEST_F(Session, LayersLeaveNoTrail)
{
    add_layer("first", 1, 10, "ask-send");
    LAYER *second = add_layer("second", 4, 17.3, "ask-send");
    look("start");
    user.drag(6, 17.6, 4.2, 11.7);
    expect_clean("dragged");
    auto minimize = [&] { user.then([] { xdotool(at(7.8, 11.9) + "click 1"); }); };
    minimize();
    expect_clean("minimized");
    minimize();
    expect("dragged");

    user.drag(2.25, 14, 3.25, 14, 3); // the third button resizes
    user.then([&] { EXPECT_NEAR(second->constr_size[0], 5, 0.04); });
    user.drag(3.25, 14, 2.25, 14, 3);
    user.drag(4.2, 11.7, 6, 17.6);
    expect("start");
    user.use(globe);
    EXPECT_NE(pictures["dragged"], pictures["start"]);
    EXPECT_NE(pictures["minimized"], pictures["dragged"]);
}

// On a small screen the units are lower than wide.
TEST_F(Session, LayersKeepTheirFramesInALowWindow)
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    auto set_height = [&](int height) {
        XResizeWindow(info.display, info.window, info.width, height);
        manager->control->reinit();
    };
    const int usual_height = info.height;
    set_height(480);
    add_layer("lower", 1, 4, "ask-send");
    for (int i = 0; i < 4; i++) add_layer("upper", 2 + i, 7 + 1.3 * i, "ask-send");
    user.drag(3, 4.5, 5, 9.5); // under the others
    expect_clean("under others");
    user.use(globe);
    set_height(usual_height);
}

TEST_F(Session, QuestionsAndLongComputations)
{
    add_layer("questions", 1, 10, "ask-send");
    add_layer("work", 1, 17, "compute-send");
    look("start");
    user.click("/questions/ask-send");
    user.save_picture("question");
    user.click("/msgbox/Question/Yes");
    user.then([&] { EXPECT_EQ(globe->answer, mbfYes); });
    expect("start");

    user.click("/work/compute-send");
    user.when([&] { return globe->steps > 20; });
    user.click("/Wait.../pause");
    int steps = 0;
    user.then([&] { steps = globe->steps; }); // it waits
    user.save_picture("computation");
    user.then([&] { EXPECT_EQ(globe->steps, steps); });
    user.click("/Wait.../abort");
    expect("start");
    user.click("/main/top-row/exit");
    user.save_picture("exit");
    user.click("/msgbox/Alert/Yes");
    user.use(globe);
}

// When the menu can't be used the drag means nothing, also afterwards.
TEST_F(Session, ThePictureTurnsWhileTheProgramComputes)
{
    add_layer("work", 1, 17, "compute-send");
    int steps = 20;
    for (const bool turns : {false, true}) {
        auto check = [=, this, &steps] {
            MATRIX44 view;
            manager->graphic->transform(G_MODE_GET, G_MATRIX_VIEW, view);
            EXPECT_NEAR(view[0][2], turns ? 0.8 : 0, 0.01);
            steps = 20;
        };
        user.then([=, this] { globe->leaves_menu = turns; });
        user.click("/work/compute-send");
        user.when([&] { return globe->steps > steps; });
        user.drag_in_picture(0, 0, 0.5, 0);
        user.when([&] { return steps = globe->steps + 20; }); // a moment later
        user.then([] {});
        user.when([&] { return globe->steps > steps; });
        user.then(check);
        user.when([] { return true; });
        user.click("/Wait.../abort");
        user.then(check);
    }
    user.use(globe);
}

// The program does nothing else, but the window tells what it waits for.
TEST_F(Session, TheWindowIsDrawnWhileTheUserPicksInThePicture)
{
    const ScratchDirectory directory;
    look("start");
    user.then([&] {
        expose_window();
        ASSERT_EQ(system("(sleep 1; import -window zolpaControl -depth 8 rgb:seen;"
                         " xdotool mousemove 100 100 click 1) &"),
                  0);
        double x, y;
        int code;
        EXPECT_TRUE(send(manager->graphic, "get-pick-pos", &x, &y, &code));
        std::ifstream seen("seen");
        EXPECT_TRUE(pictures["start"] == std::string(std::istreambuf_iterator<char>(seen), {}));
    });
    user.use(globe);
}

TEST_F(Session, LayersOutOfSightComeBack)
{
    LAYER *layer = add_layer("shy", 1, 10, "ask-send");
    send(layer, "add-inter", send(Button, "new-instance", "make-invisible-send", layer, "hide"));
    look("start");
    user.click("/shy/hide");
    user.then([&] {
        EXPECT_EQ(manager->hidden_layers, 1);
        xdotool(at(item_at("/restore-layers/restore")) + "mousedown 1 mousemove_relative 20 0");
    });
    user.save_picture("list");
    user.then([] { xdotool("mouseup 1"); });
    user.then([&] { EXPECT_EQ(manager->hidden_layers, 0); });
    expect("start");
    user.use(globe);
}
