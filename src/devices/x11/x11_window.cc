// The window of the X11 device, its back buffer, and the frame from clearing to showing.
#include <X11/cursorfont.h>

#include <cstdio>
#include <cstdlib>

#include "devices/common/slots.hh"
#include "devices/common/x_display.hh"
#include "devices/depthsort/record.hh"
#include "devices/x11/x11.hh"
#include "kernel/system/error.hh"
#include "kernel/system/text.hh"

using namespace zl::x11;

namespace
{

constexpr int border_width = 5;
constexpr int min_side = 50;

Window create_window(const X11_INFO &info, const zl::WindowPlace &place, int gravity)
{
    const VisListEntry &entry = *info.entry;
    XSetWindowAttributes attributes = {};
    attributes.background_pixel = entry.black_pixel;
    attributes.border_pixel = entry.white_pixel;
    attributes.win_gravity = gravity;
    attributes.colormap = entry.colormap;
    attributes.cursor = XCreateFontCursor(info.display, XC_arrow);
    attributes.backing_store = WhenMapped; // what was covered comes back without a new frame
    attributes.event_mask = KeyPressMask | ButtonPressMask | ButtonReleaseMask | ButtonMotionMask |
                            ExposureMask | StructureNotifyMask;
    zl::XErrorTrap trap(info.display);
    Window window = XCreateWindow(info.display, RootWindow(info.display, entry.screen), place.x,
                                  place.y, place.width, place.height, border_width, entry.depth,
                                  InputOutput, entry.visual,
                                  CWBackPixel | CWBorderPixel | CWWinGravity | CWColormap |
                                      CWCursor | CWBackingStore | CWEventMask,
                                  &attributes);
    XFreeCursor(info.display, attributes.cursor);
    return trap.caught() ? None : window;
}

// A square of half the screen's width, unless the user wants another one.
bool create_window(X11_INFO &info, const char *device_name)
{
    int screen = info.entry->screen, side = DisplayWidth(info.display, screen) / 2;
    XSizeHints hints = {};
    hints.flags = PMinSize | PMaxSize | PResizeInc | PAspect | PBaseSize;
    hints.min_width = hints.min_height = min_side;
    hints.max_width = hints.max_height = zl::largest_side(info.display, screen);
    hints.width_inc = hints.height_inc = 1;
    hints.min_aspect = hints.max_aspect = {1, 1};
    zl::ResourceName resource(device_name, 39, "ZolpaOutput");
    zl::WindowPlace place;
    int gravity =
        zl::choose_place(info.display, screen, resource,
                         zl::format("%dx%d+5+5", side, side).c_str(), border_width, hints, place);
    info.window = create_window(info, place, gravity);
    if (!info.window) return zl::error("graphic_x11_new_instance : cannot create opaque window!");
    zl::introduce_window(info.display, info.window, resource, &hints);
    return true;
}

void create_pens(X11_INFO &info)
{
    const VisListEntry &entry = *info.entry;
    XGCValues values = {};
    values.foreground = entry.white_pixel;
    values.background = entry.black_pixel;
    values.graphics_exposures = False; // nobody would read the events
    for (GC *gc :
         {&info.text_gc, &info.fill_gc, &info.line_gc, &info.point_gc, &info.background_gc})
        *gc = XCreateGC(info.display, info.window,
                        GCForeground | GCBackground | GCGraphicsExposures, &values);
    XSetForeground(info.display, info.background_gc, entry.black_pixel);
    // Where there are few colours patches are dithered. Elsewhere the stipple would only cost time.
    if (entry.visual_class == StaticGray || entry.cube_size)
        XSetFillStyle(info.display, info.fill_gc, FillOpaqueStippled);
}

} // namespace

bool zl::x11::open_window(X11_INFO &info, const char *name)
{
    info.entry = g_vislist_entry(getenv(g_output_envar));
    if (!info.entry) return zl::error("cannot get visual list entry");
    info.display = info.entry->display;
    zl::guard_display(info.display);
    int visual_class = info.entry->visual_class;
    if ((visual_class == PseudoColor || visual_class == GrayScale) && !info.entry->cube_size &&
        !g_create_col_cube(info.entry))
        return zl::error("cannot create color cube");
    if (!create_window(info, name)) return false;
    create_pens(info);
    info.wants_double_buffer = true;
    XMapWindow(info.display, info.window);
    zl::await_window_event(info.display, info.window, ExposureMask);
    int width, height;
    if (!zl::get_size(info.display, info.window, width, height)) return false;
    set_window_size(info, width, height);
    return true;
}

