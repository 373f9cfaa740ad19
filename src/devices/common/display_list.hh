// Display lists for devices that have none of their own.
#pragma once

#include "zolpa/devices/graphicdev.h"

extern "C" {
int g_dlist_begin_list(int global);
int g_dlist_end_list(void);
int g_dlist_call_list(int list);
int g_dlist_delete_list(int list);
}

namespace zl
{
// The lists of a device that is being freed can no longer be called.
void forget_display_lists(const GRAPHICDEVICE *dev);
} // namespace zl
