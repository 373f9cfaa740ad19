// Texts in the control window: the selection, which users copy and paste, and a line typed into the
// window.
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>

#include <cstring>
#include <memory>
#include <string_view>

#include "manager/control/ctl_x11.hh"

using namespace zl::ctl_x11;

// ---- pasting: the owner of the selection writes it into a property of the control window

void zl::ctl_x11::request_paste(CTL_INFO_X11 &info, const XKeyEvent &key)
{
    info.paste_x = key.x / info.scale_x;
    info.paste_y = key.y / info.scale_y;
    XConvertSelection(info.display, XA_PRIMARY, XA_STRING, info.insert_property, info.window,
                      key.time);
}

void zl::ctl_x11::receive_paste(CTL_INFO_X11 &info, const XSelectionEvent &answer)
{
    constexpr long everything = 0x1fffffff;
    if (answer.property != info.insert_property || answer.target != XA_STRING) return;
    Atom type;
    int bits;
    unsigned long count, left;
    unsigned char *data = nullptr;
    if (XGetWindowProperty(info.display, info.window, info.insert_property, 0, everything, True,
                           AnyPropertyType, &type, &bits, &count, &left, &data) != Success)
        return;
    std::unique_ptr<unsigned char, int (*)(void *)> text(data, XFree);
    if (type == XA_STRING && bits == 8 && text)
        info.paste_text += reinterpret_cast<const char *>(text.get());
}

// Pasted text arrives as if it were typed.
bool zl::ctl_x11::next_pasted_character(CTL_INFO_X11 &info, CTL_EVENT *event)
{
    if (info.paste_text.empty()) return false;
    event->type = EV_CHAR;
    event->code = static_cast<signed char>(info.paste_text[info.paste_position++]);
    event->x = info.paste_x;
    event->y = info.paste_y;
    event->window = EV_CONTROL_WINDOW;
    if (info.paste_position == info.paste_text.size()) {
        info.paste_text.clear();
        info.paste_position = 0;
    }
    return true;
}

// ---- copying

// Answers whoever pastes our text. Many programs ask first in which forms it can be had.
void zl::ctl_x11::offer_copy(const CTL_INFO_X11 &info, const XSelectionRequestEvent &request)
{
    Display *display = info.display;
    XEvent answer = {};
    XSelectionEvent &selection = answer.xselection;
    selection.type = SelectionNotify;
    selection.requestor = request.requestor;
    selection.selection = request.selection;
    selection.target = request.target;
    selection.time = request.time;

    Atom targets = XInternAtom(display, "TARGETS", False);
    Atom property = request.property ? request.property : request.target;
    auto write = [&](Atom type, int bits, const void *data, size_t count) {
        XChangeProperty(display, request.requestor, property, type, bits, PropModeReplace,
                        static_cast<const unsigned char *>(data), int(count));
        selection.property = property;
    };
    if (request.selection == XA_PRIMARY && request.target == XA_STRING)
        write(XA_STRING, 8, info.copy_text.data(), info.copy_text.size());
    else if (request.selection == XA_PRIMARY && request.target == targets)
        write(XA_ATOM, 32, std::initializer_list<Atom>{targets, XA_STRING}.begin(), 2);
    XSendEvent(display, request.requestor, False, NoEventMask, &answer);
}

// Cut buffers can only be rotated when all eight exist.
static void store_in_cut_buffer(Display *display, const std::string &text)
{
    for (Atom buffer = XA_CUT_BUFFER0; buffer <= XA_CUT_BUFFER7; buffer++)
        XChangeProperty(display, RootWindow(display, 0), buffer, XA_STRING, 8, PropModeAppend,
                        nullptr, 0);
    XRotateBuffers(display, 1);
    XStoreBytes(display, text.data(), int(text.size()));
}

void g_x11_ctl_copy_string(const char *text)
{
    CTL_INFO_X11 *info = window_info();
    if (!info) return;
    std::string &copy = info->copy_text = text ? text : "";
    size_t line_end = copy.find('\n');
    if (line_end != std::string::npos && line_end + 1 < copy.size()) copy += '\n';
    if (copy.empty()) return;
    XSetSelectionOwner(info->display, XA_PRIMARY, info->window, info->last_time);
    store_in_cut_buffer(info->display, copy);
    XFlush(info->display);
}

// ---- a line typed into the window

namespace
{

constexpr size_t max_line = 255;

// The line as the window shows it: its end with a mark, as far as there is room.
class ShownLine
{
public:
    ShownLine(const CTL_INFO_X11 &info, double x, double y, double room)
        : info(info), x(x), y(y), room(room)
    {
    }
    void show(const std::string &line)
    {
        std::string text = line + '_';
        const char *visible = text.c_str();
        while (visible[1] && g_x11_ctl_stringwidth(visible) > room) visible++;
        double new_width = g_x11_ctl_stringwidth(visible);
        double right = x + std::max(width, new_width) + 1 / info.scale_x;
        g_x11_ctl_set_color(BACKGROUND_COLOR);
        if (width)
            g_x11_ctl_rectangle(x, y - 1 / info.scale_y - g_x11_ctl_stringheight(""), right,
                                y + 2 / info.scale_y);
        g_x11_ctl_draw_string(x, y, visible);
        width = new_width;
    }

private:
    const CTL_INFO_X11 &info;
    double x, y, room;
    double width = 0;
};

// Whether the user closes the window. The event stays in the queue.
bool is_closing(const CTL_INFO_X11 &info)
{
    XEvent event;
    if (!XCheckTypedWindowEvent(info.display, info.window, ClientMessage, &event)) return false;
    XPutBackEvent(info.display, &event);
    return true;
}

// Everything else stays in the queue, such as exposures. Answers false when there will be no more.
bool await_key_or_button(const CTL_INFO_X11 &info, XEvent &event)
{
    while (!XCheckWindowEvent(info.display, info.window, KeyPressMask | ButtonPressMask, &event)) {
        if (info.lost || is_closing(info)) return false;
        await_input(info);
    }
    return true;
}

} // namespace

int g_x11_ctl_read_string(double x, double y, char *buffer, double width)
{
    constexpr char backspace = 8, enter = 13, escape = 27;
    *buffer = 0;
    CTL_INFO_X11 *info = window_info();
    if (!info) return 1;
    set_cursor(*info, XC_question_arrow);
    std::string line;
    ShownLine shown(*info, x, y, width > 0 ? width : 12);
    shown.show(line);
    for (;;) {
        XEvent event;
        if (!await_key_or_button(*info, event)) return 1;
        char key = 0;
        if (event.type == KeyPress && !XLookupString(&event.xkey, &key, 1, nullptr, nullptr))
            continue;
        if (key == escape) return 1;
        if (key == enter || event.type == ButtonPress) break;
        if (key == backspace && !line.empty()) line.pop_back();
        if (key >= ' ' && key <= '~' && line.size() < max_line) line += key;
        shown.show(line);
    }
    strcpy(buffer, line.c_str());
    return 0;
}
