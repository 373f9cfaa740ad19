// Sphere, a disc on which the user marks a point, and Gd_Sphere, which takes that point from the
// graphic window. A sphere can also pick a centre in the picture, for its client to turn about.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <numbers>

#include "devices/common/device_state.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "widgets/bars/pureruler.hh"
#include "widgets/pickers/picker.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/widgets/button.h"

using namespace zl;

/// A disc on which the user marks a point, for two doubles from -1 to 1. It can also pick a centre
/// in the picture, for its client to turn about.
ZL_CLASS(Sphere, Interactive, SPHERE);
/// A sphere that takes its point from the graphic window.
ZL_CLASS(Gd_Sphere, Sphere, SPHERE);

namespace
{

constexpr double marker = 0.25; // its radius
constexpr double margin = 0.5;  // between the rim and the edge of the item
constexpr double least_size = 4;

double &variable(const SPHERE *sphere, int axis)
{
    return *static_cast<double *>(sphere->variable[axis]);
}

void place_marker(SPHERE *sphere)
{
    for (int axis : {0, 1}) sphere->part[axis] = sphere->value[axis] - sphere->offset[axis];
}

bool moves_marker(const CTL_EVENT *event)
{
    return (event->type == EV_PRESS && !is_wheel(event)) || event->type == EV_MOTION;
}

// x and y run from 0 to 1 across the disc. What lies outside marks the nearest point of the rim.
void mark(SPHERE *sphere, double x, double y, const CTL_EVENT *event)
{
    const VEC2 point = {2 * x - 1, 2 * y - 1};
    const double length = std::max(1.0, g_vec2_abs(point));
    for (int axis : {0, 1}) {
        sphere->part[axis] = 1 + point[axis] / length;
        sphere->value[axis] = sphere->offset[axis] + sphere->part[axis];
    }
    send_stored(sphere, sphere->eval);
    send_stored(sphere, sphere->action, event, int(event->type == EV_PRESS));
}

// ---- drawing

void draw_ellipse(CONTROLDEVICE *device, int color, double x, double y, double rx, double ry)
{
    constexpr int corners = 72;
    device->set_color(color);
    device->moveto(x + rx, y);
    for (int i = 1; i <= corners; i++) {
        const double angle = 2 * std::numbers::pi * (i % corners) / corners;
        device->drawto(x + rx * std::cos(angle), y + ry * std::sin(angle));
    }
}

void fill_circle(CONTROLDEVICE *device, int color, double x, double y, double radius)
{
    device->set_color(color);
    device->circle(x, y, radius);
}

// A window's pixels are too coarse for a bevel along the rim.
void draw_disc(const Face &face, int shadow, bool in_window)
{
    const double u = face.u, x = (face.left + face.right) / 2, y = (face.top + face.bottom) / 2;
    const double rx = face.right - x - marker, ry = face.bottom - y - marker;
    if (in_window) return draw_ellipse(face.device, PRESSED_UPPER_COLOR, x, y, rx, ry);
    for (double in : {0.0, u, 2 * u}) {
        draw_ellipse(face.device, PRESSED_UPPER_COLOR, x, y, rx - in, ry - in);
        draw_ellipse(face.device, shadow, x - u, y - u, rx - in - u, ry - in - u);
    }
    fill_circle(face.device, BACKGROUND_COLOR, x, y, std::min(rx, ry) - 2 * u);
}

void draw_marker(const Face &face, const VEC2 part, int shadow, bool in_window)
{
    const double u = face.u, inset = margin + 2 * u, light = in_window ? u : 2 * u;
    auto along = [](double start, double end, double twice) {
        return std::lerp(start, end, std::clamp(twice / 2, 0.0, 1.0));
    };
    const double x = along(face.left + inset, face.right - inset, part[0]);
    const double y = along(face.bottom - inset, face.top + inset, part[1]);
    fill_circle(face.device, shadow, x, y, marker);
    fill_circle(face.device, PRESSED_UPPER_COLOR, x - light, y - light, marker - u);
    fill_circle(face.device, BACKGROUND_COLOR, x, y, marker - 2 * u);
}

// ---- the centre

// Waits for the user. Answers false when he gives up.
bool pick_position(GRAPHICDEVICE *device, double &x, double &y)
{
    int code = 0;
    send(standard_manager, "push-message", "left button : mark center", "other button: exit", "");
    while (!code && send(device, "get-pick-pos", &x, &y, &code)) {
    }
    send(standard_manager, "pop-message");
    return code && code != G_PICK_RIGHT && code != G_PICK_MIDDLE && code != G_PICK_RIGHT_UP &&
           code != G_PICK_MIDDLE_UP;
}

// From a point as "find-pick" answers it, under the model matrix, to the window.
void to_window(GRAPHICDEVICE *device, INSTANCE *object, VEC3 point)
{
    const bool is_scene = g_has_superclass(object, class_named("Scene"));
    for (int kind : {G_MATRIX_VIEW, G_MATRIX_PROJECTION}) {
        if (is_scene) send(object, "transform-point-for", kind, point);
        MATRIX44 matrix;
        g_matrix44_set_identity(matrix);
        device->transform(G_MODE_GET, kind, matrix);
        g_matrix44_mult_vec3(matrix, point);
    }
}

void pick_center(SPHERE *sphere, GRAPHICDEVICE *device)
{
    double x, y, tolerance = 0.1;
    if (!pick_position(device, x, y)) return;
    INSTANCE *current = send(standard_manager, "get-current-object"), *found = nullptr;
    VEC3 point = {};
    if (current && send(current, "find-method", "find-pick"))
        send(current, "find-pick", point, x, y, &found, &tolerance);
    if (!found) return;
    to_window(device, found, point);
    std::copy_n(point, 3, sphere->center);
}

} // namespace

