// Hot keys, macros, and the records of events.
#include <unistd.h>

#include "kernel/system/text.hh"
#include "manager/macros/recorded_events.hh"
#include "menus/menu_desk.hh"
#include "printed.hh"
#include "scratch_directory.hh"
#include "zolpa/widgets.h"

namespace zl::test
{
namespace
{

class Macros : public MenuDesk
{
protected:
    Macros()
    {
        static const METHOD *known = send(Actor, "add-method", "act-send", actor_act);
        EXPECT_TRUE(known);
        act = [this] { acts++; };
    }
    bool press(int type, int code, int state = 0, double x = -100, double y = -100)
    {
        CTL_EVENT event = {};
        event.type = type, event.code = code, event.state = state, event.x = x, event.y = y;
        return bool(send(manager, "cause-action", &event));
    }
    // The key sets replay_delay to a number that tells it from the others.
    void define(const char *key, int number, const char *item = nullptr)
    {
        send(manager, "add-hotkey", key);
        if (item) send(manager, "add-hot-valid-path", item);
        send(manager, "add-hot-action", G_HOT_REPLAY_DELAY, nullptr, number, 0);
    }
    int acts = 0;
};

TEST_F(Macros, KeysAreMatched)
{
    release_hotkeys(manager);
    define("a", 1);
    define("S-a", 2);
    define("C-a", 3);
    define("C-A", 4);
    define("A-a", 5);
    define("S-F2", 6);
    define("a", 7, "/main/*");
    define("a", 8, "/main/top-row/*");
    define("a", 9); // in the place of the first one
    const struct {
        int type, code, state;
        double y;
        int key;
    } cases[] = {{EV_CHAR, 'A', EV_SHIFT, 5, 2},
                 {EV_CHAR, 'A', EV_CONTROL, 5, 3},
                 {EV_CHAR, 'A', EV_CONTROL | EV_SHIFT, 5, 4},
                 {EV_CHAR, 'a', EV_ALT, 5, 5},
                 {EV_CTLKEY, KEY_F1 + 1, EV_SHIFT, 5, 6},
                 {EV_CTLKEY, KEY_F1 + 1, 0, 5, 0},
                 {EV_CHAR, 'a', 0, 5, 7},
                 {EV_CHAR, 'a', 0, 0.5, 8}};
    for (const auto &each : cases) {
        press(each.type, each.code, each.state, 1, each.y);
        EXPECT_EQ(std::exchange(replay_delay, 0), each.key);
    }
    EXPECT_EQ(g_list_count_entries(manager->hotkeys), 8);
}

// Each of them finds its items.
TEST_F(Macros, TheBuiltInKeysWork)
{
    begin_with(new_chain("A"));
    for (char key : std::string("lstmo012345m+-wrR")) EXPECT_TRUE(press(EV_CHAR, key)) << key;
    for (char key : std::string("EBSPG")) EXPECT_TRUE(press(EV_CHAR, key, EV_CONTROL)) << key;
    EXPECT_EQ(device->global_grid_patch, G_GRID);
    EXPECT_EQ(manager->user_level, 1);
    EXPECT_TRUE(press(EV_CHAR, 'z', EV_ALT));
    EXPECT_EQ(g_maintime, 1);
    EXPECT_TRUE(press(EV_CHAR, 'o') && press(EV_CHAR, 'H')); // on a hidden page
    EXPECT_TRUE(tree().starts_with("A(a) house(")) << tree();
    EXPECT_EQ(order(), "main");
    EXPECT_TRUE(press(EV_CHAR, 'x', EV_ALT));
    EXPECT_EQ(g_ctl_handle_finish_button, 0);
}

TEST_F(Macros, RunUntilSomethingFails)
{
    const struct {
        const char *text;
        int acts;
        const char *complaint = "";
    } cases[] = {
        {R"(send = "act", "act";)", 2},
        {R"(send = "act"; click = "/nothing"; send = "act";)", 1, "Not found: /nothing\n"},
        {R"(no_abort; click = "/nothing"; send = "act";)", 1, "Not found: /nothing\n"},
        {R"(typein = "q"; key = "q"; send = "act"; typein = "qq";)", 49, "exec_macro: recursion"},
        {R"(send = "act"; sned = "act";)", 0, "Can't resolve identifier sned"},
    };
    for (const auto &each : cases) {
        acts = 0;
        std::string errors;
        const std::string output = printed(1, [&] {
            errors = printed(2, [&] {
                send(manager, "send-macro", each.text);
                show();
            });
        });
        EXPECT_EQ(acts, each.acts) << each.text;
        EXPECT_NE((output + errors).find(each.complaint), std::string::npos) << errors;
    }
}

TEST_F(Macros, TheUserStopsThemButLosesNoClick)
{
    add_button(add_layer("tools", 2, 2), "go");
    const char *twice = R"(send = "act", "act";)";
    send(manager, "send-macro", twice);
    send(manager, "send-macro", twice);
    act = [&] {
        if (++acts == 1) control.key(KEY_ESCAPE);
        if (acts == 2) control.click("go");
    };
    show();
    EXPECT_EQ(acts, 1 + 2 + 1);
}

TEST_F(Macros, LoggedClicksFollowTheirItem)
{
    ScratchDirectory directory;
    LAYER *layer = add_layer("my $ tools", 2, 2);
    add_button(layer, "go");
    log_events = 2;
    CTL_EVENT nothing = {};
    for (int polls = 0; polls < 2; polls++) g_manager_dispatch_event(manager, &nothing);
    control.later([&] { control.click("go"); });
    show();
    log_events = 0;
    const std::string name = format("manager.%d.log", getpid());
    std::ifstream file(name);
    const std::string log(std::istreambuf_iterator<char>(file), {});
    EXPECT_TRUE(log.starts_with("0 2 0 0 0 0 0 0 0 0 0 0 0 0 0\n1 100 0 ")) << log;
    EXPECT_TRUE(log.ends_with("\n\t/my$20$24$20tools/go\n")) << log;

    send(layer, "set-pref-pos", 6.0, 20.0);
    std::ofstream(name, std::ios::app) << "1 100 0 nan 0 0 0 1 $ 0 0 0 0 0 $\n" << log;
    send(manager, "send-macro", format("play_event_file = \"%s\";", name.c_str()).c_str());
    show();
    EXPECT_EQ(acts, 2);
}

} // namespace
} // namespace zl::test
