// Failures in the message line, for users who don't look at the terminal.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

// Shows what was reported since "forget_reports".
void show_reports(MANAGER *manager);

// Brings back the text that a report has replaced.
void forget_reports(MANAGER *manager);

} // namespace zl
