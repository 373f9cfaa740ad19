// GraphicOgl, the device that draws through OpenGL into a window of its own.
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "devices/common/slots.hh"
#include "devices/common/x_display.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "zolpa/devices/vislist.h"
#include "zolpa/math/matrices.h"

using namespace zl;
using namespace zl::ogl;

ZL_CLASS(GraphicOgl, GraphicDevice, GRAPHICDEVICE);

OGL_INFO *current_info_ogl;
GRAPHICDEVICE *current_dev_ogl;

namespace
{

OGL_INFO *info_of(const GRAPHICDEVICE *dev)
{
    return static_cast<OGL_INFO *>(dev->dev_info);
}

void fill_patch_operations(GRAPHICDEVICE *dev)
{
    dev->begin_patch = dev->begin_patch_direct = g_ogl_begin_patch;
    dev->begin_patch3 = g_ogl_begin_patch3;
    dev->begin_patch4 = g_ogl_begin_patch4;
    dev->patch_color = dev->patch_color_direct = g_ogl_patch_color;
    dev->patch_color4 = g_ogl_patch_color4;
    dev->patch_normal = dev->patch_normal_direct = g_ogl_patch_normal;
    dev->patch_vertex = dev->patch_vertex_direct = g_ogl_patch_vertex;
    dev->end_patch = dev->end_patch_direct = g_ogl_end_patch;
    dev->end_patch3 = dev->end_patch4 = g_ogl_end_patch;
}

void fill_texture_operations(GRAPHICDEVICE *dev)
{
    dev->begin_texture = g_ogl_begin_texture;
    dev->texture_coord = g_ogl_texture_coord;
    dev->texture_coord_int = g_ogl_texture_coord_int;
    dev->end_texture = g_ogl_end_texture;
}

void fill_operations(GRAPHICDEVICE *dev)
{
    fill_patch_operations(dev);
    fill_texture_operations(dev);
    dev->update = g_ogl_update;
    dev->clear = g_ogl_clear;
    dev->attribute = g_ogl_attribute;
    dev->transform = g_ogl_transform;
    dev->point = g_ogl_point;
    dev->point_color = g_ogl_point_color;
    dev->move = dev->move_direct = g_ogl_move;
    dev->draw = dev->draw_direct = g_ogl_draw;
    dev->line_color = g_ogl_line_color;
    dev->text = g_ogl_text;
    dev->add_texture = g_ogl_add_texture;
    dev->set_texture_data = g_ogl_set_texture_data;
    dev->texture_attribute = g_ogl_texture_attribute;
    dev->remove_texture = g_ogl_remove_texture;
    dev->texture_colormap = g_ogl_texture_colormap;
    dev->begin_list = g_ogl_begin_list;
    dev->end_list = g_ogl_end_list;
    dev->call_list = g_ogl_call_list;
    dev->delete_list = g_ogl_delete_list;
    dev->generate_lightsource = g_ogl_generate_lightsource;
    dev->lightsource = g_ogl_lightsource;
    dev->delete_lightsource = g_ogl_delete_lightsource;
    dev->set_full_screen = g_ogl_set_full_screen;
    dev->user_break = g_ogl_user_break;
}

void go_on_without(Display *display)
{
    silence_devices<OGL_INFO>(GraphicOgl, display);
}

void set_defaults(OGL_INFO &info)
{
    for (auto *matrix : {&info.model, &info.view, &info.projection})
        g_matrix44_set_identity(*matrix);
    for (auto *color : {&info.line_color, &info.text_color, &info.point_color})
        for (double &part : *color) part = 1;
    // White, so that a copy on another device shows the same.
    for (auto *color : {&info.suprop.ambient, &info.suprop.diffuse})
        for (double &part : *color) part = 1;
    info.suprop.opacity = 1;
    info.antialias = info.smooth_lines = true;
    info.depthcue = {0, -1.0, 1.0, 0.1};
    info.light_model = 1;
    info.logic_op = G_LOGIC_COPY;
}

void number_clipplanes(OGL_INFO &info)
{
    glGetIntegerv(GL_MAX_CLIP_PLANES, &info.number_of_clipplanes);
    if (info.number_of_clipplanes > max_clipplanes) info.number_of_clipplanes = max_clipplanes;
    for (int i = 0; i < info.number_of_clipplanes; i++) info.clipplanes[i].index = i;
}

// The device whose context is current gets it back when another one was made or changed.
void return_context()
{
    if (current_info_ogl) make_current(*current_info_ogl);
}

} // namespace

