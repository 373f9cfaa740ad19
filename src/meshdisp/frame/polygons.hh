// Drawing one polygon, given by its corners. Nothing here knows a mesh.
#pragma once

#include <span>

#include "math/linear/vec3.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/math.h"

namespace zl::display
{

using Corners = std::span<const VEC3>;

inline Corners first(const VEC3 *points, int count)
{
    return {points, size_t(count)};
}

inline void draw_outline(GRAPHICDEVICE *dev, Corners corners)
{
    dev->move(corners.back());
    for (const VEC3 &corner : corners) dev->draw(corner);
}

// That of the first three corners; along the x-axis when they lie on a line.
inline Vec3 normal_of(Corners corners)
{
    Vec3 normal;
    g_vec3_get_normal_to_plane_quietly(normal, corners[0], corners[1], corners[2]);
    return normal;
}

inline void draw_patch(GRAPHICDEVICE *dev, Corners corners, const VEC3 normal)
{
    dev->begin_patch();
    dev->patch_normal(normal);
    for (const VEC3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

// An outline or a flat patch, as the mode of the device says.
inline void draw_polygon(GRAPHICDEVICE *dev, Corners corners)
{
    if (dev->grid_patch == G_GRID)
        draw_outline(dev, corners);
    else
        draw_patch(dev, corners, normal_of(corners));
}

// For a device whose lighting is off.
inline void draw_colored_patch(GRAPHICDEVICE *dev, Corners corners, const VEC3 *colors)
{
    dev->begin_patch();
    for (const VEC3 &corner : corners) {
        dev->patch_color(*colors++);
        dev->patch_vertex(corner);
    }
    dev->end_patch();
}

// An outline, which changes the line colour, or a patch for a device whose lighting is off.
inline void draw_in_color(GRAPHICDEVICE *dev, Corners corners, Vec3 color)
{
    if (dev->grid_patch == G_GRID) {
        dev->attribute(G_MODE_SET, G_LINE_COLOR, color.v);
        return draw_outline(dev, corners);
    }
    dev->begin_patch();
    dev->patch_color(color);
    for (const VEC3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

// The polygon at `factor` times its size, round the mean of its corners.
inline Corners scale_down(Corners corners, double factor, VEC3 *out)
{
    Vec3 centre;
    for (const VEC3 &corner : corners) centre += Vec3(corner) / double(corners.size());
    for (size_t i = 0; i < corners.size(); i++)
        (centre + (corners[i] - centre) * factor).copy_to(out[i]);
    return {out, corners.size()};
}

// Each corner keeps the weight `factor`; the others share the rest.
inline Corners shrink(Corners corners, double factor, VEC3 *out)
{
    Vec3 sum;
    for (const VEC3 &corner : corners) sum += corner;
    const double share = (1 - factor) / double(corners.size() - 1);
    for (size_t i = 0; i < corners.size(); i++)
        (Vec3(corners[i]) * (factor - share) + sum * share).copy_to(out[i]);
    return {out, corners.size()};
}

} // namespace zl::display
