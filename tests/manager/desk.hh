// A manager without windows, for tests: what it draws is recorded, and the user is played by
// RecordingControl.
//
//     control.later([&] { control.click("ask"); });
//     show(); // "handle", until the prepared steps are used up
#pragma once

#include <functional>
#include <gtest/gtest.h>

#include "devices/recording_device.hh"
#include "kernel/objects/class.hh"
#include "manager/recording_control.hh"
#include "manager/standard.hh"
#include "menus/menu.hh"
#include "zolpa/widgets/button.h"

// Calls what a test wants to happen when it is drawn, or when a button is pressed.
struct ACTOR {
    INSTANCE_FIELDS
    std::function<void()> *display;
    std::function<void()> *act;
};
ZL_CLASS(Actor, TreeObject, ACTOR);

extern "C" inline void *actor_display()
{
    zl::Self<ACTOR> self(zl::on_instance);
    if (self->display) (*self->display)();
    return self.done();
}
ZL_METHOD(Actor, "display", actor_display, 0);

extern "C" inline void *actor_act()
{
    zl::Self<ACTOR> self(zl::on_instance);
    if (self->act) (*self->act)();
    return self.done();
}
ZL_METHOD(Actor, "act", actor_act, 0);

namespace zl::test
{

class Desk : public testing::Test
{
protected:
    Desk()
    {
        manager = send(Manager, "get-stdmgr");
        manager->ask_on_exit = 0;
        show_page("opts"); // where the panels are
        actor = send(Actor, "new-instance", "actor");
        actor->display = &display;
        actor->act = &act;
    }
    ~Desk() override
    {
        send(actor, "delete");
        for (int references = 2; references > 0; references--) send(manager, "delete");
        EXPECT_EQ(standard_manager, nullptr);
    }

    // The manager has the only reference.
    LAYER *add_layer(const char *name, double left, double top, double width = 5, double height = 4)
    {
        LAYER *layer = send(Layer, "new-instance", name);
        send(layer, "set-pref-size", width, height);
        send(layer, "set-pref-pos", left, top + height);
        send(manager, "add-layer", layer);
        send(layer, "delete");
        return layer;
    }
    void add_button(LAYER *layer, const char *label)
    {
        ITEM *button = send(Button, "new-instance", "act", actor, label);
        send(layer, "add-inter", button);
        send(button, "delete");
    }

    std::string order() const
    {
        std::string names;
        for (LAYER *layer = manager->menu; layer; layer = layer->above)
            names += std::string(names.empty() ? "" : " ") + layer->name;
        return names;
    }

    void show() { EXPECT_EQ(send(manager, "handle", actor), manager); }

    RecordingDevice device;
    RecordingControl control;
    std::function<void()> display = [] {}, act = [] {};
    MANAGER *manager;
    ACTOR *actor;
};

} // namespace zl::test
