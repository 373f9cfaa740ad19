// What the menus add to the work that they ask for: a frame while the user drags a mesh of a
// million triangles, against a bare "display" of it; and a file list of 10,000 files against one of
// 2,500.
#include <GL/gl.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>

#include "kernel/system/text.hh"
#include "manager/items/members.hh"
#include "measure.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/triang/triang.h"
#include "zolpa/widgets/button.h"

using namespace zl;

namespace
{

constexpr int side = 707, rounds = 9; // a million triangles

TRIANG2D *make_surface()
{
    TRIANG2D *mesh = send(Triang2d, "new-instance", "bowl");
    send(mesh, "list-alloc", side * side, 2 * side * side);
    for (int p = 0; p < side * side; p++) {
        const int i = p % side, j = p / side;
        mesh->x[p] = 1.2 * i / side - 0.6;
        mesh->y[p] = 1.2 * j / side - 0.6;
        mesh->z[p] = 0.5 * (mesh->x[p] * mesh->x[p] + mesh->y[p] * mesh->y[p]);
        if (i == side - 1 || j == side - 1) continue;
        const INT3 triangles[] = {{p, p + 1, p + side}, {p + 1, p + side + 1, p + side}};
        for (const INT3 &triangle : triangles)
            std::copy_n(triangle, 3, mesh->vertex[mesh->number_of_elements++]);
    }
    mesh->number_of_points = side * side;
    return mesh;
}

void point_in_picture(MANAGER *manager, int type, double x)
{
    CTL_EVENT event = {};
    event.type = type;
    event.code = EV_BUTTON1;
    event.state = type == EV_PRESS ? 0 : EV_BUTTON1;
    event.x = x;
    event.y = 8;
    event.window = EV_GRAPHIC_WINDOW;
    g_manager_dispatch_event(manager, &event);
    glFinish();
}

// The best of some frames, drawn in turns from the same view.
void compare_frames(MANAGER *manager)
{
    TRIANG2D *mesh = make_surface();
    GRAPHICDEVICE *device = manager->graphic;
    int on = 1;
    device->attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
    send(manager, "push-instance", mesh, ' ');
    auto display = [&] {
        device->clear();
        send(mesh, "display");
        device->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
        glFinish();
    };
    double x = 8;
    point_in_picture(manager, EV_PRESS, x);
    const Seconds frame = in_turns(
        rounds, [&] { point_in_picture(manager, EV_MOTION, x += 0.1); }, display);
    point_in_picture(manager, EV_RELEASE, x);
    print_ratio("a frame while dragging", frame, "bare display", {1.05, 1.2});
}

void compare_file_lists(MANAGER *manager)
{
    char folder[] = "/tmp/menus_bench_XXXXXX";
    if (!mkdtemp(folder)) return;
    std::filesystem::current_path(folder);
    BUTTON *button = send(manager, "path-to-item", "/main/manag/misc/read-st");
    int files = 0;
    auto time_for = [&](int count) {
        for (; files < count; files++) std::ofstream(format("view%d.st", files * 7919 % 100003));
        double best = HUGE_VAL;
        for (int round = 0; round < rounds; round++) {
            best = std::min(best, seconds_for([&] {
                                send(button, "pop-items-layer");
                                send(manager, "check-refresh");
                            }));
            send(button->target, "remove-list");
            g_hide_layer(reinterpret_cast<ITEM *>(button->target));
        }
        return best;
    };
    const double few = time_for(2500), many = time_for(10000);
    print_ratio("a list of 10,000 files", {many, few}, "of 2,500", {5, 7});
    std::filesystem::remove_all(folder);
}

} // namespace

int main()
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return 1;
    compare_frames(manager);
    compare_file_lists(manager);
    return 0;
}
