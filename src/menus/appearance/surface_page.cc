// The page "surf" of the standard menu: the material and the colours of the standard graphic
// device, with which everything is drawn that brings none of its own.
#include "devices/common/device_state.hh"
#include "kernel/objects/exported.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "manager/main_loop/default_surface.hh"
#include "manager/standard.hh"
#include "menus/appearance/material_controls.hh"
#include "widgets/composite.hh"
#include "zolpa/menus/appearance.h"
#include "zolpa/menus/pages.h"

using namespace zl;

namespace
{

// ---- what the page edits

SUPROP_DEV material = default_material;
double point_size = 4;

// A colour that is edited in a layer of its own.
struct Color {
    int attribute;
    const char *name;
    const char *toggle, *update; // methods of its button
    VEC3 value = {};
    LAYER *layer = nullptr;
};
Color background = {G_BACKGROUND_COLOR, "background", "diff-back", "update-background-color"};
Color line = {G_LINE_COLOR, "line-color", "diff-line", "update-line-color"};
Color point = {G_POINT_COLOR, "point-color", "diff-point", "update-point-color"};
Color text = {G_TEXT_COLOR, "text-color", "diff-text", "update-text-color"};
Color *const colors[] = {&line, &point, &text, &background};

GROUP *surf_menu;
BUTTON *reset_button;

// While the page only shows what the device has, its bars must not cut that to their ranges.
bool follows_device;

// ---- the device

GRAPHICDEVICE *device_or_report(const char *message)
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!device) error(message);
    return device;
}

template <class Value> void to_device(int attribute, const Value &value)
{
    if (follows_device) return;
    if (GRAPHICDEVICE *device = device_or_report("mat_to_dev: no grdev"))
        set(device, attribute, value);
}

void material_to_device()
{
    if (GRAPHICDEVICE *device = device_or_report("suprop_to_dev: no GraphicDevice"))
        set(device, G_PATCH_SUPROP, material);
}

void show_device(GRAPHICDEVICE *device)
{
    get(device, G_PATCH_SUPROP, material);
    get(device, G_POINT_SIZE, point_size);
    for (Color *color : colors) get(device, color->attribute, color->value);
    follows_device = true;
    if (surf_menu) send(surf_menu, "update");
    for (Color *color : colors)
        if (color->layer) send(color->layer, "update");
    follows_device = false;
}

// ---- the controls

void allow_reset(int state)
{
    if (reset_button) send(reset_button, "set", state);
}

void *change_surface()
{
    ZL_RECEIVER(INTERACTIVE);
    if (!follows_device) material_to_device();
    allow_reset(ACTIVE);
    return self.done();
}

void *update_color(const Color &color)
{
    ZL_RECEIVER(BUTTON);
    to_device(color.attribute, color.value);
    return self.done();
}

void *toggle_layer(Color &color)
{
    ZL_RECEIVER(BUTTON);
    BUTTON *button = self;
    if (color.layer) {
        close_layer(color.layer);
        return self.done();
    }
    if (GRAPHICDEVICE *device = device_or_report("mat_from_dev: no grdev"))
        get(device, color.attribute, color.value);
    watch(color.layer, new_settings_layer(color.name, 5.5, button, color.toggle));
    if (!color.layer) return self.fail("insert_color_sel: no layer");
    add_color_selector(color.layer, color.name, color.value, button, color.update);
    open_layer(color.layer, button);
    return self.done();
}

void page_freed(INSTANCE *, void *)
{
    for (Color *color : colors) close_layer(color->layer);
}

GROUP *new_row(const char *name, double height)
{
    return new_item(Group, I_Name, name, I_Size, 12, height, I_Border, bfBorder, I_End);
}

GROUP *new_file_row()
{
    constexpr double third = 11.5 / 3;
    GROUP *row = new_row("suprop", 1.5);
    add_material_file_buttons(row, FileList, "load-suprop", "save-suprop", third);
    watch(reset_button, new_item(Button, I_Name, "reset", I_Self, I_Method, "reset-suprop", I_Size,
                                 third, 1, I_End));
    send(row, "add-inter", reset_button);
    return row;
}

GROUP *new_special_row()
{
    GROUP *row = new_row("special", 2.5);
    send(row, "set-user-level", 1);
    for (BAR1D *slider :
         {new_shininess_slider(&material.shininess), new_opacity_slider(&material.opacity)}) {
        send(slider, "set-action", "change-surface");
        send(slider, "set-value-changed", "change-surface"); // after a drag that is broken off
        send(row, "add-inter", slider);
    }
    return row;
}

GROUP *new_color_row()
{
    constexpr double inner_width = 11.5, invert_width = 2, width = (inner_width - invert_width) / 3;
    GROUP *row = new_row("color", 2.5);
    send(row, "add-inter", new_layer_button("background", background.toggle, width));
    send(row, "add-inter", new_layer_button("linecolor", line.toggle, width));
    send(row, "add-inter", new_layer_button("textcolor", text.toggle, width));
    send(row, "add-inter",
         new_item(Button, I_Name, "invert", I_Self, I_Method, "invert-back-line", I_Size,
                  invert_width, 1, I_End));
    BUTTON *point_button = new_layer_button("pointcolor", point.toggle, width);
    send(row, "add-inter", point_button);
    BAR1D *ruler = new_point_size_ruler(&point_size, inner_width - width);
    send(ruler, "set-instance", point_button);
    send(ruler, "set-method", point.update);
    send(ruler, "set-value-changed", "default-action");
    send(row, "add-inter", ruler);
    return row;
}

} // namespace

