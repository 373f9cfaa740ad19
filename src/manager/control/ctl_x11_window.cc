// ControlX11: the control window on an X display, its settings and its measures.
#include <X11/cursorfont.h>

#include <cstdio>
#include <cstdlib>
#include <memory>

#include "devices/common/pick_window.hh"
#include "devices/common/x_display.hh"
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"

using namespace zl;
using namespace zl::ctl_x11;

ZL_CLASS(ControlX11, ControlDevice, CONTROLDEVICE);

CTL_INFO_X11 *current_ctl_info_x11;
int g_x11_ctl_x_min_size = 28;
int g_x11_ctl_y_min_size = 18;
int g_x11_ctl_y_std_size = 28;

namespace
{

constexpr int read_write = 2; // the device's mode
constexpr int border_width = 5;
constexpr int min_tiles_x = 12, min_tiles_y = 26; // of the window

// ---- colours

// The fixed colours, and what stands for them on displays that are black and white.
constexpr struct {
    const char *name;
    bool is_black;
} color_names[] = {{"black", true},   {"red", false},    {"green", false},    {"yellow", false},
                   {"blue", false},   {"magenta", true}, {"cyan", false},     {"white", false},
                   {"white", false},  {"gray40", true},  {"gray70", false},   {"gray20", true},
                   {"gray90", false}, {"gray10", true},  {"goldenrod", false}};

bool parse_color(const CTL_INFO_X11 &info, int index, XColor &color)
{
    auto [name, is_black] = color_names[index];
    Colormap colormap = info.entry->colormap;
    if (XParseColor(info.display, colormap, name, &color)) return true;
    const char *other = is_black ? "black" : "white";
    printf("g_control_initialize_color : %s not in data base, trying %s\n", name, other);
    if (XParseColor(info.display, colormap, other, &color)) return true;
    printf("g_control_initialize_color : %s not in data base, giving up!\n", name);
    return false;
}

// ---- settings

void read_tile_size(Display *display, const char *name)
{
    int &width = g_x11_ctl_x_min_size, &min_height = g_x11_ctl_y_min_size,
        &height = g_x11_ctl_y_std_size;
    const char *wish = XGetDefault(display, name, "tile");
    if (!wish) {
        printf("You may specify in resource database '%s.tile: <wxh-H>'\n", name);
        return;
    }
    sscanf(wish, "%dx%d-%d", &width, &min_height, &height);
    width = std::clamp(width, 5, 1000);
    min_height = std::clamp(min_height, 5, 1000);
    height = std::clamp(height, min_height, 1000);
}

// Where the user wants the window. Old settings count its size in tiles.
WindowPlace choose_place(const CTL_INFO_X11 &info, const char *name, XSizeHints &hints)
{
    hints.flags = PMinSize | PResizeInc | PBaseSize | PWinGravity;
    hints.min_width = min_tiles_x * g_x11_ctl_x_min_size;
    hints.min_height = min_tiles_y * g_x11_ctl_y_min_size;
    hints.width_inc = hints.height_inc = 1;
    std::string standard = format("=%dx%d-5+5", min_tiles_x * g_x11_ctl_x_min_size,
                                  min_tiles_y * g_x11_ctl_y_std_size);
    const char *wish = XGetDefault(info.display, name, "geometry");
    int number;
    if (!wish) {
        printf("You may specify in resource database '%s.geometry: <wxh+x+y>'\n", name);
    } else if (sscanf(wish, "%d", &number) == 1 && number < 100) {
        printf("Found old format geometry resource  '%s.geometry':\n\tswitching to tile mode.\n",
               name);
        hints.width_inc = g_x11_ctl_x_min_size;
        hints.height_inc = g_x11_ctl_y_std_size;
        standard = format("=%dx%d-5+5", min_tiles_x, min_tiles_y);
    }

    WindowPlace place;
    hints.win_gravity = measure_place(info.display, info.entry->screen, wish, standard.c_str(),
                                      border_width, hints, place);
    hints.x = place.x;
    hints.y = place.y;
    hints.width = place.width = std::clamp(place.width, 1, 10000);
    hints.height = place.height = std::clamp(place.height, 1, 10000);
    return place;
}

XFontStruct *load_font(Display *display, const char *resource)
{
    const char *name = XGetDefault(display, resource, "font");
    if (!name) {
        printf("You may specify font in resource database by '%s.font: <font>'\n", resource);
        name = "7x14";
    }
    XFontStruct *font = XLoadQueryFont(display, name);
    if (font) return font;
    fprintf(stderr, " cannot load font %s, trying fixed instead\n", name);
    return XLoadQueryFont(display, "fixed");
}

// ---- opening and closing

Window create_window(const CTL_INFO_X11 &info, const WindowPlace &place)
{
    const VisListEntry &entry = *info.entry;
    XSetWindowAttributes attributes = {};
    attributes.background_pixel = info.colors[BACKGROUND_COLOR];
    attributes.border_pixel = entry.white_pixel;
    attributes.bit_gravity = attributes.win_gravity = NorthWestGravity;
    attributes.colormap = entry.colormap;
    attributes.event_mask = KeyPressMask | ButtonPressMask | ButtonReleaseMask | ButtonMotionMask |
                            ExposureMask | StructureNotifyMask;
    XErrorTrap trap(info.display);
    Window window = XCreateWindow(
        info.display, RootWindow(info.display, entry.screen), place.x, place.y, place.width,
        place.height, border_width, entry.depth, InputOutput, entry.visual,
        CWBackPixel | CWBorderPixel | CWBitGravity | CWWinGravity | CWColormap | CWEventMask,
        &attributes);
    return trap.caught() ? None : window;
}

// The first exposure stays in the queue, so that it becomes the first event.
void show_window(const CTL_INFO_X11 &info)
{
    XEvent exposure;
    XMapWindow(info.display, info.window);
    if (await_window_event(info.display, info.window, ExposureMask, 5000, &exposure))
        XPutBackEvent(info.display, &exposure);
}

bool open_window(CTL_INFO_X11 &info, const char *device_name)
{
    info.entry = g_vislist_entry(getenv("ZolpaControlX11DISPLAY"));
    if (!info.entry) return error("controlx11_new_instance : cannot get visual list entry");
    info.display = info.entry->display;
    guard_display(info.display);

    ResourceName resource(device_name, 255, "ZolpaControl");
    const char *name = resource.name.c_str();
    read_tile_size(info.display, name);
    std::unique_ptr<XSizeHints, int (*)(void *)> hints(XAllocSizeHints(), XFree);
    if (!hints) return error(" cannot allocate structure for size hints");
    WindowPlace place = choose_place(info, name, *hints);
    if (!g_control_initialize_color()) return error("controlx11_new_instance : no colors");
    info.window = create_window(info, place);
    if (!info.window) return error("controlx11_new_instance : cannot create opaque window!");
    set_cursor(info, XC_hand2);
    introduce_window(info.display, info.window, resource, hints.get());

    info.font = load_font(info.display, name);
    if (!info.font) return error("controlx11_new_instance : cannot load font fixed");
    XGCValues values = {};
    values.foreground = info.foreground = info.entry->white_pixel;
    values.background = info.colors[BACKGROUND_COLOR];
    values.font = info.font->fid;
    values.graphics_exposures = False;
    info.gc = XCreateGC(info.display, info.window,
                        GCForeground | GCBackground | GCFont | GCGraphicsExposures, &values);
    if (!info.gc) return error("cannot create graphics context");
    info.insert_property = XInternAtom(info.display, "ZOLPA_INSERT_TEXT", False);
    show_window(info);
    g_x11_ctl_reinit();
    return !info.lost;
}

void close_window(const CTL_INFO_X11 &info)
{
    if (!info.display) return;
    if (info.font) XFreeFont(info.display, info.font);
    if (info.gc) XFreeGC(info.display, info.gc);
    for (auto [shape, cursor] : info.cursors) XFreeCursor(info.display, cursor);
    if (info.window && !info.lost) XDestroyWindow(info.display, info.window);
    XFlush(info.display);
}

void go_on_without_window(Display *display)
{
    for (INSTANCE *device = ControlX11->first_instance; device; device = device->next) {
        auto *info = static_cast<CTL_INFO_X11 *>(reinterpret_cast<CONTROLDEVICE *>(device)->info);
        if (info && info->display == display) info->lost = true;
    }
}

void fill_operations(CONTROLDEVICE *dev)
{
    dev->update = g_x11_ctl_update;
    dev->attribute = g_x11_ctl_attribute;
    dev->clear = g_x11_ctl_clear;
    dev->set_color = g_x11_ctl_set_color;
    dev->set_rgb_color = g_x11_ctl_set_rgb_color;
    dev->set_text_color = g_x11_ctl_set_text_color;
    dev->get_color = g_x11_ctl_get_color;
    dev->change_color = g_x11_ctl_change_color;
    dev->moveto = g_x11_ctl_moveto;
    dev->drawto = g_x11_ctl_drawto;
    dev->relative_drawto = g_x11_ctl_relative_drawto;
    dev->draw_string = g_x11_ctl_draw_string;
    dev->get_mouse = g_x11_ctl_get_mouse;
    dev->fix_mouse = g_x11_ctl_fix_mouse;
    dev->free_mouse = g_x11_ctl_free_mouse;
    dev->set_mouse = g_x11_ctl_set_mouse;
    dev->rectangle = g_x11_ctl_rectangle;
    dev->circle = g_x11_ctl_circle;
    dev->reinit = g_x11_ctl_reinit;
    dev->get_control_size = g_x11_ctl_get_control_size;
    dev->wait = g_x11_ctl_wait;
    dev->clear_event_queue = g_x11_ctl_clear_event_queue;
    dev->handle_events = g_x11_ctl_handle_events;
    dev->menu_button = g_x11_ctl_menu_button;
    dev->read_string = g_x11_ctl_read_string;
    dev->middle_button = g_x11_ctl_middle_button;
    dev->get_free_color_index = g_x11_ctl_get_free_color_index;
    dev->kind_of_clipping = g_x11_ctl_kind_of_clipping;
    dev->set_clip_rects = g_x11_ctl_set_clip_rects;
    dev->get_unit_per_pixel = g_x11_ctl_get_unit_per_pixel;
    dev->stringwidth = g_x11_ctl_stringwidth;
    dev->stringheight = g_x11_ctl_stringheight;
    dev->copy_string = g_x11_ctl_copy_string;
}

} // namespace

