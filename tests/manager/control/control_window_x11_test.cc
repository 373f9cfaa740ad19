// The control window on a real display, with a real mouse and keyboard.
#include <gtest/gtest.h>

#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "printed.hh"
#include "real_user.hh"

using namespace zl;
using zl::test::xdotool;

namespace
{

CONTROLDEVICE *dev;

Window window()
{
    return current_ctl_info_x11->window;
}

// Another client of the same display.
struct Neighbour {
    Display *display = XOpenDisplay(nullptr);
    Window window = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 9, 9, 0, 0, 0);
    ~Neighbour() { XCloseDisplay(display); }
    Atom atom(const char *name) { return XInternAtom(display, name, False); }
    XEvent await(int type)
    {
        XEvent event;
        do XNextEvent(display, &event);
        while (event.type != type);
        return event;
    }
};

std::string describe(const CTL_EVENT &event)
{
    const char *graphic = event.window == EV_GRAPHIC_WINDOW ? " graphic" : "";
    std::string keys = event.state & 0xff ? format(" +%d", event.state & 0xff) : "";
    switch (event.type) {
    case EV_PRESS:
        return format("press %d%s%s", event.code, keys.c_str(), graphic);
    case EV_RELEASE:
        return format("release %d (%g, %g)%s", event.code, event.dx, event.dy, graphic);
    case EV_MOTION:
        return format("drag %d (%g, %g)", event.code, event.dx, event.dy);
    case EV_CHAR:
        return format("'%c'%s", event.code, keys.c_str());
    case EV_CTLKEY:
        return format("key %d%s", event.code, keys.c_str());
    }
    return format("type %d%s", event.type, graphic);
}

CTL_EVENT next_event()
{
    CTL_EVENT event;
    EXPECT_EQ(dev->handle_events(&event, 1), 1);
    return event;
}

using Strings = std::vector<std::string>;

// The next events, without the ticks of held buttons.
Strings next_events(size_t count)
{
    Strings result;
    while (result.size() < count) {
        CTL_EVENT event = next_event();
        grect_list_free(event.rects);
        if (event.type != EV_HELD) result.push_back(describe(event));
    }
    return result;
}

void skip_events()
{
    CTL_EVENT event;
    while (dev->handle_events(&event, 0) && event.type != EV_NONE) grect_list_free(event.rects);
}

// Moves the pointer to a pixel of the control window.
void point_at(int x, int y)
{
    xdotool(format("mousemove --window %lu %d %d", window(), x, y));
}

class ControlWindow : public testing::Test
{
protected:
    void SetUp() override
    {
        dev = send(ControlDevice, "get-stddev");
        ASSERT_NE(dev, nullptr);
        point_at(28, 56);
        skip_events();
    }
};

} // namespace

TEST_F(ControlWindow, DrawsInsideItsClipRectanglesUpToTheLastPixel)
{
    dev->clear();
    GRECT_LIST *clip = grect_list_append(nullptr, grect_alloc(1, 1, 3, 4));
    clip = grect_list_append(clip, grect_alloc(5, 2, 7, 4));
    dev->set_clip_rects(clip);
    grect_list_free(clip);
    dev->set_color(RED_COLOR);
    dev->rectangle(6, 3, 2, 1); // corners in any order
    dev->set_clip_rects(nullptr);
    dev->set_color(BLUE_COLOR);
    dev->circle(0, 10, 1); // half of it outside

    Display *display = current_ctl_info_x11->display;
    XImage *image = XGetImage(display, window(), 0, 0, 336, 728, AllPlanes, ZPixmap);
    auto color = [image](int x, int y) { return XGetPixel(image, x, y) & 0xffffff; };
    constexpr unsigned long red = 0xff0000, blue = 0x0000ff, gray = 0x666666;
    struct {
        int x, y;
        unsigned long color;
    } pixels[] = {{56, 28, red},   {55, 28, gray},  {56, 27, gray},  {84, 84, red},
                  {85, 84, gray},  {84, 85, gray},  {140, 56, red},  {139, 56, gray},
                  {140, 55, gray}, {168, 84, red},  {169, 84, gray}, {100, 60, gray},
                  {0, 280, blue},  {27, 280, blue}, {30, 280, gray}, {27, 255, gray}};
    for (auto &pixel : pixels)
        EXPECT_EQ(color(pixel.x, pixel.y), pixel.color) << pixel.x << ", " << pixel.y;
    XDestroyImage(image);
}

