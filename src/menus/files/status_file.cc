// Status files (*.st): how the scene is looked at. They hold the state of the graphic device and
// the default coordinate system.
#include "devices/common/device_state.hh"
#include "kernel/files/object_file.hh"
#include "menus/files/chosen_file.hh"
#include "menus/pages/pages.hh"
#include "zolpa/menus/appearance.h"
#include "zolpa/scene/coordsys.h"

using namespace zl;

namespace
{

constexpr int status_version = 2; // the first one had no coordinate system

struct Axes {
    int enabled = 0;
    INSTANCE *system = nullptr;
};

bool read_axes(XDR *file, Axes &axes)
{
    return xdr_int(file, &axes.enabled) && g_xdr_instance_of(file, &axes.system, CoordSys) &&
           (axes.system || !axes.enabled);
}

// Answers what is wrong, or NULL.
const char *read_status(const char *path, GRAPHICDEVICE *device)
{
    XDR *file = g_xdr_open_file(path, omRead);
    if (!file) return "Error opening file.";
    const char *problem = nullptr;
    int version = status_version;
    Axes axes;
    if (!g_xdr_version(file, &version) || version < 1)
        problem = "Can't read or unsupported version of status file";
    else if (!g_xdr_graphicdevice(file, device))
        problem = "Error reading instance.";
    else if (version > 1 && !read_axes(file, axes))
        problem = "Error in status file";
    if (!g_xdr_close_file(file) && !problem) problem = "Error in status file";
    if (!problem && version > 1) {
        g_default_cs_enable = axes.enabled;
        std::swap(g_default_coordsys, axes.system);
    }
    if (axes.system) send(axes.system, "delete");
    return problem;
}

void read_object_file(const char *path, GRAPHICDEVICE *device)
{
    StoredStatus before(device);
    const char *problem = read_status(path, device);
    if (!problem) return;
    before.set_on(device);
    error_box(problem);
}

void read_binary_record(GRAPHICDEVICE *device)
{
    if (send(device, "read"))
        g_infobox(nullptr,
                  "Format for status files has changed:\nPlease save to convert to new format.");
    else
        error_box("Error reading instance.");
}

bool write_status(XDR *file, GRAPHICDEVICE *device)
{
    int version = status_version;
    return g_xdr_version(file, &version) && g_xdr_graphicdevice(file, device) &&
           xdr_int(file, &g_default_cs_enable) && g_xdr_instance(file, &g_default_coordsys);
}

} // namespace

extern "C" void *filelist_read_st()
{
    ZL_RECEIVER(FILELIST);
    GRAPHICDEVICE *device = g_open_file_stddev(self) ? graphic_device() : nullptr;
    if (device) {
        if (g_no_xdr_file())
            read_binary_record(device);
        else
            read_object_file(self->result, device);
        g_ctl_set_surfaces();
        g_ctl_set_lights();
        g_ctl_set_trans();
        show_device_switches();
        if (standard_manager) send(standard_manager, "set-graphic-redraw", 1);
    }
    g_close_and_remove(as_item(self));
    return self.done();
}
ZL_METHOD(FileList, "read-st", filelist_read_st, 0);

extern "C" void *filelist_write_st()
{
    ZL_RECEIVER(FILELIST);
    if (GRAPHICDEVICE *device = self->result ? graphic_device() : nullptr) {
        const Written written =
            write_chosen_file(self, [device](XDR *file) { return write_status(file, device); });
        if (written == Written::not_opened) error_box("Error opening file.");
        if (written == Written::not_complete) error_box("Error writing instance.");
    } else if (self->result) {
        g_infobox("write st", "No GraphicDevice for writing.");
    }
    g_hide_layer(as_item(self));
    return self.done();
}
ZL_METHOD(FileList, "write-st", filelist_write_st, 0);
