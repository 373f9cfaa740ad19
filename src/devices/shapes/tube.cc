// Tubes around polylines.
#include <cstdio>
#include <optional>

#include "devices/common/device_state.hh"
#include "devices/shapes/moving_frame.hh"
#include "kernel/objects/exported.hh"
#include "kernel/system/error.hh"
#include "zolpa/devices/solids.h"

using namespace zl;

namespace
{

constexpr double meeting = 1e-5; // the ends of a closed polyline are nearer than this

void draw_polyline(GRAPHICDEVICE *dev, const std::vector<Vec3> &points)
{
    dev->move(points[0]);
    for (size_t i = 1; i < points.size(); i++) dev->draw(points[i]);
}

void draw_tube(GRAPHICDEVICE *dev, std::vector<Vec3> &points, int sides, double radius)
{
    bool closed = length(points.back() - points.front()) < meeting;
    drop_repeated_points(points);
    if (points.size() < 2) {
        fprintf(stderr, "g_draw_tube: all points are identical\n");
        return;
    }
    std::optional<WithoutDepthCue> without_depth_cue;
    if (dev->grid_patch != G_GRID) without_depth_cue.emplace(dev);
    std::vector<MovingFrame> frames = frames_along(points, closed);
    if (!closed) draw_end(dev, frames.front().turned_back(), sides, radius, 0);
    draw_bands(dev, frames, sides, radius);
    if (!closed) draw_end(dev, frames.back(), sides, radius, 1);
}

} // namespace

void g_draw_tube(void *data, int n, int (*get_point)(VEC3 out, void *data, int i), int segments,
                 double radius)
try {
    if (!data) return void(error("g_draw_tube: coordinate object missing"));
    if (!get_point) return void(error("g_draw_tube: coordinate function missing"));
    if (n < 2) return;
    GRAPHICDEVICE *dev = graphic_device();
    if (!dev) return;
    std::vector<Vec3> points(n);
    for (int i = 0; i < n; i++)
        if (!get_point(points[i], data, i)) return void(error("g_draw_tube: can't get point"));
    if (segments < 2)
        draw_polyline(dev, points);
    else
        draw_tube(dev, points, segments, radius);
} catch (...) {
    without_memory(__func__);
}
