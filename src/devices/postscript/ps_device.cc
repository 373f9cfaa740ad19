// GraphicPs, the device that writes each frame to a PostScript file, and its settings.
#include <cstdlib>
#include <cstring>

#include "devices/common/device_state.hh"
#include "devices/depthsort/record.hh"
#include "devices/postscript/ps.hh"
#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::ps;

ZL_CLASS(GraphicPs, GraphicDevice, GRAPHICDEVICE);

PS_INFO *current_info_ps;

namespace
{

GRAPHICDEVICE *standard_ps;

// The depth sort puts its recorders in front of these.
void fill_operations(GRAPHICDEVICE *dev)
{
    dev->update = g_ps_update;
    dev->clear = g_ps_clear;
    dev->message = g_ps_message;
    dev->attribute = g_ps_attribute;
    dev->transform = g_ps_transform;
    dev->point = g_ps_point;
    dev->move = dev->move_direct = g_ps_move;
    dev->draw = dev->draw_direct = g_ps_draw;
    dev->begin_patch = dev->begin_patch_direct = g_ps_begin_patch;
    dev->patch_color = dev->patch_color_direct = g_ps_patch_color;
    dev->patch_normal = dev->patch_normal_direct = g_ps_patch_normal;
    dev->patch_vertex = dev->patch_vertex_direct = g_ps_patch_vertex;
    dev->end_patch = dev->end_patch_direct = g_ps_end_patch;
    dev->text = g_ps_text;
    dev->generate_lightsource = g_ps_generate_lightsource;
    dev->lightsource = g_ps_lightsource;
    dev->delete_lightsource = g_ps_delete_lightsource;
    dev->on_screen = 0;
}

// The older place of the options: numbers in a fixed order.
void read_ps_opt(Options &o)
{
    FILE *file = fopen("ps.opt", "r");
    if (const char *home = getenv("HOME"); !file && home)
        file = fopen(format("%s/.ps.opt", home).c_str(), "r");
    if (!file) return;
    fprintf(stderr, "Found a ps.opt. May be included into ~/.zolparc now.\n");
    DecimalPoint decimal_point;
    [[maybe_unused]] const int taken = fscanf(
        file, "%d %d %d %d %d %d %d %d %d %lf %lf %lf %d %lf %d %d %d %d", &o.plain,
        &o.optimal_rotate, &o.optimal_stretch, &o.paper_height, &o.paper_width, &o.paper_margin,
        &o.use_colors, &o.patch_bounds, &o.draw_cutting_lines, &o.rgb_to_gray[0], &o.rgb_to_gray[1],
        &o.rgb_to_gray[2], &o.eps, &o.specular_correction, &o.invert_colors, &o.black_lines,
        &o.huge_patch_outline_mode, &o.no_cutting_check);
    fclose(file);
}

void g_init_ps(PS_INFO &info)
{
    for (auto *color : {&info.suprop.ambient, &info.suprop.diffuse, &info.suprop.specular})
        Vec3(1, 1, 1).copy_to(*color);
    info.suprop.opacity = 1;
    const char *const names[channels] = {"red", "green", "blue", "gray"};
    for (int i = 0; i < channels; i++) {
        info.curves[i] = send(Spline1d, "new-instance", names[i]);
        if (info.curves[i]) send(info.curves[i], "set-linear", 0.0, 1.0, 0.0, 1.0, 3, 10);
    }
    read_ps_opt(info);
    if (!(info.specular_correction >= 0.1)) info.specular_correction = 1;
    if (info.no_cutting_check) info.draw_cutting_lines = 0;
}

bool take_file_name(PS_INFO &info, const char *name)
{
    if (!name || strlen(name) >= name_size) return false;
    const std::string copy = name; // it may be the entered one
    strcpy(info.file_name, copy.c_str());
    strcpy(info.entered_name, copy.c_str());
    info.files_written = 0;
    return true;
}

// ---- resources

void print_help(const PS_INFO &info, G_LIST *list)
{
    printf("Help for section \"/GraphicPs\":\nThe simple values are:\n");
    g_resourcelist_print(list);
    printf("Additionally available:\n\trgb_to_gray of type VEC3 value %f %f %f\n"
           "\tfilename of type string value %s\n\thelp\n",
           info.rgb_to_gray[0], info.rgb_to_gray[1], info.rgb_to_gray[2], info.file_name);
}

bool take_grey_weight(PS_INFO &info, const RC_ITEM &item)
{
    static int next_index;
    if (item.type != RC_DOUBLE && item.type != RC_INT) return false;
    if (item.index != 0 && item.index != next_index) {
        fprintf(stderr, "rgb_to_gray: index error\n");
        return false;
    }
    info.rgb_to_gray[item.index] =
        item.type == RC_INT ? *static_cast<int *>(item.value) : *static_cast<double *>(item.value);
    next_index = (item.index + 1) % 3;
    return true;
}

} // namespace

extern "C" void g_unset_graphic_ps(GRAPHICDEVICE *dev)
{
    if (dev)
        current_info_ps = nullptr;
    else
        error("No GraphicPs device to unset standard device");
}

/// A device that writes files of that name, with the options of the resource files.
extern "C" void *graphicps_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.fail("Cannot create new GRAPHICPS instance");
    auto *info = new (std::nothrow) PS_INFO();
    dev->dev_info = info;
    if (!info || !take_file_name(*info, name ? name : "zolpa")) {
        send(dev, "delete");
        return self.fail(info ? "graphicps_new_instance: file name too long"
                              : "cannot allocate info for ps device");
    }
    fill_operations(dev);
    g_init_ps(*info);
    g_resourcedev_parse(dev, "/GraphicPs");
    GRAPHICDEVICE *standard = standard_ps;
    depth::install_recorders(dev); // they stay, also for wire frames
    dev->grid_patch = G_PATCH;
    standard_ps = standard;
    return self.done(dev);
}
ZL_METHOD(GraphicPs, "new-instance", graphicps_new_instance, 0);

