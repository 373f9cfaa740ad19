// Dealing with an X server that refuses, keeps silent or goes away.
#include "devices/common/x_display.hh"

#include <poll.h>

#include <algorithm>
#include <cctype>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <vector>

#include "zolpa/devices/vislist.h"
#include "zolpa/kernel/memory.h"

namespace
{

std::vector<Display *> guarded;
std::vector<Display *> lost;
std::vector<void (*)(Display *)> reactions;
XErrorHandler outer_handler; // of displays that are not ours
int errors_caught;

int report_error(Display *display, XErrorEvent *error)
{
    if (std::find(guarded.begin(), guarded.end(), display) == guarded.end())
        return outer_handler ? outer_handler(display, error) : 0;
    char text[128];
    XGetErrorText(display, error->error_code, text, sizeof text);
    fprintf(stderr, "X server: %s (request %d.%d, resource 0x%lx)\n", text, error->request_code,
            error->minor_code, error->resourceid);
    return 0;
}

int count_error(Display *, XErrorEvent *)
{
    errors_caught++;
    return 0;
}

int report_loss(Display *display)
{
    fprintf(stderr, "The connection to the X display \"%s\" is lost. Nothing is drawn there.\n",
            DisplayString(display));
    return 0;
}

// The next window on this display gets a new connection.
void go_on_without(Display *display, void *)
{
    lost.push_back(display);
    for (VisListEntry *entry = vislist_x11; entry; entry = entry->next)
        if (entry->display == display) entry->name = g_strchange(entry->name, "lost");
    for (auto react : reactions) react(display);
}

} // namespace

void zl::guard_display(Display *display)
{
    if (std::find(guarded.begin(), guarded.end(), display) != guarded.end()) return;
    if (guarded.empty()) {
        outer_handler = XSetErrorHandler(report_error);
        XSetIOErrorHandler(report_loss);
    }
    guarded.push_back(display);
    XSetIOErrorExitHandler(display, go_on_without, nullptr);
}

void zl::when_display_is_lost(void (*react)(Display *))
{
    if (std::find(reactions.begin(), reactions.end(), react) == reactions.end())
        reactions.push_back(react);
}

bool zl::is_lost(Display *display)
{
    return std::find(lost.begin(), lost.end(), display) != lost.end();
}

zl::XErrorTrap::XErrorTrap(Display *display) : display(display)
{
    XSync(display, False);
    errors_caught = 0;
    previous = XSetErrorHandler(count_error);
}

zl::XErrorTrap::~XErrorTrap()
{
    XSync(display, False);
    XSetErrorHandler(previous);
}

bool zl::XErrorTrap::caught()
{
    XSync(display, False);
    return errors_caught > 0;
}

bool zl::await_window_event(Display *display, Window window, long mask, int milliseconds,
                            XEvent *event)
{
    using namespace std::chrono;
    auto deadline = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    XEvent ignored;
    if (!event) event = &ignored;
    for (;;) {
        if (XCheckWindowEvent(display, window, mask, event)) return true;
        auto left = duration_cast<std::chrono::milliseconds>(deadline - steady_clock::now());
        if (left.count() <= 0) return false;
        pollfd connection = {ConnectionNumber(display), POLLIN, 0};
        // The process's timer interrupts this, and a broken connection is readable at once.
        if (poll(&connection, 1, int(left.count())) > 0 &&
            connection.revents & (POLLERR | POLLHUP | POLLNVAL)) {
            XSync(display, False);
            return false;
        }
    }
}

// ---- places of windows

Window zl::frame_of(Display *display, Window window)
{
    Window root, above = None, *children;
    unsigned count;
    while (XQueryTree(display, window, &root, &above, &children, &count)) {
        if (children) XFree(children);
        if (above == root || !above) break;
        window = above;
    }
    return window;
}

bool zl::get_size(Display *display, Window window, int &width, int &height)
{
    Window root;
    int x, y;
    unsigned inside[2], border, depth;
    if (XGetGeometry(display, window, &root, &x, &y, &inside[0], &inside[1], &border, &depth)) {
        width = int(inside[0]);
        height = int(inside[1]);
        return true;
    }
    if (!is_lost(display)) fprintf(stderr, "The graphic window is lost. Nothing is drawn there.\n");
    return false;
}

bool zl::get_place(Display *display, Window window, WindowPlace &place)
{
    XWindowAttributes inside, frame;
    if (!XGetWindowAttributes(display, window, &inside) ||
        !XGetWindowAttributes(display, frame_of(display, window), &frame))
        return false;
    place = {frame.x, frame.y, inside.width, inside.height};
    return true;
}

zl::WindowPlace zl::put_window(Display *display, Window window, const WindowPlace &place)
{
    XEvent event;
    while (XCheckWindowEvent(display, window, StructureNotifyMask, &event)) continue;
    XMoveResizeWindow(display, window, place.x, place.y, place.width, place.height);
    XRaiseWindow(display, window);
    // Without a window manager all is done at once. A manager may take several steps.
    WindowPlace now = place;
    int patience = 1000;
    while (get_place(display, window, now) && now != place &&
           await_window_event(display, window, StructureNotifyMask, patience))
        patience = 200;
    return now;
}

