// The panel in which the user changes the settings of a value bar: its step, range, scale and
// offset.
#include <string>

#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

struct Row {
    const char *label;
    const char *name;
    double *value;
    bool fixed;       // the user can't change it
    bool redraw_flag; // the picture may depend on it
};

struct Panel {
    LAYER *layer;
    BAR1D *bar;
    double width, row_height;
    double label_width;
};

// Takes the panel off the window, where it is no more when the bar has left it. The manager deletes
// the panel after the event at hand.
void take_away(LAYER *layer)
{
    if (!standard_manager) return;
    if (send(layer, "is-visible")) send(standard_manager, "remove-layer", layer);
    send(standard_manager, "delete-item", layer);
}

void layer_freed(INSTANCE *, void *bar);

// The fields of the panel write into the bar, so that it can't stay.
void bar_freed(INSTANCE *bar, void *layer)
{
    forget(layer, layer_freed, bar);
    take_away(static_cast<LAYER *>(layer));
}

void layer_freed(INSTANCE *layer, void *data)
{
    auto *bar = static_cast<BAR1D *>(data);
    forget(bar, bar_freed, layer);
    bar->config_layer = nullptr;
}

void set_layer(BAR1D *bar, LAYER *layer)
{
    if (bar->config_layer) {
        forget(bar, bar_freed, bar->config_layer);
        forget(bar->config_layer, layer_freed, bar);
    }
    bar->config_layer = layer;
    if (!layer) return;
    when_freed(bar, bar_freed, layer);
    when_freed(layer, layer_freed, bar);
}

void add_field(const Panel &panel, GROUP *group, const Row &row)
{
    INPUT *field = send(Input, "new-instance", row.value, row.name, dfDouble, 20);
    if (!field) return;
    send(field, "set-pref-size", panel.width - panel.label_width, panel.row_height);
    send(field, "set-fill-mode", mfNorthWest);
    send(field, "set-redraw-flag", row.redraw_flag);
    send(field, "add-side-effect", panel.bar);
    send(field, "add-side-effect", panel.layer);
    if (row.fixed) send(field, "set", INACTIVE);
    send(group, "add-inter", field);
}

void add_row(const Panel &panel, const Row &row)
{
    GROUP *group = send(Group, "new-instance", row.name);
    if (!group) return;
    send(group, "set-pref-size", panel.width, panel.row_height);
    send(group, "set-redraw-flag", row.redraw_flag);
    TEXTMESSAGE *label = send(StaticText, "new-instance", row.label, row.label);
    if (label) {
        send(label, "set-pref-size", panel.label_width, panel.row_height);
        send(label, "set-fill-mode", mfNorthWest);
        send(group, "add-inter", label);
    } else {
        error("");
    }
    add_field(panel, group, row);
    send(panel.layer, "add-inter", group);
}

void add_done_button(const Panel &panel)
{
    BUTTON *done = send(Button, "new-instance", "close-config", panel.bar, "done");
    if (!done) return;
    send(done, "set-pref-size", panel.label_width, panel.row_height);
    send(done, "set-fill-mode", mfSouthEast);
    send(done, "set-redraw-flag", 0);
    send(panel.layer, "add-inter", done);
}

void fill(LAYER *layer, BAR1D *bar, CONTROLDEVICE *device)
{
    const int rows = (bar->input ? 5 : 1) + (bar->steps ? 1 : 0);
    Panel panel = {layer, bar, 0, 0, device->stringwidth("Max-value: ")};
    send(layer, "get-size", &panel.width, &panel.row_height);
    panel.row_height /= rows;
    add_done_button(panel);
    const bool min_fixed = bar->fix_flags & BAR_MIN_FIXED,
               max_fixed = bar->fix_flags & BAR_MAX_FIXED;
    if (bar->steps) add_row(panel, {"Step-size: ", "step_size", &bar->step_size, false, false});
    if (!bar->input) return;
    add_row(panel, {"Min-value: ", "min_value", &bar->min_value, min_fixed, true});
    add_row(panel, {"Max-value: ", "max_value", &bar->max_value, max_fixed, true});
    add_row(panel, {"Scale    : ", "scale", &bar->scale, false, false});
    add_row(panel, {"Offset   : ", "offset", &bar->offset, false, false});
}

} // namespace

/// Opens the window with the settings of the bar, or closes it when it is open. The right mouse
/// button does so, too.
extern "C" void *bar1d_open_config()
{
    Self<BAR1D> self(on_instance);
    CONTROLDEVICE *device = control_device();
    if (!self) return self.refuse();
    if (!device || !standard_manager) return self.fail("");
    const bool was_open = self->config_layer && send(self->config_layer, "is-visible");
    if (self->config_layer) send(self, "close-config"); // the user can hide any layer
    if (was_open) return self.done();
    LAYER *layer = send(Layer, "new-instance", (std::string("Config: ") + self->name).c_str());
    if (!layer) return self.done(nullptr);
    send(layer, "set-pref-size", 9.0, (self->input ? 6.0 : 2.0) + (self->steps ? 1 : 0));
    send(layer, "set-pref-pos", MENU_AUTO_POSITION, MENU_AUTO_POSITION);
    send(standard_manager, "add-layer", layer);
    fill(layer, self, device);
    send(layer, "update");
    send(self, "add-side-effect", layer);
    if (self->pure) send(self->pure, "layer-list-add", layer);
    set_layer(self, layer);
    return self.done();
}
ZL_METHOD(Bar1d, "open-config", bar1d_open_config, 0);

/// Closes the window with the settings. NULL when it is not open.
extern "C" void *bar1d_close_config()
{
    ZL_RECEIVER(BAR1D);
    if (!standard_manager) return self.fail("");
    LAYER *layer = self->config_layer;
    if (!layer) return self.done(nullptr);
    set_layer(self, nullptr);
    send(self, "remove-side-effect", layer);
    if (self->pure && send(self->pure, "layer-list-contains", layer))
        send(self->pure, "layer-list-remove", layer);
    take_away(layer);
    return self.done();
}
ZL_METHOD(Bar1d, "close-config", bar1d_close_config, 0);
