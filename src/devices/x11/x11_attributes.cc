// The attributes of the X11 device: colours, surface, depth cue, buffers and the place of the
// window.
#include <cstdio>
#include <cstdlib>

#include "devices/common/attribute_table.hh"
#include "devices/common/x_display.hh"
#include "devices/x11/x11.hh"
#include "kernel/system/error.hh"

using namespace zl;
using namespace zl::x11;

namespace
{

constexpr int logic_op_table[] = {
    GXclear, GXset, GXcopy, GXcopyInverted, GXnoop,       GXinvert,      GXand,       GXnand,
    GXor,    GXnor, GXxor,  GXequiv,        GXandReverse, GXandInverted, GXorReverse, GXorInverted};

// What this device has not always has the same value.
template <int value, bool may_be_set> bool fixed(X11_INFO &, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = value;
    return mode == G_MODE_GET || (may_be_set && mode == G_MODE_SET);
}

bool resolution(X11_INFO &info, int mode, void *data)
{
    auto *size = static_cast<int *>(data);
    if (mode == G_MODE_GET) {
        size[0] = info.width;
        size[1] = info.height;
    } else if (mode == G_MODE_SET && size[0] > 0 && size[1] > 0) {
        set_aspect_hint(info.display, info.window, size[0], size[1]);
        XResizeWindow(info.display, info.window, size[0], size[1]);
        XRaiseWindow(info.display, info.window);
        set_window_size(info, size[0], size[1]);
    }
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool aspect_ratio(X11_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<double>(data) = double(info.width) / info.height;
    return mode == G_MODE_GET;
}

bool background(X11_INFO &info, int mode, void *data)
{
    if (!plain<&X11_INFO::background_color>(info, mode, data)) return false;
    unsigned long pixel = pixel_of(info.background_color);
    XSetForeground(info.display, info.background_gc, pixel);
    XSetWindowBackground(info.display, info.window, pixel);
    return true;
}

bool line_width(X11_INFO &info, int mode, void *data)
{
    if (!plain<&X11_INFO::line_width>(info, mode, data)) return false;
    // The server draws lines without a width as fine as those of one pixel, and much faster.
    int width = abs(info.line_width);
    XSetLineAttributes(info.display, info.line_gc, width == 1 ? 0 : width,
                       info.line_width < 0 ? LineOnOffDash : LineSolid, CapRound, JoinRound);
    return true;
}

bool depthcue(X11_INFO &info, int mode, void *data)
{
    if (!plain<&X11_INFO::depthcue>(info, mode, data)) return false;
    keep_in_range("g_x11_attribute", info.depthcue);
    return true;
}

bool double_buffer(X11_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_END_FRAME) {
        finish_frame(info);
    } else if (mode == G_MODE_GET) {
        as<int>(data) = info.drawable != info.window;
    } else if (mode == G_MODE_SET) {
        info.wants_double_buffer = as<int>(data) != 0;
        if (info.wants_double_buffer && !info.back_buffer)
            zl::error("No Double-Buffer possible, no backbuffer !");
        choose_drawable(info);
    } else {
        return false;
    }
    return true;
}

bool light_model(X11_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_SET && as<int>(data) != 0 && as<int>(data) != 1) return true;
    return plain<&X11_INFO::light_model>(info, mode, data);
}

bool origin(X11_INFO &info, int mode, void *data)
{
    if (mode != G_MODE_GET && mode != G_MODE_SET) return false;
    auto &place = as<int[2]>(data);
    bool done = mode == G_MODE_GET ? zl::get_window_origin(info.display, info.window, place)
                                   : zl::set_window_origin(info.display, info.window, place);
    if (!done)
        printf("g_x11_attribute(%d,%d,%p) : Cannot get window geometry\n", mode, G_ORIGIN, data);
    return true;
}

