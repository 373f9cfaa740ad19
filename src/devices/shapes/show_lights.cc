// Draws a device's light sources into the picture: arrows for directions, balls for positions.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "devices/common/device_state.hh"
#include "kernel/objects/class.hh"
#include "math/linear/vec3.hh"
#include "zolpa/devices/solids.h"

using namespace zl;

namespace
{

constexpr double radius = 0.05;
constexpr double arrow_length = 0.25; // of the distance to the origin

void draw_triangle(GRAPHICDEVICE *dev, const Vec3 &centre, const Vec3 &a, const Vec3 &b,
                   const Vec3 &c)
{
    if (dev->grid_patch == G_GRID) {
        dev->move(centre + radius * a);
        for (const Vec3 &corner : {b, c, a}) dev->draw(centre + radius * corner);
        return;
    }
    dev->begin_patch3();
    for (const Vec3 &corner : {a, b, c}) {
        dev->patch_normal(corner);
        dev->patch_vertex(centre + radius * corner);
    }
    dev->end_patch3();
}

// An icosahedron: two poles and between them two rings of five corners.
void draw_ball(GRAPHICDEVICE *dev, const Vec3 &centre)
{
    auto ring_corner = [](int i, double height) {
        double angle = i * std::numbers::pi / 5, width = 2 / std::sqrt(5);
        return Vec3(width * std::cos(angle), width * std::sin(angle), height / std::sqrt(5));
    };
    const Vec3 north(0, 0, 1), south(0, 0, -1);
    for (int i = 0; i < 10; i += 2) {
        Vec3 up = ring_corner(i, 1), next_up = ring_corner(i + 2, 1);
        Vec3 down = ring_corner(i + 1, -1), next_down = ring_corner(i + 3, -1);
        draw_triangle(dev, centre, north, up, next_up);
        draw_triangle(dev, centre, up, down, next_up);
        draw_triangle(dev, centre, down, next_down, next_up);
        draw_triangle(dev, centre, south, next_down, down);
    }
}

void set_light_color(GRAPHICDEVICE *dev, const VEC3 color)
{
    if (dev->grid_patch == G_GRID) return set(dev, G_LINE_COLOR, Vec3(color));
    SUPROP_DEV surface = {};
    std::copy_n((0.75 * Vec3(color)).v, 3, surface.emission);
    std::copy_n((0.5 * Vec3(color)).v, 3, surface.diffuse);
    surface.opacity = 1;
    set(dev, G_PATCH_SUPROP, surface);
}

void draw_light(GRAPHICDEVICE *dev, const LIGHTSOURCE_DEV &light)
{
    set_light_color(dev, light.color);
    if (light.type == G_LIGHT_DIRECTIONAL) {
        Vec3 head = (1 - arrow_length) * Vec3(light.direction);
        g_draw_arrow(light.direction, head, radius / 2, 8, 0, 0, nullptr, dev);
    }
    if (light.type == G_LIGHT_POSITIONAL) draw_ball(dev, light.position);
}

} // namespace

/// Draws the lights that are on: an arrow for a direction, a ball for a position.
extern "C" void *graphicdevice_show_lights()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    GRAPHICDEVICE *dev = self;
    SavedAttribute<VEC3> line_color(dev, G_LINE_COLOR);
    SavedAttribute<SUPROP_DEV> surface(dev, G_PATCH_SUPROP);
    // Lights stand where their records say, whatever the object's place.
    SavedMatrix model(dev, G_MATRIX_MODEL), view(dev, G_MATRIX_VIEW);
    WithoutDepthCue without_depth_cue(dev);
    int count = dev->attribute(G_MODE_ASK, G_LIGHT_NUMBER, nullptr);
    for (int i = 1; i <= count; i++) {
        LIGHTSOURCE_DEV light = {};
        dev->lightsource(G_MODE_GET, i, &light);
        if (light.on) draw_light(dev, light);
    }
    return self.done();
}
ZL_METHOD(GraphicDevice, "show-lights", graphicdevice_show_lights, 0);
