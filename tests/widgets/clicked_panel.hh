// A panel for tests of widgets, whose target counts what it is sent.
#pragma once

#include <gtest/gtest.h>

#include "manager/panel.hh"

struct COUNTER {
    INSTANCE_FIELDS
    int calls;
    const void *sender;
};

ZL_CLASS(Counter, Root, COUNTER);

extern "C" inline void *counter_count(const void *sender)
{
    zl::Self<COUNTER> self(zl::on_instance);
    self->calls++;
    self->sender = sender;
    return self.done();
}
ZL_METHOD(Counter, "count", counter_count, 0);

extern "C" inline void *listener_get_current_object()
{
    zl::Self<LISTENER> self(zl::on_instance);
    return self.done(self->current);
}
ZL_METHOD(Listener, "get-current-object", listener_get_current_object, 0);

namespace zl::test
{

class ClickedPanel : public Panel
{
protected:
    ClickedPanel() : target(send(Counter, "new-instance", "counter")) {}
    ~ClickedPanel() override { send(target, "delete"); }

    // Lays the panel out and draws it.
    void show()
    {
        send(layer, "calc-inter");
        refresh();
    }

    // What the user did comes to the widget that he pressed, as from the manager.
    void play(void *widget)
    {
        CTL_EVENT event;
        while (control->handle_events(&event, 0) && event.type) {
            event.layer = layer;
            send(widget, "cause-action", &event);
        }
        refresh();
    }
    void click(void *widget, const std::string &text)
    {
        control.click(text);
        play(widget);
    }

    COUNTER *target;
};

} // namespace zl::test