int g_control_initialize_color(void)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return 0;
    const VisListEntry &entry = *info->entry;
    for (int i = 0; i < int(std::size(color_names)); i++) {
        XColor color;
        if (!parse_color(*info, i, color)) return 0;
        if (entry.depth > 1 && XAllocColor(info->display, entry.colormap, &color))
            info->colors[i] = color.pixel;
        else
            info->colors[i] = color_names[i].is_black ? entry.black_pixel : entry.white_pixel;
    }
    info->color_count = first_free_color;
    return 1;
}

// For modules that open windows of their own.
unsigned long g_control_get_backgroundpixel(void)
{
    return current_ctl_info_x11 ? current_ctl_info_x11->colors[BACKGROUND_COLOR] : 0;
}

// Follows the size of the window. The height of tiles adapts, so that the standard panels fit.
void g_x11_ctl_reinit(void)
{
    CTL_INFO_X11 *info = window_info();
    XWindowAttributes window;
    if (!info || !XGetWindowAttributes(info->display, info->window, &window)) return;
    info->width = window.width;
    info->height = window.height;
    const int tile_x = g_x11_ctl_x_min_size, min_tile_y = g_x11_ctl_y_min_size;
    if (!info->scale_x || window.width >= min_tiles_x * tile_x) {
        info->scale_x = tile_x;
        info->units_x = double(window.width) / tile_x;
    }
    if (window.height >= min_tiles_y * g_x11_ctl_y_std_size)
        info->scale_y = g_x11_ctl_y_std_size;
    else if (window.height >= min_tiles_y * min_tile_y)
        info->scale_y = double(window.height) / min_tiles_y;
    else
        info->scale_y = min_tile_y;
    info->units_y = window.height / info->scale_y;
    g_x11_ctl_set_color(BACKGROUND_COLOR);
    info->text_color = TEXT_COLOR;
}

