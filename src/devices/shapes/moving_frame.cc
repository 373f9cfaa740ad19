// Rings, and frames that are carried along a polyline.
#include "devices/shapes/moving_frame.hh"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "zolpa/devices/solids.h"

using namespace zl;

namespace
{

constexpr double pi = std::numbers::pi;

struct Direction {
    double cosine, sine;
};

// The directions of a regular polygon's corners. Displays ask for the same one again and again.
const std::vector<Direction> &corners(int sides)
{
    static std::vector<Direction> table;
    if (int(table.size()) == sides) return table;
    table.resize(sides);
    for (int i = 0; i < sides; i++) {
        double angle = i * 2 * pi / sides;
        table[i] = {std::cos(angle), std::sin(angle)};
    }
    return table;
}

Vec3 across(const Vec3 &v, const Vec3 &direction)
{
    return unit(v - dot(v, direction) * direction);
}

void turn(MovingFrame &frame, double angle)
{
    double c = std::cos(angle), s = std::sin(angle);
    Vec3 axis = c * frame.axis + s * frame.second_axis;
    frame.second_axis = c * frame.second_axis - s * frame.axis;
    frame.axis = axis;
}

// Carried once around a closed curve in space, the axes come back turned. The turn is spread over
// the whole curve, so that the corners of the last ring meet those of the first.
void spread_turn(std::vector<MovingFrame> &frames, const Vec3 &tangent)
{
    const MovingFrame &first = frames.front();
    Vec3 returned = across(frames.back().axis, tangent);
    double turned = std::atan2(dot(returned, across(first.second_axis, tangent)),
                               dot(returned, across(first.axis, tangent)));
    for (size_t i = 1; i < frames.size(); i++) turn(frames[i], -turned * i / (frames.size() - 1));
}

} // namespace

MovingFrame::MovingFrame(const Vec3 &point, const Vec3 &direction)
    : point(point), tangent(unit(direction))
{
    g_vec3_get_arbitr_normal(axis, tangent);
    second_axis = cross(tangent, axis);
}

MovingFrame MovingFrame::turned_back() const
{
    MovingFrame frame = *this;
    frame.tangent = -tangent;
    return frame;
}

void Ring::resize(int sides)
{
    points.resize(sides);
    normals.resize(sides);
}

void zl::calc_moving_frame(const MovingFrame &previous, MovingFrame &current, const Vec3 &next)
{
    const Vec3 &before = previous.tangent;
    Vec3 after = current.tangent = unit(next - current.point);
    current.axis = across(previous.axis, before);
    current.second_axis = across(previous.second_axis, before);
    double bend = std::acos(std::clamp(dot(before, after), -1.0, 1.0)) * 180 / pi;
    if (bend <= 1 || bend >= 179) return;
    // Both segments must meet in the plane that halves the bend.
    Vec3 halving = unit(before + after);
    for (Vec3 *axis : {&current.axis, &current.second_axis})
        *axis = *axis - dot(*axis, halving) / dot(before, halving) * before;
}

void zl::get_circle(const MovingFrame &frame, Ring &ring, double radius)
{
    const std::vector<Direction> &directions = corners(ring.sides());
    for (int i = 0; i < ring.sides(); i++) {
        ring.normals[i] =
            directions[i].cosine * frame.axis + directions[i].sine * frame.second_axis;
        ring.points[i] = frame.point + radius * ring.normals[i];
    }
}

void zl::draw_band(GRAPHICDEVICE *dev, Ring &bottom, Ring &top, int reverse, int unlit,
                   const double *colour)
{
    static_assert(sizeof(Vec3) == sizeof(VEC3));
    auto array = [](std::vector<Vec3> &vectors) { return &vectors.data()->v; };
    g_draw_cyl(array(bottom.points), array(top.points), array(bottom.normals), array(top.normals),
               bottom.sides(), reverse, unlit, colour, dev);
}

void zl::drop_repeated_points(std::vector<Vec3> &points, double shortest_step)
{
    auto repeats = [=](const Vec3 &a, const Vec3 &b) { return length(b - a) < shortest_step; };
    points.erase(std::unique(points.begin(), points.end(), repeats), points.end());
}

std::vector<MovingFrame> zl::carry_along(const std::vector<Vec3> &points, const MovingFrame &first,
                                         const Vec3 &beyond)
{
    std::vector<MovingFrame> frames = {first};
    for (size_t i = 1; i < points.size(); i++) {
        MovingFrame frame = frames.back();
        frame.point = points[i];
        calc_moving_frame(frames.back(), frame, i + 1 < points.size() ? points[i + 1] : beyond);
        frames.push_back(frame);
    }
    return frames;
}

std::vector<MovingFrame> zl::frames_along(const std::vector<Vec3> &points, bool closed)
{
    const Vec3 &last = points.back(), &before_last = points.end()[-2];
    MovingFrame first(points[0], points[1] - points[0]);
    if (!closed) return carry_along(points, first, 2 * last - before_last);
    const MovingFrame before(before_last, last - before_last);
    calc_moving_frame(before, first, points[1]);
    std::vector<MovingFrame> frames = carry_along(points, first, points[1]);
    spread_turn(frames, before.tangent);
    return frames;
}

void zl::draw_bands(GRAPHICDEVICE *dev, const std::vector<MovingFrame> &frames, int sides,
                    double radius)
{
    Ring bottom(sides), top(sides);
    get_circle(frames[0], bottom, radius);
    for (size_t i = 1; i < frames.size(); i++) {
        get_circle(frames[i], top, radius);
        draw_band(dev, bottom, top, 1);
        std::swap(bottom, top);
    }
}

void zl::draw_end(GRAPHICDEVICE *dev, const MovingFrame &frame, int sides, double radius,
                  int reverse)
{
    static Ring bottom, top; // kept, since vector fields draw thousands of arrows
    for (Ring *ring : {&bottom, &top}) ring->resize(sides);
    get_circle(frame, bottom, radius);
    for (int i = 1; i <= sides; i++) {
        double angle = i * pi / 2 / sides;
        MovingFrame higher = frame;
        higher.point += radius * std::sin(angle) * frame.tangent;
        get_circle(higher, top, radius * std::cos(angle));
        draw_band(dev, bottom, top, reverse);
        std::swap(bottom, top);
    }
}
