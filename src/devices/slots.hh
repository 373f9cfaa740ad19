// Filling the operations of a graphic device.
#pragma once

#include "zolpa/graphicdev.h"

namespace zl
{

// Puts a function into an operation whose type differs, such as the no-op, or a function of OpenGL
// that returns nothing where the operation returns an int that nobody reads.
template <class Operation, class Function> void fill(Operation &operation, Function *function)
{
    operation = reinterpret_cast<Operation>(reinterpret_cast<ZL_CODE>(function));
}

// Whether the device implements an operation.
template <class Operation> bool is_filled(const GRAPHICDEVICE *dev, Operation operation)
{
    return reinterpret_cast<ZL_CODE>(operation) != reinterpret_cast<ZL_CODE>(dev->noop);
}

// After the connection to its display broke, a device does nothing any more. The operation that
// noticed it still runs to its end.
inline void silence(GRAPHICDEVICE *dev)
{
    auto *first = reinterpret_cast<ZL_CODE *>(&dev->update);
    auto *last = reinterpret_cast<ZL_CODE *>(&dev->user_break);
    for (auto *operation = first; operation <= last; operation++)
        if (*operation) *operation = reinterpret_cast<ZL_CODE>(graphicdevice_dummy);
}

} // namespace zl
