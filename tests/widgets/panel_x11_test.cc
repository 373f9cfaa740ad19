// A panel with buttons of every kind, used with a real mouse.
#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "real_user.hh"
#include "zolpa/widgets.h"

using namespace zl;
using namespace zl::test;

struct CLIENT {
    INSTANCE_FIELDS
    int clicks;
    int mode;
};
ZL_CLASS(Client, Root, CLIENT);

extern "C" void *client_clicked()
{
    Self<CLIENT> self(on_instance);
    self->clicks++;
    return self.done();
}
ZL_METHOD(Client, "clicked", client_clicked, 0);

extern "C" void *client_set_mode(int mode)
{
    Self<CLIENT> self(on_instance);
    self->mode = mode;
    return self.done();
}
ZL_METHOD(Client, "set-mode", client_set_mode, 0);

class WidgetPanel : public testing::Test
{
protected:
    WidgetPanel()
    {
        manager = send(Manager, "get-stdmgr");
        client = send(Client, "new-instance", "client");
        layer = send(Layer, "new-instance", "widgets");
        send(layer, "set-pref-size", 10.5, 17.25);
        send(layer, "set-pref-pos", 0.5, 23.0);
    }
    ~WidgetPanel() override
    {
        send(layer, "remove");
        user.serve();
        send(client, "delete");
    }

    template <class Record> Record *add(Record *item, double width)
    {
        send(item, "set-pref-size", width, 1.0);
        send(layer, "add-inter", item);
        return item;
    }

    // One at rest, one held down and one switched off.
    template <class Make> BUTTON *add_states(Make make)
    {
        BUTTON *first = nullptr;
        for (int state = 0; state < 3; state++) {
            BUTTON *button = add(make(), 10.0 / 3);
            if (state == 0) first = button;
            if (state == 1) send(button, "set-state", 0);
            if (state == 2) send(button, "set", INACTIVE);
        }
        return first;
    }

    static GROUP *make_page(const char *name, void *item)
    {
        GROUP *page = send(Group, "new-instance", name);
        send(page, "set-pref-size", 10.0, 5.0);
        send(item, "set-pref-size", 10.0, 5.0);
        send(page, "add-inter", item);
        return page;
    }
    static GROUP *make_names()
    {
        PURELIST *list = send(PureList, "new-instance", nullptr, nullptr, "list");
        for (const char *name : {"sphere", "torus", "catenoid"})
            send(list, "add-to-list", name, 0, LIST_SORTED, nullptr, nullptr);
        return make_page("names", list);
    }
    static GROUP *make_colors()
    {
        ITEM *color = send(Rectangle, "new-instance", "orange");
        VEC3 orange = {0.9, 0.5, 0.1};
        send(color, "set-color", &orange);
        return make_page("colours", color);
    }

    void click(void *item) { user.act(at(item) + "click 1"); }

    RealUser user;
    MANAGER *manager;
    LAYER *layer;
    CLIENT *client;
};

static const BUTTON_LABEL modes[] = {
    {0, "wire frame"}, {1, "patches"}, {2, "texture"}, {0, nullptr}};

TEST_F(WidgetPanel, EveryClickReachesTheClient)
{
    int shadows = 1, fog = 0, bits = 2;
    BUTTON *button = add_states(
        [&]() -> BUTTON * { return send(Button, "new-instance", "clicked", client, "button"); });
    BUTTON *on =
        add_states([&]() -> BUTTON * { return send(Checkbox, "new-instance", "on", &shadows); });
    BUTTON *off =
        add_states([&]() -> BUTTON * { return send(Checkbox, "new-instance", "off", &fog); });
    BUTTON *arrow = nullptr;
    for (const char *label : {"<", ">", "^", "v"}) {
        arrow = add<BUTTON>(send(Step_Button, "new-instance", "clicked", client, label), 2.5);
        send(arrow, "set-draw-method", "draw-arrow");
    }
    CYCLE_BUTTON *cycle = add<CYCLE_BUTTON>(
        send(Cycle_Button, "new-instance", "set-mode", client, "cycle", modes), 5);
    CYCLE_BUTTON *combo =
        add<CYCLE_BUTTON>(send(ComboButton, "new-instance", "set-mode", client, "combo", modes), 5);
    CHECKFIELD *field = add<CHECKFIELD>(send(CheckField, "new-instance", "field", &bits), 10);
    send(field, "set-mask-mode", CHECK_EXCLUSIVE);
    CHECKBOX *texture = nullptr;
    for (int i = 0; i < 3; i++) {
        texture = send(field, "new-checkbox", modes[i].label, 1 << i, nullptr);
        send(texture, "set-pref-size", 10.0 / 3, 1.0);
    }
    send(field, "calc-inter");
    SELECTOR *selector = add<SELECTOR>(send(Selector, "new-instance", "pages"), 10);
    BUTTON *names = send(selector, "add-group", make_names(), 5.0, 1.0);
    BUTTON *colors = send(selector, "add-group", make_colors(), 5.0, 1.0);
    send(selector, "active-this", names);
    add<TEXTMESSAGE>(send(Textmessage, "new-instance", "A text in a frame"), 10);
    const char *text = "A text without one that is too long for its line";
    add<TEXTMESSAGE>(send(StaticText, "new-instance", "text", text), 10);
    send(manager, "add-layer", layer);
    user.serve();
    save_picture("panel");

    click(button);
    EXPECT_EQ(client->clicks, 1);
    click(on);
    click(off);
    EXPECT_EQ(shadows, 0);
    EXPECT_EQ(fog, 1);
    click(cycle);
    EXPECT_EQ(client->mode, 1);
    click(texture);
    EXPECT_EQ(bits, 4);
    click(colors);
    EXPECT_EQ(colors->active, INACTIVE);

    user.then([&] { xdotool(at(arrow) + "mousedown 1"); });
    user.when([&] { return client->clicks > 3; }); // it repeats
    user.then([] { save_picture("held"), xdotool("mouseup 1"); });
    user.serve();

    // The list opens with the first label under the pointer.
    user.act(at(combo) + "mousedown 1");
    user.act("mousemove_relative 0 28 mousemove_relative 0 34");
    save_picture("list");
    user.act("mouseup 1");
    EXPECT_EQ(client->mode, 2);
    user.act("mousemove 10 10");
    save_picture("used");
}
