// Dealing with an X server that refuses, keeps silent or goes away, without ending the client.
#pragma once

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <string>

namespace zl
{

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

// The names of a window in the resource database: the device "ZolpaOutput" has the resource name
// "zolpaOutput" and the class "ZolpaOutput". Devices with a name that is too long get another one.
struct ResourceName {
    ResourceName(const char *device, size_t max_length, const char *other);
    std::string name, isa;
};

// Tells the window manager the window's names and sizes.
void introduce_window(Display *display, Window window, const ResourceName &resource,
                      XSizeHints *size);

} // namespace zl
