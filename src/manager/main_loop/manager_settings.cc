// The section "/Manager" of the resource files.
#include <cstring>

#include "kernel/objects/class.hh"
#include "kernel/resources/rcdev.hh"
#include "zolpa/manager/manager.h"

using namespace zl;

extern "C" void *manager_get_rclist()
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    G_LIST *list = g_rclist_add(inherited_settings(), "ask_on_exit", &self->ask_on_exit, RC_INT);
    list = g_rclist_add(list, "user_level", &self->user_level, RC_INT);
    return self.done(g_rclist_add(list, "expert", &self->user_level, RC_INT));
}
ZL_METHOD(Manager, "get-rclist", manager_get_rclist, 0);

extern "C" void *manager_resource(RC_ITEM *item, G_LIST *list)
{
    Self<MANAGER> self(on_instance);
    if (!self) return self.refuse();
    bool is_hotkey = item->type == RC_GROUP && strcmp(item->identifier, "hotkey") == 0;
    if (is_hotkey) return self.done(); // STAND-IN: there are none yet
    return self.done_if(take_setting("/Manager", item, list));
}
ZL_METHOD(Manager, "resource", manager_resource, 0);
