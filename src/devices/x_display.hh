// Dealing with an X server that refuses, keeps silent or goes away, without ending the client.
#pragma once

#include <X11/Xlib.h>

namespace zl
{

// From now on errors on this display are reported and the client goes on, also when the connection
// breaks. Xlib would end the process.
void guard_display(Display *display);

// Called with every guarded display whose connection broke.
void when_display_is_lost(void (*react)(Display *));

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
bool await_window_event(Display *display, Window window, long mask, int milliseconds = 1000);

} // namespace zl
