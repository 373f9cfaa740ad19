// A user with a real mouse and keyboard, for *_x11_test.cc. What he is to do is prepared as steps.
// Each is taken when the program has served the one before and waits for the next event, so that
// nothing sleeps, and a step may look at the program's objects:
//
//     RealUser user;
//     user.click("/main/top-row/trans");
//     user.drag_in_picture(0, 0, 0.5, 0);
//     user.then([&] { EXPECT_NE(graphic_window(), before); });
//     user.use(scene); // "handle", until the steps are used up
//
// Panels need no main loop. There he can act at once:
//
//     user.act(at(slider, 0.5) + "click 1");
//     EXPECT_EQ(opacity, 0.5);
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <utility>

#include "zolpa/manager/manager.h"

namespace zl::test
{

class RealUser
{
public:
    void then(std::function<void()> step)
    {
        steps.push_back({std::move(step), std::exchange(condition, nullptr)});
    }
    // The next step is taken as soon as this holds, also while the program computes.
    void when(std::function<bool()> holds) { condition = std::move(holds); }

    // At a place in an item, from 0 at its left or upper edge to 1.
    void click(const std::string &path, double x = 0.5, double y = 0.5, int button = 1);
    // Across the control window, in its own units. The program serves the user on the way.
    void drag(double x0, double y0, double x1, double y1, int button = 1);
    // Positions run from -1 (left, bottom) to 1.
    void drag_in_picture(double x0, double y0, double x1, double y1);
    // Into the control window.
    void type(const std::string &text);
    void key(const std::string &name); // as xdotool knows it: "Return", "ctrl+g"
    void enter(const std::string &text) { type(text), key("Return"); }
    // See below.
    void save_picture(const std::string &name);

    void use(void *object);
    void serve(); // without a main loop
    void act(const std::string &commands);

private:
    struct Step {
        std::function<void()> take;
        std::function<bool()> condition; // or NULL
    };

    static int handle_events(CTL_EVENT *event, int wait);
    void run(const std::function<void(MANAGER *)> &loop);

    std::deque<Step> steps;
    std::function<bool()> condition; // of the next one
};

// ---- commands for xdotool

void xdotool(const std::string &commands);
// Moves the pointer to a place of the control window, in its own units.
std::string at(double x, double y);
// The same to a place in an item, from 0 at its left or upper edge to 1.
std::string at(const void *item, double x = 0.5, double y = 0.5);

// ---- what the user sees

// The pixels of a window.
std::string control_window();
std::string graphic_window();

// With ZL_TEST_PICTURES=FOLDER in the environment, leaves a picture of a window there.
void save_picture(const std::string &name, const char *window = "root");

// Runs a part of a test as a program of its own, with its own windows and settings. The test itself
// must not have opened any.
void in_own_process(const std::function<void()> &part);

} // namespace zl::test
