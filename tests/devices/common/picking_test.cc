// From a position in the picture to what lies under it.
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/math.h"

using namespace zl;
using namespace zl::test;

TEST(Picking, ARayGoesThroughTheWorldUnderThePosition)
{
    RecordingDevice device;
    Vec3 point, direction;
    EXPECT_EQ(g_grdev_transform_pickpos(device, 0.5, -0.25, point, direction), 1);
    EXPECT_EQ(point, Vec3(0.5, -0.25, 1));
    EXPECT_EQ(direction, Vec3(0, 0, -2));

    // Every point of the ray appears at the position, also in perspective.
    MATRIX44 projection = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 0.5, 0}, {0, 0, -0.3, 1}};
    VEC4 turn = {0, 1, 0, 0.7};
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, projection);
    device->transform(G_TRANSFORM_ROTATE, G_MATRIX_MODEL, turn);
    g_grdev_transform_pickpos(device, 0.5, -0.25, point, direction);
    MATRIX44 combined;
    device->transform(G_MODE_GET, G_MATRIX_COMBINED, combined);
    for (double u : {0.0, 0.3, 1.0}) {
        Vec3 seen;
        g_matrix44_proj_vec3(seen, combined, point + u * direction);
        EXPECT_NEAR(seen[0], 0.5, 1e-12);
        EXPECT_NEAR(seen[1], -0.25, 1e-12);
    }

    MATRIX44 nothing = {};
    device->transform(G_MODE_SET, G_MATRIX_PROJECTION, nothing);
    EXPECT_EQ(g_grdev_transform_pickpos(device, 0, 0, point, direction), 0);
}

TEST(Picking, LinesMeetPlanes)
{
    Vec3 a(0, 0, 0), b(1, 0, 0), c(0, 1, 0), result;
    EXPECT_EQ(g_get_line_plane_intersection(Vec3(0.25, 0.5, 1), Vec3(0, 0, -2), a, b, c, result),
              1);
    EXPECT_EQ(result, Vec3(0.25, 0.5, 0.5));
    EXPECT_EQ(g_get_line_plane_intersection(Vec3(0, 0, 1), Vec3(1, 1, 0), a, b, c, result), 0);
    EXPECT_EQ(g_get_line_plane_intersection(Vec3(0, 0, 1), Vec3(0, 0, 1), a, b, b, result), 0);
}