TEST_F(ControlWindow, TellsWhatTheUserTypes)
{
    // 67 is the key F1. Called by name, xdotool presses Alt as well with newer keyboard maps.
    xdotool("key a ctrl+a 67 shift+Tab Return shift+b alt+x");
    EXPECT_EQ(next_events(7),
              (Strings{"'a'", "'A' +4", "key 14", "key 3 +1", "key 0", "'B' +1", "'x' +8"}));
}

TEST_F(ControlWindow, FollowsTheMouseWhileAButtonIsHeld)
{
    xdotool("mousedown 1");
    EXPECT_EQ(next_events(1), Strings{"press 256"});
    for (int i = 0; i < 2; i++) {
        CTL_EVENT tick = next_event();
        EXPECT_EQ(tick.type, EV_HELD);
        EXPECT_EQ(tick.code, 256);
        EXPECT_EQ(tick.state, 256);
        EXPECT_EQ(tick.x, 1);
        EXPECT_EQ(tick.y, 2);
    }
    xdotool("mousemove_relative 20 10 mousemove_relative 8 18");
    EXPECT_EQ(next_events(1), Strings{"drag 256 (1, 1)"}); // both ways at once
    xdotool("mousedown 3 mouseup 1 mouseup 3");
    EXPECT_EQ(next_events(3), (Strings{"press 1024", "release 256 (0, 0)", "release 1024 (0, 0)"}));
    EXPECT_EQ(dev->menu_button(), 0);
}

// Somebody else took the release off the queue.
TEST_F(ControlWindow, NoButtonIsHeldForEver)
{
    xdotool("mousedown 1");
    EXPECT_EQ(next_events(1), Strings{"press 256"});
    xdotool("mouseup 1");
    dev->clear_event_queue();
    EXPECT_EQ(next_events(1), Strings{"release 256 (0, 0)"});
    CTL_EVENT event;
    EXPECT_EQ(dev->handle_events(&event, 0), 1);
    EXPECT_EQ(event.type, EV_NONE);
}

TEST_F(ControlWindow, ButtonsOfTheGraphicWindowComeUpAgain)
{
    Display *display = current_ctl_info_x11->display;
    Window graphic =
        XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 50, 50, 0, 0, 0);
    XSelectInput(display, graphic, ButtonPressMask | ButtonReleaseMask | ExposureMask);
    XMapWindow(display, graphic);
    EXPECT_EQ(next_events(1), Strings{"type 256 graphic"});
    xdotool("mousemove 10 10 mousedown 1");
    EXPECT_EQ(next_events(1), Strings{"press 256 graphic"});
    xdotool("mouseup 1");
    EXPECT_EQ(next_events(1)[0].substr(0, 11), "release 256");
    XDestroyWindow(display, graphic);
}

TEST_F(ControlWindow, WaitingCostsNoTime)
{
    ASSERT_EQ(system("(sleep 1.5; xdotool key a) &"), 0);
    clock_t start = clock();
    EXPECT_EQ(next_events(1), Strings{"'a'"});
    EXPECT_LT(double(clock() - start) / CLOCKS_PER_SEC, 0.005);
}

TEST_F(ControlWindow, PastesTheSelection)
{
    Neighbour other;
    XSetSelectionOwner(other.display, XA_PRIMARY, other.window, CurrentTime);
    XSync(other.display, False);
    xdotool("key Insert");
    skip_events();
    XSelectionRequestEvent request = other.await(SelectionRequest).xselectionrequest;
    EXPECT_EQ(request.target, XA_STRING);
    XChangeProperty(other.display, request.requestor, request.property, XA_STRING, 8,
                    PropModeReplace, reinterpret_cast<const unsigned char *>("x\xe4"), 2);
    XEvent answer = {};
    answer.xselection = {SelectionNotify,
                         0,
                         False,
                         other.display,
                         request.requestor,
                         request.selection,
                         XA_STRING,
                         request.property,
                         request.time};
    XSendEvent(other.display, request.requestor, False, NoEventMask, &answer);
    XSync(other.display, False);

    point_at(100, 100);
    xdotool("key b");
    CTL_EVENT event = next_event();
    EXPECT_EQ(describe(event), "'x'");
    EXPECT_EQ(event.x, 1) << "where the pointer was";
    event = next_event();
    EXPECT_EQ(event.code, static_cast<signed char>(0xe4));
    EXPECT_EQ(next_events(1), Strings{"'b'"});
}

