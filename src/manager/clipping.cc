// Drawing an item without touching the layers that cover it.
#include "manager/clipping.hh"

#include <utility>

#include "kernel/class.hh"
#include "zolpa/item.h"

using namespace zl;

static bool in_refresh;

bool zl::is_refreshing()
{
    return in_refresh;
}

void g_item_clip_draw(ITEM *item, const char *method)
{
    bool outer_refresh = std::exchange(in_refresh, true);
    send(item, method);
    in_refresh = outer_refresh;
}
