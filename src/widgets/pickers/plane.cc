// Plane, a pad on which a marker sets two variables. The pad shows one period of each axis; on an
// axis that wraps, the marker goes on into the next one.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/standard.hh"
#include "widgets/composite.hh"
#include "widgets/face.hh"
#include "widgets/pickers/picker.hh"
#include "zolpa/widgets.h"

using namespace zl;

ZL_CLASS(Plane, Interactive, PLANE);

namespace
{

constexpr double marker = 0.25; // half its width
constexpr double least_size = 4;
constexpr double half_turn = 180;

CTL_EVENT last_press;

// ---- the variables

VHDL handler_of(const PLANE *plane, int axis)
{
    const int format = plane->type == PLANE_DOUBLE  ? dfDouble
                       : plane->type == PLANE_FLOAT ? dfFloat
                                                    : dfInt;
    return {plane->variable[axis], format, nullptr, 0};
}

double read(const PLANE *plane, int axis)
{
    const VHDL handler = handler_of(plane, axis);
    return g_vhdl_get_double(&handler);
}

void write(const PLANE *plane, int axis, double value)
{
    VHDL handler = handler_of(plane, axis);
    g_vhdl_set_double(&handler, plane->type == PLANE_INTEGER ? std::trunc(value) : value);
}

// ---- the marker

// Where the middle of the marker can be: from `start`, the left or lower edge, by `way`.
struct Pad {
    VEC2 start, way;

    Pad(PLANE *plane, double u)
    {
        double left, bottom, right, top;
        int state;
        g_get_abs_pos(as_item(plane), &left, &bottom, &right, &top, &state);
        const double margin = marker + 2 * u;
        start[0] = left + margin;
        start[1] = bottom - margin;
        way[0] = right - margin - start[0];
        way[1] = top + margin - start[1];
    }
    double at(int axis, double relative) const { return start[axis] + relative * way[axis]; }
};

void move_marker(PLANE *plane, const CTL_EVENT *event, CONTROLDEVICE *device)
{
    const double u = device->get_unit_per_pixel();
    const Pad pad(plane, u);
    VEC2 pointer = {event->x, event->y};
    for (int axis : {0, 1}) {
        double relative = (pointer[axis] - pad.start[axis]) / pad.way[axis];
        if (relative < 0 || relative > 1) {
            const bool wraps = plane->wrapping & (PLANE_WRAP_X << axis), is_beyond = relative > 1;
            if (wraps) plane->offset[axis] += is_beyond ? plane->scale[axis] : -plane->scale[axis];
            relative = is_beyond != wraps;
            // The pixel on the very edge may lie outside, and send the marker back at once.
            const double pixel = wraps ? u / std::fabs(pad.way[axis]) : 0;
            pointer[axis] = pad.at(axis, std::clamp(relative, pixel, 1 - pixel));
        }
        plane->relative[axis] = relative;
        plane->part[axis] = relative * plane->scale[axis];
        plane->value[axis] = plane->offset[axis] + plane->part[axis];
    }
    if (pointer[0] != event->x || pointer[1] != event->y) device->set_mouse(pointer[0], pointer[1]);
}

// ---- the settings

void add_text(LAYER *layer, const char *name, const char *text, double x, double y, double width)
{
    send(layer, "add-inter",
         new_item(StaticText, I_Name, name, I_Text, text, I_Pos, x, y, I_Size, width, 1, I_Align,
                  afCenter, I_FillMode, mfNorthWest, I_End));
}

void add_row(LAYER *layer, PLANE *plane, double y, const std::string &name, double *pair)
{
    add_text(layer, ("st-" + name).c_str(), (name + ":").c_str(), 0, y, 2);
    const bool is_plain = strcmp(g_strip_method(plane->eval), "default-eval") == 0;
    for (int axis : {0, 1})
        send(layer, "add-inter",
             new_item(Input, I_Name, ((axis ? "i-y" : "i-x") + name).c_str(), I_Var, pair + axis,
                      dfDouble, 32, I_Size, 3, 1, I_Pos, 2 + 3 * axis, y, I_Instance, plane,
                      I_Method, "config-modified", I_FillMode, mfNorthWest, I_Redraw, 0,
                      is_plain ? I_End : I_Inactive, I_End));
}

ITEM *new_wrapping_box(const char *name, const char *label)
{
    return new_item(Checkbox, I_Name, name, I_Label, label, I_RSizeX, 0.5, I_SizeY, 1, I_Redraw, 0,
                    I_End);
}

void open_settings(PLANE *plane)
{
    LAYER *layer = new_item(Layer, I_Name, "l-config", I_Label,
                            (std::string("Config: ") + plane->name).c_str(), I_Size, 8.5, 9.25,
                            I_Pos, MENU_AUTO_POSITION, MENU_AUTO_POSITION, I_End);
    if (!layer) return;
    send(standard_manager, "add-layer", layer);
    add_text(layer, "st-xlegend", "x", 2, 1, 3);
    add_text(layer, "st-ylegend", "y", 5, 1, 3);
    add_row(layer, plane, 2, "min", plane->min);
    add_row(layer, plane, 3, "max", plane->max);
    add_row(layer, plane, 4, "scale", plane->scale);
    add_row(layer, plane, 5, "offset", plane->offset);
    send(layer, "add-inter",
         new_item(CheckField, I_Name, "cf-wrapping", I_Var, &plane->wrapping, I_Pos, 2, 6, I_Size,
                  6, 1, I_NewBox, PLANE_WRAP_X, new_wrapping_box("cb-xwrapping", "x-wrapping"),
                  I_NewBox, PLANE_WRAP_Y, new_wrapping_box("cb-ywrapping", "y-wrapping"), I_End));
    send(layer, "add-inter",
         new_item(Button, I_Name, "b-dismiss", I_Label, "done", I_Size, 3, 1, I_FillMode,
                  mfSouthEast, I_Instance, plane, I_Method, "toggle-config-layer", I_End));
    send(layer, "update");
    send(plane, "layer-list-add", layer);
    watch(plane->config_layer, layer);
}

} // namespace

