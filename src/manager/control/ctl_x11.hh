// The control window on an X display. Its operations take no device: they work on the record of the
// device that is the standard one.
//
// ctl_x11_window.cc opens the window and keeps its measures, ctl_x11_drawing.cc draws,
// ctl_x11_events.cc makes events of what the user does, ctl_x11_text.cc reads a line of text and
// deals with the selection.
#pragma once

#include <X11/Xlib.h>

#include <algorithm>
#include <chrono>
#include <map>
#include <string>

#include "manager/control/pixel_grid.hh"
#include "zolpa/devices/vislist.h"
#include "zolpa/manager/ctldev.h"

constexpr int first_free_color = 16, max_colors = 30;

struct CTL_INFO_X11 {
    int width, height; // of the window, in pixels
    double units_x, units_y;
    double scale_x, scale_y; // pixels for a unit

    VisListEntry *entry;
    Display *display; // the entry's
    bool lost;        // its connection broke
    Window window;
    GC gc;
    XFontStruct *font;
    std::map<unsigned, Cursor> cursors; // by their shapes, made when they are first shown

    unsigned long colors[max_colors]; // pixel values
    bool private_cells[max_colors];   // colours that the server lets us change in place
    int color_count;
    int color;
    int text_color;
    unsigned long foreground; // what the graphics context draws with

    double pen_x, pen_y;
    bool pointer_fixed;
    GRECT fence; // of the fixed pointer

    double last_x, last_y;                           // of the last button or motion event
    int held;                                        // mouse buttons
    std::chrono::steady_clock::time_point next_tick; // of these
    Time last_time;                                  // of the last key, button or motion event

    Atom insert_property; // where pasted text arrives
    std::string paste_text;
    size_t paste_position; // of the next character to be typed
    double paste_x, paste_y;
    std::string copy_text;
};

extern "C" {

ZL_VARIABLE(CTL_INFO_X11 *, current_ctl_info_x11);

// The size of a tile, which is a control unit, in pixels. High windows have standard tiles, lower
// ones have tiles down to the smallest height.
ZL_VARIABLE(int, g_x11_ctl_x_min_size);
ZL_VARIABLE(int, g_x11_ctl_y_min_size);
ZL_VARIABLE(int, g_x11_ctl_y_std_size);

// ctl_x11_window.cc
void g_unset_control_x11(CONTROLDEVICE *device);
int g_control_initialize_color(void);
unsigned long g_control_get_backgroundpixel(void);
void g_x11_ctl_reinit(void);

// ctl_x11_drawing.cc
void g_x11_ctl_update(void);
int g_x11_ctl_attribute(int mode, int type, int *value);
void g_x11_ctl_clear(void);
void g_x11_ctl_set_color(int index);
void g_x11_ctl_set_rgb_color(VEC3 *rgb);
void g_x11_ctl_set_text_color(int index);
int g_x11_ctl_get_color(int *index);
void g_x11_ctl_change_color(int index, VEC3 *rgb);
int g_x11_ctl_get_free_color_index(void);
void g_x11_ctl_moveto(double x, double y);
void g_x11_ctl_drawto(double x, double y);
void g_x11_ctl_relative_drawto(double dx, double dy);
void g_x11_ctl_draw_string(double x, double y, const char *text);
void g_x11_ctl_rectangle(double x0, double y0, double x1, double y1);
void g_x11_ctl_circle(double x, double y, double radius);
int *g_x11_ctl_kind_of_clipping(void);
void g_x11_ctl_set_clip_rects(GRECT_LIST *list);
void g_x11_ctl_get_control_size(double *width, double *height);
double g_x11_ctl_get_unit_per_pixel(void);
double g_x11_ctl_stringwidth(const char *text);
double g_x11_ctl_stringheight(const char *text);

// ctl_x11_pointer.cc
void g_x11_ctl_get_mouse(double *x, double *y);
void g_x11_ctl_fix_mouse(double x, double xmin, double xmax, double y, double ymax, double ymin);
void g_x11_ctl_free_mouse(void);
void g_x11_ctl_set_mouse(double x, double y);
int g_x11_ctl_menu_button(void);
int g_x11_ctl_middle_button(void);

// ctl_x11_events.cc
int g_x11_ctl_handle_events(CTL_EVENT *event, int wait);
void g_x11_ctl_clear_event_queue(void);
void g_x11_ctl_wait(double time);

// ctl_x11_text.cc
int g_x11_ctl_read_string(double x, double y, char *buffer, double width);
void g_x11_ctl_copy_string(const char *text);

} // extern "C"

namespace zl::ctl_x11
{

// The current record, or NULL when there is no window to draw in: none is open, or the connection
// to its display is lost.
inline CTL_INFO_X11 *window_info()
{
    CTL_INFO_X11 *info = current_ctl_info_x11;
    return info && !info->lost ? info : nullptr;
}

// X stores positions in 16 bits. What lies farther out is outside every window.
inline int to_pixel(double units, double scale)
{
    constexpr double far = 16000;
    return int(nearest_pixel(std::clamp(units * scale, -far, far)));
}

void set_cursor(CTL_INFO_X11 &info, unsigned shape); // one of X11/cursorfont.h

// The mouse buttons and modifier keys that are held now, as in an event's state.
int held_now(const CTL_INFO_X11 &info);

// ctl_x11_text.cc: the selection, which users copy and paste.
void request_paste(CTL_INFO_X11 &info, const XKeyEvent &key);
void receive_paste(CTL_INFO_X11 &info, const XSelectionEvent &answer);
bool next_pasted_character(CTL_INFO_X11 &info, CTL_EVENT *event);
void offer_copy(const CTL_INFO_X11 &info, const XSelectionRequestEvent &request);

// ctl_x11_events.cc: draws the window where it was uncovered, while nobody takes its events.
// Answers false when there is nothing to draw.
bool stay_drawn();

// Waits until an X server sends something, but not beyond the given time, and
// not at all once the window's own server is lost.
using Clock = std::chrono::steady_clock;
void await_input(const CTL_INFO_X11 &info, Clock::time_point latest = Clock::time_point::max());

} // namespace zl::ctl_x11
