// A client that runs in batch mode needs no display, whatever panels it makes.
#include "devices/recording_device.hh"
#include "kernel/memory/heap.hh"
#include "manager/playground.hh"
#include "manager/recording_control.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

// Each in a process of its own, which has no menu yet.
TEST(BatchMode, AMenuThatLacksMemoryIsWholeAllTheSame)
{
    for (int allocation = 1; allocation < 10000; allocation += 333)
        EXPECT_EXIT(
            {
                g_batch_mode = 1;
                heap::failing_allocation = allocation;
                exit(!send(Manager, "get-stdmgr"));
            },
            testing::ExitedWithCode(0), "")
            << allocation;
}

TEST(BatchMode, OpensNoWindowUntilItEnds)
{
    unsetenv("DISPLAY");
    g_batch_mode = 1;
    MANAGER *manager = nullptr;
    PLAYGROUND *playground = nullptr;
    int step = 0, pause = 1;
    const std::string output = printed(1, [&] {
        manager = send(Manager, "get-stdmgr");
        ASSERT_TRUE(manager);
        playground = new_playground();
        send(manager, "set-message", "working", nullptr, nullptr);
        send(manager, "disable-menu", &step, 0.0, 9.0, int(dfInt));
        while (step < 9 && send(manager, "process-events", &pause)) step++;
        send(manager, "enable-menu");
        g_ctl_draw_procedure(manager);
    });
    EXPECT_EQ(output, "");
    ASSERT_EQ(step, 9);

    g_batch_mode = 0;
    RecordingDevice device;
    RecordingControl control;
    control.later([&] { // the layers cover the message line
        for (const char *layer : {"/everything", "/lists"}) send(item_at(layer), "hide");
        send(manager, "check-refresh");
        EXPECT_TRUE(control.shows("working"));
    });
    EXPECT_EQ(send(manager, "handle", playground), manager);
    EXPECT_EQ(device.frames, 1);
    send(playground, "delete");
}
