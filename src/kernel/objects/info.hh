// The answer to "get-info": lines of text that are added to the list of the caller.
//
//     send(self, "^get-info", list);
//     InfoLines add(list);
//     add(format("radius : %f", self->radius));
#pragma once

#include <string>

#include "kernel/system/text.hh"
#include "zolpa/kernel/object.h"

namespace zl
{

class InfoLines
{
public:
    explicit InfoLines(INSTANCE *list) : list(list) {}
    void operator()(const std::string &line) const { send(list, "add-to-list", line.c_str()); }

private:
    INSTANCE *list;
};

} // namespace zl
