// The page "light" of the standard menu. It keeps nine slots, an ambient light and eight others,
// and gives the standard graphic device a light for each one that is switched on.
#include <cstring>
#include <string>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"
#include "math/linear/vec3.hh"
#include "zolpa/math.h"
#include "zolpa/menus/appearance.h"
#include "zolpa/menus/matrix_edit.h"
#include "zolpa/widgets.h"

using namespace zl;

namespace
{

constexpr int slot_count = MAX_NUMBER_OF_LIGHTS;
constexpr LIGHTSOURCE_DEV unused_light = {G_LIGHT_DIRECTIONAL, 0, {}, {}, {0, 0, 1}, 0};

struct Slot {
    LIGHTSOURCE_DEV light; // with its full colour
    int number;            // on the device, or 0
    BUTTON *button;
    ITEM *swatch;
};

Slot slots[slot_count];
Slot *current = slots + 1;

// What the controls edit.
VEC3 light_color;
double intensity = 1;
MATRIX44 step; // goes into the current light, and is the identity again

struct {
    BUTTON *position, *direction, *on_off;
    COLOR_SEL *color;
    MATRIX_EDIT *editor;
    FUNCTION_BAR1D *fade;
} controls;

// ---- the device

void ask_for_frame()
{
    if (standard_manager) send(standard_manager, "set-graphic-redraw", lightshowmode ? 1 : 2);
}

void send_to_device(const Slot &slot)
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device || !slot.number) return;
    LIGHTSOURCE_DEV faded = slot.light;
    for (double &component : faded.color) component *= intensity;
    device->lightsource(G_MODE_SET, slot.number, &faded);
}

void changed(const Slot &slot)
{
    if (!slot.light.on) return;
    send_to_device(slot);
    ask_for_frame();
}

// The ambient light keeps its number. A device that has no more lights leaves the slot off.
void switch_on_or_off(Slot &slot, GRAPHICDEVICE *device)
{
    if (!slot.light.on && !slot.number) slot.number = device->generate_lightsource(slot.light.type);
    slot.light.on = !slot.light.on && slot.number;
    if (slot.light.on || &slot == slots) return send_to_device(slot);
    if (slot.number) device->delete_lightsource(slot.number);
    slot.number = 0;
}

// Only the device's first light can be ambient. The others move up to the first slots.
void read_device()
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    for (Slot &slot : slots) {
        slot.light = unused_light;
        slot.number = 0;
    }
    slots[0].light.type = G_LIGHT_AMBIENT;
    slots[0].number = 1;
    Slot *next = slots + 1;
    for (int number = 1; device && number <= MAX_NUMBER_OF_LIGHTS; number++) {
        LIGHTSOURCE_DEV light = {};
        device->lightsource(G_MODE_GET, number, &light);
        if (number == 1 ? light.type != G_LIGHT_AMBIENT : light.type == G_LIGHT_FREE) continue;
        Slot *slot = number == 1 ? slots : next++;
        light.on = light.on != 0;
        slot->light = light;
        slot->number = number;
    }
}

// ---- the controls

void press(BUTTON *button, bool is_pressed)
{
    if (button) send(button, "set-state", int(!is_pressed));
}

// The buttons of this page stay pressed to show a state.
void show_slots()
{
    for (Slot &slot : slots) {
        press(slot.button, &slot == current);
        if (slot.button)
            send(slot.button, "set-color-index", slot.light.on ? LIGHT_ON_COLOR : BACKGROUND_COLOR);
        if (slot.swatch) send(slot.swatch, "set-color", slot.light.color);
    }
    const int type = current->light.type;
    press(controls.on_off, current->light.on);
    press(controls.direction, type == G_LIGHT_DIRECTIONAL);
    press(controls.position, type == G_LIGHT_POSITIONAL);
    if (controls.editor) {
        send(controls.editor, "set", type == G_LIGHT_AMBIENT ? INACTIVE : ACTIVE);
        if (type != G_LIGHT_AMBIENT)
            send(controls.editor, "just-rotate",
                 type == G_LIGHT_DIRECTIONAL ? MATRIX_EDIT_JUST_ROTATE : 0);
    }
    Vec3(current->light.color).copy_to(light_color);
    if (controls.color) send(controls.color, "update");
}

