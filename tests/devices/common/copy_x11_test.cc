// The drawing state of one window makes the same picture in another.
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>
#include <vector>

#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices.h"

using namespace zl;

namespace
{

constexpr int side = 200;
using Picture = std::vector<unsigned char>;

void set_up(GRAPHICDEVICE *dev)
{
    VEC3 grey = {0.4, 0.4, 0.4}, yellow = {1, 1, 0}, slope = {0.5, 0.8, 0.9};
    VEC4 turn = {0, 0, 1, 30};
    LIGHTSOURCE_DEV ambient = {G_LIGHT_AMBIENT, 1, {0.3, 0.3, 0.3}, {0}, {0}, 0};
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.7, 0.7, 0.7}, {0}, {0.3, 0.5, 1}, 0};
    SUPROP_DEV blue = {{0}, {0.2, 0.2, 0.3}, {0.3, 0.4, 0.9}, {0.4, 0.4, 0.4}, 20, 1};
    dev->attribute(G_MODE_SET, G_BACKGROUND_COLOR, grey);
    dev->attribute(G_MODE_SET, G_LINE_COLOR, yellow);
    dev->attribute(G_MODE_SET, G_PATCH_SUPROP, &blue);
    dev->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, turn);
    dev->transform(G_TRANSFORM_SCALE, G_MATRIX_PROJECTION, slope);
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_AMBIENT), &ambient);
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
}

// An arrow in a circle, as the device's own state shows them.
Picture draw(GRAPHICDEVICE *dev)
{
    send(dev, "set-stddev");
    int size[2] = {side, side}, format = G_RGB;
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    dev->clear();
    Vec3 tip(0.4, 0.3, 0.2);
    g_draw_arrow(Vec3(-0.5, -0.4, 0), tip, 0.1, 12, 1, 0, nullptr, dev);
    g_draw_circle(Vec3(), 0.8, nullptr, 40, dev);
    Picture picture(3 * side * side);
    EXPECT_TRUE(send(dev, "read-window", 0, 0, side, side, &format, picture.data()));
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    return picture;
}

} // namespace

TEST(CopyDevice, AnotherWindowShowsTheSamePicture)
{
    GRAPHICDEVICE *dev = send(GraphicDevice, "get-stddev");
    ASSERT_NE(dev, nullptr);
    GRAPHICDEVICE *other = send(dev->isa, "new-instance", "other");
    ASSERT_NE(other, nullptr);
    Picture plain = draw(other);
    send(dev, "set-stddev");
    set_up(dev);
    Picture picture = draw(dev);
    EXPECT_NE(picture, plain);

    GRAPHICDEVICE *copy = send(dev, "copy", dev->isa, "copy");
    ASSERT_NE(copy, nullptr);
    EXPECT_EQ(standard_graphic_device, dev);
    EXPECT_EQ(draw(copy), picture);
    send(copy, "delete");

    std::string path = testing::TempDir() + "device_state_" + std::to_string(getpid());
    send(dev, "set-stddev");
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    EXPECT_EQ(g_xdr_graphicdevice(file, dev), 1);
    EXPECT_EQ(g_xdr_close_file(file), 1);
    send(other, "set-stddev");
    file = g_xdr_open_file(path.c_str(), omRead);
    EXPECT_EQ(g_xdr_graphicdevice(file, other), 1);
    EXPECT_EQ(g_xdr_close_file(file), 1);
    EXPECT_EQ(draw(other), picture);
    std::filesystem::remove(path);
}

TEST(CopyDevice, AnotherKindOfDeviceShowsTheSameColours)
{
    for (CLASS *kind : {GraphicOgl, GraphicX11}) {
        GRAPHICDEVICE *dev = send(kind, "new-instance", "never told a surface");
        ASSERT_NE(dev, nullptr);
        send(dev, "set-stddev");
        GRAPHICDEVICE *copy =
            send(dev, "copy", kind == GraphicOgl ? GraphicX11 : GraphicOgl, "copy");
        ASSERT_NE(copy, nullptr);
        send(copy, "set-stddev");
        SUPROP_DEV surface = {};
        copy->attribute(G_MODE_GET, G_PATCH_SUPROP, &surface);
        EXPECT_EQ(surface.diffuse[0], 1) << kind->name;
        EXPECT_EQ(surface.opacity, 1) << kind->name;
        send(dev, "set-stddev");
        send(copy, "delete");
        send(dev, "delete");
    }
}