extern "C" void g_unset_graphic_gl(GRAPHICDEVICE *dev)
{
    if (!dev) {
        zl::error("No GraphicOGL device to unset standard device");
        return;
    }
    flush_draw();
    current_info_ogl = nullptr;
    current_dev_ogl = nullptr;
}

/// Opens a window and answers its device, or NULL after a report. The window and its X resource
/// "geometry" have that name, too.
extern "C" void *graphicogl_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    GRAPHICDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.fail("Cannot create new GRAPHICOGL instance");
    flush_draw();
    auto *info = new OGL_INFO();
    dev->dev_info = info;
    set_defaults(*info);
    if (!open_windows(*info, dev->name)) {
        send(dev, "delete");
        return_context();
        return self.done(nullptr);
    }
    when_display_is_lost(go_on_without);
    number_clipplanes(*info);
    update_ogl_context(*info);
    return_context();
    if (current_info_ogl) { // the pens have the colours of the new device
        renew_colors();
        renew_surface();
    }
    fill_operations(dev);
    send(dev, "set-grid-patch", G_PATCH);
    return self.done(dev);
}
ZL_METHOD(GraphicOgl, "new-instance", graphicogl_new_instance, 0);

extern "C" void *graphicogl_free()
{
    Self<GRAPHICDEVICE> self(on_instance);
    if (!self) return self.fail("No GRAPHICOGL device to delete");
    OGL_INFO *info = info_of(self);
    if (self == standard_graphic_device) graphicdevice_define_stddev(nullptr, nullptr);
    if (info) {
        if (info->contexts[info->buffer_mode] && !info->lost) make_current(*info);
        while (self->state && g_list_first(self->state)) send(self, "output-state", 2, nullptr);
        close_windows(*info);
        delete info;
        self->dev_info = nullptr;
        return_context();
    }
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(GraphicOgl, "free", graphicogl_free, 0);

extern "C" void *graphicogl_set_stddev()
{
    ZL_RECEIVER(GRAPHICDEVICE);
    graphicdevice_define_stddev(self, g_unset_graphic_gl);
    OGL_INFO *info = info_of(self);
    if (info == current_info_ogl || info->lost) return self.done();
    flush_draw();
    current_info_ogl = info;
    current_dev_ogl = self;
    light_model_switch = info->light_model;
    use_textures_of(info);
    make_current(*info);
    renew_colors();
    renew_surface();
    return self.done();
}
ZL_METHOD(GraphicOgl, "set-stddev", graphicogl_set_stddev, 0);

extern "C" void *graphicogl_supported(const char *display_name)
{
    ZL_RECEIVER(CLASS, on_class);
    if (getenv("NoGraphicOgl")) return self.done(nullptr);
    VisListEntry *entry = g_vislist_entry(display_name);
    if (!entry) return self.done(nullptr);
    int error_base, event_base;
    if (glXQueryExtension(entry->display, &error_base, &event_base)) {
        fprintf(stderr,
                "Using OpenGL driver. If this should fail, enter the following (csh-)command\n"
                "to force the (slow and worse looking) X driver;\n"
                "\tsetenv NoGraphicOgl\n");
        return self.done();
    }
    printf("g_default_graphicdevice: Can't find GLX-Extension (OpenGL) on current display.\n");
    if (!getenv("ForceGraphicOgl")) return self.done(nullptr);
    printf("OpenGl forced by environment variable\n");
    return self.done();
}
ZL_METHOD(GraphicOgl, "supported", graphicogl_supported, 0);

// ---- what is drawn

namespace
{

int no_texture(int)
{
    fprintf(stderr, "begin_texture may only be called in texture mode!\n");
    return 1;
}

int no_texture_coord(const VEC3)
{
    fprintf(stderr, "texture_coord may only be called in texture mode!\n");
    return 0;
}

void refuse_patches(GRAPHICDEVICE *dev)
{
    for (auto *operation : {&dev->begin_patch, &dev->begin_patch3, &dev->begin_patch4,
                            &dev->end_patch, &dev->end_patch3, &dev->end_patch4})
        *operation = graphicdevice_dummy;
    for (auto *operation : {&dev->patch_normal, &dev->patch_color, &dev->patch_color4})
        disable(*operation);
    dev->patch_vertex = g_ogl_print_error;
}

void refuse_textures(GRAPHICDEVICE *dev)
{
    dev->begin_texture = no_texture;
    dev->texture_coord = no_texture_coord;
    disable(dev->texture_coord_int);
    dev->end_texture = graphicdevice_dummy;
}

} // namespace

extern "C" void *graphicogl_set_grid_patch(int mode)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    flush_draw();
    if (!send(self, "^set-grid-patch", mode)) return self.done(nullptr);
    if (!info_of(self)->lost) {
        (self->grid_patch == G_GRID ? refuse_patches : fill_patch_operations)(self);
        (self->grid_patch == G_TEXTURE ? fill_texture_operations : refuse_textures)(self);
    }
    return self.done(&self->grid_patch);
}
ZL_METHOD(GraphicOgl, "set-grid-patch", graphicogl_set_grid_patch, 0);

