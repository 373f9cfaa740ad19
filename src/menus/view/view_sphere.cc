// Dragging with the first mouse button in the graphic window turns the picture. The window stands
// for the sphere of the page "trans", which fills it.
#include <algorithm>
#include <cmath>

#include "devices/common/device_state.hh"
#include "menus/view/view.hh"

using namespace zl;

ZL_CLASS(View_Sphere, Group, GROUP);

namespace
{

MATRIX44 view_at_press;

// Events count control units in the graphic window, too.
void find_pixel(CONTROLDEVICE *control, const CTL_EVENT *event, VEC2 pixel)
{
    int pixels[2] = {};
    double width = 0, height = 0;
    control->attribute(G_MODE_GET, G_RESOLUTION, pixels);
    control->get_control_size(&width, &height);
    const double across = 1 / control->get_unit_per_pixel();
    const double down = pixels[1] > 0 && height > 0 ? pixels[1] / height : across;
    pixel[0] = std::round(event->x * across);
    pixel[1] = std::round(event->y * down);
}

// The point of the unit disc under the pointer; beside the disc, the nearest one of its rim.
bool find_on_disc(const MANAGER *manager, const CTL_EVENT *event, VEC2 point)
{
    int size[2] = {};
    get(manager->graphic, G_RESOLUTION, size);
    const double radius = std::min(size[0], size[1]) / 2.0;
    VEC2 pixel;
    find_pixel(manager->control, event, pixel);
    const double x = pixel[0] - size[0] / 2.0, y = size[1] / 2.0 - pixel[1];
    const double reach = std::max(radius, std::hypot(x, y));
    point[0] = x / reach;
    point[1] = y / reach;
    return radius > 0 && std::isfinite(reach);
}

void drag(MANAGER *manager, MATRIX_EDIT *editor, const CTL_EVENT *event)
{
    VEC2 point;
    if (!find_on_disc(manager, event, point)) return;
    const bool begins = event->type == EV_PRESS;
    if (!begins && std::ranges::equal(point, editor->current.sphere)) return;
    std::ranges::copy(point, editor->current.sphere);
    send(editor, "compute-matrix", begins);
    send(editor, "update");
    if (!begins) send(manager, "set-graphic-redraw", 2);
}

} // namespace

GROUP *zl::new_view_sphere()
{
    return send(View_Sphere, "new-instance", "Gd_Sphere");
}

// As the active item it gets the end of a drag wherever that happens, and display methods may draw
// less until then.
extern "C" void *view_sphere_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(GROUP);
    MANAGER *manager = standard_manager;
    MATRIX_EDIT *editor = view_editor();
    if (!manager || !manager->graphic || !manager->control || !editor) return self.done();
    const bool is_pressed = event->type == EV_PRESS;
    const bool in_picture = event->window & EV_GRAPHIC_WINDOW;
    if (manager->mouse_active != as_item(self)) {
        const bool menu_is_usable = manager->menu && manager->menu->active == ACTIVE;
        if (!is_pressed || event->code != EV_BUTTON1 || event->state & EV_BUTTONS || !in_picture ||
            !menu_is_usable)
            return self.done();
        g_matrix44_assign(*editor->matrix, view_at_press);
        if (send(manager, "set-mouseactive", as_item(self))) drag(manager, editor, event);
    } else if (is_pressed && event->code == EV_BUTTON2) {
        send(manager, "set-mouseactive", nullptr);
    } else if (event->code & EV_BUTTON1) {
        if (in_picture) drag(manager, editor, event);
        if (event->type == EV_RELEASE) manager->mouse_active = nullptr;
    }
    return self.done();
}
ZL_METHOD(View_Sphere, "cause-action", view_sphere_cause_action, 0);

// The middle button takes the drag back.
extern "C" void *view_sphere_cancel_action()
{
    ZL_RECEIVER(GROUP);
    if (GRAPHICDEVICE *device = g_graphicdevice_internal_get_current())
        device->transform(G_MODE_SET, G_MATRIX_VIEW, view_at_press);
    g_ctl_set_trans();
    return self.done();
}
ZL_METHOD(View_Sphere, "cancel-action", view_sphere_cancel_action, 0);
