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
#include "menus/menu.hh"

namespace zl::test
{
namespace
{

RealUser *user;
int (*real_events)(CTL_EVENT *event, int wait);
bool message_is_under_way;

void xdotool(const std::string &commands)
{
    EXPECT_EQ(system(("xdotool " + commands).c_str()), 0) << commands;
}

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
    return is_inside ? "" : format("mousemove --window %lu 5 %d ", info.window, info.height - 5);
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

int handle_events(CTL_EVENT *event, int wait)
{
    for (;;) {
        if (message_is_under_way) {
            if (!real_events(event, 1)) return 0;
            if (event->type != EV_CLOSE) return 1;
            message_is_under_way = false;
        }
        if (!wait) return real_events(event, 0);
        if (user->steps.empty()) return 0;
        XSync(current_ctl_info_x11->display, False);
        const std::function<void()> step = std::move(user->steps.front());
        user->steps.pop_front();
        step();
        send_message();
    }
}

} // namespace

void RealUser::click(const std::string &path, double x, double y, int button)
{
    then([=] {
        double left, bottom, right, top;
        int state;
        ITEM *item = item_at(path);
        ASSERT_TRUE(item && g_get_abs_pos(item, &left, &bottom, &right, &top, &state)) << path;
        const CTL_INFO_X11 &info = *current_ctl_info_x11;
        xdotool(format("mousemove --window %lu %.0f %.0f click %d", info.window,
                       std::lerp(left, right, x) * info.scale_x,
                       std::lerp(top, bottom, y) * info.scale_y, button));
    });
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
    if (const char *folder = getenv("ZL_TEST_PICTURES"))
        then([=] { output_of(format("import -window root %s/%s.png", folder, name.c_str())); });
}

void RealUser::use(void *object)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    ASSERT_TRUE(manager);
    user = this;
    real_events = std::exchange(manager->control->handle_events, handle_events);
    then([] {});             // the last one is served, too
    steps.push_front([] {}); // and the windows' first exposures
    EXPECT_TRUE(send(manager, "handle", object));
    manager->control->handle_events = real_events;
    message_is_under_way = false;
    EXPECT_LE(steps.size(), 1u) << "the program has ended early";
    steps.clear();
}

std::string graphic_window()
{
    return output_of("import -window zolpaOutput -depth 8 rgb:-");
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
