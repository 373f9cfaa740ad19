// The class with the settings of minimisations and their progress window.
#pragma once

#include "zolpa/kernel/object.h"

namespace zl
{

// NULL until the project "dual" is first used. It has methods only while that is in use.
extern CLASS *MinInfo;

} // namespace zl
