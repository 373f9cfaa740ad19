// A frame of a million lit, coloured triangles through the graphic device, against the same
// triangles sent to OpenGL directly, vertex by vertex; drawn at once, and from a display list.
#include <GL/gl.h>
#include <GL/glx.h>

#include <cmath>
#include <vector>

#include "kernel/objects/class.hh"
#include "measure.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/math/matrices.h"

using namespace zl;

namespace
{

constexpr int triangles = 1'000'000, rounds = 15;

struct Corner {
    VEC3 color, normal, position;
};
std::vector<Corner> corners;
GRAPHICDEVICE *dev;

// Small triangles all over a wavy surface.
void make_triangles()
{
    int side = int(std::sqrt(triangles / 2));
    auto add = [&](int i, int j) {
        double x = 1.8 * i / side - 0.9, y = 1.8 * j / side - 0.9;
        double slope_x = 0.3 * std::cos(6 * x), slope_y = 0.3 * std::cos(7 * y);
        double length = std::sqrt(1 + slope_x * slope_x + slope_y * slope_y);
        corners.push_back({{0.5 + x / 2, 0.5 + y / 2, 0.4},
                           {-slope_x / length, -slope_y / length, 1 / length},
                           {x, y, 0.05 * (std::sin(6 * x) + std::sin(7 * y))}});
    };
    for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
            add(i, j), add(i + 1, j), add(i + 1, j + 1);
            add(i, j), add(i + 1, j + 1), add(i, j + 1);
        }
}

void draw_through_device()
{
    for (size_t i = 0; i < corners.size(); i += 3) {
        dev->begin_patch3();
        for (size_t k = i; k < i + 3; k++) {
            dev->patch_color(corners[k].color);
            dev->patch_normal(corners[k].normal);
            dev->patch_vertex(corners[k].position);
        }
        dev->end_patch3();
    }
}

void draw_directly()
{
    glEnable(GL_LIGHTING);
    glEnable(GL_COLOR_MATERIAL);
    glBegin(GL_TRIANGLES);
    for (const Corner &corner : corners) {
        glColor3dv(corner.color);
        glNormal3dv(corner.normal);
        glVertex3dv(corner.position);
    }
    glEnd();
}

template <class Draw> void show_frame(Draw draw)
{
    dev->clear();
    draw();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    glFinish();
}

template <class Device, class Direct>
void compare(const char *what, Device draw_by_device, Direct draw_by_hand)
{
    const Seconds took = in_turns(
        rounds, [=] { show_frame(draw_by_device); }, [=] { show_frame(draw_by_hand); });
    print_ratio(what, took, "direct", {1.2, 1.5});
}

} // namespace

int main()
{
    dev = send(GraphicDevice, "get-stddev");
    if (!dev) return 1;
    int size[2] = {600, 600};
    dev->attribute(G_MODE_SET, G_RESOLUTION, size);
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.8, 0.8, 0.8}, {}, {0.3, 0.5, 1}, 0};
    dev->lightsource(G_MODE_SET, dev->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
    make_triangles();

    compare("a million triangles", draw_through_device, draw_directly);

    int device_list = dev->begin_list(0);
    draw_through_device();
    dev->end_list();
    GLuint direct_list = glGenLists(1);
    glNewList(direct_list, GL_COMPILE);
    draw_directly();
    glEndList();
    compare(
        "from a display list", [&] { dev->call_list(device_list); },
        [&] { glCallList(direct_list); });
    return 0;
}
