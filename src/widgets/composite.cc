// What widgets that are made of other widgets have in common.
#include "widgets/composite.hh"

#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/checkbox.h"
#include "zolpa/widgets/input.h"

void zl::unbind_members(GROUP *group)
{
    for (ITEM *member : members(group)) {
        if (g_has_superclass(member, Bar1d) || g_has_superclass(member, Input))
            send(member, "set-variable", nullptr);
        else if (g_has_superclass(member, CheckField))
            reinterpret_cast<CHECKFIELD *>(member)->bit_field = nullptr;
        else if (g_has_superclass(member, Checkbox))
            reinterpret_cast<CHECKBOX *>(member)->variable = nullptr;
        else if (g_has_superclass(member, Group))
            unbind_members(reinterpret_cast<GROUP *>(member));
    }
}

void zl::close_layer(LAYER *&layer)
{
    LAYER *open = layer;
    watch(layer, nullptr);
    if (open) send(open, "remove");
}
