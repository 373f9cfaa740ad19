// The body of a project's add method that brings one new object into the scene.
#pragma once

#include "projects/project.hh"

namespace zl
{

inline void *add_new_object(CLASS *isa, const char *name)
{
    ZL_RECEIVER(PROJECT);
    INSTANCE *object = isa ? send(isa, "new-instance", name) : nullptr;
    return self.done_if(object && send(self, "set-object", object));
}

} // namespace zl
