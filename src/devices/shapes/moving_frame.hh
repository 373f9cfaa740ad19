// What tubes and arrows are made of: rings of points, and frames that are carried along a polyline.
//
//     std::vector<MovingFrame> frames = frames_along(points, false);
//     draw_end(dev, frames.front().turned_back(), sides, radius, 0);
//     draw_bands(dev, frames, sides, radius);
//     draw_end(dev, frames.back(), sides, radius, 1);
#pragma once

#include <vector>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"

namespace zl
{

// A ring lies in the plane of the two axes. At a bend this plane halves the angle, and the axes are
// longer than 1.
struct MovingFrame {
    Vec3 point;
    Vec3 tangent;
    Vec3 axis;
    Vec3 second_axis;

    // A frame at a point with any axes at right angles to the direction.
    MovingFrame(const Vec3 &point, const Vec3 &direction);
    MovingFrame turned_back() const;
};

struct Ring {
    std::vector<Vec3> points;
    std::vector<Vec3> normals;

    explicit Ring(int sides = 0) : points(sides), normals(sides) {}
    int sides() const { return int(points.size()); }
    void resize(int sides);
};

// Carries the axes of one frame on to the next, whose point is set and which looks towards `next`.
void calc_moving_frame(const MovingFrame &previous, MovingFrame &current, const Vec3 &next);

// Sets the ring of a radius around the frame's point.
void get_circle(const MovingFrame &frame, Ring &ring, double radius);

// The faces between two rings; see g_draw_cyl.
void draw_band(GRAPHICDEVICE *dev, Ring &bottom, Ring &top, int reverse, int unlit = 0,
               const double *colour = nullptr);

// Points that repeat the one before are left out: they have no direction.
void drop_repeated_points(std::vector<Vec3> &points, double shortest_step = 1e-7);

// Frames at the points of a polyline of two or more different points. On a closed one, whose last
// point repeats the first, the last ring meets the first.
std::vector<MovingFrame> frames_along(const std::vector<Vec3> &points, bool closed);

// The same from a first frame on, whose axes are given. The last segment looks towards `beyond`.
std::vector<MovingFrame> carry_along(const std::vector<Vec3> &points, const MovingFrame &first,
                                     const Vec3 &beyond);

void draw_bands(GRAPHICDEVICE *dev, const std::vector<MovingFrame> &frames, int sides,
                double radius);

// A dome over the frame's ring, in the direction of its tangent.
void draw_end(GRAPHICDEVICE *dev, const MovingFrame &frame, int sides, double radius, int reverse);

} // namespace zl
