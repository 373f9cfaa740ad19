// Events that are written down and played again.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// Adds an event to the log, when there is one.
void log_event(MANAGER *manager, const CTL_EVENT *event);

// The session ended well: its log isn't needed any more.
void end_event_log(MANAGER *manager);

} // namespace zl
