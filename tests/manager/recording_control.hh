// A control device for tests: it keeps what is drawn and hands out prepared events, so that items,
// layers and whole panels are tested without a window.
//
//     RecordingControl control; // the standard device until the end of the block
//     control.click("ok");      // where the text stands; the events wait for handle_events
//     EXPECT_EQ(control.color_at(3, 2), RED_COLOR);
//     EXPECT_TRUE(control.shows("done"));
//
// What happens in a loop that the test cannot look into is prepared as a step. Steps are taken one
// by one, each when the events before it are used up:
//
//     control.later([&] { control.click("Yes"); });
//     EXPECT_EQ(g_msgbox("Question", "Really?", mbfYes | mbfNo), mbfYes);
//
// The window has 28 pixels for a unit. A character is 0.25 wide, a line of text 0.5 high.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "zolpa/manager/ctldev.h"

namespace zl::test
{

// Everything that is drawn, in the order of drawing.
struct Drawn {
    enum Kind { rectangle, circle, line, text } kind;
    GRECT rect; // the box around it; a line runs from x0, y0 to x1, y1
    int color;
    std::string label;       // of a text, which stands on the lower edge of its box
    std::vector<GRECT> clip; // empty when the device doesn't clip

    bool covers(double x, double y) const; // lines and texts cover nothing
};

class RecordingControl
{
public:
    explicit RecordingControl(double width = 12, double height = 26);
    ~RecordingControl();
    RecordingControl(const RecordingControl &) = delete;
    RecordingControl &operator=(const RecordingControl &) = delete;

    CONTROLDEVICE *operator->() const { return dev; }
    operator CONTROLDEVICE *() const { return dev; }

    // ---- what was drawn

    std::vector<Drawn> drawn;
    std::vector<Drawn> all(Drawn::Kind kind) const;
    void forget() { drawn.clear(); }

    // What the user sees now, under all that was painted over it.
    int color_at(double x, double y) const;
    bool shows(const std::string &text) const;
    std::vector<std::string> texts() const; // the visible ones, in the order of drawing
    GRECT place_of(const std::string &text) const;

    std::map<int, std::vector<double>> free_colors; // red, green and blue by index
    std::string copied;                             // by copy_string

    // ---- what the user does. Each of these appends events.

    void press(double x, double y, int button = EV_BUTTON1);
    void move(double x, double y);
    void release(double x, double y);
    void release() { release(pointer[0], pointer[1]); }
    void hold(int ticks = 1);
    void click(double x, double y, int button = EV_BUTTON1);
    void click(const std::string &text, int button = EV_BUTTON1);
    void drag(double x0, double y0, double x1, double y1, int button = EV_BUTTON1);
    void type(const std::string &text);
    void key(int special_key); // such as KEY_RETURN
    void expose(std::vector<GRECT> rects);
    void resize(double width, double height);

    int modifiers = 0; // keys held during the following events: EV_SHIFT, EV_CONTROL, EV_ALT

    void later(std::function<void()> step) { steps.push_back(std::move(step)); }

    // After the last event and step handle_events answers 0, as if the window were gone, when it
    // should wait: loops end and the test goes on.
    std::deque<CTL_EVENT> events;
    std::deque<std::function<void()>> steps;
    std::deque<std::string> answers; // for read_string, which is cancelled without any

    double size[2];
    CONTROLDEVICE *dev;

private:
    void append(int type, int code, double x, double y);
    VEC2 pointer = {}; // after all events so far
    int held = 0;
};

} // namespace zl::test