void g_unset_control_x11(CONTROLDEVICE *device)
{
    if (!device) {
        error("No ControlX11 device to unset standard device");
        return;
    }
    current_ctl_info_x11 = nullptr;
}

// ---- methods

/// Opens another control window, whose X resources begin with the name. Usually "get-stddev" of
/// ControlDevice does this.
extern "C" void *controlx11_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    CONTROLDEVICE *dev = send(self, "^new-instance", name);
    if (!dev) return self.fail("controlx11_new_instance :  Cannot create new CONTROLX11 instance");
    dev->mode = read_write;
    fill_operations(dev);
    when_display_is_lost(go_on_without_window);
    serve_while_picking = stay_drawn;

    // The window is measured with the device's own operations. Those of another device that is the
    // standard one go on working on its own window.
    CTL_INFO_X11 *previous = current_ctl_info_x11;
    auto *info = new CTL_INFO_X11();
    dev->info = current_ctl_info_x11 = info;
    bool is_open = open_window(*info, dev->name);
    if (previous || !is_open) current_ctl_info_x11 = previous;
    if (is_open) return self.done(dev);
    send(dev, "delete");
    return self.done(nullptr);
}
ZL_METHOD(ControlX11, "new-instance", controlx11_new_instance, 0);

extern "C" void *controlx11_free()
{
    Self<CONTROLDEVICE> self(on_instance);
    if (!self) return self.fail("No CONTROLX11 device to free");
    if (auto *info = static_cast<CTL_INFO_X11 *>(self->info)) {
        if (current_ctl_info_x11 == info) current_ctl_info_x11 = nullptr;
        close_window(*info);
        delete info;
        self->info = nullptr;
    }
    send(self, "^free");
    return self.done(nullptr);
}
ZL_METHOD(ControlX11, "free", controlx11_free, 0);

extern "C" void *controlx11_set_stddev()
{
    Self<CONTROLDEVICE> self(on_instance);
    if (!self) return self.fail("No CONTROLX11 device to make standard device");
    controldevice_define_stddev(self, g_unset_control_x11);
    current_ctl_info_x11 = static_cast<CTL_INFO_X11 *>(self->info);
    return self.done();
}
ZL_METHOD(ControlX11, "set-stddev", controlx11_set_stddev, 0);
