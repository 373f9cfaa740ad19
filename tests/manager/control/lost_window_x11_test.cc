// A session costs nothing while the user does nothing, and ends when its window is closed, whatever
// waits for an answer.
#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "real_user.hh"
#include "zolpa/kernel/tree_object.h"
#include "zolpa/manager/manager.h"

using namespace zl;

static std::atomic<int> frames;
static bool asks; // while it draws
static int answer = -1;

ZL_CLASS(Plain, TreeObject, INSTANCE);

extern "C" void *plain_display()
{
    Self<INSTANCE> self(on_instance);
    frames++;
    if (asks) answer = g_msgbox("Question", "Go on?", mbfYes | mbfNo);
    return self.done();
}
ZL_METHOD(Plain, "display", plain_display, 0);

namespace
{

void sleep_until(const std::function<bool()> &holds)
{
    for (int i = 0; i < 1000 && !holds(); i++) usleep(10000);
}

double processor_time()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
           1e-6 * (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec);
}

// Shows an object while another thread does something.
void show(MANAGER *manager, const std::function<void()> &meanwhile)
{
    INSTANCE *object = send(Plain, "new-instance", "plain");
    frames = 0;
    std::thread thread([&] {
        sleep_until([] { return frames > 0; });
        meanwhile();
    });
    EXPECT_EQ(send(manager, "handle", object), manager);
    thread.join();
    send(object, "delete");
}

} // namespace

TEST(LostWindow, EndsTheSession)
{
    MANAGER *manager = send(Manager, "get-stdmgr");
    ASSERT_TRUE(manager);
    manager->ask_on_exit = 0;
    const Window window = current_ctl_info_x11->window;

    // The close button of a window manager.
    show(manager, [window] {
        usleep(300000);
        double start = processor_time();
        sleep(1);
        EXPECT_LT(processor_time() - start, 0.02);
        Display *display = XOpenDisplay(nullptr);
        XClientMessageEvent message = {};
        message.type = ClientMessage;
        message.window = window;
        message.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
        message.format = 32;
        message.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
        XSendEvent(display, window, False, 0, reinterpret_cast<XEvent *>(&message));
        XCloseDisplay(display);
    });

    // The connection breaks while a question is open.
    asks = true;
    show(manager, [window] {
        usleep(300000);
        test::xdotool(format("windowkill %lu", window));
    });
    EXPECT_EQ(answer, 0);
}