TEST_F(ControlWindow, OffersCopiedText)
{
    Neighbour other;
    std::vector<std::unique_ptr<void, int (*)(void *)>> to_free;
    auto paste = [&](Atom target) {
        XConvertSelection(other.display, XA_PRIMARY, target, other.atom("HERE"), other.window,
                          CurrentTime);
        XSync(other.display, False);
        skip_events();
        XTextProperty text = {};
        if (other.await(SelectionNotify).xselection.property)
            XGetTextProperty(other.display, other.window, &text, other.atom("HERE"));
        to_free.emplace_back(text.value, XFree);
        return text;
    };
    xdotool("key a"); // a selection belongs to the time of an event
    EXPECT_EQ(next_events(1), Strings{"'a'"});
    dev->copy_string("two\nlines");
    XTextProperty text = paste(XA_STRING);
    ASSERT_NE(text.value, nullptr);
    EXPECT_STREQ(reinterpret_cast<char *>(text.value), "two\nlines\n");
    EXPECT_EQ(paste(other.atom("TARGETS")).nitems, 2u);
    EXPECT_EQ(paste(other.atom("IMAGE")).value, nullptr);

    dev->copy_string("one line\n");
    int length;
    char *cut = XFetchBuffer(other.display, &length, 0);
    to_free.emplace_back(cut, XFree);
    EXPECT_EQ(std::string(cut, length), "one line\n");
    cut = XFetchBuffer(other.display, &length, 1);
    to_free.emplace_back(cut, XFree);
    EXPECT_EQ(std::string(cut, length), "two\nlines\n");
}

TEST_F(ControlWindow, ReadsALine)
{
    char line[257];
    xdotool("key a b x BackSpace c Return");
    EXPECT_EQ(dev->read_string(1, 5, line, 0), 0);
    EXPECT_STREQ(line, "abc");
    xdotool("key a Escape");
    EXPECT_EQ(dev->read_string(1, 5, line, 0), 1);
    EXPECT_STREQ(line, "");
}

TEST_F(ControlWindow, CollectsExposures)
{
    Neighbour other;
    auto expose = [&](int count) {
        XEvent event = {};
        event.type = Expose;
        event.xexpose.window = window();
        event.xexpose.width = event.xexpose.height = 28;
        for (int i = 0; i < count; i++) {
            event.xexpose.x = 28 * (i % 10);
            XSendEvent(other.display, window(), False, NoEventMask, &event);
        }
        XSync(other.display, False);
        std::vector<GRECT> rects;
        GRECT_LIST *list = next_event().rects;
        for (GRECT_LIST *node = list; node; node = node->next) rects.push_back(*node->rect);
        grect_list_free(list);
        return rects;
    };
    std::vector<GRECT> rects = expose(2);
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_TRUE(grect_equal(&rects[0], 1, 0, 2, 1));
    EXPECT_TRUE(grect_equal(&rects[1], 0, 0, 1, 1));
    rects = expose(35); // the 34th stands for the whole window
    ASSERT_EQ(rects.size(), 2u);
    EXPECT_TRUE(grect_equal(&rects[1], 0, 0, 12, 26));
}

TEST_F(ControlWindow, TilesAdaptToTheHeight)
{
    struct {
        int width, height;
        double units_x, units_y;
    } sizes[] = {{420, 600, 15, 26}, {336, 360, 12, 20}, {336, 728, 12, 26}};
    for (auto &size : sizes) {
        Neighbour other;
        XResizeWindow(other.display, window(), size.width, size.height);
        XSync(other.display, False);
        CTL_EVENT event = next_event();
        EXPECT_EQ(event.type, EV_RESIZE);
        EXPECT_EQ(event.rects, nullptr);
        EXPECT_DOUBLE_EQ(event.dx, size.units_x);
        EXPECT_DOUBLE_EQ(event.dy, size.units_y);
        double width, height;
        dev->get_control_size(&width, &height);
        EXPECT_DOUBLE_EQ(width, size.units_x);
        EXPECT_DOUBLE_EQ(height, size.units_y);
        skip_events();
    }
}

