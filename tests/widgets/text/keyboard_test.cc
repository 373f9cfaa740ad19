// Where the letters go that the user types: to what he clicked or opened last, as long as he sees
// it.
#include "widgets/recorded_window.hh"

#include "manager/items/members.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

namespace
{

class Keyboard : public RecordedWindow
{
protected:
    Keyboard()
    {
        send(panel, "add-inter", field);
        for (const char *name : {"one", "two"}) {
            BUTTON *button = send(XList_Button, "new-for-xlist", "no-operation-send", nullptr, name,
                                  "remove-list");
            send(button, "set-pref-size", 2.0, 1.0);
            send(panel, "add-inter", button);
            send(button->target, "set-name", name);
            send(layer_around(reinterpret_cast<ITEM *>(button->target)), "set-label", "a list");
        }
        send(panel, "set-pref-pos", 0.0, 6.0);
        show(panel);
    }
    ~Keyboard() override { send(panel, "remove"); }

    void show(LAYER *layer)
    {
        send(manager, "add-layer", layer);
        play();
    }
    void edit()
    {
        send(manager, "set-mouseactive", nullptr);
        click("steps");
        ASSERT_EQ(writer(), "panel");
    }
    // The group around the field that gets the next letter.
    std::string writer()
    {
        control.type("7");
        play();
        return manager->key_active ? manager->key_active->group->name : "nobody";
    }

    double steps = 1;
    INPUT *field = new_item(Input, I_Name, "steps", I_Var, &steps, dfDouble, 12, I_PrintFormat,
                            "%2$s", I_Size, 4, 1, I_End);
    LAYER *panel = new_item(Layer, I_Name, "panel", I_Size, 12, 6, I_End);
};

} // namespace

TEST_F(Keyboard, BelongsToTheListThatWasOpenedOrRaisedLast)
{
    edit();
    click("one");
    EXPECT_EQ(writer(), "one");
    click("two");
    EXPECT_EQ(writer(), "two");
    click("one");
    EXPECT_EQ(writer(), "one");
    edit();
    click("one");
    EXPECT_EQ(writer(), "one");
    EXPECT_EQ(steps, 1);
}

TEST_F(Keyboard, IsGivenUpByAFieldThatNobodySees)
{
    LAYER *cover = new_item(Layer, I_Name, "cover", I_Size, 12, 5, I_Pos, 0, 5, I_End);
    const struct {
        const char *how;
        std::function<void()> hide, show;
    } ways[] = {
        {"minimized", [&] { send(panel, "minimize", 0); }, [&] { send(panel, "restore"); }},
        {"out of sight", [&] { send(panel, "make-invisible-send"); },
         [&] { send(panel, "make-visible-send"); }},
        {"too small", [&] { send(panel, "set-constr-size", 12.0, 1.5); },
         [&] { send(panel, "set-constr-size", 12.0, 6.0); }},
        {"covered", [&] { show(cover); }, [&] { send(manager, "remove-layer", cover); }},
        {"beyond the edge", [&] { send(panel, "set-pref-pos", -11.5, 6.0); },
         [&] { send(panel, "set-pref-pos", 0.0, 6.0); }},
    };
    for (const auto &[how, hide, show] : ways) {
        edit();
        hide();
        play();
        EXPECT_EQ(writer(), "nobody") << how;
        show();
        play();
        EXPECT_TRUE(control.shows("steps")) << how;
    }
    EXPECT_EQ(steps, 1);
    send(cover, "delete");
}
