// Displaying a mesh of a million triangles, shaded with a normal for each point, against the same
// triangles sent by a plain loop: through OpenGL, and through a device that does nothing, which
// leaves the cost of the display alone.
#include <GL/gl.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "idle_device.hh"
#include "kernel/objects/class.hh"
#include "measure.hh"
#include "zolpa/devices/graphicdev.h"
#include "zolpa/triang/triang.h"

using namespace zl;

namespace
{

constexpr int side = 707, rounds = 15; // a million triangles

GRAPHICDEVICE *device;

// What the plain loop finds ready. A list of all corners would be six times as long, and slow to
// read.
struct Point {
    VEC3 normal, position;
};
std::vector<Point> points;

TRIANG2D *make_surface()
{
    TRIANG2D *mesh = send(Triang2d, "new-instance", "waves");
    send(mesh, "list-alloc", (side + 1) * (side + 1), 2 * side * side);
    for (int j = 0; j <= side; j++)
        for (int i = 0; i <= side; i++) {
            const int p = mesh->number_of_points++;
            mesh->x[p] = 1.8 * i / side - 0.9;
            mesh->y[p] = 1.8 * j / side - 0.9;
            mesh->z[p] = 0.05 * (std::sin(6 * mesh->x[p]) + std::sin(7 * mesh->y[p]));
        }
    for (int j = 0; j < side; j++)
        for (int i = 0; i < side; i++) {
            const int p = j * (side + 1) + i, above = p + side + 1;
            const INT3 triangles[] = {{p, p + 1, above}, {p + 1, above + 1, above}};
            for (const INT3 &triangle : triangles)
                std::copy_n(triangle, 3, mesh->vertex[mesh->number_of_elements++]);
        }
    return mesh;
}

void list_points(const TRIANG2D *mesh)
{
    const VEC3 *normals = send(mesh, "get-vertex-normals");
    for (int i = 0; i < mesh->number_of_points; i++)
        points.push_back(
            {{normals[i][0], normals[i][1], normals[i][2]}, {mesh->x[i], mesh->y[i], mesh->z[i]}});
}

void draw_plainly(const TRIANG2D *mesh)
{
    for (int e = 0; e < mesh->number_of_elements; e++) {
        device->begin_patch();
        for (int i : mesh->vertex[e]) {
            device->patch_normal(points[i].normal);
            device->patch_vertex(points[i].position);
        }
        device->end_patch();
    }
}

template <class Draw> void show_frame(Draw draw)
{
    device->clear();
    draw();
    device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    if (device->on_screen) glFinish();
}

Seconds measure(const TRIANG2D *mesh)
{
    return in_turns(
        rounds, [=] { show_frame([=] { send(mesh, "display"); }); },
        [=] { show_frame([=] { draw_plainly(mesh); }); });
}

} // namespace

int main()
{
    link_own_declarations();
    TRIANG2D *mesh = make_surface();
    list_points(mesh);

    device = send(GraphicDevice, "get-stddev");
    if (!device) return 1;
    int size[2] = {600, 600};
    device->attribute(G_MODE_SET, G_RESOLUTION, size);
    LIGHTSOURCE_DEV lamp = {G_LIGHT_DIRECTIONAL, 1, {0.8, 0.8, 0.8}, {}, {0.3, 0.5, 1}, 0};
    device->lightsource(G_MODE_SET, device->generate_lightsource(G_LIGHT_DIRECTIONAL), &lamp);
    print_ratio("OpenGL", measure(mesh), "plain loop", {1.2, 1.5});

    device = use_idle_device();
    const Seconds idle = measure(mesh);
    printf("a device that does nothing: %s, plain loop %s\n", with_unit(idle.ours).c_str(),
           with_unit(idle.theirs).c_str());
    return 0;
}
