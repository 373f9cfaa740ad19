// Running a macro: it clicks, types and sends in the user's place. He stops it with Escape, and
// holds it up with the space bar.
#include <cmath>
#include <cstdio>
#include <thread>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "kernel/system/error.hh"
#include "manager/macros/hotkeys.hh"
#include "manager/macros/recorded_events.hh"
#include "manager/main_loop/graphic_redraw.hh"
#include "manager/main_loop/main_loop.hh"
#include "manager/standard.hh"

using namespace zl;

namespace
{

bool user_agrees(const char *title, const char *question)
{
    return g_msgbox(title, question, mbfRecursive | mbfAbort | mbfOk) == mbfOk;
}

class Macro
{
public:
    Macro(MANAGER *manager, const CTL_EVENT &trigger) : manager(manager), trigger(trigger)
    {
        watch(layer, trigger.layer);
    }
    ~Macro() { watch(layer, nullptr); }
    Macro(const Macro &) = delete;
    Macro &operator=(const Macro &) = delete;

    bool run(const std::vector<HotAction> &actions);

private:
    // These answer false for a failure.
    bool perform(const HotAction &action);
    bool send_to_item(const std::string &method);
    bool click(const std::string &path, int parts);
    bool play_file(const std::string &path);

    bool user_lets_go_on();
    void move_pointer(double x, double y);
    void click_in_window(CTL_EVENT event, int parts);
    void click_hidden(ITEM *item, CTL_EVENT event, int parts);
    void type_key(int type, int code);
    void linger(int milliseconds);
    CTL_EVENT new_event(int type, int code) const;
    const char *title() const { return box_title.empty() ? nullptr : box_title.c_str(); }

    MANAGER *manager;
    const CTL_EVENT trigger;
    LAYER *layer = nullptr; // under the pointer at the start
    bool is_stopped = false;

