// Flat arrows, and the regular grid of points that they stand on. Nothing here knows a mesh.
#pragma once

#include <algorithm>
#include <cmath>

#include "math/linear/box.hh"
#include "meshdisp/frame/polygons.hh"

namespace zl::display
{

// It lies at right angles to the normal. Without a colour it has that of the device's lines or
// patches, and no normal to reflect light with: so it stands out from the surface below it.
inline void draw_flat_arrow(GRAPHICDEVICE *dev, const Vec3 &foot, const Vec3 &vector,
                            const Vec3 &normal, const double *color = nullptr)
{
    if (!std::isnormal(dot(vector, vector))) return;
    const Vec3 tip = foot + vector, side = cross(normal, vector);
    if (dev->grid_patch == G_GRID) {
        if (color) dev->attribute(G_MODE_SET, G_LINE_COLOR, Vec3(color).v);
        dev->move(foot);
        for (const Vec3 &p : {tip, tip - (vector + side) / 8, tip, tip - (vector - side) / 8})
            dev->draw(p);
        return;
    }
    auto patch = [&](std::initializer_list<Vec3> corners) {
        dev->begin_patch();
        if (color)
            dev->patch_color(color);
        else
            dev->patch_normal(Vec3());
        for (const Vec3 &corner : corners) dev->patch_vertex(corner);
        dev->end_patch();
    };
    const Vec3 neck = foot + 0.8 * vector;
    patch({foot + 0.1 * side, neck + 0.1 * side, neck - 0.1 * side, foot - 0.1 * side});
    patch({tip, neck + 0.2 * side, neck - 0.2 * side});
}

// The user may type any width. Of a grid that is a little too fine to be seen the picture takes
// every second line, or every fourth, and so on. A much finer one has no points: it is not a number
// wide.
inline double visible_width(const void *object, double width)
{
    constexpr double most_lines = 500, finest = 1024;
    const Box box(object);
    const Vec3 size = box.is_empty() ? Vec3() : box.size();
    const double lines = std::max({size[0], size[1], size[2]}) / width;
    if (!(lines > most_lines)) return width;
    return lines < finest * most_lines ? width * std::exp2(std::ceil(std::log2(lines / most_lines)))
                                       : NAN;
}

struct GridPoint {
    Vec3 position;
    Vec3 normal;      // of the triangle
    size_t corner[3]; // of the triangle, as numbers in the polygon
    Vec3 weight;      // of these
};

// The first axis of the coordinate plane that faces a normal best; the second is the next one.
inline int facing_plane(const Vec3 &normal)
{
    const double x = std::abs(normal[0]), y = std::abs(normal[1]), z = std::abs(normal[2]);
    return 2 * x > y + z ? 1 : 2 * y <= z + x ? 0 : 2;
}

// action(GridPoint) for the points of a polygon that lie over the multiples of `width` in a
// coordinate plane. A polygon that is_plane has the normal (0, 0, 1), however it runs round. A
// triangle under a grid too fine to be seen has no points.
template <class Action>
void for_each_grid_point(Corners corners, bool is_plane, double width, Action &&action)
{
    constexpr double tolerance = 1e-7, most_points = 250000;
    for (size_t k = 1; k + 1 < corners.size(); k++) {
        const Vec3 origin = corners[0], a = corners[k] - origin, b = corners[k + 1] - origin;
        const Vec3 normal = is_plane ? Vec3(0, 0, 1) : unit(cross(a, b));
        const int u = facing_plane(normal), w = (u + 1) % 3;
        auto lines_across = [&](int axis) {
            const auto [low, high] = std::minmax({0.0, a[axis], b[axis]});
            const double margin = (high - low) * tolerance;
            return std::pair(std::ceil((origin[axis] + low - margin) / width),
                             std::floor((origin[axis] + high + margin) / width));
        };
        const auto [left, right] = lines_across(u);
        if (!(left <= right)) continue;
        const auto [bottom, top] = lines_across(w);
        const double det = a[u] * b[w] - a[w] * b[u];
        if (!(bottom <= top && (right - left + 1) * (top - bottom + 1) <= most_points &&
              std::abs(det) > 1e-10 * std::abs(a[u] * b[w])))
            continue;
        for (int i = 0; i <= right - left; i++)
            for (int j = 0; j <= top - bottom; j++) {
                const double du = (left + i) * width - origin[u];
                const double dw = (bottom + j) * width - origin[w];
                const double s = (du * b[w] - dw * b[u]) / det, t = (a[u] * dw - a[w] * du) / det;
                // A diagonal of the polygon belongs to the triangle before it.
                if (s > -tolerance && t > (k > 1 ? tolerance : -tolerance) && s + t < 1 + tolerance)
                    action(GridPoint{
                        origin + s * a + t * b, normal, {0, k, k + 1}, {1 - s - t, s, t}});
            }
    }
}

} // namespace zl::display
