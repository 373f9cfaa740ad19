// The lines that mark what the user picked.
#include "zolpa/triang/markers.h"

#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::test;

TEST(Markers, OutlineWhatWasPickedAndLeaveTheLineColour)
{
    RecordingDevice device;
    TRIANG2D *mesh = send(Triang2d, "new-instance", "triangle");
    send(mesh, "list-alloc", 3, 1);
    for (int i = 0; i < 3; i++) {
        mesh->x[i] = i == 1;
        mesh->y[i] = i == 2;
        mesh->z[i] = 0;
        mesh->vertex[0][i] = i;
    }
    mesh->number_of_points = 3;
    mesh->number_of_elements = 1;
    const Vec3 before = device.attribute<Vec3>(G_LINE_COLOR);
    const VEC3 red = {1, 0, 0};
    auto expect_box = [&](size_t lines, Vec3 lowest, Vec3 highest) {
        EXPECT_EQ(device.lines.size(), lines);
        EXPECT_LT(length(device.lowest() - lowest) + length(device.highest() - highest), 1e-12);
        EXPECT_EQ(device.colors(), std::vector<Vec3>({{1, 0, 0}}));
        EXPECT_EQ(device.attribute<Vec3>(G_LINE_COLOR), before);
        device.forget();
    };

    g_mark_triangle(mesh, 0, red);
    expect_box(3, {0.1, 0.1, 0.01}, {0.8, 0.8, 0.01});
    g_mark_boundary(mesh, 0, 2, red);
    expect_box(4, {0.1, 0.1, 0.01}, {0.8, 0.31, 0.01});

    MATRIX44 turned_and_doubled = {{0, -2, 0, 0}, {2, 0, 0, 0}, {0, 0, 2, 0}, {0, 0, 0, 1}};
    device->transform(G_MODE_SET, G_MATRIX_VIEW, turned_and_doubled);
    g_mark_point(red, red);
    expect_box(4, {0.9925, -0.0075, 0}, {1.0075, 0.0075, 0});
    send(mesh, "delete");
}
