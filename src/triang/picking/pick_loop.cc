// The loop of the tools that pick with the mouse.
#include "triang/picking/pick_loop.hh"

#include "devices/common/device_state.hh"
#include "manager/standard.hh"
#include "zolpa/manager/manager.h"

namespace zl::triang
{

PickLoop::PickLoop(void *object, const char *left, const char *middle, const char *right)
    : device(graphic_device()), object(object), held(object)
{
    if (standard_manager) send(standard_manager, "push-message", left, middle, right);
}

PickLoop::~PickLoop()
{
    if (standard_manager) send(standard_manager, "pop-message");
}

bool PickLoop::wait()
{
    return device && send(device, "get-pick-pos", &x, &y, &key);
}

bool PickLoop::next()
{
    return wait() && key != G_PICK_RIGHT;
}

int PickLoop::picked_triangle(double *coords) const
{
    VEC3 point;
    int element = -1;
    send(object, "find-pick-intersec", point, x, y, &element, coords);
    return element;
}

void PickLoop::show(const std::function<void()> &draw) const
{
    if (!device) return;
    g_disp_instance_on_stddev(nullptr, nullptr, 1, 0, standard_manager);
    draw();
    g_disp_instance_on_stddev(nullptr, nullptr, 0, 1, standard_manager);
}

void PickLoop::redraw(const std::function<void()> &draw_marks) const
{
    show([&] {
        send(object, "display");
        if (draw_marks) draw_marks();
    });
}

} // namespace zl::triang
