// The section "/Manager" of the resource files.
#include <cstdio>
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "manager/macros/hotkeys.hh"
#include "manager/macros/recorded_events.hh"

using namespace zl;

extern "C" void *manager_get_rclist()
{
    ZL_RECEIVER(MANAGER);
    G_LIST *list = g_rclist_add(inherited_settings(), "ask_on_exit", &self->ask_on_exit, RC_INT);
    list = g_rclist_add(list, "user_level", &self->user_level, RC_INT);
    list = g_rclist_add(list, "expert", &self->user_level, RC_INT);
    list = g_rclist_add(list, "log_events", &log_events, RC_INT);
    list = g_rclist_add(list, "replay_delay", &replay_delay, RC_INT);
    return self.done(g_rclist_add(list, "replay_scale", &replay_scale, RC_DOUBLE));
}
ZL_METHOD(Manager, "get-rclist", manager_get_rclist, 0);

extern "C" void *manager_resource(RC_ITEM *item, G_LIST *list)
{
    ZL_RECEIVER(MANAGER);
    bool is_hotkey = item->type == RC_GROUP && strcmp(item->identifier, "hotkey") == 0;
    if (is_hotkey) return self.done_if(parse_hotkey_group(self, item->device));
    const bool taken = take_setting("/Manager", item, list);
    if (strcmp(item->identifier, "help") == 0)
        printf("Additionally available:\n\thotkey of type Group\n\thelp\n");
    return self.done_if(taken);
}
ZL_METHOD(Manager, "resource", manager_resource, 0);