// These buttons have an action, but no method.
BUTTON *new_state_button(const char *name, const char *action, double width, double height)
{
    BUTTON *button = send(Button, "new-instance", nullptr, nullptr, name);
    send(button, "set-action", action);
    send(button, "set-pref-size", width, height);
    send(button, "set-redraw-flag", 0);
    return button;
}

GROUP *new_source_group()
{
    constexpr double third = 11.5 / 3;
    GROUP *group = new_item(Group, I_Name, "source", I_Size, 12, 3.5, I_Border, bfBorder, I_End);
    if (!group) return nullptr;
    for (int j = 0; j < slot_count; j++) {
        const std::string number = std::to_string(j);
        watch(slots[j].button, new_state_button(number.c_str(), "switch-light", 1, 1));
        send(slots[j].button, "set-pref-pos", double(j), 1.0);
        watch(slots[j].swatch, new_item(Rectangle, I_Name, ("light" + number).c_str(), I_Size, 1, 1,
                                        I_Pos, j, 2, I_End));
        send(group, "add-inter", slots[j].button);
        send(group, "add-inter", slots[j].swatch);
    }
    watch(controls.direction, new_state_button("direction", "light-mode", third, 1));
    watch(controls.position, new_state_button("position", "light-mode", third, 1));
    watch(controls.on_off, new_state_button("on-off", "light-on-off", 2.5, 2));
    send(controls.on_off, "set-label", "on/off");
    send(controls.on_off, "set-pref-pos", 9.0, 2.0);
    send(group, "add-inter", controls.direction);
    send(group, "add-inter", controls.position);
    send(group, "add-inter",
         new_item(Checkbox, I_Name, "show-lights", I_Label, "show lights", I_Var, &lightshowmode,
                  I_Size, third, 1, I_End));
    send(group, "add-inter", controls.on_off);
    return group;
}

MATRIX_EDIT *new_editor()
{
    MATRIX_EDIT *editor = send(Matrix_Edit, "new-instance", "transform", &step, 0);
    send(editor, "set-redraw-flag", 0);
    send(editor, "set-pref-size", 12.0, 14.0);
    send(editor, "change-border", bfBorder);
    send(editor, "set-scale-dist", MATRIX_EDIT_SCALE_DISTANCE);
    send(editor, "just-rotate", MATRIX_EDIT_JUST_ROTATE);
    send(editor, "set-action", "light-action");
    send(editor, "set-reset-button", nullptr, "reset-light");
    return editor;
}

FUNCTION_BAR1D *new_fade_slider()
{
    const char *const label = "light intensity factor";
    SPLINE1D *spline = send(Spline1d, "new-instance", label);
    send(spline, "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 10);
    FUNCTION_BAR1D *slider = send(Function_Slider, "new-instance", spline, &g_maintime, &intensity,
                                  "intensity-factor", dfDouble);
    send(spline, "delete");
    send(slider, "set-label", label);
    send(slider, "set-fill-mode", mfNorthWest);
    send(slider, "set-value-changed", "update-lights");
    send(slider, "set-redraw-flag", 0);
    send(slider, "set-user-level", 1);
    return slider;
}

} // namespace

