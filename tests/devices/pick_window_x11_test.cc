// Picks with a real pointer and keyboard.
#include <cstdlib>
#include <gtest/gtest.h>
#include <thread>

#include "devices/pick_window.hh"
#include "kernel/text.hh"
#include "zolpa/picking.h"

using namespace zl;

namespace
{

struct Answer {
    double x, y;
    int code, inside_code;
};

class PickWindow : public testing::Test
{
protected:
    Display *display = XOpenDisplay(nullptr);
    Window window =
        XCreateSimpleWindow(display, DefaultRootWindow(display), 100, 100, 200, 100, 0, 0, 0);

    PickWindow()
    {
        XSelectInput(display, window, ExposureMask | StructureNotifyMask);
        XMapWindow(display, window);
        XEvent event;
        XWindowEvent(display, window, ExposureMask, &event);
    }
    ~PickWindow() override { XCloseDisplay(display); }

    // Waits for a pick while the user does something as soon as the window listens.
    Answer pick(const std::string &action)
    {
        std::thread user([this, action] {
            Display *own = XOpenDisplay(nullptr);
            XWindowAttributes attributes;
            do XGetWindowAttributes(own, window, &attributes);
            while (!(attributes.all_event_masks & ButtonPressMask));
            XCloseDisplay(own);
            EXPECT_EQ(system(("xdotool " + action).c_str()), 0);
        });
        Answer answer;
        answer.inside_code = *wait_for_pick(display, window, &answer.x, &answer.y, &answer.code);
        user.join();
        return answer;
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

TEST_F(PickWindow, TheWindowKeepsTheEventsThatItHad)
{
    pick("mousemove 150 150 click 1");
    XWindowAttributes attributes;
    XGetWindowAttributes(display, window, &attributes);
    EXPECT_EQ(attributes.your_event_mask, ExposureMask | StructureNotifyMask);
}
