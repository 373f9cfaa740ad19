// Dealing with an X server that refuses, keeps silent or goes away, without ending the client.
#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <string>

namespace zl
{

// By the class numbers of X.
constexpr const char *visual_class_names[] = {"StaticGray",  "GrayScale", "StaticColor",
                                              "PseudoColor", "TrueColor", "DirectColor"};

// From now on errors on this display are reported and the client goes on, also when the connection
// breaks. Xlib would end the process.
void guard_display(Display *display);

// Called with every guarded display whose connection broke.
void when_display_is_lost(void (*react)(Display *));
bool is_lost(Display *display);

// Catches the errors of the requests made while it lives.
class XErrorTrap
{
public:
    explicit XErrorTrap(Display *display);
    ~XErrorTrap();
    XErrorTrap(const XErrorTrap &) = delete;
    XErrorTrap &operator=(const XErrorTrap &) = delete;
    // Waits until the server has answered everything.
    bool caught();

private:
    Display *display;
    XErrorHandler previous;
};

// Takes one event of the window off the queue. Gives up after some time, since window managers need
// not do what they are asked for. Answers whether the event came.
bool await_window_event(Display *display, Window window, long mask, int milliseconds = 1000,
                        XEvent *event = nullptr);

// A place on the screen: the upper left corner of a window with its border, or of what the window
// manager has put around it, and the size inside.
struct WindowPlace {
    int x, y, width, height;
    bool operator==(const WindowPlace &) const = default;
};

// The size of a graphic window. When another client has destroyed it, or the connection is lost,
// the user is told and the answer is false.
bool get_size(Display *display, Window window, int &width, int &height);

// Answers false when the window is gone.
bool get_place(Display *display, Window window, WindowPlace &place);
// Moves, resizes and raises a window, and waits for it. Answers where it is then, since window
// managers need not comply.
WindowPlace put_window(Display *display, Window window, const WindowPlace &place);

// Puts a square over the whole screen, which overhangs at the shorter sides. The window's border
// and title lie outside.
WindowPlace cover_screen(Display *display, Window window);

// The lower left corner of the drawing area, counted from that of the screen. Answers false when
// the window is gone.
bool get_window_origin(Display *display, Window window, int origin[2]);
bool set_window_origin(Display *display, Window window, const int origin[2]);

// What the window manager has put around a window; without one the window itself.
Window frame_of(Display *display, Window window);

// The longer side of a screen.
int largest_side(Display *display, int screen);

// The window keeps this proportion when the user changes its size.
void set_aspect_hint(Display *display, Window window, int width, int height);

// The window manager asks to close a window of a client that goes on drawing: it becomes an icon.
void answer_closing(Display *display, Window window);

// The names of a window in the resource database: the device "ZolpaOutput" has the resource name
// "zolpaOutput" and the class "ZolpaOutput". Devices with a name that is too long get another one.
struct ResourceName {
    ResourceName(const char *device, size_t max_length, const char *other);
    std::string name, isa;
};

// Where the user wants a window: from the resource "geometry", with a standard one for what it
// leaves open. Notes in the hints what the user chose. The result is the gravity.
int choose_place(Display *display, int screen, const ResourceName &resource, const char *standard,
                 int border_width, XSizeHints &hints, WindowPlace &place);

// The same for a wish that the caller has read, or NULL.
int measure_place(Display *display, int screen, const char *wish, const char *standard,
                  int border_width, XSizeHints &hints, WindowPlace &place);

// Tells the window manager the window's names and sizes.
void introduce_window(Display *display, Window window, const ResourceName &resource,
                      XSizeHints *size);

} // namespace zl
