// Curved arrows.
#include "devices/shapes/tube_arrow.hh"

#include <algorithm>
#include <cstdio>
#include <numbers>
#include <optional>

#include "devices/common/device_state.hh"
#include "devices/shapes/moving_frame.hh"

using namespace zl;

namespace
{

Ring bottom, top; // kept, since vector fields draw thousands of arrows

// Answers the frame at the last point, and leaves its ring in `bottom`.
MovingFrame draw_tube(GRAPHICDEVICE *dev, MovingFrame frame, std::span<const Vec3> points,
                      double radius)
{
    get_circle(frame, bottom, radius);
    for (size_t i = 0; i < points.size(); i++) {
        const MovingFrame previous = frame;
        frame.point = points[i];
        const Vec3 next = i + 1 < points.size() ? points[i + 1] : 2 * frame.point - previous.point;
        if (length(next - frame.point) >= 1e-7) calc_moving_frame(previous, frame, next);
        get_circle(frame, top, radius);
        draw_band(dev, bottom, top, 1);
        std::swap(bottom, top);
    }
    return frame;
}

void draw_head(GRAPHICDEVICE *dev, const MovingFrame &frame, double radius)
{
    get_circle(frame, top, 2 * radius);
    std::ranges::fill(top.normals, -frame.tangent);
    bottom.normals = top.normals;
    draw_band(dev, bottom, top, 1);

    get_circle(frame, bottom, 2 * radius);
    for (Vec3 &normal : bottom.normals) normal = (normal + frame.tangent) / std::numbers::sqrt2;
    std::ranges::fill(top.points, frame.point + 2 * radius * frame.tangent);
    std::ranges::fill(top.normals, frame.tangent);
    draw_band(dev, bottom, top, 1);
}

} // namespace

void zl::render_arrow(std::span<const Vec3> path, int sides, double radius, GRAPHICDEVICE *dev,
                      double shortest_step)
{
    if (path.empty()) return;
    if (sides < 2) {
        dev->move(path[0]);
        for (const Vec3 &point : path.subspan(1)) dev->draw(point);
        return;
    }
    const auto second = std::ranges::find_if(
        path, [&](const Vec3 &point) { return length(point - path[0]) >= shortest_step; });
    if (second == path.end()) {
        fprintf(stderr, "render_arrow: all points are identical\n");
        return;
    }
    std::optional<WithoutDepthCue> without_depth_cue;
    if (dev->grid_patch != G_GRID) without_depth_cue.emplace(dev);
    for (Ring *ring : {&bottom, &top}) ring->resize(sides);

    const MovingFrame first(path[0], *second - path[0]);
    draw_end(dev, first.turned_back(), sides, radius, 0);
    draw_head(dev, draw_tube(dev, first, {second, path.end()}, radius), radius);
}
