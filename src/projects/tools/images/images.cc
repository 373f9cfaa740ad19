// The project "images": the formats of image files, and the panel in which the user chooses format,
// depth of colour and name.
#include "projects/tools/images/images.hh"

#include <algorithm>
#include <utility>

#include "kernel/objects/free_hook.hh"
#include "manager/standard.hh"
#include "projects/project.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/input.h"
#include "zolpa/widgets/texts.h"

using namespace zl;

namespace
{

constexpr int page_of_options = 4;
constexpr double label_share = 7.0 / 24, control_share = 1 - label_share;

const BUTTON_LABEL pixel_type_list[] = {
    {-1, "auto"}, {1, "8 bit per component"}, {2, "16 bit per component"}, {}};

char filename[256];
ITEM *name_field;

void add_row(GROUP *panel, const char *name, const char *label, ITEM *control)
{
    ITEM *text = new_item(StaticText, I_Name, name, I_Label, label, I_RSizeX, label_share, I_SizeY,
                          1.0, I_FillMode, mfNorthWest, I_End);
    send(control, "set-rel-size-mode", 1, 0);
    send(control, "set-pref-size", control_share, 1.0);
    send(control, "set-fill-mode", mfNorthEast);
    send(control, "set-redraw-flag", 0);
    send(panel, "add-inter", text);
    send(panel, "add-inter", control);
}

void make_panel()
{
    const CLASS *chosen = send(Imgfile, "get-std-class");
    ITEM *selector =
        send(ComboButton, "new-instance", "switch-std-class", Imgfile, "image-classes", nullptr);
    BUTTON_LABEL label = {};
    int chosen_index = 0;
    for (const CLASS *format : images::formats()) {
        label.label = format->name;
        send(selector, "add-label", &label);
        if (format == chosen) chosen_index = label.value;
        label.value++;
    }
    watch(name_field,
          new_item(Input, I_Name, "zolpa-image-name", I_Var, filename, dfString, sizeof filename,
                   I_Instance, Imgfile, I_Method, "set-edit-filename", I_HelpText,
                   "Enter path and file name prefix here. File sequence number and file type "
                   "suffix are added automatically.",
                   I_End));
    ITEM *depth =
        new_item(ComboButton, I_Name, "pixel-type", I_Label, "pixel type", I_LabelList,
                 pixel_type_list, I_Instance, Imgfile, I_Method, "set-pixel-type", I_HelpText,
                 "Maximum color depth (can be lowered by drivers).\n"
                 "auto: 16 bit for single images, 8 bit for videos.",
                 I_End);
    GROUP *panel =
        new_item(Group, I_Name, "images", I_Size, 12.0, 4.25, I_Border, bfBorder | bfTitle, I_End);
    add_row(panel, "filename", "filename", name_field);
    add_row(panel, "color-depth", "color depth", depth);
    add_row(panel, "file-format", "file format", selector);
    watch(g_imgfile_state.panel, panel);
    watch(g_imgfile_state.selector, reinterpret_cast<CYCLE_BUTTON *>(selector));
    send(Imgfile, "switch-std-class", chosen_index); // it adds its options
}

void *project_images_init(int)
{
    ZL_RECEIVER(PROJECT);
    static bool has_prefix;
    if (!std::exchange(has_prefix, true)) {
        const char *prefix = getenv("ZOLPA_IMAGE_NAME");
        send(Imgfile, "set-std-filename", prefix ? prefix : "zolpa");
    }
    if (g_batch_mode) return self.done();
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.done(nullptr);
    if (!g_imgfile_state.panel) make_panel();
    send(manager, "add-inter-for-opt", g_imgfile_state.panel, page_of_options);
    return self.done();
}

// The panel is kept for the next use.
void *project_images_exit()
{
    ZL_RECEIVER(PROJECT);
    if (standard_manager && g_imgfile_state.panel)
        send(standard_manager, "remove-inter", g_imgfile_state.panel);
    return self.done();
}

} // namespace

void zl::images::show_prefix(const char *prefix)
{
    snprintf(filename, sizeof filename, "%s", prefix ? prefix : "");
    if (name_field) send(name_field, "update");
}

extern "C" void *imgfile_set_edit_filename()
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "set-std-filename", filename));
}
ZL_PROJECT_METHOD("images", Imgfile, "set-edit-filename", imgfile_set_edit_filename, 0);

/// 1 for 8 bits in each channel, 2 for 16, and -1 to leave it to whoever saves an image.
extern "C" void *imgfile_set_pixel_type(int type)
{
    ZL_RECEIVER(CLASS, on_class);
    g_imgfile_state.pixel_type = type;
    return self.done();
}
ZL_PROJECT_METHOD("images", Imgfile, "set-pixel-type", imgfile_set_pixel_type, 0);

ZL_PROJECT("images", project_images_setup, hidden)
{
    /// Writes SGI RGB files with run-length coding, of 8 or 16 bits in each channel.
    project.new_class(Imgfile, Imgfile_rgb, "SGI image", sizeof(IMGFILE_RGB));
    /// Writes Targa files without compression, of 8 bits in each channel.
    project.new_class(Imgfile, Imgfile_tga, "Targa file", sizeof(IMGFILE));
    /// Writes PPM files: bytes, or digits when the user wants them or a channel has 16 bits.
    project.new_class(Imgfile, Imgfile_ppm, "ppm", sizeof(IMGFILE_PPM));
    project.on_init("images-init", project_images_init);
    project.on_exit("images-exit", project_images_exit);
}