    int key_state = 0, mouse_state = EV_BUTTON1;
    int command_delay = 0, char_delay = 0, click_delay = 0, mouse_steps = 0;
    int no_abort = 0, pauses = 0;
    int box_buttons = mbfOk;
    std::string box_title;
};

bool Macro::run(const std::vector<HotAction> &actions)
{
    for (const HotAction &action : actions) {
        if (&action != actions.data() && !user_lets_go_on()) return false;
        if (pauses > 0) {
            pauses--;
            if (!user_agrees("Paused", "Continue?")) return false;
        }
        const bool done = perform(action);
        if (is_stopped || (!done && !no_abort)) return false;
    }
    return true;
}

// Whatever else the user has done waits until the macro has ended.
bool Macro::user_lets_go_on()
{
    CTL_EVENT event = {};
    if (manager->control) manager->control->handle_events(&event, 0);
    if (event.type == EV_CTLKEY && event.code == KEY_ESCAPE)
        is_stopped = true;
    else if (event.type == EV_CHAR && event.code == ' ')
        is_stopped = !user_agrees("Wait", "Continue processing hotkey?");
    else if (event.type != EV_NONE && event.type != EV_HELD)
        postpone_event(event);
    return !is_stopped;
}

// The user gets to see what has happened so far.
void Macro::linger(int milliseconds)
{
    if (milliseconds <= 0) return;
    send(manager, "check-refresh");
    draw_after_event(manager, false);
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

CTL_EVENT Macro::new_event(int type, int code) const
{
    CTL_EVENT event = trigger;
    event.type = type;
    event.code = code;
    event.state = key_state;
    event.window |= EV_REPLAYED;
    event.layer = layer;
    return event;
}

// ---- clicks

// Each step covers the same share of the way that is left, down to less than a pixel.
void Macro::move_pointer(double x, double y)
{
    CONTROLDEVICE *device = manager->control;
    if (mouse_steps <= 0 || !device) return;
    double at_x, at_y;
    device->get_mouse(&at_x, &at_y);
    while (std::fabs(x - at_x) + std::fabs(y - at_y) > 0.01 && user_lets_go_on()) {
        at_x += (x - at_x) / mouse_steps;
        at_y += (y - at_y) / mouse_steps;
        device->set_mouse(at_x, at_y);
        device->update();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

void Macro::click_in_window(CTL_EVENT press, int parts)
{
    CTL_EVENT release = press;
    release.type = EV_RELEASE;
    release.state |= mouse_state;
    if (parts & EV_PRESS) send(manager, "cause-action", &press);
    if (parts == (EV_PRESS | EV_RELEASE)) linger(click_delay);
    if (parts & EV_RELEASE) send(manager, "cause-action", &release);
}

// The middle button means nothing to an item itself.
void Macro::click_hidden(ITEM *item, CTL_EVENT press, int parts)
{
    press.code &= ~EV_BUTTON2;
    CTL_EVENT release = press;
    release.type = EV_RELEASE;
    release.state |= press.code;
    if (parts & EV_PRESS) {
        send(item, "save-status");
        send(item, "cause-action", &press);
    }
    if (parts & EV_RELEASE) send(item, "cause-action", &release);
}

bool Macro::click(const std::string &path, int parts)
{
    if (!manager->menu) return true;
    ITEM *item = send(manager, "path-to-item", path.c_str());
    if (!g_has_superclass(item, Interactive)) {
        fprintf(stderr, "Not found: %s\n", path.c_str());
        return false;
    }
    const int *active = send(item, "is-active");
    if (!active || !*active) return true;
    Held held(item);
    CTL_EVENT press = new_event(EV_PRESS, mouse_state);
    double left, bottom, right, top;
    int state;
    press.layer = g_get_abs_pos(item, &left, &bottom, &right, &top, &state);
    press.x = (left + right) / 2;
    press.y = (top + bottom) / 2;
    if (press.layer && g_layer_is_visible(press.layer)) {
        Held shown(press.layer);
        move_pointer(press.x, press.y);
        if (!is_stopped) click_in_window(press, parts);
    } else {
        if (manager->mouse_active) return false;
        click_hidden(item, press, parts);
    }
    linger(command_delay);
    return true;
}

// ---- the other actions

void Macro::type_key(int type, int code)
{
    CTL_EVENT event = new_event(type, code);
    send(manager, "cause-action", &event);
    linger(char_delay);
}

bool Macro::send_to_item(const std::string &method)
{
    if (!layer || method.empty()) return true;
    ITEM *item = send(layer, "get-item", trigger.x, trigger.y);
    if (item) send_stored(item, (method + "-send").c_str());
    return item;
}

bool Macro::play_file(const std::string &path)
{
    FILE *file = fopen(path.c_str(), "r");
    if (!file) return true;
    std::string text;
    char part[4096];
    while (const size_t count = fread(part, 1, sizeof part, file)) text.append(part, count);
    const bool is_complete = !ferror(file);
    fclose(file);
    if (is_complete)
        feed_and_exec_playlist_events(manager, text);
    else
        fprintf(stderr, "File not found or unreadable: %s\n", path.c_str());
    return is_complete;
}

bool Macro::perform(const HotAction &action)
{
    const auto &[type, text, value, count] = action;
    // clang-format off
    switch (type) {
    case G_HOT_SEND_METHOD:
        return manager->current && send_stored(manager->current, (text + "-send").c_str());
    case G_HOT_ENTER_CHARS:
        for (signed char character : text) type_key(EV_CHAR, character);
        linger(command_delay);
        break;
    case G_HOT_ENTER_CTL_KEY:
        for (int i = 0; i < count; i++) type_key(EV_CTLKEY, value);
        linger(command_delay);
        break;
    case G_HOT_MOUSE_CLICK:     return click(text, value);
    case G_HOT_ITEM_METHOD:     return send_to_item(text);
    case G_HOT_PLAY_EVENT_FILE: return play_file(text);
    case G_HOT_PLAY_EVENTS:     feed_and_exec_playlist_events(manager, text); break;
    case G_HOT_MSGBOX:          g_msgbox(title(), text.c_str(), box_buttons); break;
    case G_HOT_INFOBOX:         g_infobox(title(), text.c_str()); break;
    case G_HOT_SET_KEY_STATE:   key_state = value; break;
    case G_HOT_SET_MOUSE_STATE: mouse_state = value & EV_BUTTONS; break;
    case G_HOT_COMMAND_DELAY:   command_delay = value; break;
    case G_HOT_CHAR_DELAY:      char_delay = value; break;
    case G_HOT_CLICK_DELAY:     click_delay = value; break;
    case G_HOT_MOUSE_DELAY:     mouse_steps = value; break;
    case G_HOT_REPLAY_DELAY:    replay_delay = value; break;
    case G_HOT_REPLAY_SCALE:    replay_scale = value / 1000.0; break;
    case G_HOT_NO_ABORT:        no_abort = value; break;
    case G_HOT_PAUSE:           pauses = value; break;
    case G_HOT_MSGBOX_BUTTONS:  box_buttons = value; break;
    case G_HOT_BOX_TITLE:       box_title = text; break;
    }
    // clang-format on
    return true;
}

} // namespace

CTL_EVENT zl::event_from_nowhere()
{
    CTL_EVENT event = {};
    event.x = event.y = nowhere_in_window;
    event.window = EV_CONTROL_WINDOW;
    return event;
}

// A macro may type hot keys, its own among them.
bool zl::exec_macro(MANAGER *manager, std::vector<HotAction> actions, const CTL_EVENT &trigger)
{
    constexpr int deepest = 50;
    static int depth;
    static bool overflowed; // then all of them end: there may be 2^50 more to come
    if (!g_batch_mode && !control_device()) return error("No controldevice");
    if (depth == 0) overflowed = false;
    if (depth >= deepest) {
        fprintf(stderr, "exec_macro: recursion overflow\n");
        overflowed = true;
    }
    if (overflowed) return false;
    depth++;
    const bool done = Macro(manager, trigger).run(actions);
    depth--;
    return done;
}
