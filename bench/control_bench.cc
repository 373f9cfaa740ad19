// The control window with a panel of 500 buttons: from the press of a mouse button to the button
// that looks pressed in, against drawing the whole window. What the X server draws counts, but not
// how long the system takes to wake it up, which is the same for both and changes with the load.
#include <X11/Xlib.h>
#include <algorithm>
#include <chrono>
#include <thread>
#include <vector>

#include "kernel/objects/class.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/standard.hh"
#include "measure.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

namespace
{

constexpr int columns = 25, rows = 20;

// The median of some rounds, each with so much work that waiting for the server at its end doesn't
// count.
template <class Work> double microseconds(int repetitions, Work work)
{
    std::vector<double> times;
    for (int round = 0; round < 15; round++) {
        auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < repetitions; i++) work();
        XSync(current_ctl_info_x11->display, False);
        std::chrono::duration<double, std::micro> spent = std::chrono::steady_clock::now() - start;
        times.push_back(spent.count() / repetitions);
    }
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

void serve_all(MANAGER *manager)
{
    CTL_EVENT event;
    while (manager->control->handle_events(&event, 0) && event.type)
        g_manager_dispatch_event(manager, &event);
}

// The event lies in the queue as if the X server had just sent it.
void use_button(MANAGER *manager, int type, int x, int y)
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    XEvent event = {};
    event.xbutton.type = type;
    event.xbutton.window = info.window;
    event.xbutton.button = Button1;
    event.xbutton.state = type == ButtonRelease ? Button1Mask : 0;
    event.xbutton.x = x;
    event.xbutton.y = y;
    XPutBackEvent(info.display, &event);
    CTL_EVENT click;
    manager->control->handle_events(&click, 1);
    g_manager_dispatch_event(manager, &click);
}

// The processor time of a few seconds in which the user does nothing, in milliseconds.
double idle_time(MANAGER *manager, int seconds)
{
    const Window window = current_ctl_info_x11->window;
    std::thread late([=] {
        std::this_thread::sleep_for(std::chrono::seconds(seconds));
        Display *display = XOpenDisplay(nullptr);
        XClearArea(display, window, 0, 0, 1, 1, True);
        XCloseDisplay(display);
    });
    CTL_EVENT event;
    const double spent = seconds_for([&] { manager->control->handle_events(&event, 1); });
    grect_list_free(event.rects);
    late.join();
    return 1000 * spent;
}

} // namespace

int main()
{
    CONTROLDEVICE *device = send(ControlDevice, "get-stddev");
    if (!device) return 1;
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    XMoveResizeWindow(info.display, info.window, 540, 0, 28 * (columns + 1), 28 * (rows + 6));
    XSync(info.display, False);

    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *panel = new_item(Layer, I_Name, "panel", I_Size, columns + 0.5, rows + 1.25, I_Pos, 0.25,
                            rows + 1.5, I_End);
    for (int i = 0; i < columns * rows; i++)
        send(panel, "add-inter",
             new_item(Button, I_Name, "b", I_Method, "update", I_Self, I_Redraw, 0, I_Size, 1.0,
                      1.0, I_End));
    send(manager, "add-layer", panel);
    serve_all(manager);

    const int x = 28 * columns / 2, y = 28 * rows / 2;
    const double whole = microseconds(20, [&] {
        send(manager->menu, "set-refresh", 1);
        send(panel, "set-refresh", 1);
        send(manager, "check-refresh");
    });
    bool is_down = false;
    const double click = microseconds(1000, [&] {
        use_button(manager, is_down ? ButtonRelease : ButtonPress, x, y);
        is_down = !is_down;
    });
    printf("500 buttons: all drawn %.0f us, a click %.0f us, ratio %.0f (aim 20 or more)\n", whole,
           click, whole / click);
    printf("5 idle seconds take %.1f ms of processor time\n", idle_time(manager, 5));
    return 0;
}
