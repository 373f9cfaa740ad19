// A user with a real mouse and keyboard, for *_x11_test.cc. What he is to do is prepared as steps.
// Each is taken when the program has served the one before and waits for the next event, so that
// nothing sleeps, and a step may look at the program's objects:
//
//     RealUser user;
//     user.click("/main/top-row/trans");
//     user.drag_in_picture(0, 0, 0.5, 0);
//     user.then([&] { EXPECT_NE(graphic_window(), before); });
//     user.use(scene); // "handle", until the steps are used up
#pragma once

#include <deque>
#include <functional>
#include <string>

#include "zolpa/manager/manager.h"

namespace zl::test
{

class RealUser
{
public:
    void then(std::function<void()> step) { steps.push_back(std::move(step)); }

    // At a place in an item, from 0 at its left or upper edge to 1.
    void click(const std::string &path, double x = 0.5, double y = 0.5, int button = 1);
    // Positions run from -1 (left, bottom) to 1.
    void drag_in_picture(double x0, double y0, double x1, double y1);
    // Into the control window.
    void type(const std::string &text);
    void key(const std::string &name); // as xdotool knows it: "Return", "ctrl+g"
    void enter(const std::string &text) { type(text), key("Return"); }
    // With ZL_TEST_PICTURES=FOLDER in the environment, leaves a picture of the screen there.
    void save_picture(const std::string &name);

    void use(void *object);

    std::deque<std::function<void()>> steps;
};

// The pixels of the graphic window.
std::string graphic_window();

// Runs a part of a test as a program of its own, with its own windows and settings. The test itself
// must not have opened any.
void in_own_process(const std::function<void()> &part);

} // namespace zl::test