void zl::x11::close_window(X11_INFO &info)
{
    if (!info.display) return;
    for (GC gc : {info.text_gc, info.fill_gc, info.line_gc, info.point_gc, info.background_gc})
        if (gc) XFreeGC(info.display, gc);
    if (info.back_buffer) XFreePixmap(info.display, info.back_buffer);
    if (info.window && !info.lost) XDestroyWindow(info.display, info.window);
    XFlush(info.display);
}

// ---- the back buffer

void zl::x11::choose_drawable(X11_INFO &info)
{
    info.drawable = info.wants_double_buffer && info.back_buffer ? info.back_buffer : info.window;
}

void g_x11_resize_back_buffer(int width, int height)
{
    X11_INFO &info = *current_info_x11;
    if (info.back_buffer) XFreePixmap(info.display, info.back_buffer);
    zl::XErrorTrap trap(info.display);
    info.back_buffer = XCreatePixmap(info.display, info.window, width, height, info.entry->depth);
    if (trap.caught()) {
        fprintf(stderr, "Double-Buffer not possible in this size !\n");
        info.back_buffer = None;
    }
    choose_drawable(info);
}

void zl::x11::set_window_size(X11_INFO &info, int width, int height)
{
    if (info.width == width && info.height == height) return;
    info.width = width;
    info.height = height;
    g_x11_resize_back_buffer(width, height);
    XFillRectangle(info.display, info.drawable, info.background_gc, 0, 0, width, height);
}

// ---- frames

int g_x11_update(void)
{
    if (current_info_x11) zl::depth::show_record(current_info_x11->draws_piece);
    return 0;
}

int g_x11_clear(void)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    zl::depth::drop_unfinished_frame();
    zl::answer_closing(info.display, info.window);
    // The new frame follows these events.
    XEvent event;
    while (XCheckWindowEvent(info.display, info.window, ExposureMask | StructureNotifyMask, &event))
        continue;
    int width, height;
    if (!zl::get_size(info.display, info.window, width, height)) {
        zl::silence<X11_INFO>(standard_graphic_device);
        return 0;
    }
    set_window_size(info, width, height);
    if (info.drawable == info.window)
        XClearWindow(info.display, info.window);
    else
        XFillRectangle(info.display, info.drawable, info.background_gc, 0, 0, info.width,
                       info.height);
    return 0;
}

void zl::x11::finish_frame(X11_INFO &info)
{
    g_x11_update();
    if (info.drawable != info.window)
        XCopyArea(info.display, info.drawable, info.window, info.background_gc, 0, 0, info.width,
                  info.height, 0, 0);
    XFlush(info.display);
    zl::answer_closing(info.display, info.window);
    GRAPHICDEVICE *dev = standard_graphic_device;
    if (dev && dev->frame_hook) dev->frame_hook();
}

// ---- full screen

namespace
{

void fill_screen(X11_INFO &info)
{
    zl::WindowPlace place;
    if (!zl::get_place(info.display, info.window, place)) {
        printf("g_x11_set_full_screen : Cannot get window geometry\n");
        return;
    }
    info.before_full_screen = place;
    zl::set_aspect_hint(info.display, info.window, 1, 1);
    zl::cover_screen(info.display, info.window);
}

void leave_full_screen(X11_INFO &info)
{
    auto &old = info.before_full_screen;
    zl::set_aspect_hint(info.display, info.window, old.width, old.height);
    zl::put_window(info.display, info.window, old);
    old = {};
}

} // namespace

int g_x11_set_full_screen(int on)
{
    if (!current_info_x11) return 0;
    X11_INFO &info = *current_info_x11;
    bool is_on = info.before_full_screen.width != 0;
    if (on == 1 && is_on) return zl::error("g_x11_set_full_screen(ON): is already ON !");
    if (on != 1 && !is_on) return zl::error("g_x11_set_full_screen(OFF): is already OFF");
    (on == 1 ? fill_screen : leave_full_screen)(info);
    return g_x11_clear();
}
