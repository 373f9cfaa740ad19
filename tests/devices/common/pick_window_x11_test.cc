// Picks with a real pointer and keyboard.
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

#include "devices/common/pick_window.hh"
#include "devices/common/x_display.hh"
#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "real_user.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/devices/vislist.h"

using namespace zl;
using namespace zl::test;

namespace
{

struct Answer {
    double x, y;
    int code, inside_code;
};

// Picks while the user does something as soon as the window listens.
template <class Wait> Answer pick(Window window, const std::string &action, Wait wait)
{
    std::thread user([window, action] {
        Display *own = XOpenDisplay(nullptr);
        XWindowAttributes attributes;
        do XGetWindowAttributes(own, window, &attributes);
        while (!(attributes.all_event_masks & ButtonPressMask));
        if (action == "kill")
            XKillClient(own, window);
        else if (action == "destroy")
            XDestroyWindow(own, window);
        else
            xdotool(action);
        XCloseDisplay(own);
    });
    Answer answer;
    int *inside_code = wait(&answer.x, &answer.y, &answer.code);
    answer.inside_code = inside_code ? *inside_code : -1;
    user.join();
    return answer;
}

class PickWindow : public testing::Test
{
protected:
    Display *display = g_vislist_entry(nullptr)->display;
    Window window =
        XCreateSimpleWindow(display, DefaultRootWindow(display), 100, 100, 200, 100, 0, 0, 0);

    PickWindow()
    {
        guard_display(display);
        XSelectInput(display, window, ExposureMask | StructureNotifyMask);
        XMapWindow(display, window);
        XEvent event;
        XWindowEvent(display, window, ExposureMask, &event);
    }
    ~PickWindow() override
    {
        XDestroyWindow(display, window);
        XSync(display, False);
    }

    Answer pick(const std::string &action)
    {
        return ::pick(window, action, [this](double *x, double *y, int *code) {
            return wait_for_pick(display, window, x, y, code);
        });
    }
};

} // namespace

TEST_F(PickWindow, TellsPositionsAndCodes)
{
    Answer centre = pick("mousemove 200 150 mousedown 1");
    EXPECT_EQ(centre.x, 0);
    EXPECT_EQ(centre.y, 0);
    EXPECT_EQ(centre.code, G_PICK_LEFT);
    EXPECT_EQ(centre.inside_code, G_PICK_LEFT);

    // Pressed inside, released outside: the position goes beyond the window.
    Answer outside = pick("mousemove 350 100 mouseup 1");
    EXPECT_EQ(outside.code, G_PICK_LEFT_UP);
    EXPECT_EQ(outside.inside_code, 0);
    EXPECT_EQ(outside.x, 1.5);
    EXPECT_EQ(outside.y, 1);

    // The wheel is no pick, and does not repeat the last one.
    EXPECT_EQ(pick("mousemove 101 101 click 4 mousedown 3").code, G_PICK_RIGHT);
    EXPECT_EQ(pick("mouseup 3 mousedown 2 mouseup 2").code, G_PICK_RIGHT_UP);
}

TEST_F(PickWindow, KeysGiveTheirCharacter)
{
    XSetInputFocus(display, window, RevertToParent, CurrentTime);
    XSync(display, False);
    EXPECT_EQ(pick("mousemove 150 150 key shift a").code, 'a');
}

TEST_F(PickWindow, ClicksInOtherWindowsAreNotLeftForLater)
{
    Window other =
        XCreateSimpleWindow(display, DefaultRootWindow(display), 400, 100, 100, 100, 0, 0, 0);
    constexpr long clicks = ButtonPressMask | ButtonReleaseMask | KeyPressMask;
    XSelectInput(display, other, clicks);
    XMapWindow(display, other);
    EXPECT_EQ(pick("mousemove 450 150 click 1 key a mousemove 200 150 mousedown 1").code,
              G_PICK_LEFT);
    XEvent event;
    EXPECT_FALSE(XCheckWindowEvent(display, other, clicks, &event));
    EXPECT_EQ(pick("mouseup 1").code, G_PICK_LEFT_UP);
    XDestroyWindow(display, other);
}

TEST_F(PickWindow, TheWindowKeepsTheEventsThatItHad)
{
    pick("mousemove 150 150 click 1");
    XWindowAttributes attributes;
    XGetWindowAttributes(display, window, &attributes);
    EXPECT_EQ(attributes.your_event_mask, ExposureMask | StructureNotifyMask);
}

TEST_F(PickWindow, ADestroyedWindowEndsThePick)
{
    EXPECT_EQ(pick("destroy").code, G_PICK_RIGHT);
}

TEST_F(PickWindow, ALostDisplayEndsThePick)
{
    EXPECT_EQ(pick("kill").code, G_PICK_RIGHT);
    Answer again;
    EXPECT_EQ(*wait_for_pick(display, window, &again.x, &again.y, &again.code), G_PICK_RIGHT);
}

class PickDevice : public testing::TestWithParam<CLASS *>
{
};
INSTANTIATE_TEST_SUITE_P(Of, PickDevice, testing::Values(&GraphicOgl_record, &GraphicX11_record),
                         [](const auto &device) { return std::string(device.param->name); });

TEST_P(PickDevice, AnswersWhenItIsTheStandardDevice)
{
    GRAPHICDEVICE *dev = send(GetParam(), "new-instance", "pick");
    ASSERT_NE(dev, nullptr);
    send(dev, "set-stddev");
    int size[2] = {200, 200}, origin[2], screen;
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    dev->attribute(G_MODE_GET, G_ORIGIN, origin);
    Display *display;
    Window window, drawing;
    send(dev, "get-window", &display, &screen, &window, &drawing);
    int left = origin[0], top = DisplayHeight(display, screen) - origin[1] - size[1];
    std::string place = format("mousemove %d %d click 3", left + 150, top + 50);
    auto wait = [dev](double *x, double *y, int *code) -> int * {
        return send(dev, "get-pick-pos", x, y, code);
    };
    XEvent earlier = {};
    earlier.xbutton.type = ButtonPress;
    earlier.xbutton.window = window;
    earlier.xbutton.button = Button1;
    XPutBackEvent(display, &earlier);
    Answer answer = pick(window, place, wait);
    EXPECT_EQ(answer.code, G_PICK_RIGHT);
    EXPECT_NEAR(answer.x, 0.5, 0.02);
    EXPECT_NEAR(answer.y, 0.5, 0.02);

    RecordingDevice other;
    EXPECT_EQ(wait(&answer.x, &answer.y, &answer.code), nullptr);
    send(dev, "delete");
}
