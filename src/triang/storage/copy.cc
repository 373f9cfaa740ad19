// Copies of polygons and triangulations under a new name.
#include "triang/storage/storage.hh"

using namespace zl;
using namespace zl::triang;

/// A new instance of the receiver's class with the given name and the receiver's points. The caller
/// deletes it.
extern "C" void *triang1d_copy(const char *name)
{
    Self<TRIANG1D> self(on_instance);
    if (!self) return self.fail("copy : can't copy class Triang1d");
    TRIANG1D *copy = send(self->isa, "new-instance", name);
    if (copy && send(copy, "list-alloc", self->max_number_of_points) &&
        copy->max_number_of_points >= self->number_of_points && copy_points(self, copy))
        return self.done(copy);
    if (copy) send(copy, "delete");
    return self.fail("triang1d_copy : can 't allocate memory");
}
ZL_METHOD(Triang1d, "copy", triang1d_copy, METHOD_UPDATES);

/// A new instance of the receiver's class with the given name and the receiver's points, triangles
/// and neighbours. The caller deletes it.
extern "C" void *triang2d_copy(const char *name)
{
    Self<TRIANG2D> self(on_instance);
    if (!self) return self.fail("copy : can't copy class Triang2d");
    check_loan(self);
    TRIANG2D *copy = send(self->isa, "new-instance", name);
    if (copy &&
        send(copy, "list-alloc", self->max_number_of_points, self->max_number_of_elements) &&
        copy_mesh<TRIANG2D>(self, copy))
        return self.done(copy);
    if (copy) send(copy, "delete");
    return self.fail("triang2d_copy : can 't allocate memory");
}
ZL_METHOD(Triang2d, "copy", triang2d_copy, METHOD_UPDATES);
