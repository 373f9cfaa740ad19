// Cylinders, arrows and circles.
#include "zolpa/devices/solids.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>
#include <optional>

#include "devices/common/device_state.hh"
#include "devices/shapes/moving_frame.hh"
#include "kernel/objects/exported.hh"

using namespace zl;

namespace
{

constexpr int most_sides = 1000;

GRAPHICDEVICE *or_standard(GRAPHICDEVICE *dev)
{
    return dev ? dev : graphic_device();
}

// A colour makes patches glow by themselves, whatever the lights.
class Glow
{
public:
    Glow(GRAPHICDEVICE *dev, const double *colour)
        : surface(dev, G_PATCH_SUPROP), line(dev, G_LINE_COLOR)
    {
        SUPROP_DEV glowing = surface.value;
        std::copy_n(colour, 3, glowing.emission);
        set(dev, G_PATCH_SUPROP, glowing);
        dev->attribute(G_MODE_SET, G_LINE_COLOR, Vec3(colour));
    }

private:
    SavedAttribute<SUPROP_DEV> surface;
    SavedAttribute<VEC3> line;
};

void draw_outline(GRAPHICDEVICE *dev, const VEC3 a, const VEC3 b, const VEC3 c, const VEC3 d)
{
    dev->move(a);
    for (const double *p : {b, c, d, a}) dev->draw(p);
}

void draw_flat_outline(GRAPHICDEVICE *dev, Vec3 from, Vec3 to, double head, Vec3 along, Vec3 across)
{
    double size = head * length(to - from) / 7;
    dev->move(from);
    dev->draw(to);
    dev->draw(to - size * (along + across));
    dev->move(to);
    dev->draw(to - size * (along - across));
}

// The colour holds for one patch: it is given again after each begin.
void draw_flat_patch(GRAPHICDEVICE *dev, std::initializer_list<Vec3> corners, const double *colour,
                     const Vec3 &normal)
{
    dev->begin_patch();
    if (colour)
        dev->patch_color(colour);
    else
        dev->patch_normal(normal);
    for (const Vec3 &corner : corners) dev->patch_vertex(corner);
    dev->end_patch();
}

void draw_flat_arrow(GRAPHICDEVICE *dev, Vec3 from, Vec3 to, double head, int unlit,
                     const double *colour)
{
    Vec3 along = unit(to - from), across;
    g_vec3_get_arbitr_normal(across, along);
    if (dev->grid_patch == G_GRID) return draw_flat_outline(dev, from, to, head, along, across);

    double size = head * length(to - from) / 5;
    Vec3 side = across * (size / 2), neck = to - along * size;
    Vec3 normal = cross(along, across);
    std::optional<SavedAttribute<int>> light_model;
    if (unlit) light_model.emplace(dev, G_LIGHT_MODEL, 0);
    if (!unlit) colour = nullptr;
    draw_flat_patch(dev, {from + side, neck + side, neck - side, from - side}, colour, normal);
    draw_flat_patch(dev, {to, neck + across * size, neck - across * size}, colour, normal);
}

// Answers the tip.
Vec3 draw_solid_arrow(GRAPHICDEVICE *dev, const Vec3 &from, const Vec3 &to, double radius,
                      int sides, int reverse, int unlit, const double *colour)
{
    static Ring shaft, bottom, top; // kept, since vector fields draw thousands of arrows
    for (Ring *ring : {&shaft, &bottom, &top}) ring->resize(sides);
    MovingFrame frame(from, to - from);
    get_circle(frame, shaft, radius);

    // A ring so many radii wide. Its normals point outwards and forwards as much as is said.
    auto set_ring = [&](Ring &ring, const Vec3 &centre, int width, double outwards,
                        double forwards) {
        for (int i = 0; i < sides; i++) {
            ring.points[i] = centre + width * radius * shaft.normals[i];
            ring.normals[i] = outwards * shaft.normals[i] + forwards * frame.tangent;
        }
    };
    auto draw = [&] { draw_band(dev, bottom, top, reverse, unlit, colour); };

    set_ring(bottom, from, 0, 0, -1); // the disc at the end
    set_ring(top, from, 1, 0, -1);
    draw();
    set_ring(bottom, from, 1, 1, 0); // the shaft
    set_ring(top, to, 1, 1, 0);
    draw();
    set_ring(bottom, to, 1, 0, -1); // the back of the head
    set_ring(top, to, 2, 0, -1);
    draw();
    constexpr double slope = std::numbers::sqrt2 / 2;
    Vec3 tip = to + 2 * radius * frame.tangent;
    set_ring(bottom, to, 2, slope, slope); // the cone
    set_ring(top, tip, 0, 0, 1);
    draw();
    return tip;
}

} // namespace

