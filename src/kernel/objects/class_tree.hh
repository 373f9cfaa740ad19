// The tree of classes, with their methods and instances.
#pragma once

#include <string>
#include <vector>

#include "zolpa/kernel/object.h"

namespace zl
{
// Answers "delete" sent to a class. Refuses a class that has instances or subclasses.
void delete_class(CLASS *isa);

// Depth first, each class before those below it.
std::vector<CLASS *> class_and_subclasses(CLASS *isa);

// The methods that the class itself defines, in the order of its tree.
std::vector<const METHOD *> own_methods(const CLASS *isa);

// The newest instance of exactly this class and name, or NULL.
INSTANCE *find_instance(const CLASS *isa, const char *name);

// "C: sphere" is a copy of "sphere", "C:C: sphere" a copy of that. Deep copies have "H:" instead.
std::string copy_name(const char *prefix, const char *name);
std::string_view original_name(std::string_view name);
} // namespace zl

extern "C" void g_delete_class_addons(CLASS *isa);
