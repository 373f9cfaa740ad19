// The body of a project's add method that brings one new object into the scene.
#pragma once

#include "projects/project.hh"

namespace zl
{

inline void *add_new_object(CLASS *isa, const char *name)
{
    Self<PROJECT> self(on_instance);
    if (!self) return self.refuse();
    INSTANCE *object = isa ? send(isa, "new-instance", name) : Reply(nullptr);
    return self.done_if(object && send(self, "set-object", object));
}

} // namespace zl