void g_plane_pos_from_var(PLANE *plane)
{
    constexpr double rounding = 1e-12;
    for (int axis : {0, 1}) {
        double &scale = plane->scale[axis], &offset = plane->offset[axis];
        if (scale == 0 || !std::isfinite(scale)) scale = plane->last_scale[axis];
        plane->last_scale[axis] = scale;
        const double value = std::isfinite(plane->value[axis]) ? plane->value[axis] : 0;
        double relative = (value - offset) / scale;
        if (!(relative >= -rounding && relative <= 1 + rounding))
            offset = scale * std::floor(value / scale);
        plane->part[axis] = value - offset;
        relative = std::clamp(plane->part[axis] / scale, 0.0, 1.0);
        if (relative != plane->relative[axis]) send(plane, "set-refresh", 1);
        plane->relative[axis] = relative;
    }
}

// ---- made and freed

/// Makes a plane for two variables, which are ints until "set-type" says otherwise. Both axes wrap
/// and show the values from 0 to 360.
extern "C" void *plane_new_instance(void *x, void *y, const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    PLANE *plane = send(self, "^new-instance", name);
    if (!plane) return self.fail("Can't create plane instance");
    plane->wrapping = PLANE_WRAP_X | PLANE_WRAP_Y;
    for (int axis : {0, 1}) {
        plane->scale[axis] = 2 * half_turn;
        plane->min[axis] = -1e32;
        plane->max[axis] = 1e32;
    }
    bind_picker(plane, x, y);
    send(plane, "set-pref-size", 12.0, 12.0);
    send(plane, "update");
    return self.done(plane);
}
ZL_METHOD(Plane, "new-instance", plane_new_instance, 0);

extern "C" void *plane_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", nullptr, nullptr, name));
}
ZL_METHOD(Plane, "new-item", plane_new_item, 0);

extern "C" void *plane_free()
{
    ZL_RECEIVER(PLANE);
    if (self->config_layer) unbind_members(as_group(self->config_layer));
    close_layer(self->config_layer);
    release_evaluation(as_picker(self));
    return self.done(send(self, "^free"));
}
ZL_METHOD(Plane, "free", plane_free, 0);

// ---- settings

/// Names the methods that write the plane's values into the variables, and read them from there.
extern "C" void *plane_set_eval(const char *eval, const char *inv_eval)
{
    ZL_RECEIVER(PLANE);
    set_evaluation(as_picker(self), eval, inv_eval);
    g_plane_pos_from_var(self);
    return self.done();
}
ZL_METHOD(Plane, "set-eval", plane_set_eval, 0);

/// The type of the variables: PLANE_INTEGER, PLANE_FLOAT or PLANE_DOUBLE.
extern "C" void *plane_set_type(int type)
{
    ZL_RECEIVER(PLANE);
    self->type = type;
    send_stored(self, self->inv_eval);
    g_plane_pos_from_var(self);
    return self.done();
}
ZL_METHOD(Plane, "set-type", plane_set_type, 0);

/// Whether the marker comes back on the other side when it leaves the pad, for x and for y.
extern "C" void *plane_set_wrapping(int x, int y)
{
    ZL_RECEIVER(PLANE);
    self->wrapping = (x ? PLANE_WRAP_X : 0) | (y ? PLANE_WRAP_Y : 0);
    return self.done();
}
ZL_METHOD(Plane, "set-wrapping", plane_set_wrapping, 0);

/// The width and the height of the pad in values; 0 leaves one as it is.
extern "C" void *plane_set_scale(double x, double y)
{
    ZL_RECEIVER(PLANE);
    if (x != 0) self->scale[0] = x;
    if (y != 0) self->scale[1] = y;
    g_plane_pos_from_var(self);
    return self.done();
}
ZL_METHOD(Plane, "set-scale", plane_set_scale, 0);

