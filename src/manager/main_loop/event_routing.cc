// The way of an event in the control window: from the manager to the layer and the item that it is
// meant for. Who takes the press of a button gets everything until the last button is released. The
// keyboard belongs to what the user clicked or opened last, and only as long as he can see it.
#include "manager/main_loop/event_routing.hh"

#include <algorithm>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "manager/items/members.hh"
#include "manager/layers/clipping.hh"
#include "manager/layers/layer_stack.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

namespace
{

constexpr int pointer_events = EV_PRESS | EV_RELEASE | EV_HELD | EV_MOTION;
constexpr int unused_key_event = 64;
constexpr int key_events = EV_CHAR | EV_CTLKEY | unused_key_event;

const ITEM *mouse_keeper; // goes on after the last release

bool is_active(const ITEM *item)
{
    const int *active = send(item, "is-active");
    return active && *active;
}

ITEM *item_under_pointer(const CTL_EVENT *event)
{
    return event->layer ? send(event->layer, "get-item", event->x, event->y) : nullptr;
}

bool act(ITEM *item, CTL_EVENT *event)
{
    const Held held(item);
    const Workplace workplace(item);
    return bool(send(item, "cause-action", event));
}

void end_typing(MANAGER *manager)
{
    ITEM *item = manager->key_active;
    if (!item) return;
    Held held(item);
    send(item, "cancel-action");
    manager->key_active = nullptr;
}

// Shift and the middle button copy an item's text, Control and the middle button show its help.
bool is_question(const CTL_EVENT *event)
{
    int keys = event->state & (EV_SHIFT | EV_CONTROL | EV_ALT | EV_BUTTONS);
    return event->type == EV_PRESS && event->code == EV_BUTTON2 && event->layer &&
           (keys == EV_SHIFT || keys == EV_CONTROL);
}

bool answer_question(const CTL_EVENT *event)
{
    ITEM *item = item_under_pointer(event);
    if (!item) return false;
    const Workplace workplace(item);
    if (event->state & EV_SHIFT) return bool(send(item, "copy-text-send"));
    return bool(send(item, "show-help-text"));
}

bool is_last_release(const CTL_EVENT *event)
{
    return event->type == EV_RELEASE && (event->state & EV_BUTTONS) == event->code;
}

// The middle button breaks off what the others began.
bool go_on(MANAGER *manager, CTL_EVENT *event)
{
    ITEM *item = manager->mouse_active;
    Held held(item);
    if (event->type == EV_PRESS && event->code == EV_BUTTON2) {
        send(manager, "set-mouseactive", nullptr);
        return bool(send(item, "mark-side-effect"));
    }
    mouse_keeper = nullptr;
    bool taken = act(item, event);
    if (is_last_release(event) && mouse_keeper != item) manager->mouse_active = nullptr;
    return taken;
}

bool begin(MANAGER *manager, CTL_EVENT *event)
{
    if (event->code == EV_BUTTON2 || !event->layer) {
        end_typing(manager);
        return true;
    }
    ITEM *item = item_under_pointer(event);
    bool usable =
        g_has_superclass(item, Interactive) && (g_has_superclass(item, Layer) || is_active(item));
    if (!usable) return false;
    send(manager, "set-mouseactive", item);
    return act(item, event);
}

bool route_pointer(MANAGER *manager, CTL_EVENT *event)
{
    if (is_question(event)) return answer_question(event);
    ITEM *item = manager->mouse_active;
    if (item && !g_has_superclass(item, Layer) && !is_active(item))
        send(manager, "set-mouseactive", nullptr);
    if (manager->mouse_active) return go_on(manager, event);
    return event->type == EV_PRESS && !(event->state & EV_BUTTONS) && begin(manager, event);
}

bool route_key(MANAGER *manager, CTL_EVENT *event)
{
    ITEM *writer = manager->key_active;
    if (writer && (!is_active(writer) || is_covered(writer))) end_typing(manager);
    if (manager->key_active && !(event->state & (EV_CONTROL | EV_ALT)))
        return act(manager->key_active, event);
    return bool(send(manager, "call-hotkey", event));
}

// An action may wait for other events.
int events_in_progress;

struct InEvent {
    InEvent() { events_in_progress++; }
    ~InEvent() { events_in_progress--; }
};

bool route(MANAGER *manager, CTL_EVENT *event)
{
    const InEvent in_event;
    if (!event->layer) event->layer = send(manager, "get-layer", event->x, event->y);
    bool taken = false;
    if (event->type & pointer_events)
        taken = route_pointer(manager, event);
    else if (event->type & key_events)
        taken = route_key(manager, event);
    if (manager->key_active && !has_place(manager->key_active)) end_typing(manager);
    return taken;
}

} // namespace

