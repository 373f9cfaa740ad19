// Recorded events take the place of the user's while he does nothing: first those of the play list,
// which programs and macros fill, then those of the file "manager.replay".
#include <algorithm>
#include <cmath>
#include <deque>
#include <fstream>
#include <sstream>
#include <thread>
#include <utility>

#include "kernel/objects/exported.hh"
#include "manager/macros/recorded_events.hh"
#include "manager/main_loop/main_loop.hh"
#include "zolpa/manager/hotkeys.h"

using namespace zl;

int zl::replay_delay;
double zl::replay_scale = 1;

namespace
{

using Clock = std::chrono::steady_clock;
using Milliseconds = std::chrono::duration<double, std::milli>;

std::deque<EventRecord> replay_list;
bool list_alone; // while a macro plays it
unsigned idle_events;
std::optional<Clock::time_point> last_replayed;

// The file is read once, up to its end or to the first thing that is no record.
std::optional<EventRecord> next_of_file(const MANAGER *manager)
{
    static std::ifstream file(std::string(manager ? manager->name : "manager") + ".replay");
    if (!file.is_open()) return std::nullopt;
    std::optional<EventRecord> record = EventRecord::read(file);
    if (!record) file.close();
    return record;
}

std::optional<EventRecord> next_record(const MANAGER *manager)
{
    if (replay_list.empty()) return list_alone ? std::nullopt : next_of_file(manager);
    EventRecord record = std::move(replay_list.front());
    replay_list.pop_front();
    return record;
}

// The pointer goes with an item that stands elsewhere now.
void follow_item(MANAGER *manager, EventRecord &record)
{
    EventRecord here;
    here.event = record.event;
    here.find_item(manager);
    const bool is_in_place =
        here.path == record.path && // there may be others of its name
        std::hypot(here.left - record.left, here.bottom - record.bottom) < 1e-3;
    if (is_in_place) return;
    ITEM *item = send(manager, "path-to-item", record.path.c_str());
    int state;
    if (!item || !g_get_abs_pos(item, &here.left, &here.bottom, &here.right, &here.top, &state))
        return;
    record.event.x += here.left - record.left;
    record.event.y += here.bottom - record.bottom;
}

Milliseconds time_until(const EventRecord &record)
{
    replay_scale = std::fabs(replay_scale);
    if (replay_delay) return Milliseconds(replay_delay * replay_scale);
    const Milliseconds passed = Clock::now() - last_replayed.value_or(Clock::now());
    return Milliseconds(double(record.delay) * replay_scale) - passed;
}

// The user sees the pointer arrive before the event happens.
void wait_for(const EventRecord &record, CONTROLDEVICE *control)
{
    const CTL_EVENT &event = record.event;
    if (control) send(control, "set-stddev");
    const bool moves = control && event.x != nowhere_in_window && event.window & EV_CONTROL_WINDOW;
    const Milliseconds wait = time_until(record);
    for (int half = 0; half < 2; half++) {
        std::this_thread::sleep_for(wait / 2);
        if (!moves) continue;
        control->set_mouse(event.x, event.y);
        control->update();
    }
    last_replayed = Clock::now();
}

} // namespace

int get_playlist_event(MANAGER *manager, CTL_EVENT *event, int *idle)
try {
    std::optional<EventRecord> record;
    while (!idle_events && !record) {
        record = next_record(manager);
        if (!record) return 0;
        if (record->event.type != EV_NONE) break;
        idle_events = unsigned(record->event.code);
        record.reset();
    }
    *event = {};
    if (record) {
        if (manager && !record->path.empty()) follow_item(manager, *record);
        wait_for(*record, manager ? manager->control : nullptr);
        *event = record->event;
    } else {
        idle_events--;
    }
    event->window |= EV_REPLAYED;
    if (idle) *idle = !record;
    return 1;
} catch (...) {
    return without_memory(__func__);
}

void g_add_playlist_event(MANAGER *, const CTL_EVENT *event, int where)
try {
    constexpr double none = nowhere_in_window;
    EventRecord record = {*event, 0, none, none, none, none, ""};
    record.event.rects = nullptr;
    record.event.text = nullptr;
    record.event.layer = nullptr;
    if (where == -1) replay_list.push_front(record);
    if (where == 1) replay_list.push_back(record);
} catch (...) {
    without_memory(__func__);
}

void zl::feed_and_exec_playlist_events(MANAGER *manager, const std::string &text)
{
    std::deque<EventRecord> pending = std::exchange(replay_list, {});
    const bool was_alone = std::exchange(list_alone, true);
    const unsigned pending_idle = std::exchange(idle_events, 0);
    std::istringstream records(text);
    while (std::optional<EventRecord> record = EventRecord::read(records))
        replay_list.push_back(*record);
    CTL_EVENT event;
    while (g_ctl_handle_finish_button && manager->control && next_event(manager, &event, false))
        g_manager_dispatch_event(manager, &event);
    replay_list = std::move(pending);
    list_alone = was_alone;
    idle_events = pending_idle;
}
