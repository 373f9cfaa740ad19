// xdotool acts for the user. A message to the control window follows what he did through the X
// server: when it arrives, the program has got everything before it.
#include "real_user.hh"

#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <cmath>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

#include "devices/common/device_state.hh"
#include "kernel/system/shell.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "manager/main_loop/main_loop.hh"
#include "menus/menu.hh"

namespace zl::test
{
namespace
{

RealUser *user;
int (*real_events)(CTL_EVENT *event, int wait);
bool message_is_under_way;

std::string output_of(const std::string &command)
{
    std::string output;
    FILE *pipe = popen(command.c_str(), "r");
    for (int c; (c = getc(pipe)) != EOF;) output += char(c);
    EXPECT_EQ(pclose(pipe), 0) << command;
    return output;
}

// Keys go to the window under the pointer.
std::string to_control_window()
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    double x, y;
    standard_manager->control->get_mouse(&x, &y);
    const bool is_inside = x > 0 && x < info.units_x && y > 0 && y < info.units_y;
    return is_inside ? "" : at(5 / info.scale_x, info.units_y - 5 / info.scale_y);
}

void send_message()
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = info.window;
    event.xclient.format = 32;
    XSendEvent(info.display, info.window, False, NoEventMask, &event);
    XFlush(info.display);
    message_is_under_way = true;
}

} // namespace

// ---- the steps

int RealUser::handle_events(CTL_EVENT *event, int wait)
{
    for (;;) {
        if (message_is_under_way) {
            if (!real_events(event, 1)) return 0;
            if (event->type != EV_CLOSE) return 1;
            message_is_under_way = false;
        }
        const Step next = user->steps.empty() ? Step{} : user->steps.front();
        if (next.condition && !next.condition()) return real_events(event, wait);
        if (!next.condition && !wait) { // while a button is held the program never waits
            const int is_open = real_events(event, 0);
            if (!is_open || event->type != EV_HELD) return is_open;
        }
        if (!next.take) return 0;
        XSync(current_ctl_info_x11->display, False);
        user->steps.pop_front();
        next.take();
        send_message();
    }
}

void RealUser::run(const std::function<void(MANAGER *)> &loop)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    ASSERT_TRUE(manager);
    user = this;
    real_events = std::exchange(manager->control->handle_events, handle_events);
    loop(manager);
    manager->control->handle_events = real_events;
    CTL_EVENT event; // when the user has left the program
    while (message_is_under_way && real_events(&event, 1))
        message_is_under_way = event.type != EV_CLOSE;
    EXPECT_TRUE(steps.empty()) << "the program has ended early";
    steps.clear();
}

void RealUser::use(void *object)
{
    steps.push_front({[] {}, nullptr}); // the windows' first exposures are served
    run([&](MANAGER *manager) { EXPECT_TRUE(send(manager, "handle", object)); });
}

void RealUser::serve()
{
    run([](MANAGER *manager) {
        for (CTL_EVENT event; next_event(manager, &event, true);)
            g_manager_dispatch_event(manager, &event);
        g_ctl_handle_finish_button = 1; // the window is still there
        send(manager, "check-refresh");
    });
}

void RealUser::act(const std::string &commands)
{
    then([=] { xdotool(commands); });
    serve();
}

// ---- what he does

void xdotool(const std::string &commands)
{
    EXPECT_EQ(system(("xdotool " + commands).c_str()), 0) << commands;
}

std::string at(double x, double y)
{
    const CTL_INFO_X11 &info = *current_ctl_info_x11;
    return format("mousemove --window %lu %.0f %.0f ", info.window, x * info.scale_x,
                  y * info.scale_y);
}

std::string at(const void *item, double x, double y)
{
    double left, bottom, right, top;
    int state;
    g_get_abs_pos(static_cast<ITEM *>(const_cast<void *>(item)), &left, &bottom, &right, &top,
                  &state);
    return at(std::lerp(left, right, x), std::lerp(top, bottom, y));
}

void RealUser::click(const std::string &path, double x, double y, int button)
{
    then([=] {
        ITEM *item = item_at(path);
        ASSERT_TRUE(item) << path;
        xdotool(at(item, x, y) + format("click %d", button));
    });
}

void RealUser::drag(double x0, double y0, double x1, double y1, int button)
{
    then([=] { xdotool(at(x0, y0) + format("mousedown %d", button)); });
    for (double t : {0.3, 0.7, 1.0})
        then([=] { xdotool(at(std::lerp(x0, x1, t), std::lerp(y0, y1, t))); });
    then([=] { xdotool(format("mouseup %d", button)); });
}

void RealUser::drag_in_picture(double x0, double y0, double x1, double y1)
{
    then([=] {
        int size[2];
        get(standard_manager->graphic, G_RESOLUTION, size);
        const long window = atol(output_of("xdotool search --name zolpaOutput").c_str());
        auto to = [&](double t) {
            return format("mousemove --window %ld %.0f %.0f", window,
                          (1 + std::lerp(x0, x1, t)) * size[0] / 2,
                          (1 - std::lerp(y0, y1, t)) * size[1] / 2);
        };
        xdotool(to(0) + " mousedown 1 " + to(0.5) + " " + to(1) + " mouseup 1");
    });
}

void RealUser::type(const std::string &text)
{
    then([=] { xdotool(to_control_window() + "type -- " + zl::quoted(text)); });
}

void RealUser::key(const std::string &name)
{
    then([=] { xdotool(to_control_window() + "key " + name); });
}

void RealUser::save_picture(const std::string &name)
{
    then([=] { test::save_picture(name); });
}

// ---- what he sees

std::string control_window()
{
    return output_of("import -window zolpaControl -depth 8 rgb:-");
}

std::string graphic_window()
{
    return output_of("import -window zolpaOutput -depth 8 rgb:-");
}

void save_picture(const std::string &name, const char *window)
{
    const char *folder = getenv("ZL_TEST_PICTURES");
    if (folder) output_of(format("import -window %s '%s/%s.png'", window, folder, name.c_str()));
}

void in_own_process(const std::function<void()> &part)
{
    fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        part();
        fflush(nullptr);
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    EXPECT_EQ(status, 0);
}

} // namespace zl::test
