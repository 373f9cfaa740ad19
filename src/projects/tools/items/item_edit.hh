// What the files of the project "item-edit" share.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl::item_edit
{

// These become NULL when they are freed.
extern ITEM *marked_item;
extern LAYER *edit_layer;

extern int editor_active;    // clicks mark items
extern int key_ps_interface; // F1 to F3 print

// After a member has changed its size, place or rank. Does nothing for NULL.
void lay_out_again(GROUP *group);

// Puts versions of the manager's "cause-action" and "check-refresh" in their place that take the
// clicks and draw the marks, and takes them away again.
void take_over_manager();
void give_manager_back();

} // namespace zl::item_edit
