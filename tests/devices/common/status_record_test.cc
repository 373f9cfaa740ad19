// The drawing state of a device in a file.
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"

#include <rpc/xdr.h>

using namespace zl;
using namespace zl::test;

namespace
{

class StatusRecord : public testing::Test
{
protected:
    std::string path = testing::TempDir() + "status_record_" + std::to_string(getpid());
    ~StatusRecord() override { std::filesystem::remove(path); }

    void write_states(GRAPHICDEVICE *dev, int count)
    {
        XDR *file = g_xdr_open_file(path.c_str(), omWrite);
        for (int i = 0; i < count; i++) {
            LIGHTSOURCE_DEV light = {G_LIGHT_POSITIONAL, 1, {1, 1, 1}, {0, 0, 0}, {0, 0, 0}, 0};
            light.position[0] = i;
            dev->lightsource(G_MODE_SET, 2, &light);
            ASSERT_EQ(g_xdr_graphicdevice(file, dev), 1);
        }
        ASSERT_EQ(g_xdr_close_file(file), 1);
    }
};

// What the first version of the record looked like, with a number of lights.
void write_version_1(XDR *file, int mode, int lights)
{
    int version = 1, on = 1, width = 3, zero = 0;
    VEC3 grey = {0.5, 0.5, 0.5};
    DEPTHCUE_TYPE cue = {0, -1, 1, 0.1};
    SUPROP_DEV surface = {};
    MATRIX44 identity = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    void *no_lights = nullptr;
    g_xdr_version(file, &version);
    g_xdr_vec3(file, grey);
    g_xdr_vec3(file, grey);
    xdr_int(file, &width);
    xdr_int(file, &on);
    g_xdr_depthcue_type(file, &cue);
    g_xdr_suprop_dev(file, &surface);
    g_xdr_vec3(file, grey);
    for (int i = 0; i < 3; i++) g_xdr_matrix44(file, identity);
    xdr_int(file, &mode);
    xdr_int(file, &lights);
    g_xdr_array(file, &no_lights, 0, 0, "int");
    xdr_int(file, &zero);
}

} // namespace

TEST_F(StatusRecord, BringsTheStateBack)
{
    {
        RecordingDevice source(G_GRID);
        VEC3 red = {1, 0, 0}, step = {1, 2, 3};
        source->attribute(G_MODE_SET, G_LINE_COLOR, red);
        source->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_VIEW, step);
        write_states(source, 2);
    }
    RecordingDevice device;
    XDR *file = g_xdr_open_file(path.c_str(), omRead);
    for (int i = 0; i < 2; i++) {
        ASSERT_EQ(g_xdr_graphicdevice(file, device), 1);
        LIGHTSOURCE_DEV light;
        device->lightsource(G_MODE_GET, 2, &light);
        EXPECT_EQ(light.position[0], i);
    }
    EXPECT_EQ(g_xdr_graphicdevice(file, device), 0); // nothing more
    g_xdr_close_file(file);
    MATRIX44 view;
    device->transform(G_MODE_GET, G_MATRIX_VIEW, view);
    EXPECT_EQ(view[1][3], 2);
    EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 0, 0));
    EXPECT_EQ(device->grid_patch, G_GRID);
    EXPECT_EQ(device->global_grid_patch, G_TEXTURE);
}

TEST_F(StatusRecord, TheFirstVersionIsRead)
{
    RecordingDevice device;
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    write_version_1(file, 1, 0);
    write_version_1(file, 0, 1000000);
    g_xdr_close_file(file);

    file = g_xdr_open_file(path.c_str(), omRead);
    testing::internal::CaptureStderr();
    EXPECT_EQ(g_xdr_graphicdevice(file, device), 1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "g_xdr_graphicdevice: be careful, light model is off\n");
    EXPECT_EQ(device->global_grid_patch, G_GRID);
    EXPECT_EQ(device.attribute<int>(G_LINE_WIDTH), 3);

    // A record that cannot be right changes nothing.
    EXPECT_EQ(g_xdr_graphicdevice(file, device), 0);
    EXPECT_EQ(device->global_grid_patch, G_GRID);
    g_xdr_close_file(file);
}

TEST_F(StatusRecord, LightsThatAreAnnouncedAndMissingAreRefusedAndHarmNoLaterRecord)
{
    RecordingDevice device;
    XDR *file = g_xdr_open_file(path.c_str(), omWrite);
    write_version_1(file, 1, 2);
    g_xdr_close_file(file);
    for (int i = 0; i < 2; i++) {
        file = g_xdr_open_file(path.c_str(), omRead);
        EXPECT_EQ(g_xdr_graphicdevice(file, device), 0);
        g_xdr_close_file(file);
    }
    write_states(device, 1);
}
