// The layer that tells how a graphic device is set. Devices with options add them to it.
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/standard.hh"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/new_item.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

bool add_text(CONTROLDEVICE *control, LAYER *layer, const char *name, const char *text)
{
    ITEM *item = new_item(StaticText, I_Name, name, I_Text, text, I_FillMode, mfNorthWest, I_Size,
                          control->stringwidth(text) + 0.5, 1.0, I_Align, afCenter, I_End);
    if (item) send(layer, "add-inter", item);
    return item;
}

} // namespace

/// A layer with the device's settings, which is not shown yet. It belongs to the caller.
extern "C" void *graphicdevice_create_config()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    CONTROLDEVICE *control = control_device();
    if (!control) return self.fail("graphicdevice_create_config: no ctldev");
    LAYER *layer =
        new_item(Layer, I_Name, format("Config %s : %s", self->isa->name, self->name).c_str(),
                 I_Redraw, 2, I_Size, MENU_MAX_SIZE, 12.0, I_End);
    if (!layer) return self.done(nullptr);
    ITEM *dismiss = new_item(Button, I_Name, "dismiss", I_Method, "remove", I_Instance, layer,
                             I_Redraw, 0, I_FillMode, mfSouthEast, I_End);
    send(layer, "add-inter", dismiss);

    const char *const access[] = {"None", "READONLY", "WRITEONLY", "READWRITE"};
    const std::string flags =
        format("RW_flags : %s", access[unsigned(self->mode) < 4 ? self->mode : 0]);
    const char *mode = self->grid_patch == G_GRID    ? "GRID"
                       : self->grid_patch == G_PATCH ? "PATCH"
                                                     : "Neither GRID nor PATCH.";
    if (add_text(control, layer, "RW flags", flags.c_str()) &&
        add_text(control, layer, "Grid/Patch", mode))
        return self.done(layer);
    send(layer, "delete");
    return self.fail("graphicdevice_create_config: can't get text");
}
ZL_METHOD(GraphicDevice, "create-config", graphicdevice_create_config, 0);
