// What the "read" and "write" methods of binary records share.
#pragma once

#include <algorithm>
#include <vector>

#include "zolpa/kernel/textdev.h"

namespace zl
{

// The class that the next record is named after, or NULL. The device stays where it is.
CLASS *class_of_next_record(TEXTDEVICE *device);

// Reads an object for the display tree, which the caller owns. A file may name any class: NULL for
// one whose objects do not belong there.
INSTANCE *read_tree_object(CLASS *isa);

// Appends to `values`. Memory is taken as they arrive: a damaged record may claim any count.
template <class Value>
bool read_values(const TEXTDEVICE *device, std::vector<Value> &values, long count)
{
    constexpr long part = 1 << 16;
    for (long left = count; left > 0; left -= part) {
        const long next = std::min(left, part);
        values.resize(values.size() + next);
        if (!device->read_bytes(next * long(sizeof(Value)), &*(values.end() - next))) return false;
    }
    return true;
}

// The same for numbers that records before version 3 hold as floats.
bool read_reals(const TEXTDEVICE *device, int version, std::vector<double> &values, long count);

} // namespace zl
