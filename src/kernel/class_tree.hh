// The tree of classes: what the kernel's own files do with it.
#pragma once

#include "zolpa/object.h"

namespace zl
{
// Answers "delete" sent to a class. Refuses a class that has instances or subclasses.
void delete_class(CLASS *isa);
} // namespace zl

extern "C" void g_delete_class_addons(CLASS *isa);