int g_vec3_get_arbitr_normal(VEC3 normal, const VEC3 v)
{
    constexpr double shortest = 1e-5;
    Vec3 across = cross({1, 0, 0}, v);
    if (length(across) < shortest) across = cross({1, 0, 1}, v);
    if (length(across) < shortest) return 0;
    std::copy_n(unit(cross(v, unit(across))).v, 3, normal);
    return 1;
}

int g_draw_cyl(VEC3 *bottom, VEC3 *top, VEC3 *bottom_normals, VEC3 *top_normals, int n, int reverse,
               int unlit, const double *colour, GRAPHICDEVICE *dev)
{
    dev = or_standard(dev);
    if (!dev) {
        printf("g_draw_cyl: no graphicdevice, returning\n");
        return 0;
    }
    std::optional<Glow> glow;
    if (colour) glow.emplace(dev, colour);
    bool outlines = dev->grid_patch == G_GRID;
    std::optional<SavedAttribute<int>> light_model;
    if (outlines || unlit) light_model.emplace(dev, G_LIGHT_MODEL, 0);

    for (int i = 0; i < n; i++) {
        int j = i + 1 < n ? i + 1 : 0;
        if (outlines) {
            draw_outline(dev, bottom[i], top[i], top[j], bottom[j]);
            continue;
        }
        auto vertex = [dev](const VEC3 normal, const VEC3 point) {
            dev->patch_normal(normal);
            dev->patch_vertex(point);
        };
        dev->begin_patch();
        if (unlit && colour) dev->patch_color(colour);
        if (reverse) vertex(top_normals[i], top[i]);
        vertex(bottom_normals[i], bottom[i]);
        if (!reverse) vertex(top_normals[i], top[i]);
        if (!reverse) vertex(top_normals[j], top[j]);
        vertex(bottom_normals[j], bottom[j]);
        if (reverse) vertex(top_normals[j], top[j]);
        dev->end_patch();
    }
    return 1;
}

int g_draw_arrow(const VEC3 from, VEC3 to, double head, int sides, int reverse, int unlit,
                 const double *colour, GRAPHICDEVICE *dev)
try {
    if (sides < 1 || sides > most_sides) {
        printf("g_draw_arrow: void discretization, number discr = %d, returning\n", sides);
        return 0;
    }
    dev = or_standard(dev);
    if (!dev) {
        printf("g_draw_arrow: no graphicdevice, returning\n");
        return 0;
    }
    if (sides > 1 && g_vec3_sqrdist(from, to) == 0) return 0; // points nowhere

    std::optional<SavedAttribute<int>> light_model;
    std::optional<SavedAttribute<VEC3>> line_color;
    std::optional<WithoutDepthCue> without_depth_cue;
    bool outlines = dev->grid_patch == G_GRID;
    if (outlines && sides < 3) light_model.emplace(dev, G_LIGHT_MODEL, 0);
    if (outlines && unlit && colour) {
        line_color.emplace(dev, G_LINE_COLOR);
        dev->attribute(G_MODE_SET, G_LINE_COLOR, Vec3(colour));
    }
    if (dev->grid_patch == G_PATCH) without_depth_cue.emplace(dev);

    if (sides == 1) {
        dev->move(from);
        dev->draw(to);
    } else if (sides == 2) {
        draw_flat_arrow(dev, from, to, head, unlit, colour);
    } else {
        Vec3 tip = draw_solid_arrow(dev, from, to, head, sides, reverse, unlit, colour);
        std::copy_n(tip.v, 3, to);
    }
    return 1;
} catch (...) {
    return without_memory(__func__);
}

static void draw_circle(GRAPHICDEVICE *dev, const Vec3 &centre, double radius, const Vec3 &first,
                        const Vec3 &second, int n)
{
    dev->move(centre + radius * first);
    for (int i = 1; i <= n; i++) {
        double angle = i * 2 * std::numbers::pi / n;
        dev->draw(centre + radius * (std::cos(angle) * first + std::sin(angle) * second));
    }
}

void g_draw_circle(const VEC3 centre, double radius, const void *, int n, GRAPHICDEVICE *dev)
{
    draw_circle(dev, centre, radius, {1, 0, 0}, {0, 1, 0}, n);
}

void g_draw_circle_orient(const VEC3 centre, double radius, const VEC3 axis, int n,
                          GRAPHICDEVICE *dev)
{
    Vec3 first;
    if (!g_vec3_get_arbitr_normal(first, axis)) return;
    draw_circle(dev, centre, radius, first, cross(unit(axis), first), n);
}
