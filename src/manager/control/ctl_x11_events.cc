// The event pump of the control window: what the user does there, and what has to be drawn again
// there or in the graphic window.
#include <X11/Xutil.h>
#include <X11/cursorfont.h>
#include <X11/keysym.h>
#include <poll.h>

#include <cctype>
#include <cstdio>
#include <vector>

#include "devices/common/x_display.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/standard.hh"

using namespace zl::ctl_x11;

namespace
{

constexpr std::chrono::microseconds tick(33333); // between the events of a held button

// ---- taking events off the queue

struct Wanted {
    Window window; // the control window
    bool rest;     // what only matters to who waits
};

Bool is_wanted(Display *, XEvent *event, XPointer argument)
{
    auto *wanted = reinterpret_cast<const Wanted *>(argument);
    if (event->xany.window == wanted->window) return True;
    switch (event->type) {
    case Expose:
    case ConfigureNotify:
    case MappingNotify:
    case KeyPress:
    case ButtonPress:
    case ButtonRelease:
    case MotionNotify:
        return True;
    }
    return wanted->rest;
}

bool take_event(const CTL_INFO_X11 &info, bool wait, XEvent &event)
{
    Wanted wanted = {info.window, wait && !info.held};
    return XCheckIfEvent(info.display, &event, is_wanted, reinterpret_cast<XPointer>(&wanted));
}

bool is_change(const XEvent &event)
{
    return event.type == Expose || event.type == ConfigureNotify;
}

// ---- windows

Bool is_own_change(Display *, XEvent *event, XPointer window)
{
    return event->xany.window == *reinterpret_cast<Window *>(window) && is_change(*event);
}

Bool is_other_change(Display *, XEvent *event, XPointer window)
{
    return event->xany.window != *reinterpret_cast<Window *>(window) && is_change(*event);
}

GRECT_LIST *add_exposure(const CTL_INFO_X11 &info, GRECT_LIST *rects, const XExposeEvent &area)
{
    constexpr int many = 32;
    int count = 0;
    for (GRECT_LIST *node = rects; node; node = node->next) count++;
    if (count > many) // the whole window is cheaper
        return grect_list_append(
            grect_list_free(rects),
            grect_alloc(0, 0, info.width / info.scale_x, info.height / info.scale_y));
    return grect_list_append(rects, grect_alloc(area.x / info.scale_x, area.y / info.scale_y,
                                                (area.x + area.width) / info.scale_x,
                                                (area.y + area.height) / info.scale_y));
}

void resize(const CTL_INFO_X11 &info, const XConfigureEvent &place, CTL_EVENT *event)
{
    g_x11_ctl_reinit();
    event->type = EV_RESIZE;
    event->x = place.x / info.scale_x;
    event->y = place.y / info.scale_y;
    event->dx = place.width / info.scale_x;
    event->dy = place.height / info.scale_y;
}

// All changes of the control window together make one event. A new size needs everything drawn
// again, whatever else was exposed.
bool collect_changes(CTL_INFO_X11 &info, CTL_EVENT *event)
{
    XEvent change;
    while (XCheckIfEvent(info.display, &change, is_own_change,
                         reinterpret_cast<XPointer>(&info.window)))
        if (change.type == ConfigureNotify)
            resize(info, change.xconfigure, event);
        else
            event->rects = add_exposure(info, event->rects, change.xexpose);
    if (event->type == EV_RESIZE)
        event->rects = grect_list_free(event->rects);
    else if (event->rects)
        event->type = EV_REFRESH;
    if (event->type == EV_NONE) return false;
    event->window = EV_CONTROL_WINDOW;
    return true;
}

bool refresh_graphic_window(CTL_EVENT *event)
{
    event->type = EV_REFRESH;
    event->window = EV_GRAPHIC_WINDOW;
    return true;
}

// The graphic window may be on another display.
bool is_exposed_elsewhere(const CTL_INFO_X11 &info)
{
    bool found = false;
    XEvent exposure;
    for (VisListEntry *entry = vislist_x11; entry; entry = entry->next) {
        if (entry->display == info.display) continue;
        while (!zl::is_lost(entry->display) && XCheckTypedEvent(entry->display, Expose, &exposure))
            found = true;
    }
    return found;
}

// ---- keys

struct SpecialKey {
    KeySym symbol;
    int code;
};
constexpr SpecialKey special_keys[] = {{XK_Return, KEY_RETURN},
                                       {XK_KP_Enter, KEY_RETURN},
                                       {XK_ISO_Enter, KEY_RETURN},
                                       {XK_Escape, KEY_ESCAPE},
                                       {XK_BackSpace, KEY_BACKSPACE},
                                       {XK_Tab, KEY_TAB},
                                       {XK_KP_Tab, KEY_TAB},
                                       {XK_ISO_Left_Tab, KEY_TAB},
                                       {XK_Delete, KEY_DELETE},
                                       {XK_Home, KEY_HOME},
                                       {XK_Left, KEY_LEFT},
                                       {XK_Up, KEY_UP},
                                       {XK_Right, KEY_RIGHT},
                                       {XK_Down, KEY_DOWN},
                                       {XK_Prior, KEY_PAGE_UP},
                                       {XK_Next, KEY_PAGE_DOWN},
                                       {XK_End, KEY_END},
                                       {XK_Begin, KEY_BEGIN}};

int special_key(KeySym symbol)
{
    if (symbol >= XK_F1 && symbol <= XK_F12) return KEY_F1 + int(symbol - XK_F1);
    for (const SpecialKey &key : special_keys)
        if (key.symbol == symbol) return key.code;
    return -1;
}

// Answers false for keys that make no event.
bool translate_key(CTL_INFO_X11 &info, XKeyEvent &key, CTL_EVENT *event)
{
    signed char character = 0;
    KeySym symbol = NoSymbol;
    int length = XLookupString(&key, reinterpret_cast<char *>(&character), 1, &symbol, nullptr);
    if (symbol == XK_Insert) {
        request_paste(info, key);
        return false;
    }
    event->state = int(key.state);
    if (symbol == XK_ISO_Left_Tab) event->state |= EV_SHIFT;
    event->type = EV_CTLKEY;
    event->code = special_key(symbol);
    if (event->code >= 0) return true;

    event->type = EV_CHAR;
    event->code = character;
    if (length < 1 || !character) return false;
    auto byte = static_cast<unsigned char>(character);
    if (isprint(byte)) return true;
    event->code += 64; // Control-A arrives as 'A'
    return iscntrl(byte);
}

// ---- the mouse

void set_position(const CTL_INFO_X11 &info, int x, int y, CTL_EVENT *event)
{
    event->x = x / info.scale_x;
    event->y = y / info.scale_y;
}

// Stores how far the pointer went since the last event.
void set_way(const CTL_INFO_X11 &info, CTL_EVENT *event)
{
    event->dx = event->x - info.last_x;
    event->dy = event->y - info.last_y;
}

void remember_position(CTL_INFO_X11 &info, const CTL_EVENT *event)
{
    info.last_x = event->x;
    info.last_y = event->y;
}

bool translate_button(CTL_INFO_X11 &info, const XButtonEvent &button, CTL_EVENT *event)
{
    if (button.button > Button5) return false;
    event->code = 1 << (button.button + 7);
    event->state = int(button.state);
    int held_before = event->state & EV_BUTTONS;
    info.held = held_before ^ event->code;
    if (button.type == ButtonPress) {
        event->type = EV_PRESS;
        if (!held_before) set_cursor(info, XC_clock);
    } else {
        event->type = EV_RELEASE;
        set_way(info, event);
        if (!info.held) set_cursor(info, XC_hand2);
    }
    remember_position(info, event);
    return true;
}

// Finds motions up to the next event of another kind in the same window.
struct Motions {
    Window window;
    bool ended;
};

Bool is_next_motion(Display *, XEvent *event, XPointer argument)
{
    auto *motions = reinterpret_cast<Motions *>(argument);
    if (event->xany.window != motions->window || motions->ended) return False;
    motions->ended = event->type != MotionNotify;
    return !motions->ended;
}

bool translate_motion(CTL_INFO_X11 &info, XEvent &motion, CTL_EVENT *event)
{
    if (!info.held) return false;
    Motions motions = {motion.xmotion.window, false};
    while (XCheckIfEvent(info.display, &motion, is_next_motion,
                         reinterpret_cast<XPointer>(&motions))) {
    }
    set_position(info, motion.xmotion.x, motion.xmotion.y, event);
    set_way(info, event);
    remember_position(info, event);
    event->type = event->dx || event->dy ? EV_MOTION : EV_HELD;
    event->code = event->state = info.held;
    return true;
}

// A button is held and nothing else happens. When it is not held any more, its release went to
// somebody else, and is made up for here.
void report_held(CTL_INFO_X11 &info, int released, CTL_EVENT *event)
{
    event->type = released ? EV_RELEASE : EV_HELD;
    event->code = released ? released : info.held;
    event->state = info.held;
    event->x = info.last_x;
    event->y = info.last_y;
    event->window = EV_CONTROL_WINDOW;
    info.held &= ~released;
    info.next_tick = Clock::now() + tick;
    if (!info.held) set_cursor(info, XC_hand2);
}

// ---- any event

bool translate_input(CTL_INFO_X11 &info, XEvent &input, CTL_EVENT *event)
{
    // Key, button and motion events begin alike.
    info.last_time = input.xkey.time;
    info.next_tick = Clock::now() + tick;
    set_position(info, input.xkey.x, input.xkey.y, event);
    if (input.type == KeyPress) return translate_key(info, input.xkey, event);
    if (input.type == MotionNotify) return translate_motion(info, input, event);
    return translate_button(info, input.xbutton, event);
}

// Answers false when the event is nothing for the client.
bool translate(CTL_INFO_X11 &info, XEvent &input, CTL_EVENT *event)
{
    bool is_own = input.xany.window == info.window;
    event->window = is_own ? EV_CONTROL_WINDOW : EV_GRAPHIC_WINDOW;
    switch (input.type) {
    case KeyPress:
    case ButtonPress:
    case ButtonRelease:
    case MotionNotify:
        return translate_input(info, input, event);
    case Expose:
    case ConfigureNotify:
        if (is_own) { // it came just now: it is collected with the others
            XPutBackEvent(info.display, &input);
            return false;
        }
        if (input.type == Expose && input.xexpose.count) return false;
        while (XCheckIfEvent(info.display, &input, is_other_change,
                             reinterpret_cast<XPointer>(&info.window))) {
        }
        return refresh_graphic_window(event);
    case ClientMessage: // windows ask for nothing but to be told when the user closes them
        if (!is_own) {  // the graphic window does what it does without a control window
            XPutBackEvent(input.xany.display, &input);
            zl::answer_closing(input.xany.display, input.xany.window);
        }
        event->type = EV_CLOSE;
        return is_own && input.xclient.format == 32;
    case SelectionRequest:
        offer_copy(info, input.xselectionrequest);
        return false;
    case SelectionNotify:
        receive_paste(info, input.xselection);
        return false;
    case MappingNotify:
        XRefreshKeyboardMapping(&input.xmapping);
        return false;
    case DestroyNotify: // by another client
        info.lost |= is_own;
        return false;
    }
    return false;
}

} // namespace

