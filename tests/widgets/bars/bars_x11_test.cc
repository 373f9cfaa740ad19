// A panel of value bars and lists in the control window, used with a real mouse.
#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "real_user.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

namespace
{

double told; // what the client found in its variable

class BarPanel : public testing::Test
{
protected:
    BarPanel()
    {
        layer = send(Layer, "new-instance", "bars");
        send(layer, "set-pref-size", 12.0, 20.0);
        send(layer, "set-pref-pos", 0.0, 24.0);
        send(manager, "add-layer", layer);
    }
    ~BarPanel() override { send(layer, "remove"); }

    template <class Record> Record *add(Record *item, double width, double height)
    {
        send(item, "set-pref-size", width, height);
        send(item, "set-fill-mode", mfNorthWest);
        send(layer, "add-inter", item);
        return item;
    }
    BAR1D *add_bar(CLASS *isa, void *variable, const char *label, int type = dfDouble)
    {
        BAR1D *bar = send(isa, "new-instance", variable, label, type);
        return add(bar, MENU_MAX_SIZE, 1);
    }

    MANAGER *manager = send(Manager, "get-stdmgr");
    LAYER *layer;
    RealUser user;
};

} // namespace

TEST_F(BarPanel, FollowsTheMouse)
{
    double temperature = 3.5, opacity = 0.3, off = 0.7;
    int steps = 4, first = 0;
    BAR1D *ruler = add_bar(Ruler, &temperature, "temperature");
    BAR1D *whole = add_bar(Ruler, &steps, "steps", dfInt);
    BAR1D *slider = add_bar(Slider, &opacity, "opacity");
    send(add_bar(Slider, &off, "switched off"), "set", INACTIVE);
    send(add_bar(Ruler, &off, "switched off"), "set", INACTIVE);
    VEC3 blue = {0.4, 0.6, 0.9};
    send(slider, "set-bar-color", &blue);
    BAR1D *scroll = add_bar(Scrollbar, &first, "pages", dfInt);
    send(scroll, "set-bar-size", 10.0);
    send(scroll, "set-total-size", 50.0);
    XLIST *list = add<XLIST>(send(XList, "new-instance", nullptr, nullptr, "names"), 11, 8);
    for (int i = 0; i < 100; i++) send(list, "add-to-list", format("mesh %d", i).c_str());
    user.act(at(layer));
    save_picture("bars-rest");

    user.act(at(slider->pure) + "click 1");
    EXPECT_NEAR(opacity, 0.5, 0.01);
    user.act(at(slider->pure) + "mousedown 1 " + at(slider->pure, 2, 9));
    EXPECT_EQ(opacity, 1);
    user.act("mouseup 1");

    // Past the end of the ruler the window moves on, and the pointer stays with the mark.
    user.act(at(ruler->pure, 0.45) + "mousedown 1 " + at(ruler->pure, 0.999));
    save_picture("bars-dragged");
    EXPECT_NEAR(ruler->offset, 9, 1e-9);
    EXPECT_NEAR(temperature, 9.4, 0.3);
    user.act("mouseup 1");
    EXPECT_NEAR(temperature, 9.4, 0.3);

    ITEM *up = send(whole, "get-entry-by-name", ">", 0);
    user.act(at(up) + "click 1 click 1 click 1");
    EXPECT_EQ(steps, 7);
    user.act(at(scroll->pure, 0.9) + "click 1");
    EXPECT_EQ(first, 8);
    user.act(at(list->scroll->pure, 0.5, 0.9) + "click 1");
    EXPECT_GT(list->list->start, 0);
    user.act(at(list->list, 0.1, 0.1) + "click 1");
    EXPECT_STRNE(list->choice, "");
    save_picture("bars-used");

    // What is typed comes into the range before the client hears of it.
    add_method(
        Root, "note-value", +[](BAR1D *bar) -> void * {
            Self<double> value(on_both);
            told = g_bar1d_get_bar_value(bar);
            return value.done();
        });
    send(ruler, "set-min-max", -5.0, 20.0);
    send(ruler, "set-instance", layer);
    send(ruler, "set-method", "note-value");
    ITEM *field = send(ruler, "get-entry-by-name", "input", 0);
    user.act(at(field) + "click 1 type 50");
    save_picture("bars-edited");
    user.act("key Return");
    EXPECT_EQ(temperature, 20);
    EXPECT_EQ(told, 20);

    ITEM *name = send(list, "get-entry-by-name", "name", 0);
    ITEM *ok = send(list, "get-entry-by-name", "Ok", 0);
    user.act(at(name) + "click 1 type 'mesh 9'");
    user.act("key Tab type 7");
    save_picture("bars-completed");
    user.act(at(ok) + "click 1");
    EXPECT_STREQ(list->result, "mesh 97");
    user.act(at(name) + "click 1 type nonsense");
    user.act(at(list->list, 0.1, 0.1) + "click 1");
    const std::string clicked = list->choice;
    user.act(at(ok) + "click 1");
    EXPECT_EQ(clicked.substr(0, 5), "mesh ");
    EXPECT_EQ(list->result, clicked) << "and not what was typed before";

    user.act(at(ruler->pure, 0.3) + "click 3");
    EXPECT_TRUE(ruler->config_layer);
    save_picture("bars-settings");
    user.act(at(ruler->pure, 0.3) + "click 3");
    EXPECT_FALSE(ruler->config_layer);
}

TEST_F(BarPanel, AButtonOpensAList)
{
    add_method(
        XList, "fill", +[](const void *) -> void * {
            Self<XLIST> self(on_instance);
            for (const char *name : {"cube", "sphere", "torus"}) send(self, "add-to-list", name);
            return self.done();
        });
    XLIST *list = send(XList, "new-instance", "no-operation-send", nullptr, "shapes");
    BUTTON *button = add<BUTTON>(send(Button, "new-instance", nullptr, nullptr, "shapes"), 4, 1);
    g_xlist_connect_button(list, button, "fill");
    user.act(at(button) + "click 1");
    EXPECT_TRUE(send(list->group, "is-visible"));
    EXPECT_EQ(list->list->count, 3);
    save_picture("list-opened");
    user.act(at(list->list) + "; xdotool type to; xdotool key Tab Return");
    EXPECT_STREQ(list->result, "torus") << "the user can type at once";
    user.act(at(button) + "click 1");
    EXPECT_EQ(list->list->count, 3) << "filled anew";
    send(list, "refill-list");
    EXPECT_EQ(list->list->count, 3);

    send(list, "strip", Button);
    send(list, "strip", Input);
    user.act(at(list->list, 0.1, 0.1) + "click 1 click 1");
    EXPECT_STREQ(list->result, "cube");
    save_picture("list-stripped");
}
