// Step_Button, a button that repeats its action while it is held, such as the arrows of a ruler.
#include "kernel/objects/class.hh"
#include "kernel/objects/held.hh"
#include "widgets/buttons/press.hh"

using namespace zl;

ZL_CLASS(Step_Button, Button, BUTTON);

namespace
{

constexpr unsigned delay = 500000; // microseconds before the action repeats
unsigned press_time;
CTL_EVENT last_event;

// Held events come about 30 times a second.
void repeat(BUTTON *button, const CTL_EVENT *event)
{
    if (g_time_usec() - press_time <= delay) return;
    if ((event->code & EV_BUTTON1) && g_is_inside_event(as_item(button), event)) {
        Held held(button);
        act(button, last_event);
        send(button, "switch-state"); // the action has released it
    }
    last_event = *event;
}

} // namespace

extern "C" void *step_button_cause_action(const CTL_EVENT *event)
{
    ZL_RECEIVER(BUTTON);
    bool first_button = event->code & EV_BUTTON1;
    switch (event->type) {
    case EV_PRESS:
        press_time = g_time_usec();
        last_event = *event;
        if (first_button) send(self, "switch-state");
        break;
    case EV_RELEASE:
        if (!first_button) break;
        if (g_is_inside_event(as_item(self), event))
            act(self, last_event);
        else
            send(self, "cancel-action");
        break;
    case EV_HELD:
    case EV_MOTION:
        repeat(self, event);
        break;
    }
    return self.done();
}
ZL_METHOD(Step_Button, "cause-action", step_button_cause_action, 0);
