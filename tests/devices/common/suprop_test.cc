// Surface properties: between the graphic device, objects and files.
#include <filesystem>
#include <gtest/gtest.h>
#include <rpc/xdr.h>
#include <unistd.h>

#include "devices/common/device_state.hh"
#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "printed.hh"
#include "zolpa/devices/suprop.h"
#include "zolpa/kernel/textdev.h"

namespace zl::test
{
namespace
{

constexpr SUPROP_DEV red = {{}, {0.1, 0, 0}, {0.9, 0.1, 0.1}, {1, 1, 1}, 30, 0.5};

void paint(GRAPHICDEVICE *device)
{
    set(device, G_PATCH_SUPROP, red);
    set(device, G_LINE_COLOR, Vec3(1, 0, 0));
    set(device, G_TEXT_COLOR, Vec3(0, 1, 0));
    set(device, G_POINT_COLOR, Vec3(0, 0, 1));
    set(device, G_POINT_SIZE, 5.0);
}

class Surfaces : public testing::Test
{
protected:
    ~Surfaces() override
    {
        while (Suprop->first_instance) send(Suprop->first_instance, "delete");
    }
};

TEST_F(Surfaces, AreCarriedFromDeviceToDevice)
{
    SUPROP *some, *all = send(Suprop, "new-instance", "all");
    {
        RecordingDevice device(G_GRID);
        paint(device);
        some = send(Suprop, "store");
        send(all, "enable-all");
        send(all, "store");
    }
    EXPECT_EQ(Vec3(some->line_color), Vec3(1, 1, 1));
    EXPECT_EQ(some->point_size, 1);

    RecordingDevice device;
    set(device, G_LINE_COLOR, Vec3(1, 1, 1));
    send(some, "load");
    EXPECT_EQ(device.attribute<SUPROP_DEV>(G_PATCH_SUPROP).shininess, red.shininess);
    EXPECT_EQ(device->grid_patch, G_GRID);
    EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 1, 1));
    SUPROP *copy = send(all, "copy");
    send(copy, "load");
    EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 0, 0));
    EXPECT_EQ(device.attribute<Vec3>(G_TEXT_COLOR), Vec3(0, 1, 0));
    EXPECT_EQ(device.attribute<Vec3>(G_POINT_COLOR), Vec3(0, 0, 1));
    EXPECT_EQ(device.attribute<double>(G_POINT_SIZE), 5);
}

TEST_F(Surfaces, WithoutAModeLeaveThatOfTheDevice)
{
    RecordingDevice device;
    SUPROP *suprop = send(Suprop, "new-instance", "material");
    suprop->suprop_dev = red;
    send(suprop, "load");
    EXPECT_EQ(device->grid_patch, G_PATCH);
    EXPECT_EQ(device.attribute<SUPROP_DEV>(G_PATCH_SUPROP).opacity, 0.5);
}

TEST_F(Surfaces, BinaryRecordsHoldMaterialAndMode)
{
    RecordingDevice device(G_GRID);
    paint(device);
    SUPROP *stored = send(Suprop, "store"), *other = send(Suprop, "new-instance", "other");
    other->line_color[0] = 0.5;
    const std::string path = testing::TempDir() + "suprop_" + std::to_string(getpid());
    TEXTDEVICE *file = send(OutputFile, "new-instance", path.c_str());
    send(file, "set-stddev");
    EXPECT_TRUE(send(stored, "write"));
    send(file, "delete");

    file = send(InputFile, "new-instance", path.c_str());
    send(file, "set-stddev");
    EXPECT_EQ(send(other, "read"), other);
    EXPECT_EQ(reported([] { EXPECT_FALSE(send(Suprop, "read")); }),
              "read : can't find Cell instance"); // a second one
    send(file, "delete");
    std::filesystem::remove(path);
    EXPECT_STREQ(other->name, stored->name);
    EXPECT_EQ(other->suprop_dev.opacity, 0.5);
    EXPECT_EQ(other->grid_patch, G_GRID);
    EXPECT_EQ(other->line_color[0], 0.5);
}

// They hold the material and the mode alone.
TEST_F(Surfaces, OldObjectFilesAreRead)
{
    char bytes[200] = {};
    XDR xdrs;
    int version = 1, grid = 1;
    SUPROP_DEV material = red;
    xdrmem_create(&xdrs, bytes, sizeof bytes, XDR_ENCODE);
    EXPECT_TRUE(xdr_int(&xdrs, &version) && g_xdr_suprop_dev(&xdrs, &material) &&
                xdr_int(&xdrs, &grid));
    SUPROP *suprop = send(Suprop, "new-instance", "old");
    suprop->enable = suprop->point_size = suprop->line_color[0] = 0;
    xdrmem_create(&xdrs, bytes, sizeof bytes, XDR_DECODE);
    EXPECT_TRUE(send(suprop, "xdr", &xdrs));
    EXPECT_EQ(suprop->suprop_dev.diffuse[0], 0.9);
    EXPECT_EQ(suprop->grid_patch, G_GRID);
    EXPECT_EQ(suprop->enable, SUPROP_MATERIAL | SUPROP_GRID_PATCH);
    EXPECT_EQ(Vec3(suprop->line_color), Vec3(1, 1, 1));
    EXPECT_EQ(suprop->point_size, 1);
}

} // namespace
} // namespace zl::test