void zl::keep_mouse(const ITEM *item)
{
    mouse_keeper = item;
}

/// Sends an event to the layer and the item that it is meant for, as the main loop does. Returns
/// NULL when nobody took it.
extern "C" void *manager_cause_action(CTL_EVENT *event)
{
    ZL_RECEIVER(MANAGER);
    if (!event) return self.fail("manager_cause_action: no event");
    const bool taken = route(self, event);
    if (!events_in_progress) send(self, "delete-item-list");
    return self.done_if(taken);
}
ZL_METHOD(Manager, "cause-action", manager_cause_action, 0);

/// The item gets all that the mouse does until the last button is released. NULL breaks off what
/// the user is doing.
extern "C" void *manager_set_mouseactive(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    if (self->mouse_active && !send(self->mouse_active, "cancel-action")) return self.done(nullptr);
    if (item && !send(item, "save-status")) return self.done(nullptr);
    self->mouse_active = item;
    return self.done();
}
ZL_METHOD(Manager, "set-mouseactive", manager_set_mouseactive, 0);

/// Gives an input field the keyboard. Returns NULL when another item has it.
extern "C" void *manager_set_keyactive(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    if (!item) return self.fail("manager_set_keyactive: no item");
    if (self->key_active) return self.done(nullptr);
    send(item, "save-status");
    send(item, "set-keyactive"); // the item registers itself
    return self.done();
}
ZL_METHOD(Manager, "set-keyactive", manager_set_keyactive, 0);

// ---- items that are deleted after the event, since they may be acting now

namespace
{

std::vector<ITEM *> doomed;

void doomed_freed(INSTANCE *item, void *)
{
    std::erase(doomed, reinterpret_cast<ITEM *>(item));
}

// Whether a method of the item, or of one within it, is running.
bool is_acting(const ITEM *item)
{
    for (const CALL_FRAME *frame = zolpa_stack; frame; frame = frame->next) {
        if (!frame->receiver || is_class(frame->receiver) ||
            !g_has_superclass(frame->receiver, Item))
            continue;
        auto *place = reinterpret_cast<const ITEM *>(frame->receiver);
        while (place && place != item) place = reinterpret_cast<const ITEM *>(place->group);
        if (place) return true;
    }
    return false;
}

void delete_idle_items()
{
    const std::vector<ITEM *> items = doomed;
    for (ITEM *item : items) {
        if (std::ranges::find(doomed, item) == doomed.end() || is_acting(item)) continue;
        forget(item, doomed_freed, nullptr);
        std::erase(doomed, item);
        send(item, "delete");
    }
}

} // namespace

/// Deletes an item after the present event, since it may be acting now. Outside of events the next
/// call does so, or the next event.
extern "C" void *manager_delete_item(ITEM *item)
{
    ZL_RECEIVER(MANAGER);
    if (!item) return self.fail("manager_delete_item: no item");
    if (!events_in_progress) delete_idle_items();
    if (std::find(doomed.begin(), doomed.end(), item) != doomed.end()) return self.done();
    doomed.push_back(item);
    when_freed(item, doomed_freed, nullptr);
    return self.done();
}
ZL_METHOD(Manager, "delete-item", manager_delete_item, 0);

extern "C" void *manager_delete_item_list()
{
    ZL_RECEIVER(MANAGER);
    while (!doomed.empty()) {
        ITEM *item = doomed.back();
        doomed.pop_back();
        forget(item, doomed_freed, nullptr);
        send(item, "delete");
    }
    return self.done();
}
ZL_METHOD(Manager, "delete-item-list", manager_delete_item_list, 0);
