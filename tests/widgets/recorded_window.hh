// A control window with a manager and an empty menu, seen and used through the recording device.
#pragma once

#include <gtest/gtest.h>

#include "kernel/objects/class.hh"
#include "manager/recording_control.hh"
#include "zolpa/manager/manager.h"

namespace zl::test
{

class RecordedWindow : public testing::Test
{
protected:
    RecordedWindow()
    {
        manager = send(Manager, "new-instance", "manager");
        send(manager, "set-stdmgr");
        menu = send(Layer, "new-instance", "menu");
        send(menu, "change-border", bfNoBorder);
        send(menu, "set-pref-size", control.size[0], control.size[1]);
        send(menu, "set-pref-pos", 0.0, control.size[1]);
        send(manager, "add-layer", menu);
    }
    ~RecordedWindow() override { send(manager, "delete"); }

    // The manager handles what the user did.
    void play()
    {
        CTL_EVENT event;
        while (control->handle_events(&event, 0) && event.type) {
            send(manager, "cause-action", &event);
            send(manager, "check-refresh");
        }
        send(manager, "check-refresh");
    }
    void click(const std::string &text)
    {
        control.click(text);
        play();
    }

    RecordingControl control;
    MANAGER *manager;
    LAYER *menu;
};

} // namespace zl::test
