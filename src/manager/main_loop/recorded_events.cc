// STAND-IN. The event log, its replay, and the hot keys that play events. There are none yet.
#include "manager/main_loop/recorded_events.hh"

#include "kernel/objects/class.hh"

using namespace zl;

void zl::log_event(MANAGER *, const CTL_EVENT *) {}

void zl::end_event_log(MANAGER *) {}

int get_playlist_event(MANAGER *, CTL_EVENT *)
{
    return 0;
}

// A key that no item took. Answers NULL when it isn't a hot key.
extern "C" void *manager_call_hotkey(CTL_EVENT *)
{
    Self<MANAGER> self(on_instance);
    return self ? self.done(nullptr) : self.refuse();
}
ZL_METHOD(Manager, "call-hotkey", manager_call_hotkey, 0);

extern "C" void *manager_at_start()
{
    Self<MANAGER> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(Manager, "at-start", manager_at_start, 0);
