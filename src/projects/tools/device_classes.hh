// The kinds of device that this program has.
#pragma once

#include "kernel/objects/class_tree.hh"

namespace zl
{

inline std::vector<CLASS *> drivers_of(CLASS *device_class)
{
    std::vector<CLASS *> all = class_and_subclasses(device_class);
    all.erase(all.begin());
    return all;
}

} // namespace zl
