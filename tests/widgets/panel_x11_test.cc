// A panel with buttons of every kind, used with a real mouse. With ZL_TEST_PICTURES=FOLDER in the
// environment it leaves pictures of what the user sees.
#include <gtest/gtest.h>

#include <X11/Xlib.h>
#include <cstdlib>

#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"
#include "manager/control/ctl_x11.hh"
#include "zolpa/manager/manager.h"
#include "zolpa/widgets.h"

using namespace zl;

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
        pump();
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

    // Handles what has come, and what comes during some seconds.
    void pump(double seconds = 0)
    {
        XSync(current_ctl_info_x11->display, False);
        const unsigned start = g_time_usec();
        CTL_EVENT event;
        do {
            manager->control->handle_events(&event, 0);
            g_manager_dispatch_event(manager, &event);
            send(manager, "check-refresh");
        } while (event.type & ~EV_HELD || g_time_usec() - start < seconds * 1e6);
    }

    std::string to(void *item, double dx = 0, double dy = 0) const
    {
        double left, bottom, right, top;
        int state, x, y;
        g_get_abs_pos(static_cast<ITEM *>(item), &left, &bottom, &right, &top, &state);
        const CTL_INFO_X11 &info = *current_ctl_info_x11;
        Window child;
        XTranslateCoordinates(info.display, info.window, DefaultRootWindow(info.display), 0, 0, &x,
                              &y, &child);
        return format("mousemove %d %d ", x + int(((left + right) / 2 + dx) * info.scale_x),
                      y + int(((top + bottom) / 2 + dy) * info.scale_y));
    }
    void user(const std::string &actions)
    {
        EXPECT_EQ(system(("xdotool " + actions).c_str()), 0) << actions;
        pump();
    }
    void click(void *item) { user(to(item) + "click 1"); }

    void picture(const char *name)
    {
        const char *folder = getenv("ZL_TEST_PICTURES");
        if (!folder) return;
        EXPECT_EQ(system(format("import -window root %s/%s.png", folder, name).c_str()), 0);
    }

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
    pump();
    picture("panel");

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

    user(to(arrow) + "mousedown 1");
    pump(0.8);
    picture("held");
    EXPECT_GT(client->clicks, 3) << "repeated";
    user("mouseup 1");

    user(to(combo) + "mousedown 1");
    user(to(combo, 0, 1) + to(combo, 0, 2.2));
    picture("list");
    user("mouseup 1");
    EXPECT_EQ(client->mode, 2);
    user("mousemove 10 10");
    picture("used");
}