// ---- made and freed

/// Makes a sphere for two doubles; a point outside the unit disc becomes its middle. When `button`
/// is given, it gets a new button "Set-Center" for the caller to place, which sends the sphere the
/// method, or "default-set-center" for NULL. The sphere's action gets the event, and 1 for a press
/// or 0 for a drag.
extern "C" void *sphere_new_instance(double *x, double *y, BUTTON **button, const char *method,
                                     const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    SPHERE *sphere = send(self, "^new-instance", name);
    if (!sphere) return self.fail("Can't create sphere instance");
    sphere->offset[0] = sphere->offset[1] = -1;
    bind_picker(sphere, x, y);
    if (!(g_vec2_sqrabs(sphere->value) <= 1)) variable(sphere, 0) = variable(sphere, 1) = 0;
    send(sphere, "set-pref-size", 12.0, 13.0);
    send(sphere, "update");
    if (button)
        *button = send(Button, "new-instance", method ? method : "default-set-center", sphere,
                       "Set-Center");
    return self.done(sphere);
}
ZL_METHOD(Sphere, "new-instance", sphere_new_instance, 0);

extern "C" void *sphere_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, nullptr, nullptr, name));
}
ZL_METHOD(Sphere, "new-item", sphere_new_item, 0);

extern "C" void *sphere_free()
{
    ZL_RECEIVER(SPHERE);
    release_evaluation(as_picker(self));
    return self.done(send(self, "^free"));
}
ZL_METHOD(Sphere, "free", sphere_free, 0);

// ---- the values and the variables

/// Names the methods that write the sphere's values into the variables, and read them from there.
extern "C" void *sphere_set_eval(const char *eval, const char *inv_eval)
{
    ZL_RECEIVER(SPHERE);
    set_evaluation(as_picker(self), eval, inv_eval);
    place_marker(self);
    return self.done();
}
ZL_METHOD(Sphere, "set-eval", sphere_set_eval, 0);

extern "C" void *sphere_default_eval()
{
    ZL_RECEIVER(SPHERE);
    for (int axis : {0, 1}) variable(self, axis) = self->value[axis];
    return self.done();
}
ZL_METHOD(Sphere, "default-eval", sphere_default_eval, 0);