// The drawing area's upper left corner on the screen, and how far it lies inside the frame's.
static bool find_corner(Display *display, Window window, const XWindowAttributes &inside,
                        int corner[2], int depth[2])
{
    XWindowAttributes frame;
    Window child;
    if (!XGetWindowAttributes(display, zl::frame_of(display, window), &frame)) return false;
    XTranslateCoordinates(display, window, inside.root, 0, 0, &corner[0], &corner[1], &child);
    depth[0] = corner[0] - frame.x;
    depth[1] = corner[1] - frame.y;
    return true;
}

bool zl::get_window_origin(Display *display, Window window, int origin[2])
{
    XWindowAttributes inside;
    int corner[2], depth[2];
    if (!XGetWindowAttributes(display, window, &inside) ||
        !find_corner(display, window, inside, corner, depth))
        return false;
    origin[0] = corner[0];
    origin[1] = HeightOfScreen(inside.screen) - inside.height - corner[1];
    return true;
}

bool zl::set_window_origin(Display *display, Window window, const int origin[2])
{
    XWindowAttributes inside;
    int corner[2], depth[2];
    if (!XGetWindowAttributes(display, window, &inside) ||
        !find_corner(display, window, inside, corner, depth))
        return false;
    int top = HeightOfScreen(inside.screen) - inside.height - origin[1];
    XMoveWindow(display, window, origin[0] - depth[0], top - depth[1]);
    return true;
}

zl::WindowPlace zl::cover_screen(Display *display, Window window)
{
    XWindowAttributes inside;
    int corner[2], depth[2] = {0, 0};
    if (!XGetWindowAttributes(display, window, &inside) ||
        !find_corner(display, window, inside, corner, depth))
        return {};
    int width = WidthOfScreen(inside.screen), height = HeightOfScreen(inside.screen);
    int side = std::max(width, height);
    return put_window(display, window,
                      {(width - side) / 2 - depth[0], (height - side) / 2 - depth[1], side, side});
}

int zl::largest_side(Display *display, int screen)
{
    return std::max(DisplayWidth(display, screen), DisplayHeight(display, screen));
}

void zl::set_aspect_hint(Display *display, Window window, int width, int height)
{
    XSizeHints hints = {};
    hints.flags = PAspect;
    hints.min_aspect = hints.max_aspect = {width, height};
    XSetWMNormalHints(display, window, &hints);
}

void zl::answer_closing(Display *display, Window window)
{
    XEvent event;
    bool close = false;
    while (XCheckTypedWindowEvent(display, window, ClientMessage, &event)) close = true;
    XWindowAttributes inside;
    if (close && XGetWindowAttributes(display, window, &inside))
        XIconifyWindow(display, window, XScreenNumberOfScreen(inside.screen));
}

// ---- what the window manager is told

zl::ResourceName::ResourceName(const char *device, size_t max_length, const char *other)
    : name(*device && strlen(device) <= max_length ? device : other), isa(name)
{
    name[0] = char(tolower((unsigned char)name[0]));
    isa[0] = char(toupper((unsigned char)isa[0]));
}

int zl::choose_place(Display *display, int screen, const ResourceName &resource,
                     const char *standard, int border_width, XSizeHints &hints, WindowPlace &place)
{
    const char *name = resource.name.c_str(), *wish = XGetDefault(display, name, "geometry");
    if (!wish) printf("You may specify in resource database\n '%s.geometry: <wxh+x+y>'\n", name);
    return measure_place(display, screen, wish, standard, border_width, hints, place);
}

int zl::measure_place(Display *display, int screen, const char *wish, const char *standard,
                      int border_width, XSizeHints &hints, WindowPlace &place)
{
    int gravity;
    int given = XWMGeometry(display, screen, wish, standard, border_width, &hints, &place.x,
                            &place.y, &place.width, &place.height, &gravity);
    // Without a word the window manager would put one window over the other.
    hints.flags |= given & (XValue | YValue) ? USPosition : PPosition;
    if (given & (WidthValue | HeightValue)) hints.flags |= USSize;
    return gravity;
}

void zl::introduce_window(Display *display, Window window, const ResourceName &resource,
                          XSizeHints *size)
{
    XWMHints hints = {};
    hints.flags = InputHint | StateHint;
    hints.input = True;
    hints.initial_state = NormalState;
    XClassHint isa = {const_cast<char *>(resource.name.c_str()),
                      const_cast<char *>(resource.isa.c_str())};
    Xutf8SetWMProperties(display, window, resource.name.c_str(), resource.isa.c_str(), nullptr, 0,
                         size, &hints, &isa);
    // Without this the window manager closes the window by ending the client's connection.
    Atom closing = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, window, &closing, 1);
}
