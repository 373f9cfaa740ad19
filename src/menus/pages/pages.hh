// What the pages of the standard menu share. Each page keeps its items in variables that are set
// with `watch`: the menu ends with its manager, and the next manager makes a new one.
#pragma once

#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "zolpa/menus/pages.h"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/new_item.h"

namespace zl
{

// The object on show, or NULL. No manager is made.
inline INSTANCE *current_object()
{
    return standard_manager ? standard_manager->current : nullptr;
}

// A layer that is opened again and again: it appears and goes with its opener, and ends with it.
inline void keep_layer(void *opener, LAYER *layer)
{
    send(opener, "layer-list-add", layer); // makes the opener its creator
    send(opener, "layer-list-remove", layer);
    ends_with(opener, layer);
}

// ---- parts of the page "manag"

ITEM *new_local_time_group();
ITEM *new_animation_group();
// The local time ruler shows the time of the first object in the tree that has one.
void bind_local_time(INSTANCE *tree);

ITEM *new_tree_group();
ITEM *new_scene_group();
ITEM *new_formats_button();

// The object that the user marked, or NULL; and the button that shows whether there is one.
INSTANCE *marked_object();
void show_mark();
constexpr int marked_color = BLUE_COLOR;

// Whether the navigation cross leads from one object down to another.
bool leads_to(INSTANCE *start, const INSTANCE *target);

// The layer "switches", if it was made, shows what the graphic device has now.
void show_device_switches();

} // namespace zl