// ---- reports and settings

extern "C" void *graphicogl_get_device_version(double *version)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    *version = strtod(info_of(self)->version.c_str(), nullptr);
    return self.done();
}
ZL_METHOD(GraphicOgl, "get-device-version", graphicogl_get_device_version, 0);

extern "C" void *graphicogl_get_info_string(char **text)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    const OGL_INFO &info = *info_of(self);
    *text = g_strdup(zl::format("vendor: %s\nversion: %s\nrenderer: %s", info.vendor.c_str(),
                                info.version.c_str(), info.renderer.c_str())
                         .c_str());
    return self.done();
}
ZL_METHOD(GraphicOgl, "get-info-string", graphicogl_get_info_string, 0);

/// Reads a rectangle of the picture into an array, row by row from its lower left corner, as
/// unsigned bytes. `format` points to a colour format of zolpa/devices/texture.h, for instance
/// G_RGB.
extern "C" void *graphicogl_read_window(int x, int y, int width, int height, int *format,
                                        void *pixels)
{
    static constexpr GLenum formats[] = {GL_COLOR_INDEX, GL_RED,       GL_GREEN,
                                         GL_BLUE,        GL_ALPHA,     GL_RGB,
                                         GL_RGBA,        GL_LUMINANCE, GL_LUMINANCE_ALPHA};
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!format || !pixels || unsigned(*format) > G_LUMINANCE_ALPHA || width < 0 || height < 0)
        return self.fail("graphicogl_read_window: unknown format, or nowhere to put the pixels");
    if (info_of(self)->lost) return self.done(nullptr);
    flush_draw();
    make_current(*info_of(self));
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(x, y, width, height, formats[*format], GL_UNSIGNED_BYTE, pixels);
    return_context();
    return self.done();
}
ZL_METHOD(GraphicOgl, "read-window", graphicogl_read_window, 0);

extern "C" void *graphicogl_set_abort_mode(int on)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (!send(self, "^set-abort-mode", on)) return self.done(nullptr);
    if (!info_of(self)->lost) set_abort_mode(*info_of(self), on ? abort_on : abort_off);
    return self.done();
}
ZL_METHOD(GraphicOgl, "set-abort-mode", graphicogl_set_abort_mode, 0);

extern "C" void *graphicogl_set_output_quality(int quality)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    if (info_of(self)->lost) return self.done();
    flush_draw();
    make_current(*info_of(self));
    // Not polygons: blended one by one, they would let the background through along their edges.
    info_of(self)->smooth_lines = quality == 1;
    set_ability(GL_POINT_SMOOTH, quality == 1);
    set_quality(quality == 1);
    return_context();
    return self.done();
}
ZL_METHOD(GraphicOgl, "set-output-quality", graphicogl_set_output_quality, 0);
