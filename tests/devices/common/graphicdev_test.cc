// The standard graphic device, drawing modes, and state that goes from device to device.
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::test;

TEST(StandardDevice, HoldsOneReferenceAndGivesItBack)
{
    RecordingDevice first;
    EXPECT_EQ(send(GraphicDevice, "get-stddev"), first.dev);
    EXPECT_EQ(first->refcount, 1);
    RecordingDevice second;
    EXPECT_EQ(first->refcount, 0);
    EXPECT_EQ(g_graphicdevice_internal_get_current(), second.dev);
    send(second, "set-stddev");
    EXPECT_EQ(second->refcount, 1);
}

// The creator may delete the standard device: it lives on until another one takes its place.
TEST(StandardDevice, OutlivesItsCreator)
{
    CLASS *recorder;
    {
        RecordingDevice device;
        recorder = device->isa;
    }
    EXPECT_EQ(standard_graphic_device, nullptr);
    EXPECT_EQ(recorder->first_instance, nullptr);
}

TEST(StandardDevice, APlainGraphicDeviceDrawsNothingAndIsRefused)
{
    GRAPHICDEVICE *plain = send(GraphicDevice, "new-instance", "plain");
    EXPECT_EQ(send(plain, "set-stddev"), nullptr);
    EXPECT_EQ(standard_graphic_device, nullptr);
    EXPECT_EQ(plain->draw(Vec3(1, 2, 3)), 0);
    const VEC3 vector = {1, 2, 3};
    for (auto operation : {plain->point, plain->line_color, plain->point_color})
        EXPECT_EQ(operation(vector), 0);
    for (auto operation :
         {plain->begin_patch3, plain->end_patch3, plain->begin_patch4, plain->end_patch4})
        EXPECT_EQ(operation(), 0);
    EXPECT_EQ(plain->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr), 0);
    EXPECT_EQ(plain->patch_vertex_index, nullptr);
    double x, y;
    int code;
    EXPECT_EQ(send(plain, "get-pick-pos", &x, &y, &code), nullptr);
    send(plain, "delete");
}

TEST(DrawingMode, NeverExceedsItsLimit)
{
    RecordingDevice device;
    device.abilities[G_TEXTURE_ABILITY] = 0;
    send(device, "set-glbl-gr-ptch", G_TEXTURE);
    EXPECT_EQ(device->global_grid_patch, G_PATCH);
    send(device, "set-grid-patch", G_TEXTURE);
    EXPECT_EQ(device->grid_patch, G_PATCH);
    send(device, "grid-patch");
    EXPECT_EQ(device->grid_patch, G_GRID);
    send(device, "global-grid-patch");
    send(device, "set-grid-patch", G_PATCH);
    EXPECT_EQ(device->grid_patch, G_GRID);
    EXPECT_EQ(send(device, "set-grid-patch", 7), nullptr);
    EXPECT_EQ(send(device, "set-glbl-gr-ptch", 7), nullptr);
}

TEST(DrawingMode, ADeviceWithoutDepthBufferRecordsPatchesAndGetsItsOperationsBack)
{
    RecordingDevice device(G_GRID);
    auto own_move = device->move;
    auto own_attribute = device->attribute;
    auto nothing = reinterpret_cast<decltype(device->point)>(ZL_CODE(device->noop));
    device->point = device->point_direct = nothing;
    device.abilities[G_ZBUFF_ABILITY] = 0;
    for (int i = 0; i < 2; i++) send(device, "set-glbl-gr-ptch", G_PATCH);
    EXPECT_EQ(device->point_direct, nothing); // and not the recorder, which calls it
    EXPECT_NE(device->move, own_move);
    EXPECT_EQ(device->move_direct, own_move);
    EXPECT_EQ(device->patch_vertex_index, nullptr);
    send(device, "set-glbl-gr-ptch", G_GRID);
    EXPECT_EQ(device->move, own_move);
    EXPECT_EQ(device->attribute, own_attribute);
}

TEST(CopyDevice, CarriesTheDrawingState)
{
    RecordingDevice target;
    target.abilities[G_TEXTURE_ABILITY] = 0;
    RecordingDevice source(G_TEXTURE);
    VEC3 red = {1, 0, 0};
    source->attribute(G_MODE_SET, G_LINE_COLOR, red);
    source->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, red);
    LIGHTSOURCE_DEV light = {G_LIGHT_POSITIONAL, 1, {1, 1, 0}, {3, 4, 5}, {0, 0, 0}, 0};
    source->lightsource(G_MODE_SET, 7, &light);

    EXPECT_EQ(send(source, "copy", target.dev, "unused"), target.dev);
    EXPECT_EQ(standard_graphic_device, source.dev);
    send(target, "set-stddev");
    EXPECT_EQ(target.attribute<Vec3>(G_LINE_COLOR), Vec3(red));
    EXPECT_EQ(target->grid_patch, G_PATCH);
    target->move(Vec3(0, 0, 0));
    target->draw(Vec3(0, 0, 1));
    EXPECT_EQ(target.lines[0].to, Vec3(1, 0, 1));
    LIGHTSOURCE_DEV copied;
    target->lightsource(G_MODE_GET, 2, &copied); // the first free one that is not ambient
    EXPECT_EQ(Vec3(copied.position), Vec3(3, 4, 5));

    source.abilities[G_LIGHT_NUMBER] = 12; // more than there can be: none are copied
    target->delete_lightsource(2);
    send(source, "copy", target.dev, "unused");
    target->lightsource(G_MODE_GET, 2, &copied);
    EXPECT_EQ(copied.type, G_LIGHT_FREE);
}

TEST(ShowLights, DrawsThoseThatAreOnAndLeavesTheDeviceAsItWas)
{
    RecordingDevice device(G_TEXTURE);
    VEC3 step = {5, 5, 5};
    device->transform(G_TRANSFORM_TRANSLATE, G_MATRIX_MODEL, step);
    LIGHTSOURCE_DEV ball = {G_LIGHT_POSITIONAL, 1, {1, 0, 0}, {1, 2, 3}, {0, 0, 0}, 0};
    LIGHTSOURCE_DEV arrow = {G_LIGHT_DIRECTIONAL, 1, {0, 1, 0}, {0, 0, 0}, {0, 0, 1}, 0};
    LIGHTSOURCE_DEV off = {G_LIGHT_POSITIONAL, 0, {1, 1, 1}, {9, 9, 9}, {0, 0, 0}, 0};
    device->lightsource(G_MODE_SET, 2, &ball);
    device->lightsource(G_MODE_SET, 3, &off);
    send(device, "show-lights");
    EXPECT_EQ(device.patches.size(), 20u);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    EXPECT_GT(device.volume(), 0);
    for (const Vertex &vertex : device.patches[7].vertices)
        EXPECT_NEAR(length(vertex.position - Vec3(1, 2, 3)), 0.05, 1e-12);
    EXPECT_EQ(Vec3(device.patches[0].surface.emission), Vec3(0.75, 0, 0));

    device.forget();
    device->delete_lightsource(2);
    device->lightsource(G_MODE_SET, 9, &arrow);
    send(device, "show-lights");
    EXPECT_NEAR(device.highest()[2], 1, 1e-12);
    EXPECT_NEAR(device.lowest()[2], 0.7, 1e-12); // the tip, towards the origin
    EXPECT_EQ(Vec3(device.attribute<SUPROP_DEV>(G_PATCH_SUPROP).emission), Vec3());
    device->move(Vec3());
    device->draw(Vec3());
    EXPECT_EQ(device.lines[0].to, Vec3(step));
}
