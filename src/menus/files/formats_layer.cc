// The layer "I/O": PostScript, and a group of buttons for each registered file format.
#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "devices/common/device_state.hh"
#include "kernel/containers/list.hh"
#include "kernel/objects/sending.hh"
#include "menus/pages/pages.hh"
#include "zolpa/kernel/import_export.h"

using namespace zl;

namespace
{

BUTTON *formats_button;

void register_exporter(const char *name, CLASS *object, const char *method)
{
    if (IMPORT_EXPORT *format = send(Import_Export, "new-instance", name))
        send(format, "set-export", object, method);
}

std::string pattern_of(const IMPORT_EXPORT *format)
{
    if (!format->extension) return "*.io";
    return *format->extension ? std::string("*.") + format->extension : "*";
}

// `verb` is "import" or "export".
ITEM *new_format_button(IMPORT_EXPORT *format, const std::string &verb, int open_mode)
{
    if (!(format->flags & IMPORT_EXPORT_FILE))
        return new_item(Button, I_Method, verb.c_str(), I_Instance, format, I_End);
    if (format->flags & IMPORT_EXPORT_PACKED) open_mode |= FILELIST_PACKED;
    const std::string pattern = pattern_of(format);
    return send(XList_Button, "new-for-filelist", ("flist-" + verb).c_str(), format,
                (verb + " " + pattern).c_str(), "get-files", pattern.c_str(), open_mode);
}

ITEM *new_format_group(IMPORT_EXPORT *format)
{
    std::vector<ITEM *> buttons;
    if (!g_strempty(format->import_method))
        buttons.push_back(new_format_button(format, "import", FILELIST_READ));
    if (!g_strempty(format->export_method))
        buttons.push_back(new_format_button(format, "export", FILELIST_WRITE));
    if (buttons.size() == 2 && format->flags & IMPORT_EXPORT_FILE)
        send(buttons[1], "share-path", buttons[0]);
    ITEM *group =
        new_item(Group, I_Label, format->name, I_RSizeX, 1, I_SizeY, 1.25 + double(buttons.size()),
                 I_Border, bfBorder | bfTitle, I_FillMode, mfNorthWest, I_End);
    if (strcmp(format->name, "Rayshade") == 0) send(group, "set-user-level", 1);
    for (ITEM *button : buttons) {
        send(button, "set-rel-size-mode", 1, 0);
        send(button, "set-pref-size", 1.0, 1.0);
        send(group, "add-inter", button);
    }
    return group;
}

// The layer is wide enough for labels of twelve letters.
double width_for(const IMPORT_EXPORT *format)
{
    const size_t on_button =
        format->flags & IMPORT_EXPORT_FILE ? strlen("import ") + pattern_of(format).size() : 0;
    const size_t letters = std::max({strlen(format->name), on_button, size_t(12)});
    return 4.5 + 0.26 * double(letters - 12);
}

// The layer grows with them.
void add_format_groups(LAYER *layer)
{
    G_LIST *formats = g_get_all_instances(Import_Export, nullptr);
    double width = 0, height = 0;
    for (IMPORT_EXPORT *format : entries<IMPORT_EXPORT>(formats)) {
        ITEM *group = new_format_group(format);
        width = std::max(width, width_for(format));
        height += group->pref_size[1];
        send(layer, "set-pref-size", width, height + 4.25);
        send(layer, "add-inter", group);
    }
    send(formats, "remove-all");
    send(formats, "delete");
}

} // namespace

ITEM *zl::new_formats_button()
{
    static bool registered;
    if (!std::exchange(registered, true)) {
        register_exporter("Rayshade", nullptr, "rayshade");
        if (send(Button, "find-method", "softimage"))
            register_exporter("softimagex", Button, "softimage");
    }
    watch(formats_button, new_item(Button, I_Label, "I/O", I_Method, "input-output", I_Self,
                                   I_Action, "pop-layer-action", I_End));
    return as_item(formats_button);
}

extern "C" void *button_input_output()
{
    ZL_RECEIVER(BUTTON);
    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *layer = new_item(Layer, I_Name, "I-O", I_Label, "I/O", I_Size, 4.5, 4.25, I_Pos, 0, 0,
                            I_Redraw, 0, I_End);
    if (!manager || !layer) return self.fail("button_input_output: no layer");
    send(layer, "set-fill-mode", mfCreatorRelative);
    ITEM *print = new_item(Button, I_Name, "PostScript", I_Method, "lp-out", I_Self, I_RSizeX, 1,
                           I_Action, "pop-layer-action", I_End);
    send(print, "set-add-action", nullptr, "remove-layer-action");
    send(layer, "add-inter", print);
    add_format_groups(layer);
    send(layer, "add-inter",
         new_item(Button, I_Name, "dismiss", I_Method, "remove", I_Instance, layer, I_RSizeX, 1,
                  I_FillMode, mfSouthEast, I_End));
    keep_layer(self, layer);
    send(layer, "show");
    return self.done();
}
ZL_METHOD(Button, "input-output", button_input_output, 0);

// A format has changed.
extern "C" void *button_reread_io_formats()
{
    ZL_RECEIVER(CLASS, on_class);
    if (formats_button && formats_button->layers) {
        send(formats_button, "remove-layer-action");
        send(formats_button, "input-output");
    }
    return self.done();
}
ZL_METHOD(Button, "reread-io-formats", button_reread_io_formats, 0);

// The PostScript device takes over the state of the window, and shows its settings.
extern "C" void *button_lp_out()
{
    ZL_RECEIVER(BUTTON);
    GRAPHICDEVICE *screen = graphic_device();
    if (!screen) return self.done(nullptr);
    CLASS *printers = class_named("GraphicPs");
    GRAPHICDEVICE *printer = printers ? send(printers, "get-stddev") : nullptr;
    if (printer) send(screen, "copy", printer, "zolpa.ps");
    LAYER *layer = printer ? send(printer, "create-config") : nullptr;
    send(screen, "set-stddev");
    if (layer) {
        send(self, "layer-list-add", layer);
        send(layer, "show");
    } else {
        g_msgbox(nullptr, "Error: No cfg-lyr created", 0);
    }
    return self.done();
}
ZL_METHOD(Button, "lp-out", button_lp_out, 0);

extern "C" void *button_rayshade()
{
    ZL_RECEIVER(INSTANCE, on_both);
    if (current_object()) send_stored(current_object(), "rayshade");
    return self.done();
}
ZL_METHOD(Button, "rayshade", button_rayshade, 0);