/// The limits of what is read from the variables.
extern "C" void *plane_set_min_max(double x_min, double y_min, double x_max, double y_max)
{
    ZL_RECEIVER(PLANE);
    self->min[0] = x_min;
    self->min[1] = y_min;
    self->max[0] = x_max;
    self->max[1] = y_max;
    g_plane_pos_from_var(self);
    return self.done();
}
ZL_METHOD(Plane, "set-min-max", plane_set_min_max, 0);

/// The values at the left and at the lower edge.
extern "C" void *plane_set_offset(double x, double y)
{
    ZL_RECEIVER(PLANE);
    self->offset[0] = x;
    self->offset[1] = y;
    g_plane_pos_from_var(self);
    return self.done();
}
ZL_METHOD(Plane, "set-offset", plane_set_offset, 0);

extern "C" void *plane_config_modified()
{
    ZL_RECEIVER(PLANE);
    g_plane_pos_from_var(self);
    if (self->config_layer) send(self->config_layer, "update");
    return self.done();
}
ZL_METHOD(Plane, "config-modified", plane_config_modified, 0);

/// Opens the window with the settings of the pad, or closes it. The right mouse button does so,
/// too.
extern "C" void *plane_toggle_config_layer()
{
    ZL_RECEIVER(PLANE);
    if (!standard_manager) return self.fail("");
    if (self->config_layer) {
        close_layer(self->config_layer);
        send(self, "update");
    } else {
        open_settings(self);
    }
    return self.done();
}
ZL_METHOD(Plane, "toggle-config-layer", plane_toggle_config_layer, 0);

// ---- the values and the variables

/// The usual way to write the values into the variables.
extern "C" void *plane_default_eval()
{
    ZL_RECEIVER(PLANE);
    for (int axis : {0, 1}) write(self, axis, self->value[axis]);
    return self.done();
}
ZL_METHOD(Plane, "default-eval", plane_default_eval, 0);

extern "C" void *plane_inv_default_eval()
{
    ZL_RECEIVER(PLANE);
    for (int axis : {0, 1}) {
        const double value = read(self, axis);
        self->value[axis] =
            value < self->min[axis] ? self->min[axis] : std::min(value, self->max[axis]);
    }
    return self.done();
}
ZL_METHOD(Plane, "inv-default-eval", plane_inv_default_eval, 0);

/// For "set-eval", with "inv-rot-eval": the values count half turns, the variables degrees.
extern "C" void *plane_rot_eval()
{
    ZL_RECEIVER(PLANE);
    for (int axis : {0, 1}) {
        const double degrees = self->value[axis] * half_turn;
        write(self, axis, self->type == PLANE_DOUBLE ? g_eval_angle_fn(degrees) : degrees);
    }
    return self.done();
}
ZL_METHOD(Plane, "rot-eval", plane_rot_eval, 0);

extern "C" void *plane_inv_rot_eval()
{
    ZL_RECEIVER(PLANE);
    for (int axis : {0, 1}) self->value[axis] = read(self, axis) / half_turn;
    return self.done();
}
ZL_METHOD(Plane, "inv-rot-eval", plane_inv_rot_eval, 0);

/// Shows what the variables hold now.
extern "C" void *plane_update()
{
    ZL_RECEIVER(PLANE);
    send_stored(self, self->inv_eval);
    g_plane_pos_from_var(self);
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Plane, "update", plane_update, 0);

// ---- the item

extern "C" void *plane_set_constr_size(double width, double height)
{
    ZL_RECEIVER(PLANE);
    if (width < least_size || height < least_size) return self.done(nullptr);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(Plane, "set-constr-size", plane_set_constr_size, 0);

extern "C" void *plane_draw()
{
    ZL_RECEIVER(PLANE);
    Face face(as_item(self));
    if (!face) return self.done();
    face.draw(face.active ? Bevel::sunken : Bevel::flat, self->label);
    const Pad pad(self, face.u);
    const double x = pad.at(0, self->relative[0]), y = pad.at(1, self->relative[1]);
    g_3d_rect(face.device, face.u, PRESSED_UPPER_COLOR,
              face.active ? PRESSED_LOWER_COLOR : PRESSED_UPPER_COLOR, x - marker, y + marker,
              x + marker, y - marker);
    return self.done();
}
ZL_METHOD(Plane, "draw", plane_draw, 0);

extern "C" void *plane_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(PLANE);
    CONTROLDEVICE *device = control_device();
    if (!standard_manager || !device) return self.fail("");
    if (event->type == EV_PRESS) last_press = *event;
    if (event->type == EV_RELEASE && event->code == EV_BUTTON3) send(self, "toggle-config-layer");
    const bool is_drag = event->type == EV_PRESS
                             ? event->code == EV_BUTTON1
                             : event->type == EV_MOTION && event->state & EV_BUTTON1;
    if (!is_drag) return self.done();
    Held held(self);
    move_marker(self, event, device);
    send_stored(self, self->eval);
    send(self, "set-refresh", 1);
    const CTL_EVENT press = last_press;
    send_stored(self, self->action, &press);
    send(self, "mark-side-effect");
    if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
    return self.done();
}
ZL_METHOD(Plane, "cause-action", plane_cause_action, 0);
