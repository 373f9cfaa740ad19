// The editor of a colour bar in its three looks, and under the hands of a user who does anything at
// all. RANDOM_SEED chooses another run, RANDOM_EVENTS sets its length.
#include "colorbar/colors.hh"
#include "colorbar/core/bar.hh"
#include "kernel/objects/sending.hh"
#include "manager/desk.hh"
#include "manager/playground.hh"
#include "manager/random_user.hh"
#include "objects.hh"
#include "printed.hh"

using namespace zl;
using namespace zl::test;

using BarEditor = Desk;

TEST_F(BarEditor, TheFirstButtonDecides)
{
    Bar bar;
    BUTTON *button = send(bar, "get-shadingbutton");
    EXPECT_TRUE(send(bar, "get-rgbabutton") == button);
    EXPECT_STREQ(button->label, "modify color shading");
    EXPECT_FALSE(bar->opacity_editing);

    // A panel takes the button with it.
    send(new_item(Group, I_Name, "panel", I_Item, button, I_End), "delete");
    button = send(bar, "get-button");
    EXPECT_STREQ(button->label, "modify color shading");
}

TEST_F(BarEditor, ResourcesChooseWhatIsShown)
{
    const struct {
        int look, user_level;
        const char *shown, *missing;
    } cases[] = {{0, 0, "line-distance", "distinguished values"},
                 {6, 1, "distinguished values", "height"},
                 {4, 0, "predefined maps", "max-color: red"},
                 {1, 0, "height", "predefined maps"}};
    const COLORBAR_SETTINGS usual = colorbar_settings();
    for (const auto &row : cases) {
        g_colorbar_settings.traditional_look = row.look;
        g_colorbar_settings.user_level = row.user_level;
        Bar bar;
        send(bar, "button");
        send(bar, "modify");
        control.forget();
        send(manager, "check-refresh");
        EXPECT_TRUE(control.shows(row.shown)) << row.look;
        EXPECT_TRUE(control.shows("write cb")) << row.look;
        EXPECT_FALSE(control.shows(row.missing)) << row.look;
    }
    g_colorbar_settings = usual;
}

TEST_F(BarEditor, ShowsWhatTheCommandLineHasChanged)
{
    Bar bar;
    send(bar, "button");
    send(bar, "modify");
    send(manager, "check-refresh");
    EXPECT_FALSE(control.shows("0.625"));
    strcpy(bar->command, "e 0.625");
    send(bar, "parse-command");
    send(manager, "check-refresh");
    EXPECT_TRUE(control.shows("0.625"));
}

TEST_F(BarEditor, WithstandsARandomUser)
{
    const int items = count(MultiEditor) + count(Color_Sel) + count(Function_Ruler);
    RandomUser user(control, setting("RANDOM_SEED", 1));
    send(manager, "set-user-level", 1);
    for (unsigned round = 0; round < setting("RANDOM_EVENTS", 6000) / 600; round++) {
        Bar bar;
        display = [&] { send(bar, "display"); };
        send(bar, "get-rgbabutton");
        choose_sample(bar, 4 + round % 6);
        send_stored(bar, round % 4 == 3 ? "change-values" : "change-module");
        int steps = 200;
        std::function<void()> step = [&] {
            // He gets neither at files nor at the menus, and can't take a curve from its editor.
            for (INSTANCE *known = Button->first_instance; known; known = known->next) {
                const char *method = g_strip_method(reinterpret_cast<BUTTON *>(known)->method);
                if (method && strcmp(method, "unset-spline") == 0) send(known, "set", INACTIVE);
            }
            for (INSTANCE *button = XList_Button->first_instance; button; button = button->next)
                send(button, "set", INACTIVE);
            send(manager->menu, "set", INACTIVE);
            if (!manager->menu->above) send(bar, "modify");
            user.act(0);
            if (--steps > 0) control.later(step);
        };
        control.later(step);
        EXPECT_EQ(reported([&] {
                      while (!control.steps.empty() || !control.events.empty()) show();
                  }),
                  "");
        display = [] {};
    }
    send(manager, "delete-item-list");
    EXPECT_EQ(count(MultiEditor) + count(Color_Sel) + count(Function_Ruler), items);
}
