// The layer "switches": how the graphic device draws, and the quality that display methods may give
// up for speed.
#include "devices/common/device_state.hh"
#include "manager/main_loop/main_loop.hh"
#include "menus/files/chosen_file.hh"
#include "menus/pages/pages.hh"
#include "zolpa/scene/camera.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

// ---- the display quality

namespace
{

LAYER *quality_layer;
ITEM *quality_ruler;

ITEM *new_frequency_ruler(const char *name, const char *label, double *frequency)
{
    return new_item(Ruler, I_Name, name, I_Label, label, I_Var, frequency, dfDouble, I_RSizeX, 1,
                    I_FillMode, mfNorthWest, I_MinMax, 0.2, 30, I_Scale, 30, I_Offset, 0, I_End);
}

LAYER *new_automatic_layer(MANAGER *manager)
{
    watch(g_disp_freq_indicator,
          new_item(Textmessage, I_Name, "curr-freq", I_Text, "current frequency: -", I_RSizeX, 1,
                   I_SizeY, 1, I_FillMode, mfNorthWest, I_End));
    LAYER *layer = new_item(
        Layer, I_Name, "auto-display-quality", I_Label, "automatic display quality", I_Redraw, 0,
        I_Size, 12, 5.25, I_Item, g_disp_freq_indicator, I_Item,
        new_frequency_ruler("min-freq", "min graphic frequency", &manager->min_frequency), I_Item,
        new_frequency_ruler("max-freq", "max graphic frequency", &manager->max_frequency), I_End);
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Method, "hide", I_Instance, layer, I_RSizeX, 0.5,
                  I_FillMode, mfSouthEast, I_End));
    return layer;
}

LAYER *new_quality_layer(MANAGER *manager)
{
    watch(quality_ruler,
          new_item(Ruler, I_Name, "value", I_Label, "display quality", I_Var,
                   &manager->display_quality, dfDouble, I_RSizeX, 0.7, I_FillMode, mfNorthEast,
                   I_MinMax, 0.01, 1, I_Scale, 1, I_Offset, 0, I_HelpText,
                   "Some display methods can optimize for speed. Set the factor to be used.",
                   I_End));
    ITEM *automatic =
        new_item(Checkbox, I_Name, "auto-adjust", I_Label, "auto", I_Var, &manager->auto_quality,
                 I_RSizeX, 0.15, I_Redraw, 0, I_HelpText,
                 "Auto adjustment of display quality by evaluation of the drawing speed.", I_End);
    LAYER *settings = new_automatic_layer(manager);
    ITEM *opener =
        new_item(Button, I_Name, "config", I_Label, "conf", I_Method, "show", I_Instance, settings,
                 I_RSizeX, 0.15, I_Redraw, 0, I_AddAction, "add-layers", "remove-layers", I_End);
    keep_layer(opener, settings);
    ITEM *row = new_item(Group, I_Name, "display-quality", I_RSizeX, 1, I_SizeY, 1, I_Item,
                         quality_ruler, I_Item, automatic, I_Item, opener, I_End);
    return new_item(Layer, I_Name, "disp-qual", I_Label, "Display Quality", I_Border, bfBorder,
                    I_Size, 12, 1.5, I_Pos, 0, 23, I_Item, row, I_End);
}

} // namespace

// The layer comes and goes with the group of the button "switches".
extern "C" void *button_quality_layer_switch()
{
    ZL_RECEIVER(BUTTON);
    GROUP *group = self->group;
    if (!group || !quality_layer) return self.done(nullptr);
    if (send(group, "layer-list-contains", quality_layer))
        send(quality_layer, "hide");
    else if (send(group, "is-visible"))
        send(quality_layer, "show");
    else
        send(group, "layer-list-add", quality_layer);
    return self.done();
}
ZL_METHOD(Button, "quality-layer-switch", button_quality_layer_switch, 0);

/// Sets the share of the detail, from 0 to 1, that display methods draw while something is dragged.
extern "C" void *manager_set_display_quality(double factor)
{
    ZL_RECEIVER(MANAGER);
    if (!(factor >= 0 && factor <= 1))
        return self.done_if(error_box("Invalid Quality Factor. Value should be between 0.0 and 1.0",
                                      "factor >= 0.0 && factor <= 1.0"));
    self->display_quality = factor;
    if (quality_ruler) send(quality_ruler, "update");
    return self.done();
}
ZL_METHOD(Manager, "set-display-quality", manager_set_display_quality, 0);

// ---- the switches of the device

namespace
{

LAYER *switches_layer;
ITEM *mode_button;

struct {
    int double_buffer, antialias, z_buffer;
    DEPTHCUE_TYPE depth_cue;
    STEREO_DEV stereo;
} switches;

bool is_able(GRAPHICDEVICE *device, int ability)
{
    return device->attribute(G_MODE_ASK, ability, nullptr) > 0;
}

void read_switches(GRAPHICDEVICE *device)
{
    get(device, G_DOUBLEBUFFER, switches.double_buffer);
    get(device, G_DEPTHCUE, switches.depth_cue);
    get(device, G_ANTIALIAS, switches.antialias);
    if (is_able(device, G_ZBUFF_ABILITY)) get(device, G_ZBUFFER, switches.z_buffer);
}

void prepare_stereo(GRAPHICDEVICE *device)
{
    get(device, G_STEREO, switches.stereo);
    switches.stereo.automatic = 1;
    switches.stereo.eye = [](int side) { send(Camera, "set-def-stereo-proj", side); };
}

// Items one below the other.
struct Column {
    LAYER *layer;
    double rows = 0;

