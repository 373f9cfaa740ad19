// Long computations, and questions to the user, inside an action. "disable-menu" makes all layers
// inactive and shows a small one with the switches "abort" and "pause"; "process-events", called
// now and then, serves the user and tells whether to go on; "enable-menu" ends it. Such states
// nest.
//
//     send(manager, "disable-menu", &i, 0.0, double(n), dfInt);
//     for (i = 0; i < n && send(manager, "process-events", nullptr); i++) work(i);
//     send(manager, "enable-menu");
#include "manager/dialogs/wait_states.hh"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "manager/layers/layer_stack.hh"
#include "manager/macros/recorded_events.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/main_loop/main_loop.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/checkbox.h"

using namespace zl;

static int no_switches;
int *const g_empty_layer = &no_switches;

namespace
{

struct WaitState {
    LAYER *layer = nullptr;
    ITEM *slider = nullptr;
    VHDL *progress = nullptr; // the computation's variable
    double shown = 0;         // what the slider has of it, since sliders correct their variable
    std::vector<LAYER *> inactive; // made so by this state
    int abort = 0;
    int pause = 0;
};

// The innermost state is the last one.
std::vector<std::shared_ptr<WaitState>> states;

void inactive_freed(INSTANCE *layer, void *state)
{
    std::erase(static_cast<WaitState *>(state)->inactive, reinterpret_cast<LAYER *>(layer));
}

void wait_layer_freed(INSTANCE *, void *state)
{
    static_cast<WaitState *>(state)->layer = nullptr;
    static_cast<WaitState *>(state)->slider = nullptr;
}

// ---- the other layers

// The layer comes in front of those that can't be used.
void keep_usable(LAYER *layer)
{
    send(layer, "set", ACTIVE);
    if (layer->manager && layer->below) send(layer->manager, "pop-layer", layer);
}

void disable_layers(MANAGER *manager, WaitState *state)
{
    for (LAYER *layer : layers_from(manager->menu)) {
        if (layer->active != ACTIVE) continue;
        state->inactive.push_back(layer);
        when_freed(layer, inactive_freed, state);
        send(layer, "set", INACTIVE);
    }
    for (auto &outer : states) // its switches stay usable
        if (outer->layer) keep_usable(outer->layer);
}

// Also those that have left the window meanwhile: they may come back.
void enable_layers(WaitState *state)
{
    while (!state->inactive.empty()) {
        LAYER *layer = state->inactive.front();
        state->inactive.erase(state->inactive.begin());
        forget(layer, inactive_freed, state);
        send(layer, "set", ACTIVE);
    }
}

// ---- the wait layer

void add_item(LAYER *layer, ITEM *item)
{
    if (!item) return;
    send(item, "set-fill-mode", mfSouthEast);
    send(layer, "add-inter", item);
}

void add_switches(WaitState *state)
{
    ITEM *abort = send(Checkbox, "new-instance", "abort", &state->abort);
    ITEM *pause = send(Checkbox, "new-instance", "pause", &state->pause);
    if (abort && pause) { // who aborts doesn't want to wait any more
        send(abort, "set-method", "switch-off");
        send(abort, "set-instance", pause);
    }
    for (ITEM *box : {abort, pause})
        if (box) send(box, "set-redraw-flag", 0);
    ITEM *hint =
        pause ? send(Button, "new-instance", "switch-on", pause, "click here to") : nullptr;
    if (hint) send(hint, "set-redraw-flag", 0);
    for (ITEM *item : {abort, pause, hint}) add_item(state->layer, item);
}

void show_progress(WaitState *state)
{
    if (!state->slider || !state->progress) return;
    state->shown = g_vhdl_get_double(state->progress);
    send(state->slider, "update");
}

void add_slider(WaitState *state, void *variable, double min, double max, int type)
{
    ITEM *slider = send(Slider, "new-instance", nullptr, "wait...", int(dfDouble));
    state->progress = g_vhdl_new(variable, type);
    if (!slider) return;
    if (!(min < max)) max = min + 1;
    send(slider, "set-redraw-flag", 0);
    send(slider, "set-min-max", min, max);
    send(slider, "set-offset", min);
    send(slider, "set-scale", max - min);
    send(slider, "set-var-and-type", &state->shown, int(dfDouble));
    send(slider, "set-pref-size", 1.0, 1.0);
    send(slider, "set-rel-size-mode", 1, 0);
    send(slider, "set-bar-color-index", MAGENTA_COLOR);
    send(slider, "set", INACTIVE); // it only shows
    send(slider, "set-fill-mode", mfNorthWest);
    send(slider, "set-redraw-flag", 1);
    send(state->layer, "add-inter", slider);
    state->slider = slider;
    show_progress(state);
}

} // namespace

bool zl::is_waiting()
{
    return !states.empty();
}

bool zl::is_wait_layer(const LAYER *layer)
{
    return std::ranges::any_of(states, [=](auto &state) { return state->layer == layer; });
}

