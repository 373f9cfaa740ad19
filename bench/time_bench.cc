// Playing a series of meshes of 250,000 points on a device that does nothing, against a plain loop
// that blends the coordinates and displays the mesh.
#include <algorithm>
#include <cmath>

#include "idle_device.hh"
#include "kernel/system/text.hh"
#include "measure.hh"
#include "zolpa/scene/time_series.h"
#include "zolpa/triang/triang.h"

using namespace zl;

namespace
{

constexpr int side = 500, steps = 3, pictures = 8, rounds = 7;

TRIANG2D *make_waves(const char *class_name, double phase)
{
    TRIANG2D *mesh = send(class_named(class_name), "new-instance", "waves");
    send(mesh, "list-alloc", side * side, 2 * (side - 1) * (side - 1));
    for (int j = 0; j < side; j++)
        for (int i = 0; i < side; i++) {
            const int p = mesh->number_of_points++;
            mesh->x[p] = double(i) / side + 0.01 * std::sin(phase);
            mesh->y[p] = double(j) / side + 0.01 * std::cos(phase);
            mesh->z[p] = 0.05 * std::sin(6 * mesh->x[p] + 7 * mesh->y[p] + phase);
            if (!i || !j) continue;
            const int below = p - side;
            const INT3 triangles[] = {{below - 1, below, p - 1}, {below, p, p - 1}};
            for (const INT3 &triangle : triangles)
                std::copy_n(triangle, 3, mesh->vertex[mesh->number_of_elements++]);
        }
    send(mesh, "make-neighbour-send");
    return mesh;
}

template <class Show> void play(Show show)
{
    for (int i = 0; i < pictures; i++) show((i + 0.5) * (steps - 1) / pictures);
}

void measure(const char *class_name)
{
    TRIANG2D *meshes[steps], *blend = make_waves(class_name, 0);
    TIMESTEP *series = nullptr;
    for (int k = 0; k < steps; k++) {
        meshes[k] = make_waves(class_name, k);
        const void *where = series ? static_cast<const void *>(series) : TimeStep;
        TIMESTEP *step = send(where, "put", meshes[k], nullptr, double(k));
        if (!series) series = step;
    }
    TIMESCENE *scene = send(TimeScene, "new-instance", "scene");
    send(scene, "set-dynamic", series);

    auto show_scene = [&](double time) {
        scene->time = time;
        send(scene, "display");
    };
    auto show_plainly = [&](double time) {
        const int k = int(time);
        const double factor = time - k;
        for (auto axis : {&TRIANG2D::x, &TRIANG2D::y, &TRIANG2D::z}) {
            const double *before = meshes[k]->*axis, *after = meshes[k + 1]->*axis;
            double *mixed = blend->*axis;
            for (int i = 0; i < side * side; i++)
                mixed[i] = (1 - factor) * before[i] + factor * after[i];
        }
        send(blend, "display");
    };
    play(show_scene);
    const long memory = peak_kilobytes();
    const Seconds took = in_turns(
        rounds, [&] { play(show_scene); }, [&] { play(show_plainly); });
    print_ratio(format("a picture of a %s, which grows by %ld kB in %d pictures", class_name,
                       peak_kilobytes() - memory, rounds * pictures),
                took.each(pictures), "plainly", {1.2, 2});
    send(scene, "delete");
    send(series, "delete");
    send(blend, "delete");
    for (TRIANG2D *mesh : meshes) send(mesh, "delete");
}

} // namespace

int main()
{
    link_own_declarations();
    use_idle_device();
    // The smallest first: the peak of a larger one would hide its growth.
    for (const char *class_name : {"Fe2d", "Triang2d", "Geom2d"}) measure(class_name);
}
