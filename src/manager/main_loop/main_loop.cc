// "handle", the main loop: shows an object and serves the user until he presses the exit button.
#include "manager/main_loop/main_loop.hh"

#include <cstdio>
#include <deque>
#include <thread>

#include "kernel/objects/class.hh"
#include "kernel/objects/exported.hh"
#include "manager/dialogs/message_line.hh"
#include "manager/dialogs/wait_states.hh"
#include "manager/macros/recorded_events.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "zolpa/manager/hotkeys.h"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/input.h"

using namespace zl;

int g_ctl_handle_finish_button = 1;
GROUP *gd_sphere; // a View_Sphere, see src/menus/view/view_sphere.cc

namespace
{

constexpr int input = EV_PRESS | EV_RELEASE | EV_HELD | EV_MOTION | EV_CHAR | EV_CTLKEY;

std::deque<CTL_EVENT> postponed;

bool is_in_control_window(const CTL_EVENT *event)
{
    constexpr int windows = EV_CONTROL_WINDOW | EV_GRAPHIC_WINDOW;
    return (event->window & windows) == EV_CONTROL_WINDOW;
}

void serve_input(MANAGER *manager, CTL_EVENT *event)
{
    if (event->type & (EV_PRESS | EV_CHAR | EV_CTLKEY)) forget_reports(manager);
    if (is_in_control_window(event)) {
        if (manager->control) send(manager->control, "set-stddev");
        send(manager, "cause-action", event);
    } else if (manager->graphic && gd_sphere) {
        send(manager->graphic, "set-stddev");
        send(gd_sphere, "cause-action", event);
    }
    draw_after_event(manager, manager->mouse_active);
    show_reports(manager);
    send(manager, "check-refresh");
    if (manager->control) manager->control->free_mouse();
}

void serve_spaceball(MANAGER *manager)
{
    send(manager, "calc-spaceball");
    send(manager, "set-graphic-redraw", 2);
    draw_after_event(manager, false);
}

GRECT_LIST *one_rect(double x, double y, double width, double height)
{
    return grect_list_append(nullptr, grect_alloc(x, y, x + width, y + height));
}

void serve_exposure(MANAGER *manager, CTL_EVENT *event)
{
    if (!is_in_control_window(event)) return g_ctl_draw_procedure(manager);
    if (manager->control) send(manager->control, "set-stddev");
    GRECT_LIST *area = event->rects;
    event->rects = nullptr;
    refresh_area(manager, area ? area : one_rect(event->x, event->y, event->dx, event->dy));
    send(manager, "check-refresh");
}

void set_menu_size(MANAGER *manager, double width, double height)
{
    if (!manager->menu) return;
    send(manager->menu, "set-pref-size", width, height);
    send(manager->menu, "set-constr-size", width, height);
    send(manager->menu, "set-pref-pos", 0.0, height);
}

void serve_resize(MANAGER *manager, const CTL_EVENT *event)
{
    if (!is_in_control_window(event)) return g_ctl_draw_procedure(manager);
    set_menu_size(manager, event->dx, event->dy);
    refresh_area(manager, one_rect(0, 0, event->dx, event->dy));
    if (manager->menu) send(manager->menu, "mgr-resized");
    send(manager, "check-refresh");
}

} // namespace

void zl::fill_window(MANAGER *manager)
{
    if (!manager->control) return;
    double width = 0, height = 0;
    send(manager->control, "set-stddev");
    manager->control->get_control_size(&width, &height);
    set_menu_size(manager, width, height);
}

void zl::refresh_area(MANAGER *manager, GRECT_LIST *area)
{
    GRECT_LIST *rest = manager->menu ? send(manager->menu, "mark-refresh-region", area) : area;
    grect_list_free(rest);
}

void zl::postpone_event(const CTL_EVENT &event)
{
    postponed.push_back(event);
}