LAYER *zl::begin_waiting(MANAGER *manager)
{
    manager->mouse_active = nullptr;
    auto state = std::make_shared<WaitState>();
    disable_layers(manager, state.get());
    states.push_back(state);
    state->layer = send(Layer, "new-instance", "Wait...");
    if (!state->layer) return nullptr;
    when_freed(state->layer, wait_layer_freed, state.get());
    send(state->layer, "set-to-top", 1); // the others may stay usable
    return state->layer;
}

/// Begins a long computation: all layers become inactive, and a small one with the switches "abort"
/// and "pause" appears. A slider in it follows the variable, of type dfInt, dfFloat or dfDouble,
/// from `min` to `max`, and has the whole picture drawn at each step. With NULL there is none, and
/// with `g_empty_layer` no switches either.
/// Returns the layer, or NULL.
extern "C" void *manager_disable_menu(void *variable, double min, double max, int type)
{
    ZL_RECEIVER(MANAGER);
    LAYER *layer = begin_waiting(self);
    if (!layer) return self.done(nullptr);
    WaitState *state = states.back().get();
    if (variable != g_empty_layer) {
        add_switches(state);
        if (variable) add_slider(state, variable, min, max, type);
    }
    send(layer, "set-pref-pos", MENU_AUTO_POSITION, MENU_AUTO_POSITION);
    send(layer, "set-pref-size", 11.0, 4.0);
    send(self, "add-layer", layer);
    send(self, "check-refresh");
    return self.done(layer);
}
ZL_METHOD(Manager, "disable-menu", manager_disable_menu, 0);

/// Ends what the last "disable-menu" began.
extern "C" void *manager_enable_menu()
{
    ZL_RECEIVER(MANAGER);
    if (states.empty())
        return self.fail("manager_enable_menu: unbalanced calls to enable/disable menu");
    std::shared_ptr<WaitState> state = states.back();
    states.pop_back();
    if (LAYER *layer = state->layer) {
        forget(layer, wait_layer_freed, state.get());
        if (layer->manager) send(layer->manager, "remove-layer", layer);
        send(layer, "delete");
    }
    if (state->progress) g_vhdl_free(state->progress);
    enable_layers(state.get());
    send(self, "check-refresh");
    return self.done();
}
ZL_METHOD(Manager, "enable-menu", manager_enable_menu, 0);

/// Makes the other layers usable although the computation goes on.
extern "C" void *manager_enable_all_layers()
{
    ZL_RECEIVER(MANAGER);
    if (states.empty())
        return self.fail("manager_enable_menu: unbalanced calls to enable/disable menu");
    enable_layers(states.back().get());
    return self.done();
}
ZL_METHOD(Manager, "enable-all-layers", manager_enable_all_layers, 0);

// ---- serving the user

namespace
{

// Answers false when the window is gone.
bool serve_pending(MANAGER *manager)
{
    CTL_EVENT event = {};
    bool is_held = false; // such events come as long as the user holds the button
    while (!is_held && !is_leaving(manager) && next_event(manager, &event, false)) {
        if (event.type == EV_NONE) break; // in the recording there was none at this moment
        is_held = event.type == EV_HELD;
        g_manager_dispatch_event(manager, &event);
    }
    if (event.type == EV_NONE) log_event(manager, &event); // that there was none
    if (!manager->graphic_valid) draw_after_event(manager, true);
    return g_ctl_handle_finish_button;
}

} // namespace

/// Serves the user during a computation, to be sent now and then between "disable-menu" and
/// "enable-menu". Returns NULL when the computation should stop. Waits while the user pauses, and
/// while `*pause` is set; it may be NULL.
extern "C" void *manager_process_events(int *pause)
{
    ZL_RECEIVER(MANAGER);
    if (states.empty()) return self.done(nullptr);
    if (g_batch_mode && !self->instances) return self.done(); // nobody is there to interrupt
    std::shared_ptr<WaitState> state = states.back();
    show_progress(state.get());
    send(self, "check-refresh");
    bool open = serve_pending(self);
    CTL_EVENT event;
    while (open && (state->pause || (pause && *pause))) {
        if (next_event(self, &event, true)) g_manager_dispatch_event(self, &event);
        open = g_ctl_handle_finish_button;
    }
    return self.done_if(open && !state->abort);
}
ZL_METHOD(Manager, "process-events", manager_process_events, 0);

/// Makes the layers of this name usable although the computation goes on.
extern "C" void *manager_enable_layer(const char *name)
{
    ZL_RECEIVER(MANAGER);
    if (!name) return self.fail("manager_enable_layer: no name");
    for (LAYER *layer : layers_from(self->menu))
        if (strcmp(layer->name, name) == 0) keep_usable(layer);
    send(self, "check-refresh");
    return self.done();
}
ZL_METHOD(Manager, "enable-layer", manager_enable_layer, 0);