void enter_light_buttons(GROUP *page)
try {
    GROUP *sources = new_source_group();
    if (!sources) {
        error("enter_light_buttons: can't get group");
        return;
    }
    watch(controls.color,
          new_item(Color_Sel, I_Name, "light-color", I_Var, light_color, I_Border, bfBorder, I_Size,
                   12, 3.5, I_Action, "change-light-color", I_Redraw, 0, I_End));
    watch(controls.editor, new_editor());
    watch(controls.fade, new_fade_slider());
    send(page, "add-inter", sources);
    send(page, "add-inter", controls.color);
    send(page, "add-inter", controls.editor);
    send(page, "add-inter", controls.fade);
    g_ctl_set_lights();
} catch (...) {
    without_memory(__func__);
}

void g_ctl_set_lights(void)
{
    intensity = 1;
    g_matrix44_set_identity(step);
    read_device();
    current = slots + 1;
    show_slots();
    if (controls.fade) send(controls.fade, "update");
    ask_for_frame();
}

// The manager has given the device its first lights.
extern "C" void *manager_lights_changed()
{
    Self<INSTANCE> self(on_both);
    g_ctl_set_lights();
    return self.done();
}
ZL_METHOD(Manager, "lights-changed", manager_lights_changed, 0);

// ---- what the controls do

extern "C" void *button_switch_light()
{
    ZL_RECEIVER(BUTTON);
    for (Slot &slot : slots)
        if (slot.button == self) current = &slot;
    show_slots();
    return self.done();
}
ZL_METHOD(Button, "switch-light", button_switch_light, 0);

extern "C" void *button_light_on_off()
{
    ZL_RECEIVER(BUTTON);
    if (GRAPHICDEVICE *device = g_graphicdevice_internal_get_current())
        switch_on_or_off(*current, device);
    show_slots();
    ask_for_frame();
    return self.done();
}
ZL_METHOD(Button, "light-on-off", button_light_on_off, 0);

extern "C" void *button_light_mode()
{
    ZL_RECEIVER(BUTTON);
    if (current->light.type != G_LIGHT_AMBIENT) {
        current->light.type = self == controls.position ? G_LIGHT_POSITIONAL : G_LIGHT_DIRECTIONAL;
        changed(*current);
    }
    show_slots();
    return self.done();
}
ZL_METHOD(Button, "light-mode", button_light_mode, 0);

extern "C" void *button_reset_light()
{
    ZL_RECEIVER(BUTTON);
    Vec3(unused_light.position).copy_to(current->light.position);
    Vec3(unused_light.direction).copy_to(current->light.direction);
    send_to_device(*current);
    ask_for_frame();
    if (controls.editor) send(controls.editor, "reset-matrix");
    return self.done();
}
ZL_METHOD(Button, "reset-light", button_reset_light, 0);

extern "C" void *color_sel_change_light_color()
{
    ZL_RECEIVER(COLOR_SEL);
    if (!self->variable || Vec3(self->variable) == Vec3(current->light.color)) return self.done();
    Vec3(self->variable).copy_to(current->light.color);
    changed(*current);
    if (current->swatch) send(current->swatch, "set-color", current->light.color);
    return self.done();
}
ZL_METHOD(Color_Sel, "change-light-color", color_sel_change_light_color, 0);

// The direction is moved like a point; where that takes it to the origin it stays as it was.
extern "C" void *matrix_edit_light_action()
{
    ZL_RECEIVER(MATRIX_EDIT);
    if (memcmp(step, ident_matrix44, sizeof step) == 0) return self.done();
    LIGHTSOURCE_DEV &light = current->light;
    Vec3 direction = light.direction;
    g_matrix44_mult_vec3(step, light.position);
    g_matrix44_mult_vec3(step, direction);
    if (g_vec3_normalize_quietly(direction)) direction.copy_to(light.direction);
    g_matrix44_set_identity(step);
    changed(*current);
    return self.done();
}
ZL_METHOD(Matrix_Edit, "light-action", matrix_edit_light_action, 0);

extern "C" void *function_slider_update_lights()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    for (const Slot &slot : slots) changed(slot);
    return self.done();
}
ZL_METHOD(Function_Slider, "update-lights", function_slider_update_lights, 0);
