// Arrows, circles and tubes, checked by their geometry: closed surfaces, outward normals, areas.
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

#include "devices/recording_device.hh"
#include "zolpa/devices/solids.h"

using namespace zl;
using namespace zl::test;

namespace
{

constexpr double pi = std::numbers::pi;

int get_point(VEC3 out, void *data, int i)
{
    const Vec3 &p = (*static_cast<std::vector<Vec3> *>(data))[i];
    std::copy_n(p.v, 3, out);
    return 1;
}

void draw_tube(std::vector<Vec3> points, int sides, double radius)
{
    g_draw_tube(&points, int(points.size()), get_point, sides, radius);
}

std::vector<Vec3> trefoil(int n)
{
    std::vector<Vec3> points;
    for (int i = 0; i <= n; i++) {
        double t = 2 * pi * (i % n) / n;
        points.emplace_back(sin(t) + 2 * sin(2 * t), cos(t) - 2 * cos(2 * t), -sin(3 * t));
    }
    return points;
}

double length_of(const std::vector<Vec3> &points)
{
    double sum = 0;
    for (size_t i = 1; i < points.size(); i++) sum += length(points[i] - points[i - 1]);
    return sum;
}

} // namespace

TEST(ArbitraryNormal, IsPerpendicularAndOfLengthOne)
{
    for (Vec3 v : {Vec3(1, 0, 0), Vec3(-3, 0, 0), Vec3(0, 1, 0), Vec3(1, 2, 3), Vec3(0, 0, 1e-3)}) {
        Vec3 n;
        EXPECT_EQ(g_vec3_get_arbitr_normal(n, v), 1);
        EXPECT_NEAR(dot(n, v), 0, 1e-14);
        EXPECT_NEAR(length(n), 1, 1e-14);
    }
    Vec3 n;
    EXPECT_EQ(g_vec3_get_arbitr_normal(n, Vec3()), 0);
}

TEST(Arrow, SolidArrowsAreClosed)
{
    RecordingDevice device;
    Vec3 to(1, 0, 0);
    EXPECT_EQ(g_draw_arrow(Vec3(), to, 0.1, 64, 1, 0, nullptr, device), 1);
    EXPECT_NEAR(to[0], 1.2, 1e-14);
    EXPECT_EQ(device.patches.size(), 4 * 64u);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    double shaft = pi * 0.01, cone = pi * 0.04 * 0.2 / 3;
    EXPECT_NEAR(device.volume(), shaft + cone, 1e-4);
    EXPECT_NEAR(device.highest()[1], 0.2, 1e-12);
}

TEST(Arrow, FlatArrowsScaleWithTheirLength)
{
    RecordingDevice device;
    Vec3 to(2, 0, 0), red(1, 0, 0);
    g_draw_arrow(Vec3(), to, 0.5, 2, 0, 1, red, device);
    ASSERT_EQ(device.patches.size(), 2u);
    EXPECT_NEAR(device.patches[0].area(), 0.2 * 1.8, 1e-14);
    EXPECT_NEAR(device.patches[1].area(), 0.2 * 0.4 / 2, 1e-14);
    EXPECT_EQ(device.colors(), std::vector{red});
    EXPECT_FALSE(device.patches[0].lit);
    EXPECT_EQ(device.attribute<int>(G_LIGHT_MODEL), 1);
}

TEST(Arrow, WhatCannotBeDrawnIsRefused)
{
    RecordingDevice device;
    Vec3 to(1, 0, 0);
    for (int sides : {0, 1001})
        EXPECT_EQ(g_draw_arrow(Vec3(), to, 1, sides, 0, 0, nullptr, device), 0);
    EXPECT_EQ(g_draw_arrow(to, to, 1, 8, 0, 0, nullptr, device), 0);
    EXPECT_TRUE(device.patches.empty());
}