    void add(ITEM *item)
    {
        send(item, "set-pref-size", 4.0, 1.0);
        send(item, "set-pref-pos", 0.0, ++rows);
        send(layer, "set-pref-size", 4.5, rows + 1.25);
        send(layer, "add-inter", item);
    }
};

void add_device_switches(Column &column, GRAPHICDEVICE *device, BUTTON *opener)
{
    auto add = [&](const char *name, int *flag, int user_level) {
        ITEM *box = new_item(Checkbox, I_Name, name, I_Var, flag, I_Method, "switches-changed",
                             I_Instance, opener, I_End);
        send(box, "set-user-level", user_level);
        column.add(box);
    };
    add("doublebuffer", &switches.double_buffer, 1);
    add("depthcue", &switches.depth_cue.type, 1);
    add("antialiasing", &switches.antialias, 1);
    if (is_able(device, G_ZBUFF_ABILITY)) add("z-buffer", &switches.z_buffer, 1);
    if (!is_able(device, G_STEREO_ABILITY)) return;
    prepare_stereo(device);
    add("stereo", &switches.stereo.on, 0);
    add("auto stereo", &switches.stereo.automatic, 0);
}

LAYER *new_switches_layer(MANAGER *manager, GRAPHICDEVICE *device, BUTTON *opener)
{
    static const BUTTON_LABEL modes[] = {
        {G_GRID, "grid mode"}, {G_PATCH, "patch mode"}, {G_TEXTURE, "texture mode"}, {}};
    Column column = {send(Layer, "new-instance", "switches")};
    if (!column.layer) return nullptr;
    watch(mode_button, new_item(ComboButton, I_Method, "grid-patch", I_Instance, Button,
                                I_LabelList, modes, I_End));
    column.add(mode_button);
    column.add(new_item(Checkbox, I_Name, "drawing", I_Var, &manager->graphic_enabled, I_End));
    add_device_switches(column, device, opener);
    column.add(
        new_item(Button, I_Name, "draw-once", I_Method, "draw-once-send", I_Redraw, 0, I_End));
    column.add(new_item(Button, I_Name, "full-screen", I_Label, "full screen", I_Method,
                        "view-screen", I_Instance, opener, I_Expert, I_End));
    column.add(new_item(Button, I_Name, "disp-qual", I_Label, "display qual", I_Method,
                        "quality-layer-switch", I_Instance, opener, I_Redraw, 0, I_Expert, I_End));
    column.add(new_item(Checkbox, I_Name, "expert", I_Label, "expert mode", I_Var,
                        &manager->user_level, I_Method, "user-level-changed", I_Instance, manager,
                        I_Redraw, 0, I_End));
    column.rows++;
    column.add(new_item(Button, I_Name, "dismiss", I_Method, "hide", I_Instance, column.layer,
                        I_Redraw, 0, I_End));
    send(column.layer, "set-fill-mode", mfCreatorRelative);
    send(column.layer, "set-pref-pos", 0.0, 0.0);
    return column.layer;
}

} // namespace

void zl::show_device_switches()
{
    GRAPHICDEVICE *device = g_graphicdevice_internal_get_current();
    if (!switches_layer || !device) return;
    read_switches(device);
    send(mode_button, "set-value", device->global_grid_patch);
    send(switches_layer, "set-refresh", 1);
}

extern "C" void *button_switches()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = send(Manager, "get-stdmgr");
    GRAPHICDEVICE *device = manager ? graphic_device() : nullptr;
    if (!device) return self.done(nullptr);
    if (!switches_layer) {
        watch(switches_layer, new_switches_layer(manager, device, self));
        if (!switches_layer) return self.fail("button_switches: no layer");
        keep_layer(self, switches_layer);
    }
    if (!quality_layer && self->group) {
        watch(quality_layer, new_quality_layer(manager));
        keep_layer(self->group, quality_layer);
    }
    show_device_switches();
    send(switches_layer, "show");
    return self.done();
}
ZL_METHOD(Button, "switches", button_switches, 0);

extern "C" void *button_switches_changed()
{
    ZL_RECEIVER(BUTTON);
    GRAPHICDEVICE *device = graphic_device();
    if (!device) return self.done(nullptr);
    set(device, G_DOUBLEBUFFER, switches.double_buffer);
    set(device, G_DEPTHCUE, switches.depth_cue);
    set(device, G_ANTIALIAS, switches.antialias);
    if (is_able(device, G_STEREO_ABILITY)) set(device, G_STEREO, switches.stereo);
    if (is_able(device, G_ZBUFF_ABILITY)) set(device, G_ZBUFFER, switches.z_buffer);
    return self.done();
}
ZL_METHOD(Button, "switches-changed", button_switches_changed, 0);

/// Draws with lines (G_GRID), filled (G_PATCH) or with textures as well (G_TEXTURE). NULL without a
/// graphic device.
extern "C" void *button_grid_patch(int mode)
{
    ZL_RECEIVER(INSTANCE, on_both);
    GRAPHICDEVICE *device = graphic_device();
    if (device) send(device, "set-glbl-gr-ptch", mode);
    return self.done_if(device);
}
ZL_METHOD(Button, "grid-patch", button_grid_patch, 0);

/// Shows the picture on the whole screen until the middle mouse button is pressed.
extern "C" void *button_view_screen()
{
    ZL_RECEIVER(INSTANCE, on_both);
    MANAGER *manager = send(Manager, "get-stdmgr");
    GRAPHICDEVICE *device = manager ? graphic_device() : nullptr;
    if (!device) return self.done(nullptr);
    device->set_full_screen(1);
    show_until_middle_button(manager, [&] {
        g_disp_instance_on_stddev(manager->current, manager->display_method, 1, 1, manager);
    });
    device->set_full_screen(0);
    if (manager->current) send(manager, "draw-once-send");
    return self.done();
}
ZL_METHOD(Button, "view-screen", button_view_screen, 0);
