// Reading back the picture of the X11 device.
#include <X11/Xutil.h>

#include <array>
#include <bit>
#include <cstdio>
#include <memory>
#include <vector>

#include "devices/images/readdisplay.hh"
#include "devices/x11/x11.hh"
#include "kernel/objects/class.hh"

using namespace zl;

namespace
{

struct Color {
    unsigned char channels[4]; // red, green, blue, alpha
};

unsigned char high_byte(unsigned short level)
{
    return level >> 8;
}

// What the pixels of the window look like. Either they are indices of the colour map, or each of
// their channels is.
class Decoder
{
public:
    explicit Decoder(const VisListEntry &entry) : map(entry.visual->map_entries)
    {
        int kind = entry.visual_class;
        const Visual &visual = *entry.visual;
        if (kind == TrueColor || kind == DirectColor)
            masks = {visual.red_mask, visual.green_mask, visual.blue_mask};
        for (size_t i = 0; i < map.size(); i++) {
            map[i].pixel = masks[0] ? 0 : i;
            for (unsigned long mask : masks)
                if (mask) map[i].pixel |= i << std::countr_zero(mask) & mask;
        }
        XQueryColors(entry.display, entry.colormap, map.data(), int(map.size()));
    }
    Color operator()(unsigned long pixel) const
    {
        return {{high_byte(cell(pixel, 0).red), high_byte(cell(pixel, 1).green),
                 high_byte(cell(pixel, 2).blue), 255}};
    }

private:
    const XColor &cell(unsigned long pixel, int channel) const
    {
        unsigned long mask = masks[channel];
        size_t index = mask ? (pixel & mask) >> std::countr_zero(mask) : pixel;
        return map[index < map.size() ? index : 0];
    }

    std::array<unsigned long, 3> masks = {};
    std::vector<XColor> map;
};

// The client draws again when the window is not where it was put.
bool is_in_place(const X11_INFO &device, READDISPLAY_INFO &info)
{
    WindowPlace place = {info.x, info.y, info.window_width, info.window_height}, now = place;
    if (!get_place(device.display, device.window, now)) return false;
    if (now == place) return true;
    now = put_window(device.display, device.window, place);
    info.x = now.x; // a window manager may insist on another place
    info.y = now.y;
    return false;
}

int x11_readdisplay(int x, int y, int width, int height, void *buffer, READDISPLAY_INFO *info)
{
    if (!buffer) return error("readdisplay: need output buffer");
    const auto &device = *static_cast<X11_INFO *>(info->device->dev_info);
    if (device.lost || !is_in_place(device, *info)) return 0;
    x += info->border;
    y = device.height - info->border - y - height;
    if (x < 0 || y < 0 || width <= 0 || height <= 0 || x + width > device.width ||
        y + height > device.height)
        return error("readdisplay: the rectangle is not inside the window");
    // The back buffer has the picture even where other windows cover it.
    if (device.drawable == device.window) XRaiseWindow(device.display, device.window);
    XErrorTrap trap(device.display);
    XImage *image =
        XGetImage(device.display, device.drawable, x, y, width, height, AllPlanes, ZPixmap);
    if (!image) return error("XGetImage failed");
    Decoder decode(*device.entry);
    auto *out = static_cast<Color *>(buffer);
    for (int row = height - 1; row >= 0; row--)
        for (int column = 0; column < width; column++)
            *out++ = decode(XGetPixel(image, column, row));
    XDestroyImage(image);
    return width * height;
}

} // namespace

int g_x11_readdisplay(GRAPHICDEVICE *dev, X11_INFO *device, void *request)
{
    if (!request) return zl::error("g_x11_readdisplay: NULL data pointer");
    auto &info = *static_cast<READDISPLAY_INFO *>(request);
    info.marker = READDISPLAY_MAGIC;
    info.read = x11_readdisplay;
    info.device = dev;
    switch (info.command) {
    case READDISPLAY_QUERY:
    case READDISPLAY_PREVIEW_QUERY:
        info.pixel_type = 1;
        info.bytes_per_pixel = 4;
        info.switches = 0;
        measure_for_reading(device->display, device->window, info);
        return 1;
    case READDISPLAY_START:
        begin_reading(device->display, device->window, info);
        break;
    case READDISPLAY_END:
        end_reading(device->display, device->window, info);
        break;
    default:
        fprintf(stderr, "x11_dev_attribute: unknown command %d\n", info.command);
        return 0;
    }
    dev->clear();
    return 1;
}

/// Stores the connection to the X server, the screen's number, the window, and the window inside it
/// that receives the drawing: the same one here.
extern "C" void *graphicx11_get_window(Display **display, int *screen, Window *window,
                                       Window *drawing)
{
    ZL_RECEIVER(GRAPHICDEVICE);
    const auto &info = *static_cast<X11_INFO *>(self->dev_info);
    *display = info.display;
    *screen = info.entry->screen;
    *window = *drawing = info.window;
    return self.done();
}
ZL_METHOD(GraphicX11, "get-window", graphicx11_get_window, 0);
