// The actions of the menus that connect an object with the one marked in the manager's object tree.
#include "zolpa/manager/manager.h"

#include "kernel/objects/class.hh"

using namespace zl;

/// Makes the object depend on the one marked in the manager.
extern "C" void *root_set_mark_ingr_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.fail("Root connect-marked: Manager not available.");
    INSTANCE *marked = send(manager, "get-mark-instance");
    if (marked)
        send(self, "connect", marked->name, marked, self->name);
    else
        g_infobox("Root set-mark-ingr", "no object marked.");
    return self.done();
}
ZL_METHOD(Root, "set-mark-ingr-send", root_set_mark_ingr_send, METHOD_OUTDATES);

/// Makes the object marked in the manager depend on this one.
extern "C" void *root_set_mark_dep_send()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    INSTANCE *marked = manager ? send(manager, "get-mark-instance") : nullptr;
    if (marked)
        send(marked, "connect", self->name, self, marked->name);
    else
        g_infobox("Root set-mark-dep", "no object marked.");
    return self.done();
}
ZL_METHOD(Root, "set-mark-dep-send", root_set_mark_dep_send, METHOD_OUTDATES);
