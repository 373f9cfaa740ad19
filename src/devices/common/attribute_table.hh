// The tables of attributes of the window devices: a function for each, and what is asked alone.
#pragma once

#include <cstring>

#include "zolpa/devices/graphicdev.h"

namespace zl
{

// `Info` is what the device keeps for itself.
template <class Info> struct Attribute {
    const char *name;
    // Answers whether it handles the mode. NULL: not an attribute of this device.
    bool (*handle)(Info &info, int mode, void *data);
    int answer; // to the question whether the device has it; -1: not a question
};

template <class Value> Value &as(void *data)
{
    return *static_cast<Value *>(data);
}

// An attribute that is a field of the device's own record.
template <auto field, class Info> bool plain(Info &info, int mode, void *data)
{
    auto &value = info.*field;
    if (mode == G_MODE_GET)
        memcpy(data, &value, sizeof value);
    else if (mode == G_MODE_SET)
        memcpy(&value, data, sizeof value);
    return mode == G_MODE_GET || mode == G_MODE_SET;
}

// Replaces a depth cue that makes no sense, with a message in the name of the device's operation.
void keep_in_range(const char *name, DEPTHCUE_TYPE &cue);

template <class Info> bool only_asked(Info &, int, void *)
{
    return false;
}

} // namespace zl
