// Control devices with two buffers: what changes in the window has to be drawn into both.
#pragma once

#include "zolpa/devices/graphicdev.h"
#include "zolpa/manager/ctldev.h"

namespace zl
{

inline bool has_two_buffers(const CONTROLDEVICE *device)
{
    constexpr int is_double_buffered = 17;
    int answer = 0;
    device->attribute(G_MODE_GET, is_double_buffered, &answer);
    return answer;
}

} // namespace zl