bool point_size(X11_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<double>(data) = info.point_size;
    if (mode == G_MODE_SET) info.point_size = int(as<double>(data));
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

bool logic_op(X11_INFO &info, int mode, void *data)
{
    if (mode == G_MODE_GET) as<int>(data) = info.logic_op;
    if (mode != G_MODE_SET) return mode == G_MODE_GET;
    int code = as<int>(data);
    if (unsigned(code) > G_LOGIC_OR_INVERTED) {
        fprintf(stderr, "g_x11_attribute: unknown operation %d for G_LOGIC_OP\n", code);
        return true;
    }
    info.logic_op = code;
    for (GC gc : {info.text_gc, info.fill_gc, info.line_gc, info.point_gc})
        XSetFunction(info.display, gc, logic_op_table[code]);
    return true;
}

constexpr Attribute<X11_INFO> attributes[] = {
    {"", nullptr, -1},
    {"G_RASTER_ABILITY", only_asked, 1},
    {"G_COLOR_ABILITY", only_asked, 1},
    {"G_ZBUFF_ABILITY", only_asked, 0},
    {"G_RESOLUTION", resolution, -1},
    {"G_ASPECTRATIO", aspect_ratio, -1},
    {"G_BACKGROUND_COLOR", background, -1},
    {"G_LINE_COLOR", plain<&X11_INFO::line_color>, -1},
    {"G_LINE_WIDTH", line_width, -1},
    {"G_ANTIALIAS", fixed<0, false>, -1},
    {"G_DEPTHCUE", depthcue, -1},
    {"G_PATCH_SUPROP", plain<&X11_INFO::suprop>, -1},
    {"G_TEXT_COLOR", plain<&X11_INFO::text_color>, -1},
    {"", nullptr, -1},
    {"G_DOUBLEBUFFER", double_buffer, 1},
    {"G_LIGHT_MODEL", light_model, -1},
    {"G_LIGHT_NUMBER", only_asked, MAX_NUMBER_OF_LIGHTS},
    {"", nullptr, -1},
    {"G_EDGE_FLAG", fixed<1, true>, -1},
    {"G_ORIGIN", origin, -1},
    {"G_TEXTURE_ABILITY", only_asked, 0},
    {"G_STEREO_ABILITY", only_asked, 0},
    {"G_STEREO", nullptr, -1},
    {"G_STEREO_BUFFER", nullptr, -1},
    {"G_CLIPPLANE_ABILITY", only_asked, 0},
    {"G_CLIPPLANE", nullptr, -1},
    {"G_ZBUFFER", fixed<0, true>, -1},
    {"G_MAX_TEXTURE_SIZE", fixed<0, false>, -1},
    {"G_AUTO_STEREO", nullptr, -1},
    {"G_FONT", nullptr, -1},
    {"G_POINT_SIZE", point_size, -1},
    {"G_POINT_COLOR", plain<&X11_INFO::point_color>, -1},
    {"G_BLENDING", fixed<0, false>, -1},
    {"G_LOGIC_OP", logic_op, -1},
    {"G_LINE_STIPPLE", fixed<-1, true>, 1},
    {"G_READDISPLAY", only_asked, 0}, // answered by the reader
};

} // namespace

int g_x11_attribute(int mode, int type, void *data)
{
    if (!current_info_x11) return -1;
    X11_INFO &info = *current_info_x11;
    if (type < 0 || type >= int(std::size(attributes)) || !attributes[type].handle) {
        fprintf(stderr, "g_x11_attribute: unknown mode %d\n", mode);
        return -1;
    }
    const Attribute<X11_INFO> &attribute = attributes[type];
    if (mode == G_MODE_ASK && type == G_READDISPLAY)
        return g_x11_readdisplay(standard_graphic_device, &info, data);
    if (mode == G_MODE_ASK && attribute.answer >= 0) return attribute.answer;
    if (!data && (mode == G_MODE_GET || mode == G_MODE_SET)) {
        zl::error("g_x11_attribute: nil data pointer");
        return -1;
    }
    if (attribute.handle(info, mode, data)) return 1;
    fprintf(stderr, "g_x11_attribute: Unknown mode %d for type %s (%d)\n", mode, attribute.name,
            type);
    return -1;
}
