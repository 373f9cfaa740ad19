// GraphicX11, the device that draws with plain X requests. It is used where there is no OpenGL.
#include <algorithm>

#include "devices/common/pick_window.hh"
#include "devices/common/slots.hh"
#include "devices/common/x_display.hh"
#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::x11;

ZL_CLASS(GraphicX11, GraphicDevice, GRAPHICDEVICE);

X11_INFO *current_info_x11;

namespace
{

X11_INFO *info_of(const GRAPHICDEVICE *dev)
{
    return static_cast<X11_INFO *>(dev->dev_info);
}

void fill_operations(GRAPHICDEVICE *dev)
{
    dev->update = g_x11_update;
    dev->clear = g_x11_clear;
    dev->attribute = g_x11_attribute;
    dev->transform = g_x11_transform;
    dev->point = g_x11_point;
    dev->point_color = g_x11_point_color;
    dev->move = dev->move_direct = g_x11_move;
    dev->draw = dev->draw_direct = g_x11_draw;
    dev->line_color = g_x11_line_color;
    dev->begin_patch = dev->begin_patch_direct = g_x11_begin_patch;
    dev->begin_patch3 = dev->begin_patch3_direct = g_x11_begin_patch3;
    dev->begin_patch4 = dev->begin_patch4_direct = g_x11_begin_patch4;
    dev->patch_color = dev->patch_color_direct = g_x11_patch_color;
    dev->patch_color4 = g_x11_patch_color;
    dev->patch_normal = dev->patch_normal_direct = g_x11_patch_normal;
    dev->patch_vertex = dev->patch_vertex_direct = g_x11_patch_vertex;
    dev->end_patch = dev->end_patch_direct = g_x11_end_patch;
    dev->text = g_x11_text;
    dev->generate_lightsource = g_x11_generate_lightsource;
    dev->lightsource = g_x11_lightsource;
    dev->delete_lightsource = g_x11_delete_lightsource;
    dev->set_full_screen = g_x11_set_full_screen;
}

void set_defaults(X11_INFO &info)
{
    auto paint = [](VEC3 color, const Vec3 &value) { value.copy_to(color); };
    paint(info.line_color, {1, 1, 1});
    paint(info.text_color, {1, 1, 0.2});
    paint(info.point_color, {1, 1, 1});
    for (auto *color : {&info.suprop.ambient, &info.suprop.diffuse, &info.suprop.specular})
        paint(*color, {1, 1, 1});
    info.suprop.opacity = 1; // for the devices and files that take this state over
    info.depthcue = {0, -1.0, 1.0, 0.1};
    info.whole_shininess = true;
    info.point_size = 4;
    info.logic_op = G_LOGIC_COPY;
}

void go_on_without(Display *display)
{
    silence_devices<X11_INFO>(GraphicX11, display);
}

} // namespace

extern "C" void g_unset_graphic_x11(GRAPHICDEVICE *dev)
{
    if (dev)
        current_info_x11 = nullptr;
    else
        zl::error("No GraphicX11 device to unset standard device");
}

/// Opens a window and answers its device, or NULL after a report. The window and its X resource
/// "geometry" have that name, too.
extern "C" void *graphicx11_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.fail("Cannot create new GRAPHICX11 instance");
    auto *info = new X11_INFO();
    dev->dev_info = info;
    set_defaults(*info);
    when_display_is_lost(go_on_without);

    X11_INFO *previous = current_info_x11;
    current_info_x11 = info;
    bool opened = open_window(*info, dev->name);
    current_info_x11 = previous;
    if (!opened) {
        send(dev, "delete");
        return self.done(nullptr);
    }
    dev->global_grid_patch = G_GRID;
    fill_operations(dev);
    return self.done(dev);
}
ZL_METHOD(GraphicX11, "new-instance", graphicx11_new_instance, 0);

extern "C" void *graphicx11_free()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICX11 device to delete");
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    if (X11_INFO *info = info_of(self)) {
        forget_colors();
        close_window(*info);
        delete info;
        self->dev_info = nullptr;
    }
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicX11, "free", graphicx11_free, 0);

extern "C" void *graphicx11_set_stddev()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICX11 device to make standard device");
    graphicdevice_define_stddev(self, g_unset_graphic_x11);
    current_info_x11 = info_of(self);
    return self.done();
}
ZL_METHOD(GraphicX11, "set-stddev", graphicx11_set_stddev, 0);

extern "C" void *graphicx11_get_pick_pos(double *x, double *y, int *code)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (self != standard_graphic_device) return self.fail("get-pick-pos: device is not stddev");
    return self.done(wait_for_pick(info_of(self)->display, info_of(self)->window, x, y, code));
}
ZL_METHOD(GraphicX11, "get-pick-pos", graphicx11_get_pick_pos, 0);