bool zl::ctl_x11::stay_drawn()
{
    CTL_INFO_X11 *info = window_info();
    CTL_EVENT event = {};
    if (!info || !standard_manager || !collect_changes(*info, &event)) return false;
    g_manager_dispatch_event(standard_manager, &event);
    return true;
}

void zl::ctl_x11::await_input(const CTL_INFO_X11 &info, Clock::time_point latest)
{
    if (info.lost) return;
    std::vector<pollfd> connections;
    for (VisListEntry *entry = vislist_x11; entry; entry = entry->next)
        if (!is_lost(entry->display))
            connections.push_back({ConnectionNumber(entry->display), POLLIN, 0});
    if (latest == Clock::time_point::max()) {
        ppoll(connections.data(), connections.size(), nullptr, nullptr);
        return;
    }
    auto left = std::chrono::nanoseconds(latest - Clock::now()).count();
    timespec timeout = {0, std::clamp(long(left), 0L, 999999999L)};
    ppoll(connections.data(), connections.size(), &timeout, nullptr);
}

int g_x11_ctl_handle_events(CTL_EVENT *event, int wait)
{
    bool asked = false; // whether the button is still held
    for (;;) {
        *event = {};
        CTL_INFO_X11 *info = window_info();
        if (!info) return 0;
        if (collect_changes(*info, event) || next_pasted_character(*info, event)) return 1;
        if (is_exposed_elsewhere(*info)) return refresh_graphic_window(event);
        XEvent input;
        if (take_event(*info, wait, input)) {
            if (translate(*info, input, event)) return 1;
            continue;
        }
        if (!info->held) {
            if (!wait) return !info->lost;
            await_input(*info);
            continue;
        }
        if (Clock::now() < info->next_tick) {
            if (!wait) return 1;
            await_input(*info, info->next_tick);
            continue;
        }
        int released = info->held & ~held_now(*info);
        if (released && !asked) { // the event that tells it may have come with the answer
            asked = true;
            continue;
        }
        report_held(*info, released, event);
        return 1;
    }
}

// Only what the user did is dropped: windows must still be drawn where they were exposed.
void g_x11_ctl_clear_event_queue(void)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    XEvent event;
    XSync(info->display, False);
    while (XCheckMaskEvent(info->display,
                           KeyPressMask | KeyReleaseMask | ButtonPressMask | ButtonReleaseMask |
                               ButtonMotionMask | PointerMotionMask,
                           &event)) {
    }
}

void g_x11_ctl_wait(double time)
{
    fprintf(stderr, "g_x11_ctl_wait called with argument %g\n", time);
}
