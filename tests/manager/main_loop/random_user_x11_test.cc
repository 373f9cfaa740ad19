// A user who does anything at all, with a real mouse and keyboard, while the program keeps up or
// not. random_user_test.cc does more of it without a window.
//
// RANDOM_SEED chooses another run, RANDOM_EVENTS sets its length.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <atomic>
#include <cstdio>
#include <random>
#include <thread>

#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/playground.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

namespace
{

// Writes the commands for xdotool.
class Script
{
public:
    Script(unsigned seed, Window window) : random(seed), window(window) {}

    std::string write(int actions)
    {
        while (actions-- > 0) {
            const bool modified = !below(6);
            const char *modifier = pick({"shift", "ctrl", "alt"});
            if (modified) text += format("keydown --delay 0 %s\n", modifier);
            do_something();
            if (modified) text += format("keyup --delay 0 %s\n", modifier);
        }
        return text;
    }

private:
    int below(int end) { return std::uniform_int_distribution(0, end - 1)(random); }
    template <class Value> Value pick(std::initializer_list<Value> values)
    {
        return values.begin()[below(int(values.size()))];
    }

    void move()
    {
        text += format("mousemove --window %lu %d %d\n", window, below(340), below(730));
    }

    void do_something()
    {
        const int button = pick({1, 1, 1, 1, 1, 2, 3, 3, 4, 5});
        move();
        switch (below(12)) {
        case 0:
        case 1:
        case 2:
            text += format("mousedown %d\n", button);
            for (int way = below(5); way > 0; way--) move();
            text += format("mouseup %d\n", button);
            return;
        case 3:
        case 4:
            text += format("key --delay 0 %s\n",
                           pick({"Return", "Escape", "Tab", "Up", "Down", "BackSpace", "Left",
                                 "Home", "End", "Delete", "Insert", "F3"}));
            return;
        case 5:
            text += format("key --delay 0 %d %d\n", below(10), below(10));
            return;
        case 6:
            if (below(8)) return;
            text += format("windowsize %lu %d %d\n", window, 100 + below(600), 100 + below(800));
            return;
        }
        text += format("mousedown %d\nmouseup %d\n", button, button); // "click" takes its time
    }

    std::mt19937 random;
    Window window;
    std::string text;
};

void close_window(Window window)
{
    Display *display = XOpenDisplay(nullptr);
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.format = 32;
    XSendEvent(display, window, False, NoEventMask, &event);
    XCloseDisplay(display);
}

// The manager ends with the session, so that what is left can be counted.
void play(unsigned seed, int actions)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    manager->ask_on_exit = 0;
    PLAYGROUND *playground = new_playground();
    const Window window = current_ctl_info_x11->window;
    std::atomic<bool> finished = false;
    std::thread user([&] {
        FILE *xdotool = popen("xdotool -", "w");
        fputs(Script(seed, window).write(actions).c_str(), xdotool);
        EXPECT_EQ(pclose(xdotool), 0);
        finished = true;
        close_window(window);
    });
    while (!finished) {
        send(manager, "handle", playground); // until the user finds the exit
        send(playground, "rebuild");
    }
    user.join();
    send(playground, "delete");
    for (int references = 2; references > 0; references--) send(manager, "delete");
}

} // namespace

TEST(RandomUser, LeavesNothingBehind)
{
    const unsigned seed = setting("RANDOM_SEED", 1);
    const int actions = int(setting("RANDOM_EVENTS", 1000));
    SCOPED_TRACE("RANDOM_SEED=" + std::to_string(seed));
    Census before, after;
    const std::string output = printed(1, [&] {
        play(1, 50); // makes what stays for good
        before = count_objects();
        play(seed, actions);
        after = count_objects();
    });
    EXPECT_EQ(output.find("ERROR"), std::string::npos) << output;
    EXPECT_EQ(after, before);
}
