// What the files of the resource device share.
#pragma once

#include <string_view>

#include "zolpa/kernel/rcdev.h"

namespace zl
{
// The resource text that stands before that of every file.
extern const char default_resources[];

// The innermost parse in progress, or NULL.
inline RC_LEVEL *top_level(const RESOURCEDEV *device)
{
    const G_LIST_NODE *top = device->levels->head;
    return top ? static_cast<RC_LEVEL *>(top->data) : nullptr;
}

void free_level(RC_LEVEL *level);

// For "get-rclist" methods: the settings that the superclasses of the running method's class
// declare.
G_LIST *inherited_settings();

// For "resource" methods: gives the value to its setting, or prints the settings of the section
// when it is "help". Reports what no setting takes and answers false.
bool take_setting(const char *section, const RC_ITEM *item, G_LIST *list);
} // namespace zl
