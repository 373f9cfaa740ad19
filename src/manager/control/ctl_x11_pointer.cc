// The pointer in the control window: where it is, where it may go, and what it looks like.
#include <X11/cursorfont.h>

#include "manager/control/ctl_x11.hh"

using namespace zl::ctl_x11;

namespace
{

struct Pointer {
    int x, y;
    unsigned state;
};

// Answers false when the pointer is on another screen.
bool find_pointer(const CTL_INFO_X11 &info, Pointer &pointer)
{
    Window root, child;
    int root_x, root_y;
    return XQueryPointer(info.display, info.window, &root, &child, &root_x, &root_y, &pointer.x,
                         &pointer.y, &pointer.state);
}

void move_pointer(const CTL_INFO_X11 &info, double x, double y)
{
    XWarpPointer(info.display, None, info.window, 0, 0, 0, 0, int(x * info.scale_x),
                 int(y * info.scale_y));
}

} // namespace

// Making a cursor takes longer than all else that happens in a click: Xlib looks for a theme.
void zl::ctl_x11::set_cursor(CTL_INFO_X11 &info, unsigned shape)
{
    auto [cursor, is_new] = info.cursors.try_emplace(shape);
    if (is_new) cursor->second = XCreateFontCursor(info.display, shape);
    XDefineCursor(info.display, info.window, cursor->second);
}

int zl::ctl_x11::held_now(const CTL_INFO_X11 &info)
{
    Pointer pointer = {};
    find_pointer(info, pointer);
    return int(pointer.state);
}

void g_x11_ctl_get_mouse(double *x, double *y)
{
    CTL_INFO_X11 *info = window_info();
    *x = *y = 0;
    if (!info) return;
    Pointer pointer;
    if (find_pointer(*info, pointer)) {
        *x = pointer.x / info->scale_x;
        *y = pointer.y / info->scale_y;
    } else {
        *x = info->last_x;
        *y = info->last_y;
    }
    if (!info->pointer_fixed) return;
    *x = std::max(std::min(*x, info->fence.x1), info->fence.x0);
    *y = std::max(std::min(*y, info->fence.y1), info->fence.y0);
}

void g_x11_ctl_fix_mouse(double x, double xmin, double xmax, double y, double ymax, double ymin)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    set_cursor(*info, XC_bottom_side);
    info->pointer_fixed = true;
    info->fence = {xmin, ymin, xmax, ymax};
    move_pointer(*info, x, y);
}

void g_x11_ctl_free_mouse(void)
{
    if (CTL_INFO_X11 *info = window_info()) info->pointer_fixed = false;
}

// Clicks that were meant for the old position are dropped.
void g_x11_ctl_set_mouse(double x, double y)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    move_pointer(*info, x, y);
    XEvent event;
    while (XCheckMaskEvent(info->display, KeyReleaseMask | ButtonPressMask, &event)) {
    }
}

int g_x11_ctl_menu_button(void)
{
    CTL_INFO_X11 *info = window_info();
    return info ? held_now(*info) & EV_BUTTON1 : 0;
}

int g_x11_ctl_middle_button(void)
{
    CTL_INFO_X11 *info = window_info();
    return info ? held_now(*info) & EV_BUTTON2 : 0;
}
