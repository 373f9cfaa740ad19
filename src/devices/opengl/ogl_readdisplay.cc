// Reading back the picture of the OpenGL device.
#include <algorithm>
#include <cstdio>

#include "devices/images/readdisplay.hh"
#include "devices/opengl/ogl.hh"
#include "kernel/objects/class.hh"

using namespace zl;
using namespace zl::ogl;

namespace
{

enum Switches { to_single_buffer = 1, to_mono = 2 };

int ogl_readdisplay(int x, int y, int width, int height, void *buffer, READDISPLAY_INFO *info)
{
    if (!buffer) return error("readdisplay: need output buffer");
    if (!current_info_ogl || width <= 0 || height <= 0 || !has_window(*current_info_ogl)) return 0;
    flush_draw();
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(x + info->border, y + info->border, width, height, GL_RGBA,
                 info->pixel_type == 2 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_BYTE, buffer);
    return width * height;
}

bool is_deep()
{
    GLint bits = 0, most = 0;
    for (GLenum channel : {GL_RED_BITS, GL_GREEN_BITS, GL_BLUE_BITS, GL_ALPHA_BITS}) {
        glGetIntegerv(channel, &bits);
        most = std::max(most, bits);
    }
    return most > 8;
}

void query(const OGL_INFO &device, READDISPLAY_INFO &info)
{
    measure_for_reading(device.display, device.parent, info);
    info.switches = 0;
    if (device.buffer_mode & double_buffered && info.command == READDISPLAY_QUERY &&
        g_ogl_single_buffer_is_deeper())
        info.switches |= to_single_buffer;
    if (device.buffer_mode & in_stereo) info.switches |= to_mono;
    info.pixel_type = info.pixel_type == 2 && is_deep() ? 2 : 1;
    info.bytes_per_pixel = 4 * info.pixel_type;
}

void set_double_buffer(int on)
{
    printf("Switching to %sbuffer-mode\n", on ? "double" : "single");
    g_ogl_attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
}

void set_stereo(int on)
{
    printf("Switching to %s-mode\n", on ? "stereo" : "mono");
    STEREO_DEV stereo;
    g_ogl_attribute(G_MODE_GET, G_STEREO, &stereo);
    stereo.on = on;
    g_ogl_attribute(G_MODE_SET, G_STEREO, &stereo);
}

void switch_modes(const READDISPLAY_INFO &info, int on)
{
    if (info.switches & to_single_buffer) set_double_buffer(on);
    if (info.switches & to_mono) set_stereo(on);
}

// The device takes over the window's size when it begins a frame.
void draw_empty_frame(GRAPHICDEVICE *dev)
{
    dev->clear();
    dev->attribute(G_MODE_END_FRAME, G_DOUBLEBUFFER, nullptr);
    dev->update();
}

} // namespace

int g_ogl_readdisplay(GRAPHICDEVICE *dev, OGL_INFO *device, void *request)
{
    if (!request) return zl::error("g_ogl_readdisplay: NULL data pointer");
    auto &info = *static_cast<READDISPLAY_INFO *>(request);
    info.marker = READDISPLAY_MAGIC;
    info.read = ogl_readdisplay;
    info.device = dev;
    switch (info.command) {
    case READDISPLAY_QUERY:
    case READDISPLAY_PREVIEW_QUERY:
        query(*device, info);
        return 1;
    case READDISPLAY_START:
        switch_modes(info, 0);
        glFinish();
        begin_reading(device->display, device->parent, info);
        break;
    case READDISPLAY_END:
        switch_modes(info, 1);
        end_reading(device->display, device->parent, info);
        break;
    default:
        fprintf(stderr, "ogl_dev_attribute: unknown command %d\n", info.command);
        return 0;
    }
    draw_empty_frame(dev);
    return 1;
}

/// Stores the connection to the X server, the screen's number, the window, and the window inside it
/// that receives the drawing, which may be another one after each change of buffering.
extern "C" void *graphicogl_get_window(Display **display, int *screen, Window *window,
                                       Window *drawing)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    const auto &info = *static_cast<OGL_INFO *>(self->dev_info);
    *display = info.display;
    *screen = info.screen;
    *window = info.parent;
    *drawing = info.children[info.buffer_mode];
    return self.done();
}
ZL_METHOD(GraphicOgl, "get-window", graphicogl_get_window, 0);
