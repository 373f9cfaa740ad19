// The layout's side of groups: what others need when a group or a member ends.
#pragma once

#include "zolpa/manager/item.h"

namespace zl
{

// Takes all members out of a group that is freed. Those that nobody else holds are freed with it.
void release_members(GROUP *group);

// An item is freed although a group still has it.
void forget_member(ITEM *item);

} // namespace zl
