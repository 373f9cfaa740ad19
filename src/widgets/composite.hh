// What widgets that are made of other widgets have in common.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{

// Unbinds all bars, text fields and check boxes in a group, however deep. A widget whose members
// edit its own record does so when it is freed: the client may end it while one of them still acts.
void unbind_members(GROUP *group);

// Ends the layer that a watched pointer leads to, if there is one. It leaves the window at once,
// and is freed after the event at hand.
void close_layer(LAYER *&layer);

} // namespace zl
