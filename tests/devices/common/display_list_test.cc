// Display lists of devices that have none of their own.
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::test;

namespace
{

void draw_triangle(GRAPHICDEVICE *dev)
{
    VEC4 glassy_red = {1, 0, 0, 0.5};
    dev->begin_patch3();
    dev->patch_normal(Vec3(0, 0, 1));
    dev->patch_color4(glassy_red);
    dev->patch_vertex(Vec3(0, 0, 0));
    dev->patch_vertex(Vec3(1, 0, 0));
    dev->patch_vertex(Vec3(0, 1, 0));
    dev->end_patch3();
}

} // namespace

TEST(DisplayList, DrawsAtEveryCallWhatWasRecordedOnce)
{
    RecordingDevice device;
    int list = device->begin_list(0);
    ASSERT_EQ(list, 1);
    EXPECT_EQ(device->begin_list(0), 0); // one at a time
    VEC3 green = {0, 1, 0}, grey = {0.5, 0.5, 0.5}, step = {0, 0, 2};
    device->attribute(G_MODE_SET, G_LINE_COLOR, green);
    device->attribute(G_MODE_SET, G_BACKGROUND_COLOR, grey);
    device->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, step);
    draw_triangle(device);
    device->move(Vec3(0, 0, 0));
    device->draw(Vec3(1, 0, 0));
    std::string text = "here";
    device->text(Vec3(0, 0, 0), text.c_str());
    text = "gone";
    EXPECT_EQ(device->end_list(), 1);

    // While it is recorded, only the transformation and unrecorded attributes take effect.
    EXPECT_TRUE(device.patches.empty() && device.lines.empty() && device.texts.empty());
    EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 1, 1));
    EXPECT_EQ(device.attribute<Vec3>(G_BACKGROUND_COLOR), Vec3(grey));

    EXPECT_EQ(device->call_list(list), 1);
    EXPECT_EQ(device->call_list(list), 1);
    ASSERT_EQ(device.patches.size(), 2u);
    EXPECT_EQ(device.patches[0].vertices[0].position, Vec3(0, 0, 4));
    EXPECT_EQ(device.patches[1].vertices[0].position, Vec3(0, 0, 6));
    EXPECT_EQ(device.patches[1].vertices[0].opacity, 0.5);
    EXPECT_EQ(device.lines[1].color, Vec3(green));
    EXPECT_EQ(device.texts[1].text, "here");

    device->delete_list(list);
    EXPECT_EQ(device->call_list(list), 0);
    EXPECT_EQ(device->begin_list(0), list); // its number is free again
    device->end_list();
    device->delete_list(list);
}

TEST(DisplayList, CallsOfListsWithinListsEnd)
{
    RecordingDevice device;
    int list = device->begin_list(0);
    draw_triangle(device);
    for (int i = 0; i < 2; i++) device->call_list(list);
    device->end_list();
    for (size_t round : {1, 2}) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(device->call_list(list), 1);
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "g_dlist_call_list: Recursion overflow.");
        EXPECT_EQ(device.patches.size(), 65 * round);
    }
    device->delete_list(list);
}

TEST(DisplayList, ADeviceIsNeverLeftWithoutItsOperations)
{
    RecordingDevice first;
    auto own_draw = first->draw;
    int list = first->begin_list(0);
    {
        RecordingDevice second; // another device becomes the standard one meanwhile
        EXPECT_EQ(second->end_list(), 0);
        EXPECT_EQ(first->draw, own_draw);
        EXPECT_EQ(second->call_list(list), 0); // the list of another device
        EXPECT_GT(second->begin_list(0), 0);   // and one that is freed while it records
    }
    send(first, "set-stddev");
    EXPECT_EQ(first->call_list(list), 1);
    EXPECT_EQ(first->delete_list(list), 1);
    EXPECT_EQ(first->delete_list(0), 0);
    EXPECT_EQ(first->delete_list(1000), 0);
}
