// Waiting for the user to point at something in the window of a graphic device.
#include "devices/pick_window.hh"

#include <X11/Xutil.h>

#include "zolpa/picking.h"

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

} // namespace

int *zl::wait_for_pick(Display *display, Window window, double *x, double *y, int *code)
{
    static int inside_code;
    constexpr long picks = KeyPressMask | ButtonPressMask | ButtonReleaseMask;
    XWindowAttributes attributes;
    XGetWindowAttributes(display, window, &attributes);
    long own_mask = attributes.your_event_mask;
    XSelectInput(display, window, own_mask | picks);
    XEvent event;
    do XWindowEvent(display, window, picks, &event);
    while (!(*code = pick_code(event)));
    XSelectInput(display, window, own_mask);

    XGetWindowAttributes(display, window, &attributes); // the user may have changed its size
    int px = event.xbutton.x, py = event.xbutton.y;
    *x = 2.0 * px / attributes.width - 1;
    *y = 1 - 2.0 * py / attributes.height;
    bool inside = px >= 0 && px <= attributes.width && py >= 0 && py <= attributes.height;
    inside_code = inside ? *code : 0;
    return &inside_code;
}
