// The layer that the middle of the navigation cross opens: what an object tells of itself, and its
// name, which the user can change.
#include <cstdio>
#include <cstring>

#include "menus/pages/pages.hh"
#include "zolpa/widgets/input.h"

using namespace zl;

namespace
{

// A choice list is made into one that is only read.
void refit(XLIST *list, LAYER *layer, const char *name)
{
    snprintf(list->choice, sizeof list->choice, "%s", name);
    send(list->list, "set", INACTIVE);
    for (ITEM *member : members(as_group(list))) {
        if (g_has_superclass(member, Input)) {
            send(member, "set-action", "set-instance-name");
            send(member, "set-tab-action", nullptr);
            send(member, "update");
        } else if (strcmp(member->name, "Ok") == 0) {
            send(member, "set-instance", layer);
            send(member, "set-method", "remove");
        } else if (g_has_superclass(member, Button)) {
            send(list, "remove-inter", member);
            send(member, "delete");
        }
    }
}

} // namespace

/// Opens a layer with the lines of "get-info".
extern "C" void *root_info()
{
    ZL_RECEIVER(INSTANCE);
    MANAGER *manager = send(Manager, "get-stdmgr");
    if (!manager) return self.done(nullptr);
    XLIST *list = send(XList, "new-instance", nullptr, nullptr, "info-list");
    if (!list) return self.done(nullptr);
    LAYER *layer = new_item(Layer, I_Name, "info-list", I_Size, 12, 9.25, I_Redraw, 0, I_End);
    refit(list, layer, self->name);
    send(list, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(layer, "add-inter", list);
    const int marks = self == marked_object() && self->refcount > 0; // the mark is not counted
    self->refcount -= marks;
    send(self, "get-info", list);
    self->refcount += marks;
    send(manager, "add-layer", layer);
    ends_with(manager, layer);
    return self.done();
}
ZL_METHOD(Root, "info", root_info, 0);

extern "C" void *input_set_instance_name()
{
    ZL_RECEIVER(INPUT);
    if (!standard_manager) return self.fail("input_set_instance_name: can't get manager");
    if (!current_object()) return self.fail("input_set_instance_name: can't get current object");
    send(current_object(), "set-name", self->text);
    send(standard_manager, "recalc-cross");
    return self.done();
}
ZL_METHOD(Input, "set-instance-name", input_set_instance_name, 0);
