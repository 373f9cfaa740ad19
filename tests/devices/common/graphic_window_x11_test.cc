// The windows of the OpenGL and the X11 device: what users, window managers and servers do to them,
// the client and its device survive.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <string>
#include <vector>

#include "devices/opengl/ogl.hh"
#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "real_user.hh"
#include "zolpa/devices/readdisplay.h"

using namespace zl;

namespace
{

GRAPHICDEVICE *dev;

Window window()
{
    Display *display;
    int screen;
    Window window, drawing;
    send(dev, "get-window", &display, &screen, &window, &drawing);
    return window;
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

bool shows_texts()
{
    READDISPLAY_INFO request = {};
    auto ask = [&request](int command) {
        request.command = command;
        dev->attribute(G_MODE_ASK, G_READDISPLAY, &request);
    };
    ask(READDISPLAY_QUERY);
    ask(READDISPLAY_START);
    dev->clear();
    const VEC3 corner = {-0.999, -0.999, 0};
    dev->text(corner, "HHH");
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    std::array<uint32_t, 20> row = {};
    request.read(0, 3, row.size(), 1, row.data(), &request);
    ask(READDISPLAY_END);
    return std::ranges::min(row) != std::ranges::max(row);
}

constexpr int side = 200;

// The tests run once for each device.
class GraphicWindow : public testing::TestWithParam<CLASS *>
{
protected:
    CLASS *isa = GetParam();

    void SetUp() override
    {
        open();
        int size[2] = {side, side};
        dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    }
    void TearDown() override { close(); }
    void open()
    {
        dev = send(isa, "new-instance", "ZolpaOutput");
        ASSERT_NE(dev, nullptr);
        send(dev, "set-stddev");
    }
    void close()
    {
        graphicdevice_define_stddev(nullptr, nullptr);
        send(dev, "delete");
    }
};
INSTANTIATE_TEST_SUITE_P(Of, GraphicWindow, testing::Values(&GraphicOgl_record, &GraphicX11_record),
                         [](const auto &device) { return std::string(device.param->name); });

const VEC3 red = {1, 0, 0}, green = {0, 1, 0};

} // namespace

TEST_P(GraphicWindow, FollowsWhoeverResizesAndMovesIt)
{
    Display *other = XOpenDisplay(nullptr);
    XMoveResizeWindow(other, window(), 50, 60, 320, 160);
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

TEST_P(GraphicWindow, NeedsNoName)
{
    GRAPHICDEVICE *nameless = send(isa, "new-instance", nullptr);
    ASSERT_TRUE(nameless);
    EXPECT_STREQ(nameless->name, "");
    send(nameless, "delete");
}

TEST_P(GraphicWindow, FillsTheScreenWithoutAWindowManager)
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
    int size[2];
    dev->attribute(G_MODE_GET, G_RESOLUTION, size);
    EXPECT_EQ(size[0], side);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_P(GraphicWindow, OneThatIsClosedOnTheFullScreenLeavesItToTheNext)
{
    dev->set_full_screen(1);
    close();
    open();
    dev->set_full_screen(1);
    draw_frame(green);
    EXPECT_EQ(on_screen(1279, 1023), 0x00ff00u);
}

TEST_P(GraphicWindow, ChangesItsBufferModeWithThePicture)
{
    int off = 0, on = 1, state = 1, width = 5;
    dev->attribute(G_MODE_SET, G_LINE_WIDTH, &width);
    dev->attribute(G_MODE_SET, G_DOUBLEBUFFER, &off);
    dev->attribute(G_MODE_GET, G_DOUBLEBUFFER, &state);
    dev->attribute(G_MODE_GET, G_LINE_WIDTH, &width);
    EXPECT_EQ(state, 0);
    EXPECT_EQ(width, 5);
    draw_frame(green);
    EXPECT_EQ(on_screen(side, side), 0x00ff00u);
    dev->attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
    draw_frame(red);
    EXPECT_EQ(on_screen(side, side), 0xff0000u);
}

TEST_P(GraphicWindow, ALongDrawingIsInterruptedWithTheMiddleButton)
{
    if (isa == GraphicX11) GTEST_SKIP() << "it cannot be interrupted";
    EXPECT_EQ(dev->user_break(), 1) << "not in abort mode";
    send(dev, "set-abort-mode", 1);
    EXPECT_EQ(dev->user_break(), 0);
    test::xdotool("mousemove 100 100 click 1 click 2");
    draw_frame(red);
    EXPECT_EQ(dev->user_break(), 1);
    send(dev, "set-abort-mode", 0);
}

TEST_P(GraphicWindow, TwoDevicesDrawInTurns)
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

TEST_P(GraphicWindow, TheWindowManagerClosesItWithoutHurtingTheClient)
{
    Atom *protocols;
    int count;
    Display *other = XOpenDisplay(nullptr);
    ASSERT_TRUE(XGetWMProtocols(other, window(), &protocols, &count));
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window();
    event.xclient.message_type = XInternAtom(other, "WM_PROTOCOLS", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = long(protocols[0]);
    XSendEvent(other, window(), False, NoEventMask, &event);
    XSync(other, False);
    XFree(protocols);
    XCloseDisplay(other);
    draw_frame(green);
    EXPECT_EQ(on_screen(100, 100), 0x00ff00u) << "there is no window manager to make it an icon";
}

TEST_P(GraphicWindow, ALostWindowOrConnectionSilencesTheDeviceAndAnotherOneCanBeMade)
{
    for (auto take_away : {XDestroyWindow, XKillClient}) {
        draw_frame(red);
        send(dev, "output-state", 0, nullptr);
        Display *other = XOpenDisplay(nullptr);
        take_away(other, window());
        XCloseDisplay(other);
        testing::internal::CaptureStderr();
        draw_frame(red);
        EXPECT_NE(testing::internal::GetCapturedStderr().find("is lost"), std::string::npos);
        testing::internal::CaptureStderr();
        draw_frame(red);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "it is said once";
        EXPECT_EQ(dev->begin_list(0), 0);
        EXPECT_EQ(dev->user_break(), 1);
        send(dev, "set-stddev");

        GRAPHICDEVICE *silent = dev;
        open();
        send(silent, "delete");
        EXPECT_EQ(g_texture_next_handle(0), -1) << "the saved picture went with it";
        draw_frame(green);
        EXPECT_EQ(on_screen(50, 50), 0x00ff00u);
        EXPECT_TRUE(shows_texts());
    }
}

TEST_P(GraphicWindow, AListThatIsBeingRecordedEndsWithTheWindow)
{
    EXPECT_GT(dev->begin_list(0), 0);
    close();
    open();
    const int list = dev->begin_list(0);
    EXPECT_GT(list, 0);
    EXPECT_EQ(dev->end_list(), 1);
    EXPECT_EQ(dev->call_list(list), 1);
}

TEST_P(GraphicWindow, TexturesAreSeenInEachWindowAndOutliveThem)
{
    if (isa == GraphicX11) GTEST_SKIP() << "it has no textures";
    const unsigned char texels[2][3] = {{0, 255, 0}, {0, 255, 0}};
    const auto make_texture = [&](int flags) {
        return dev->add_texture(1, 2, 1, 1, 0, 3, G_RGB, G_TEXTURE_UNSIGNED_CHAR, nullptr,
                                TEXTURE_KEEPS_DATA | flags, texels);
    };
    const int textures[] = {make_texture(TEXTURE_USES_OBJECT), make_texture(0)};
    const auto expect_texture = [&](const char *window) {
        send(dev, "set-glbl-gr-ptch", G_TEXTURE);
        for (int texture : textures) {
            dev->clear();
            EXPECT_EQ(dev->begin_texture(texture), 1);
            dev->begin_patch();
            for (const Vec3 &corner : {Vec3(-1, -1, 0), Vec3(1, -1, 0), Vec3(1, 1, 0)})
                dev->patch_vertex(corner);
            dev->end_patch();
            dev->end_texture();
            std::array<unsigned char, 3> pixel;
            int format = G_RGB;
            send(dev, "read-window", 60, 30, 1, 1, &format, pixel.data());
            EXPECT_EQ(pixel, (std::array<unsigned char, 3>{0, 255, 0})) << window << texture;
        }
    };
    expect_texture("first window, texture ");
    GRAPHICDEVICE *first = dev;
    SetUp();
    expect_texture("second window, texture ");
    send(first, "delete");
    close();
    SetUp();
    expect_texture("window opened later, texture ");
    for (int texture : textures) dev->remove_texture(texture);
}

TEST_P(GraphicWindow, IsReadBackPieceByPieceAndPutBack)
{
    auto start = std::chrono::steady_clock::now();
    int place[2] = {300, 400}, now[2], size[2];
    dev->attribute(G_MODE_SET, G_ORIGIN, place);
    READDISPLAY_INFO request = {};
    auto ask = [&request](int command) {
        request.command = command;
        return dev->attribute(G_MODE_ASK, G_READDISPLAY, &request);
    };
    request.pixel_type = 2;
    request.border = 8;
    EXPECT_EQ(ask(READDISPLAY_QUERY), 1);
    EXPECT_EQ(request.marker, READDISPLAY_MAGIC);
    EXPECT_EQ(request.bytes_per_pixel, 4);
    EXPECT_EQ(request.width, side);
    EXPECT_EQ(request.max_tile_height, 1024 - 16);
    request.tile_width = 1000;
    request.tile_height = 300;
    EXPECT_EQ(ask(READDISPLAY_START), 1);

    // A green picture with a red bar below.
    VEC3 colour = {0, 1, 0};
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, colour);
    dev->clear();
    int width = 120, none = 0;
    dev->attribute(G_MODE_SET, G_LINE_WIDTH, &width);
    dev->attribute(G_MODE_SET, G_ANTIALIAS, &none);
    VEC3 line = {1, 0, 0}, left = {-1, -1, 0}, right = {1, -1, 0};
    dev->attribute(G_MODE_SET, G_LINE_COLOR, line);
    for (int i = 0; i < 3; i++) {
        left[1] = right[1] = -1 + i * 0.05;
        dev->move(left);
        dev->draw(right);
    }
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    std::vector<std::array<unsigned char, 4>> pixels(1000 * 300);
    ASSERT_EQ(request.read(0, 0, 1000, 300, pixels.data(), &request), 1000 * 300);
    using Pixel = std::array<unsigned char, 4>;
    EXPECT_EQ(pixels[500], (Pixel{255, 0, 0, 255}));
    EXPECT_EQ(pixels[299 * 1000], (Pixel{0, 255, 0, 255}));
    EXPECT_EQ(request.read(990, 299, 10, 1, pixels.data(), &request), 10);
    EXPECT_EQ(pixels[9], (Pixel{0, 255, 0, 255}));

    EXPECT_EQ(ask(READDISPLAY_END), 1);
    dev->attribute(G_MODE_GET, G_RESOLUTION, size);
    dev->attribute(G_MODE_GET, G_ORIGIN, now);
    EXPECT_EQ(size[0], side);
    EXPECT_EQ(size[1], side);
    EXPECT_EQ(now[0], place[0]);
    EXPECT_EQ(now[1], place[1]);
    EXPECT_EQ(ask(12), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}

TEST_P(GraphicWindow, NoDisplayIsAFailureNotTheEnd)
{
    setenv("ZolpaOutputX11DISPLAY", ":77", 1);
    EXPECT_FALSE(send(isa, "new-instance", "nowhere"));
    unsetenv("ZolpaOutputX11DISPLAY");
    draw_frame(green);
    EXPECT_EQ(on_screen(50, 50), 0x00ff00u);
}

TEST(OglExtensions, AreFoundByTheirWholeName)
{
    EXPECT_TRUE(g_oglext_query_extension("GL_EXT_texture3D GL_EXT_texture", "GL_EXT_texture"));
    EXPECT_FALSE(g_oglext_query_extension("GL_EXT_texture3D", "GL_EXT_texture"));
}
