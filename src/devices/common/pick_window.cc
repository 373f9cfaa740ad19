// Waiting for the user to point at something in the window of a graphic device.
#include "devices/common/pick_window.hh"

#include <X11/Xutil.h>
#include <poll.h>

#include "devices/common/x_display.hh"
#include "zolpa/devices/picking.h"
#include "zolpa/devices/vislist.h"

namespace
{

// X counts the middle button as the second.
int button_code(unsigned button, bool pressed)
{
    switch (button) {
    case Button1:
        return pressed ? G_PICK_LEFT : G_PICK_LEFT_UP;
    case Button2:
        return pressed ? G_PICK_MIDDLE : G_PICK_MIDDLE_UP;
    case Button3:
        return pressed ? G_PICK_RIGHT : G_PICK_RIGHT_UP;
    }
    return 0;
}

// 0 for a key without a character and for the wheel. Key and button events begin alike.
int pick_code(XEvent &event)
{
    if (event.type != KeyPress) return button_code(event.xbutton.button, event.type == ButtonPress);
    char character = 0;
    return XLookupString(&event.xkey, &character, 1, nullptr, nullptr) > 0
               ? static_cast<unsigned char>(character)
               : 0;
}

Bool may_end_pick(Display *, XEvent *event, XPointer window)
{
    int type = event->type;
    return event->xany.window == *reinterpret_cast<Window *>(window) &&
           (type == KeyPress || type == ButtonPress || type == ButtonRelease ||
            type == DestroyNotify);
}

// Waits for an event that is a pick, and stores its code. Answers false when there can be none,
// since the window was destroyed or the connection to the display broke.
bool wait_for_event(Display *display, Window window, XEvent &event, int &code)
{
    do {
        while (!XCheckIfEvent(display, &event, may_end_pick, reinterpret_cast<XPointer>(&window))) {
            if (zl::is_lost(display)) return false;
            const int queued = XQLength(display); // the pick may come meanwhile
            if (zl::serve_while_picking && zl::serve_while_picking()) continue;
            if (XQLength(display) != queued) continue;
            pollfd connection = {ConnectionNumber(display), POLLIN, 0};
            poll(&connection, 1, -1);
        }
        if (event.type == DestroyNotify) return false;
        code = pick_code(event);
    } while (!code);
    return true;
}

// Whatever else the user pressed meanwhile did nothing that he could see. He would not expect it to
// happen later.
void drop_input_elsewhere(Window window)
{
    auto is_elsewhere = [](Display *, XEvent *event, XPointer picked) -> Bool {
        const bool is_input = event->type == KeyPress || event->type == ButtonPress ||
                              event->type == ButtonRelease || event->type == MotionNotify;
        return is_input && event->xany.window != *reinterpret_cast<Window *>(picked);
    };
    XEvent event;
    for (const VisListEntry *entry = vislist_x11; entry; entry = entry->next)
        while (!zl::is_lost(entry->display) && XCheckIfEvent(entry->display, &event, is_elsewhere,
                                                             reinterpret_cast<XPointer>(&window))) {
        }
}

// Users end their picks with the right button.
int *give_up(double *x, double *y, int *code)
{
    static int right = G_PICK_RIGHT;
    *x = *y = 0;
    *code = right;
    return &right;
}

} // namespace

bool (*zl::serve_while_picking)();

int *zl::wait_for_pick(Display *display, Window window, double *x, double *y, int *code)
{
    static int inside_code;
    constexpr long picks = KeyPressMask | ButtonPressMask | ButtonReleaseMask;
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(display, window, &attributes)) return give_up(x, y, code);
    long own_mask = attributes.your_event_mask;
    XEvent event; // a click or key before the question is no answer
    while (XCheckWindowEvent(display, window, ButtonPressMask | KeyPressMask, &event)) continue;
    XSelectInput(display, window, own_mask | picks);
    if (!wait_for_event(display, window, event, *code)) return give_up(x, y, code);
    XSelectInput(display, window, own_mask);
    drop_input_elsewhere(window);

    // The user may have changed the window's size meanwhile.
    if (!XGetWindowAttributes(display, window, &attributes)) return give_up(x, y, code);
    int px = event.xbutton.x, py = event.xbutton.y;
    *x = 2.0 * px / attributes.width - 1;
    *y = 1 - 2.0 * py / attributes.height;
    bool inside = px >= 0 && px <= attributes.width && py >= 0 && py <= attributes.height;
    inside_code = inside ? *code : 0;
    return &inside_code;
}
