// What every item needs to reach: the standard manager and the standard control device.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// NULL while nobody has asked for one. Items look here, because "get-stdmgr" would open windows.
extern MANAGER *standard_manager;

// Opens the control window when it is needed first, but not in batch mode: there it may be NULL.
inline CONTROLDEVICE *control_device()
{
    if (g_batch_mode && !(standard_manager && standard_manager->control)) return nullptr;
    return send(ControlDevice, "get-stddev");
}

} // namespace zl
