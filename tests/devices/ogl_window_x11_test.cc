// The window of the OpenGL device: what users, window managers and servers do to it, the client and
// its device survive.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <chrono>
#include <cstdlib>
#include <string>

#include "devices/ogl.hh"
#include "kernel/class.hh"

using namespace zl;

namespace
{

GRAPHICDEVICE *dev;

const OGL_INFO &info()
{
    return *static_cast<OGL_INFO *>(dev->dev_info);
}

void draw_frame(const VEC3 background)
{
    VEC3 color = {background[0], background[1], background[2]};
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, color);
    dev->clear();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
}

// The colour that the screen shows, asked for by another client.
unsigned long on_screen(int x, int y)
{
    Display *other = XOpenDisplay(nullptr);
    XImage *image = XGetImage(other, DefaultRootWindow(other), x, y, 1, 1, AllPlanes, ZPixmap);
    unsigned long pixel = XGetPixel(image, 0, 0) & 0xffffff;
    XDestroyImage(image);
    XCloseDisplay(other);
    return pixel;
}

class OglWindow : public testing::Test
{
protected:
    void SetUp() override
    {
        dev = send(GraphicDevice, "get-stddev");
        ASSERT_NE(dev, nullptr);
        int size[2] = {200, 200};
        dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    }
};

const VEC3 red = {1, 0, 0}, green = {0, 1, 0};

} // namespace

TEST_F(OglWindow, FollowsWhoeverResizesAndMovesIt)
{
    Display *other = XOpenDisplay(nullptr);
    XMoveResizeWindow(other, info().parent, 50, 60, 320, 160);
    XSync(other, False);
    XCloseDisplay(other);
    draw_frame(red);
    int size[2], origin[2];
    double aspect;
    dev->attribute(G_MODE_GET, G_RESOLUTION, size);
    dev->attribute(G_MODE_GET, G_ASPECTRATIO, &aspect);
    dev->attribute(G_MODE_GET, G_ORIGIN, origin);
    EXPECT_EQ(size[0], 320);
    EXPECT_EQ(size[1], 160);
    EXPECT_EQ(aspect, 2);
    EXPECT_EQ(origin[0], 55) << "behind the border";
    EXPECT_EQ(origin[1], 1024 - 65 - 160);
    EXPECT_EQ(on_screen(55, 65), 0xff0000u);
    EXPECT_EQ(on_screen(55 + 319, 65 + 159), 0xff0000u);
    dev->attribute(G_MODE_SET, G_ORIGIN, origin);
    draw_frame(green);
    EXPECT_EQ(on_screen(55, 65), 0x00ff00u);
}

TEST_F(OglWindow, FillsTheScreenWithoutAWindowManager)
{
    auto start = std::chrono::steady_clock::now();
    draw_frame(red);
    dev->set_full_screen(1);
    draw_frame(green);
    for (int x : {0, 1279})
        for (int y : {0, 1023}) EXPECT_EQ(on_screen(x, y), 0x00ff00u);
    dev->set_full_screen(0);
    draw_frame(red);
    EXPECT_EQ(on_screen(1279, 1023), 0u);
    EXPECT_EQ(info().width, 200);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_F(OglWindow, ChangesItsBufferModeWithThePicture)
{
    int off = 0, on = 1, state = 1, width = 5;
    dev->attribute(G_MODE_SET, G_LINE_WIDTH, &width);
    dev->attribute(G_MODE_SET, G_DOUBLEBUFFER, &off);
    dev->attribute(G_MODE_GET, G_DOUBLEBUFFER, &state);
    dev->attribute(G_MODE_GET, G_LINE_WIDTH, &width);
    EXPECT_EQ(state, 0);
    EXPECT_EQ(width, 5);
    draw_frame(green);
    EXPECT_EQ(on_screen(info().width, info().width), 0x00ff00u);
    dev->attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
    draw_frame(red);
    EXPECT_EQ(on_screen(info().width, info().width), 0xff0000u);
}

TEST_F(OglWindow, ALongDrawingIsInterruptedWithTheMiddleButton)
{
    EXPECT_EQ(dev->user_break(), 1) << "not in abort mode";
    send(dev, "set-abort-mode", 1);
    EXPECT_EQ(dev->user_break(), 0);
    ASSERT_EQ(system("xdotool mousemove 100 100 click 1 click 2"), 0);
    draw_frame(red);
    EXPECT_EQ(dev->user_break(), 1);
    send(dev, "set-abort-mode", 0);
}

TEST_F(OglWindow, TwoDevicesDrawInTurns)
{
    GRAPHICDEVICE *first = dev, *second = send(first->isa, "new-instance", "second");
    ASSERT_NE(second, nullptr);
    send(second, "set-stddev");
    int place[2] = {600, 300};
    second->attribute(G_MODE_SET, G_ORIGIN, place);
    dev = second;
    draw_frame(green);
    send(first, "set-stddev");
    dev = first;
    draw_frame(red);
    EXPECT_EQ(on_screen(650, 1024 - 350), 0x00ff00u);
    EXPECT_EQ(on_screen(100, 100), 0xff0000u);
    send(second, "delete");
    draw_frame(green);
    EXPECT_EQ(on_screen(100, 100), 0x00ff00u);
}

TEST_F(OglWindow, TheWindowManagerClosesItWithoutHurtingTheClient)
{
    Atom *protocols;
    int count;
    Display *other = XOpenDisplay(nullptr);
    ASSERT_TRUE(XGetWMProtocols(other, info().parent, &protocols, &count));
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = info().parent;
    event.xclient.message_type = XInternAtom(other, "WM_PROTOCOLS", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = long(protocols[0]);
    XSendEvent(other, info().parent, False, NoEventMask, &event);
    XSync(other, False);
    XFree(protocols);
    XCloseDisplay(other);
    draw_frame(green);
    EXPECT_EQ(on_screen(100, 100), 0x00ff00u) << "there is no window manager to make it an icon";
}

// The last test, since it leaves a broken device behind.
TEST_F(OglWindow, ALostConnectionSilencesTheDeviceAndAnotherOneCanBeMade)
{
    Display *other = XOpenDisplay(nullptr);
    XKillClient(other, info().parent);
    XSync(other, False);
    XCloseDisplay(other);
    testing::internal::CaptureStderr();
    for (int i = 0; i < 3; i++) draw_frame(red);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("is lost"), std::string::npos);
    EXPECT_EQ(dev->begin_list(0), 0);
    send(dev, "set-stddev");
    send(dev, "delete");
    send(dev, "delete");
    dev = send(GraphicDevice, "get-stddev");
    ASSERT_NE(dev, nullptr);
    draw_frame(green);
    EXPECT_EQ(on_screen(50, 50), 0x00ff00u);
}

TEST(OglDevice, NoDisplayIsAFailureNotTheEnd)
{
    setenv("ZolpaOutputX11DISPLAY", ":77", 1);
    EXPECT_FALSE(send(dev->isa, "new-instance", "nowhere"));
    unsetenv("ZolpaOutputX11DISPLAY");
    EXPECT_TRUE(g_oglext_query_extension("GL_EXT_texture3D GL_EXT_texture", "GL_EXT_texture"));
    EXPECT_FALSE(g_oglext_query_extension("GL_EXT_texture3D", "GL_EXT_texture"));
}
