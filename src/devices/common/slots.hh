// The operations of a graphic device, taken together.
#pragma once

#include <cstddef>
#include <span>

#include "zolpa/devices/graphicdev.h"

namespace zl
{

// The operations lie side by side, whatever their types.
inline std::span<ZL_CODE> operations_of(GRAPHICDEVICE *dev)
{
    static_assert(offsetof(GRAPHICDEVICE, user_break) - offsetof(GRAPHICDEVICE, update) ==
                  61 * sizeof(ZL_CODE));
    auto *first = reinterpret_cast<ZL_CODE *>(&dev->update);
    auto *last = reinterpret_cast<ZL_CODE *>(&dev->user_break);
    return {first, last + 1};
}

// Puts the no-op into an operation whose type differs.
template <class Operation> void disable(Operation &operation)
{
    operation = reinterpret_cast<Operation>(reinterpret_cast<ZL_CODE>(graphicdevice_dummy));
}

// Without its window a device does nothing any more, and interrupts whoever asks whether to go on
// drawing. The operation that noticed it still runs to its end. `Info` is what the devices of the
// class keep for themselves.
template <class Info> void silence(GRAPHICDEVICE *dev)
{
    static_cast<Info *>(dev->dev_info)->lost = true;
    for (ZL_CODE &operation : operations_of(dev))
        if (operation) disable(operation);
    dev->user_break = [] { return 1; };
}

// All windows of a display go with the connection to it.
template <class Info, class Display> void silence_devices(const CLASS *isa, Display *display)
{
    for (INSTANCE *instance = isa->first_instance; instance; instance = instance->next) {
        auto *dev = reinterpret_cast<GRAPHICDEVICE *>(instance);
        auto *info = static_cast<Info *>(dev->dev_info);
        if (info && info->display == display) silence<Info>(dev);
    }
}

} // namespace zl