extern "C" void *sphere_inv_default_eval()
{
    ZL_RECEIVER(SPHERE);
    for (int axis : {0, 1}) self->value[axis] = variable(self, axis);
    return self.done();
}
ZL_METHOD(Sphere, "inv-default-eval", sphere_inv_default_eval, 0);

/// Shows what the variables hold now.
extern "C" void *sphere_update()
{
    ZL_RECEIVER(SPHERE);
    send_stored(self, self->inv_eval);
    place_marker(self);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Sphere, "update", sphere_update, 0);

/// Lets the user click on the object in the graphic window, and keeps that point as `center`.
extern "C" void *sphere_default_set_center()
{
    ZL_RECEIVER(SPHERE);
    if (!standard_manager) return self.fail("can't get standard manager");
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.fail("can't get standard graphicdevice");
    Held held(self);
    pick_center(self, device);
    send(standard_manager, "update");
    return self.done();
}
ZL_METHOD(Sphere, "default-set-center", sphere_default_set_center, 0);

// ---- the item

extern "C" void *sphere_set_constr_size(double width, double height)
{
    ZL_RECEIVER(SPHERE);
    if (width <= least_size || height <= least_size) return self.done(nullptr);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(Sphere, "set-constr-size", sphere_set_constr_size, 0);

extern "C" void *sphere_draw()
{
    ZL_RECEIVER(SPHERE);
    if (!g_has_to_be_drawn(as_item(self))) return self.done();
    Face face(as_item(self));
    if (!face) return self.fail("can't find control-device");
    const int shadow = face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR;
    const bool in_window = g_has_superclass(face.device, ControlX11);
    g_filled_rect(face.device, face.color, face.left, face.bottom, face.right, face.top);
    draw_disc(face, shadow, in_window);
    Face above_marker = face; // when that is in the middle
    above_marker.bottom -= 2;
    above_marker.print(self->label);
    draw_marker(face, self->part, shadow, in_window);
    return self.done();
}
ZL_METHOD(Sphere, "draw", sphere_draw, 0);

extern "C" void *sphere_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(SPHERE);
    if (!standard_manager) return self.fail("");
    if (!moves_marker(event)) return self.done();
    Held held(self);
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(as_item(self), &left, &bottom, &right, &top, &state);
    mark(self, (event->x - left - margin) / (right - left - 2 * margin),
         (bottom - margin - event->y) / (bottom - top - 2 * margin), event);
    if (event->type == EV_MOTION) send(self, "use-redraw-flag", event);
    send(self, "mark-side-effect");
    return self.done();
}
ZL_METHOD(Sphere, "cause-action", sphere_cause_action, 0);

// ---- in the graphic window

// The disc fills a box that the user lays out himself: a click with Control begins it, clicks with
// Shift widen it. While it has no area, nothing is marked.
extern "C" void *gd_sphere_cause_action(const CTL_EVENT *event)
{
    static double minx = 0, maxx = 1, miny = 0, maxy = 1;
    ZL_RECEIVER(SPHERE);
    if (!standard_manager) return self.fail("");
    if (!moves_marker(event)) return self.done();
    if (event->state & EV_CONTROL) {
        minx = maxx = event->x;
        miny = maxy = event->y;
    } else if (event->state & EV_SHIFT) {
        minx = std::min(minx, event->x);
        maxx = std::max(maxx, event->x);
        miny = std::min(miny, event->y);
        maxy = std::max(maxy, event->y);
    } else if (minx < maxx && miny < maxy) {
        Held held(self);
        mark(self, (event->x - minx) / (maxx - minx), (event->y - miny) / (maxy - miny), event);
        if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
        send(self, "mark-side-effect");
    }
    return self.done();
}
ZL_METHOD(Gd_Sphere, "cause-action", gd_sphere_cause_action, 0);

extern "C" void *gd_sphere_draw()
{
    ZL_RECEIVER(SPHERE);
    fputs("gd_sphere_draw: should not be called ever.\n", stderr);
    return self.done();
}
ZL_METHOD(Gd_Sphere, "draw", gd_sphere_draw, 0);