extern "C" void *graphicps_free()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICPS device to free");
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    if (self == standard_ps) standard_ps = nullptr;
    if (auto *info = static_cast<PS_INFO *>(std::exchange(self->dev_info, nullptr))) {
        for (SPLINE1D *curve : info->curves)
            if (curve) send(curve, "delete");
        delete info;
    }
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicPs, "free", graphicps_free, 0);

/// The PostScript device that was the standard graphic device last, or a new one named "zolpa". It
/// becomes the standard graphic device.
extern "C" void *graphicps_get_stddev()
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = standard_ps ? Reply(standard_ps) : send(self, "new-instance", "zolpa");
    return self.done(dev ? send(dev, "set-stddev") : nullptr);
}
ZL_METHOD(GraphicPs, "get-stddev", graphicps_get_stddev, 0);

extern "C" void *graphicps_set_stddev()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICPS device to make standard device");
    standard_ps = self;
    graphicdevice_define_stddev(self, g_unset_graphic_ps);
    current_info_ps = &info_of(self);
    return self.done();
}
ZL_METHOD(GraphicPs, "set-stddev", graphicps_set_stddev, 0);

/// The name of the next file, of at most 255 characters. The files after it get numbers.
extern "C" void *graphicps_set_filename(const char *name)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!take_file_name(info_of(self), name))
        return self.fail("graphicps_set_filename: no name, or too long a name");
    return self.done();
}
ZL_METHOD(GraphicPs, "set-filename", graphicps_set_filename, 0);

/// Copies the file name into a buffer of 256 characters.
extern "C" void *graphicps_get_filename(char *buffer)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!buffer) return self.fail("graphicps_get_filename: NULL argument");
    strcpy(buffer, info_of(self).file_name);
    return self.done();
}
ZL_METHOD(GraphicPs, "get-filename", graphicps_get_filename, 0);

/// With 1 a display is told that it draws for a print button of its own.
extern "C" void *graphicps_set_print_butt_flag(int flag)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    info_of(self).print_button_flag = flag == 1;
    return self.done();
}
ZL_METHOD(GraphicPs, "set-print-butt-flag", graphicps_set_print_butt_flag, 0);

/// Stores what "set-print-butt-flag" was given, as 0 or 1.
extern "C" void *graphicps_get_print_butt_flag(int *flag)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!flag) return self.fail("graphicps_get_print_butt_flag: NULL argument");
    *flag = info_of(self).print_button_flag;
    return self.done();
}
ZL_METHOD(GraphicPs, "get-print-butt-flag", graphicps_get_print_butt_flag, 0);

/// G_GRID or G_PATCH: paper has no textures.
extern "C" void *graphicps_set_glbl_gr_ptch(int mode)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (mode != G_GRID && mode != G_PATCH)
        return self.fail("graphicps_set_glbl_gr_ptch: unknown mode");
    self->global_grid_patch = mode;
    send(self, "set-grid-patch", self->grid_patch);
    return self.done();
}
ZL_METHOD(GraphicPs, "set-glbl-gr-ptch", graphicps_set_glbl_gr_ptch, 0);

extern "C" void *graphicps_get_rclist()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    Options &o = info_of(self);
    G_LIST *list = inherited_settings();
    auto add = [&list]<class Value>(const char *name, Value &variable) {
        list = g_rclist_add(list, name, &variable, std::is_same_v<Value, int> ? RC_INT : RC_DOUBLE);
    };
    add("use_colors", o.use_colors);
    add("patch_bounds", o.patch_bounds);
    add("optimal_rotate", o.optimal_rotate);
    add("optimal_stretch", o.optimal_stretch);
    add("paper_height", o.paper_height);
    add("paper_width", o.paper_width);
    add("paper_margin", o.paper_margin);
    add("draw_cutting_lines", o.draw_cutting_lines);
    add("eps", o.eps);
    add("specular_correction", o.specular_correction);
    add("linewidth", o.linewidth);
    add("invert_colors", o.invert_colors);
    add("black_lines", o.black_lines);
    add("huge_patch_outline_mode", o.huge_patch_outline_mode);
    add("no_cutting_check", o.no_cutting_check);
    add("gouraud", o.gouraud);
    add("obscure", o.obscure);
    add("square_bndbox", o.square_bndbox);
    add("raw_clipping", o.raw_clipping);
    add("depthsort_tolerance_factor", o.depthsort_tolerance_factor);
    return self.done(list);
}
ZL_METHOD(GraphicPs, "get-rclist", graphicps_get_rclist, 0);

extern "C" void *graphicps_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    PS_INFO &info = info_of(self);
    const std::string_view key = item->identifier;
    bool is_taken = true;
    if (key == "help")
        print_help(info, list);
    else if (key == "rgb_to_gray")
        is_taken = take_grey_weight(info, *item);
    else if (key == "filename")
        is_taken = item->type == RC_STRING && item->index == 0 &&
                   take_file_name(info, static_cast<const char *>(item->value));
    else
        return self.done_if(take_setting("/GraphicPs", item, list));
    if (!is_taken) g_resourcedev_not_found(self, item);
    return self.done_if(is_taken);
}
ZL_METHOD(GraphicPs, "resource", graphicps_resource, 0);