TEST(Cylinder, FollowsTheDrawingModeAndRestoresTheDevice)
{
    Vec3 to(0, 0, 3), red(1, 0, 0);
    RecordingDevice grid(G_GRID);
    g_draw_arrow(Vec3(), to, 1, 3, 0, 0, red, grid);
    EXPECT_EQ(grid.lines.size(), 4 * 3 * 4u);
    EXPECT_EQ(grid.colors(), std::vector{red});
    EXPECT_EQ(grid.attribute<Vec3>(G_LINE_COLOR), Vec3(1, 1, 1));

    RecordingDevice patch;
    DEPTHCUE_TYPE cue = {1, -1, 1, 0.5};
    patch->attribute(G_MODE_SET, G_DEPTHCUE, &cue);
    g_draw_arrow(Vec3(), to, 1, 3, 0, 1, red, patch);
    EXPECT_EQ(patch.colors(), std::vector{red}); // in every single patch
    EXPECT_FALSE(patch.patches[0].lit);
    g_draw_arrow(Vec3(), to, 1, 3, 0, 0, red, patch);
    EXPECT_EQ(Vec3(patch.patches.back().surface.emission), red);
    EXPECT_EQ(Vec3(patch.attribute<SUPROP_DEV>(G_PATCH_SUPROP).emission), Vec3());
    EXPECT_EQ(patch.attribute<DEPTHCUE_TYPE>(G_DEPTHCUE).type, 1);
}

TEST(Circle, LiesInItsPlane)
{
    RecordingDevice device;
    g_draw_circle(Vec3(0, 0, 5), 2, nullptr, 4, device);
    ASSERT_EQ(device.lines.size(), 4u);
    EXPECT_NEAR(length(device.lines[0].to - Vec3(0, 2, 5)), 0, 1e-14);
    device.forget();
    Vec3 axis(1, 2, 3), centre(1, 1, 1);
    g_draw_circle_orient(centre, 2, axis, 100, device);
    EXPECT_NEAR(device.length(), 4 * pi, 0.01);
    EXPECT_NEAR(length(device.lines.back().to - device.lines[0].from), 0, 1e-13);
    for (const Line &line : device.lines) EXPECT_NEAR(dot(line.to - centre, axis), 0, 1e-13);
}

TEST(Tube, AStraightTubeHasDomesAtItsEnds)
{
    RecordingDevice device;
    draw_tube({{0, 0, 0}, {0, 0, 0}, {1, 0, 0}}, 32, 0.1);
    EXPECT_EQ(device.open_edges(), 0);
    EXPECT_EQ(device.inward_normals(), 0);
    EXPECT_NEAR(device.area(), 2 * pi * 0.1 + 4 * pi * 0.01, 0.005);
    EXPECT_NEAR(device.volume(), pi * 0.01 + 4 * pi * 0.001 / 3, 0.001);
    EXPECT_NEAR(device.lowest()[0], -0.1, 1e-12);
    EXPECT_NEAR(device.highest()[0], 1.1, 1e-12);
}

TEST(Tube, BendsAreMitred)
{
    RecordingDevice device;
    draw_tube({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, 4, 0.1);
    // The outer corner of the bend is as far out as two walls that meet there.
    EXPECT_NEAR(device.highest()[0], 1.1, 1e-12);
    EXPECT_EQ(device.open_edges(), 0);
}

TEST(Tube, ClosedCurvesHaveNoEnds)
{
    std::vector<Vec3> square = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 0}};
    std::vector<Vec3> knot = trefoil(200); // not plane: the frame comes back turned
    for (const std::vector<Vec3> &curve : {square, knot}) {
        RecordingDevice device;
        draw_tube(curve, 8, 0.1);
        EXPECT_EQ(device.patches.size(), 8 * (curve.size() - 1));
        EXPECT_EQ(device.open_edges(), 0);
        EXPECT_EQ(device.inward_normals(), 0);
        double octagon = 8 * 0.01 * sin(pi / 4) / 2;
        EXPECT_NEAR(device.volume() / (octagon * length_of(curve)), 1, 0.01);
    }
}

TEST(Tube, DegenerateCurves)
{
    RecordingDevice device;
    draw_tube({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, 1, 0.1);
    EXPECT_EQ(device.lines.size(), 2u);
    device.forget();
    testing::internal::CaptureStderr();
    draw_tube({{1, 1, 1}, {1, 1, 1}, {1, 1, 1}}, 8, 0.1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "g_draw_tube: all points are identical\n");
    EXPECT_TRUE(device.patches.empty());
}
