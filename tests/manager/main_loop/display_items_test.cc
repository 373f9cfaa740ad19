// Items that come and go with a display method.
#include "manager/desk.hh"
#include "printed.hh"

using namespace zl;
using DisplayItems = zl::test::Desk;

TEST_F(DisplayItems, StayWhileSomeMethodRegistersThem)
{
    ITEM *button = send(Button, "new-instance", "act", actor, "finer");
    const char keys[2] = {};
    int methods = 0;
    display = [&] {
        for (int i = 0; i < 2 * methods; i++)
            send(manager, "display-item", keys + i % methods, button, nullptr);
    };
    send(manager, "set-current-object", actor);
    for (int count : {1, 2, 1, 0, 1}) {
        methods = count;
        g_ctl_draw_procedure(manager);
        EXPECT_EQ(button->group != nullptr, count > 0);
    }
    methods = 0;
    g_ctl_draw_procedure(manager);
    EXPECT_EQ(reported([&] { send(manager, "display-item-for-opt", keys, button, nullptr, 6); }),
              "manager_display_item_for_opt: opt > 5");
    EXPECT_EQ(button->refcount, 0);
    send(button, "delete");
}