bool zl::next_event(MANAGER *manager, CTL_EVENT *event, bool wait)
{
    if (!postponed.empty()) {
        *event = postponed.front();
        postponed.pop_front();
        return true;
    }
    *event = {};
    CONTROLDEVICE *device = manager->control;
    bool open = device && device->handle_events(event, 0);
    if (open && (event->type || get_playlist_event(manager, event, nullptr))) return true;
    if (open && !wait) return false;
    if (open && device->handle_events(event, 1)) return true;
    g_ctl_handle_finish_button = 0;
    return false;
}

void g_manager_dispatch_event(MANAGER *manager, CTL_EVENT *event)
try {
    if (event->type == EV_NONE || event->type & input) log_event(manager, event);
    if (event->type & input) return serve_input(manager, event);
    switch (event->type) {
    case EV_SPACEBALL:
        return serve_spaceball(manager);
    case EV_REFRESH:
        return serve_exposure(manager, event);
    case EV_RESIZE:
        return serve_resize(manager, event);
    case EV_CLOSE: // as if the user pressed the exit button
        send(Button, "exit", nullptr);
        return;
    }
} catch (...) {
    without_memory(__func__);
}

void zl::show_until_middle_button(MANAGER *manager, const std::function<void()> &draw,
                                  const std::function<bool()> &meanwhile)
{
    draw();
    CTL_EVENT event;
    while (manager->control && g_ctl_handle_finish_button && !manager->control->middle_button() &&
           manager->control->handle_events(&event, 0)) {
        if (event.type == EV_PRESS && event.code == EV_BUTTON2) return;
        if (event.type == EV_REFRESH && !is_in_control_window(&event))
            draw();
        else if (event.type && !(event.type & input))
            g_manager_dispatch_event(manager, &event);
        if (meanwhile && !meanwhile()) return;
        if (!event.type) std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

// ---- "handle"

namespace
{

const char *why_not(const MANAGER *manager, const INSTANCE *object)
{
    if (!manager->control) return "no ctldev";
    if (!object) return "no instance to handle by manager";
    if (!g_has_superclass(object, TreeObject)) return "manager_handle: can only handle TreeObjects";
    if (manager->instances)
        return "manager_handle: already active for this manager\n"
               "\tuse wait layer or g_msgbox (.,.,mbfRecursive|.); instead.";
    return nullptr;
}

void open_session(MANAGER *manager, INSTANCE *object)
{
    g_ctl_handle_finish_button = 1;
    send(manager->control, "set-stddev");
    manager->control->clear_event_queue();
    manager->control->reinit();
    send(manager, "push-instance", object, ' ');
    if (manager->graphic) {
        int on = 1;
        send(manager->graphic, "set-stddev");
        manager->graphic->attribute(G_MODE_SET, G_DOUBLEBUFFER, &on);
        g_ctl_draw_procedure(manager);
    }
    fill_window(manager);
    manager->control->update();
    send(manager, "recalc-cross");
    if (manager->menu) send(manager->menu, "set-refresh", 1);
    send(manager, "check-refresh");
    send(manager, "at-start");
}

void close_session(MANAGER *manager)
{
    send(manager, "set-display-method", "display");
    while (manager->instances) send(manager, "pop-instance");
    end_event_log(manager);
    send(Input, "write-history");
    g_ctl_handle_finish_button = 1; // computations that follow aren't interrupted
}

} // namespace

/// The main loop: shows an object, whose class must be a subclass of TreeObject, and serves the
/// user until he presses "exit". Returns NULL when it cannot begin, also when it is already
/// running.
extern "C" void *manager_handle(INSTANCE *object)
{
    ZL_RECEIVER(MANAGER);
    if (g_batch_mode) {
        fprintf(stderr, "manager_handle: g_batch_mode is set, aborting\n");
        return self.done(nullptr);
    }
    if (const char *problem = open_windows_after_batch_mode(self)) return self.fail(problem);
    if (const char *reason = why_not(self, object)) return self.fail(reason);
    open_session(self, object);
    CTL_EVENT event;
    while (g_ctl_handle_finish_button && next_event(self, &event, true)) {
        g_manager_dispatch_event(self, &event);
        if (is_waiting()) error("manager_enable_menu: unbalanced calls to enable/disable menu");
    }
    close_session(self);
    return self.done();
}
ZL_METHOD(Manager, "handle", manager_handle, 0);
