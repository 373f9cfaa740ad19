// The material that a graphic device starts with, and that the page "surf" goes back to.
#pragma once

#include "zolpa/devices/graphicdev.h"

namespace zl
{
constexpr SUPROP_DEV default_material = {{}, {0.5, 0.5, 0.5}, {0.4, 0.4, 0.4}, {0.8, 0.8, 0.8}, 20,
                                         1};
}
