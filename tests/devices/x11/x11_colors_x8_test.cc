// The X11 device on displays with few colours: whatever their visuals do with a pixel, its colour
// is the right one from afar.
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"
#include "zolpa/devices/readdisplay.h"
#include "zolpa/kernel/memory.h"

using namespace zl;

namespace
{

constexpr int side = 64;

// Fills the window with a patch, and answers the mean colour of its middle.
Vec3 fill(GRAPHICDEVICE *dev, READDISPLAY_INFO &request, const Vec3 &color)
{
    dev->clear();
    dev->begin_patch4();
    dev->patch_color(color);
    for (const Vec3 &corner : {Vec3(-1, -1, 0), Vec3(1, -1, 0), Vec3(1, 1, 0), Vec3(-1, 1, 0)})
        dev->patch_vertex(corner);
    dev->end_patch4();
    constexpr int part = 32;
    std::vector<unsigned char> pixels(4 * part * part);
    EXPECT_EQ(request.read(8, 8, part, part, pixels.data(), &request), part * part);
    Vec3 sum;
    for (size_t i = 0; i < pixels.size(); i += 4)
        sum += Vec3(pixels[i], pixels[i + 1], pixels[i + 2]) / 255;
    return sum / (part * part);
}

} // namespace

TEST(X11Colors, AreRightOnEveryVisual)
{
    for (const char *visual : {"0", "1", "2", "3", "4", "5"}) {
        setenv("ZolpaVISUAL", visual, 1);
        GRAPHICDEVICE *dev = nullptr;
        printed(1, [&dev] { dev = send(GraphicX11, "new-instance", "colours"); });
        ASSERT_NE(dev, nullptr);
        send(dev, "set-stddev");
        VisListEntry &entry = *current_info_x11->entry;
        SCOPED_TRACE(entry.visual_class);
        READDISPLAY_INFO request = {};
        for (int command : {READDISPLAY_QUERY, READDISPLAY_START}) {
            request.command = command;
            request.tile_width = request.tile_height = side;
            dev->attribute(G_MODE_ASK, G_READDISPLAY, &request);
        }
        int off = 0;
        dev->attribute(G_MODE_SET, G_LIGHT_MODEL, &off);
        bool grey = entry.visual_class == StaticGray || entry.visual_class == GrayScale;
        bool dithered = entry.visual_class == PseudoColor;
        double tolerance = dithered ? 0.07 : 0.17; // a third of a channel's cells, and half a cell
        for (const Vec3 &color : {Vec3(1, 1, 1), Vec3(0.9, 0.3, 0.1), Vec3(0.2, 0.5, 0.7),
                                  Vec3(0, 1, 0), Vec3(0.05, 0.05, 0.05)}) {
            Vec3 expected = color, seen = fill(dev, request, color);
            if (grey) expected = dot(color, {0.3, 0.59, 0.11}) * Vec3(1, 1, 1);
            for (int i = 0; i < 3; i++)
                EXPECT_NEAR(seen[i], expected[i], tolerance) << color[0] << ' ' << color[1];
        }
        graphicdevice_define_stddev(nullptr, nullptr);
        send(dev, "delete");
        entry.name = g_strchange(entry.name, "used"); // the next device chooses its visual anew
    }
}
