// A spaceball turns and moves the view; with its button held it scales it, or brings it back to the
// middle. A light touch does nothing.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "devices/common/device_state.hh"
#include "menus/view/view.hh"

using namespace zl;

namespace
{

constexpr double slack = 150, slack_with_button = 300;

// The first of the axes along which the force is greatest.
int strongest(const Vec3 &force)
{
    auto weaker = [](double a, double b) { return std::fabs(a) < std::fabs(b); };
    return int(std::ranges::max_element(force.v, weaker) - force.v);
}

bool reaches(const Vec3 &force, double limit)
{
    return std::fabs(force[strongest(force)]) >= limit;
}

double beyond(double force, double limit)
{
    return force - std::clamp(force, -limit, limit);
}

void turn(GRAPHICDEVICE *device, Vec3 torque, double rate)
{
    for (double &part : torque.v) part = std::fabs(part) > slack ? beyond(part, slack) : 0.01;
    torque[2] = -torque[2];
    MATRIX44 rotation;
    make_rotation(rotation, unit(torque), length(torque) * rate * 2 * std::numbers::pi);
    device->transform(G_TRANSFORM_LEFT, G_MATRIX_VIEW, rotation);
}

void move(GRAPHICDEVICE *device, const Vec3 &force, double rate)
{
    const int axis = strongest(force);
    Vec3 way;
    way[axis] = beyond(force[axis], slack) * (axis == 2 ? -rate : rate);
    move_view(device, way);
}

void zoom(GRAPHICDEVICE *device, double force, double rate)
{
    const double step = beyond(force, slack_with_button) * rate;
    scale_view(device, step > 0 ? 1 / (step + 1) : 1 - step);
}

} // namespace

extern "C" void *manager_calc_spaceball()
{
    ZL_RECEIVER(MANAGER);
    CONTROLDEVICE *control = control_device();
    if (!control) return self.fail("calc_spaceball: can't get stdctldev");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("calc_spaceball: can't get stdgrdev");
    double time = 0;
    Vec3 force, torque;
    int button = 0;
    if (control->spaceball) control->spaceball(&time, &force.v, &torque.v, &button);
    const double rate = time / 1e7 * 0.1;
    if (button && reaches(torque, slack_with_button))
        clear_view_translation(device);
    else if (button)
        zoom(device, force[2], rate);
    else if (reaches(torque, slack))
        turn(device, torque, rate);
    else
        move(device, force, rate);
    view_editor(); // it goes on from here
    return self.done();
}
ZL_METHOD(Manager, "calc-spaceball", manager_calc_spaceball, 0);