void enter_surf_buttons(GROUP *page)
try {
    watch(surf_menu, page);
    when_freed(page, page_freed, nullptr);
    send(page, "add-inter", new_file_row());
    const std::pair<const char *, double *> parts[] = {{"emission", material.emission},
                                                       {"ambient", material.ambient},
                                                       {"diffuse", material.diffuse},
                                                       {"specular", material.specular}};
    for (auto [name, color] : parts)
        send(page, "add-inter",
             new_item(Color_Sel, I_Name, name, I_Var, color, I_Border, bfBorder, I_Size, 12, 3.5,
                      I_Action, "change-surface", I_End));
    send(page, "add-inter", new_special_row());
    send(page, "add-inter", new_color_row());
    if (GRAPHICDEVICE *device = g_graphicdevice_internal_get_current()) show_device(device);
    allow_reset(INACTIVE);
} catch (...) {
    without_memory(__func__);
}

void g_ctl_set_surfaces(void)
{
    if (GRAPHICDEVICE *device = device_or_report("mat_from_dev: no grdev")) show_device(device);
}

// The manager has given the device its first material.
extern "C" void *manager_surfaces_changed()
{
    Self<INSTANCE> self(on_both);
    g_ctl_set_surfaces();
    allow_reset(INACTIVE);
    return self.done();
}
ZL_METHOD(Manager, "surfaces-changed", manager_surfaces_changed, 0);

// ---- the material

extern "C" void *slider_change_surface()
{
    return change_surface();
}
ZL_METHOD(Slider, "change-surface", slider_change_surface, 0);

extern "C" void *color_sel_change_surface()
{
    return change_surface();
}
ZL_METHOD(Color_Sel, "change-surface", color_sel_change_surface, 0);

extern "C" void *button_reset_suprop()
{
    ZL_RECEIVER(BUTTON);
    material = default_material;
    material_to_device();
    if (GRAPHICDEVICE *device = g_graphicdevice_internal_get_current()) show_device(device);
    allow_reset(INACTIVE);
    return self.done();
}
ZL_METHOD(Button, "reset-suprop", button_reset_suprop, 0);

extern "C" void *filelist_load_suprop(FILELIST *list)
{
    ZL_RECEIVER(INSTANCE, on_both);
    SUPROP *suprop =
        g_open_file_stddev(list) ? send(Suprop, "new-instance", list->result) : nullptr;
    const bool is_read = suprop && g_read_suprop_stddev(suprop, list);
    if (is_read) {
        send(suprop, "load");
        g_ctl_set_surfaces();
        allow_reset(ACTIVE);
        if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
    }
    if (suprop) send(suprop, "delete");
    g_close_and_remove(as_item(list));
    return self.done_if(is_read);
}
ZL_METHOD(FileList, "load-suprop", filelist_load_suprop, 0);

extern "C" void *filelist_save_suprop(FILELIST *list)
{
    ZL_RECEIVER(INSTANCE, on_both);
    SUPROP *suprop = list && list->result ? send(Suprop, "store") : nullptr;
    const bool is_written = suprop && g_write_suprop_stddev(suprop, list);
    if (suprop) send(suprop, "delete");
    if (is_written) allow_reset(ACTIVE);
    g_close_and_remove(as_item(list));
    return self.done_if(is_written);
}
ZL_METHOD(FileList, "save-suprop", filelist_save_suprop, 0);

// ---- the four colours

extern "C" void *button_invert_back_line()
{
    ZL_RECEIVER(BUTTON);
    GRAPHICDEVICE *device = device_or_report("mat_from_dev: no grdev");
    if (!device) return self.done(nullptr);
    for (Color *color : colors) {
        get(device, color->attribute, color->value);
        g_vec3_invert(color->value);
        set(device, color->attribute, color->value);
    }
    show_device(device);
    return self.done();
}
ZL_METHOD(Button, "invert-back-line", button_invert_back_line, 0);

extern "C" void *button_diff_back()
{
    return toggle_layer(background);
}
ZL_METHOD(Button, "diff-back", button_diff_back, 0);

extern "C" void *button_diff_line()
{
    return toggle_layer(line);
}
ZL_METHOD(Button, "diff-line", button_diff_line, 0);

extern "C" void *button_diff_point()
{
    return toggle_layer(point);
}
ZL_METHOD(Button, "diff-point", button_diff_point, 0);

extern "C" void *button_diff_text()
{
    return toggle_layer(text);
}
ZL_METHOD(Button, "diff-text", button_diff_text, 0);

extern "C" void *button_update_background_color()
{
    return update_color(background);
}
ZL_METHOD(Button, "update-background-color", button_update_background_color, 0);

extern "C" void *button_update_line_color()
{
    return update_color(line);
}
ZL_METHOD(Button, "update-line-color", button_update_line_color, 0);

extern "C" void *button_update_text_color()
{
    return update_color(text);
}
ZL_METHOD(Button, "update-text-color", button_update_text_color, 0);

extern "C" void *button_update_point_color()
{
    to_device(G_POINT_SIZE, point_size);
    return update_color(point);
}
ZL_METHOD(Button, "update-point-color", button_update_point_color, 0);