TEST_F(ControlWindow, HasFourteenFreeColors)
{
    VEC3 orange = {1, 0.5, 0};
    for (int i = 16; i < 30; i++) EXPECT_EQ(dev->get_free_color_index(), i);
    EXPECT_EQ(dev->get_free_color_index(), 0);
    dev->change_color(20, &orange);
    EXPECT_EQ(current_ctl_info_x11->foreground & 0xffffff, 0xff7f00u);
    dev->set_color(RED_COLOR);
    EXPECT_NE(printed(2, [&] { dev->change_color(RED_COLOR, &orange); }), "");
    EXPECT_EQ(current_ctl_info_x11->foreground & 0xffffff, 0u);
    dev->set_color(RED_COLOR);
    EXPECT_EQ(current_ctl_info_x11->foreground & 0xffffff, 0xff0000u);
}

// What follows replaces the device, and comes last for this reason.

TEST_F(ControlWindow, SurvivesTheLossOfItsDisplay)
{
    Neighbour other;
    XKillClient(other.display, window());
    XSync(other.display, False);
    CTL_EVENT event;
    auto start = std::chrono::steady_clock::now();
    EXPECT_NE(printed(2, [&] { EXPECT_EQ(dev->handle_events(&event, 1), 0); }), "");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(200));
    char line[257];
    double x, y;
    dev->clear();
    dev->rectangle(0, 0, 1, 1);
    dev->draw_string(0, 0, "a");
    dev->get_mouse(&x, &y);
    dev->update();
    EXPECT_EQ(dev->read_string(0, 0, line, 0), 1);
    EXPECT_EQ(dev->handle_events(&event, 0), 0);

    send(dev, "delete"); // the client's reference,
    send(dev, "delete"); // and that of the standard device
    dev = send(ControlDevice, "get-stddev");
    ASSERT_NE(dev, nullptr);
    EXPECT_EQ(next_event().type, EV_REFRESH);
    send(dev, "delete");
    send(dev, "delete");
}

TEST(ControlWindowSettings, ComeFromTheResourceDatabase)
{
    std::string file = testing::TempDir() + "ctl_resources";
    std::ofstream(file) << "odd.tile: 3x2000-1\nodd.geometry: 500x900+10+20\n"
                           "small.tile: 20x10-16\nsmall.geometry: 20x30+10+20\n"
                           "small.font: no-such-font\n";
    setenv("XENVIRONMENT", file.c_str(), 1);
    std::string name = getenv("DISPLAY");
    setenv("ZolpaControlX11DISPLAY", (name + ".0").c_str(), 1); // a new connection reads them

    std::string output = printed(1, [] { dev = send(ControlX11, "new-instance", "Odd"); });
    ASSERT_NE(dev, nullptr);
    EXPECT_EQ(g_x11_ctl_x_min_size, 5);
    EXPECT_EQ(g_x11_ctl_y_min_size, 1000);
    EXPECT_EQ(g_x11_ctl_y_std_size, 1000);
    EXPECT_EQ(current_ctl_info_x11->width, 500);
    EXPECT_EQ(output.find("tile"), std::string::npos);
    EXPECT_NE(output.find("'odd.font: <font>'"), std::string::npos);
    send(dev, "delete");

    output = printed(2, [] { dev = send(ControlX11, "new-instance", "Small"); });
    ASSERT_NE(dev, nullptr);
    EXPECT_EQ(output, " cannot load font no-such-font, trying fixed instead\n");
    EXPECT_EQ(current_ctl_info_x11->width, 20 * 20);
    EXPECT_EQ(current_ctl_info_x11->height, 30 * 16);
    send(dev, "delete");
    remove(file.c_str());
}

TEST(ControlWindowSettings, WithoutADisplayThereIsNoDevice)
{
    setenv("ZolpaControlX11DISPLAY", ":4711", 1);
    EXPECT_EQ(reported([] { EXPECT_EQ(send(ControlDevice, "get-stddev"), nullptr); }),
              "get_vislist_entry : cannot open X display");
    EXPECT_EQ(ControlX11->first_instance, nullptr);
}
