// Fe2d and Fe3d, finite-element functions: their data and copies.
#include "zolpa/fe/functions.h"

#include <algorithm>

#include "fe/functions/vertex_values.hh"
#include "kernel/objects/class.hh"
#include "kernel/system/text.hh"

using namespace zl;
using namespace zl::fe;

/// A triangulation that carries a function: values at its points, or what a call-back of the client
/// computes on each triangle.
ZL_CLASS(Fe2d, Triang2d, FE2D);
/// A tetrahedral mesh that carries a function: values at its points, or what a call-back of the
/// client computes in each tetrahedron.
ZL_CLASS(Fe3d, Triang3d, FE3D);

namespace
{

// Copies carry it: the client's function would look for data that they do not have.
template <class Fe> void zero(Fe *function, int, const double *, double *values)
{
    std::fill_n(values, std::max(function->dimension_of_value, 0), 0);
}

// The bodies of the methods that both classes have.

template <class Fe> void *free_function(const char *refusal)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    free_data<Fe>(self);
    return self.done(send(self, "^free"));
}

template <class Fe> void *softcopy(Fe *target, const char *refusal)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    if (target == self) return self.done();
    Fe *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    free_data(copy);
    copy->dimension_of_value = self->dimension_of_value;
    copy->polynomial_order = self->polynomial_order;
    copy->f = zero<Fe>;
    return self.done(copy);
}

// The superclass sends "softcopy" to the receiver.
template <class Fe> void *hardcopy(const char *refusal)
{
    Self<Fe> self(on_instance);
    if (!self) return self.fail(refusal);
    return self.done(send(self, "^hardcopy"));
}

template <class Fe>
void *get_info(INSTANCE *list, const char *dimension_format, const char *order_format)
{
    ZL_RECEIVER(Fe);
    send(self, "^get-info", list);
    send(list, "add-to-list", format(dimension_format, self->dimension_of_value).c_str());
    send(list, "add-to-list", format(order_format, self->polynomial_order).c_str());
    return self.done();
}

} // namespace

extern "C" void *fe2d_free()
{
    return free_function<FE2D>("free : can't free Class Fe2d");
}
ZL_METHOD(Fe2d, "free", fe2d_free, changes);

/// Copies the mesh into `target`, or into a new instance for NULL, and returns that. Its function
/// has as many components, but all are 0: "copy" takes the values along.
extern "C" void *fe2d_softcopy(FE2D *target)
{
    return softcopy(target, "softcopy (Fe2d): ...\a");
}
ZL_METHOD(Fe2d, "softcopy", fe2d_softcopy, METHOD_UPDATES);

/// Returns a new instance with a copy of the mesh, which the caller owns. Its function is 0, as
/// after "softcopy".
extern "C" void *fe2d_hardcopy()
{
    return hardcopy<FE2D>("hardcopy (Fe2d): ...\a");
}
ZL_METHOD(Fe2d, "hardcopy", fe2d_hardcopy, METHOD_UPDATES);

/// A new instance with the given name and copies of the mesh, the evaluation function and its data
/// block. The caller deletes it.
extern "C" void *fe2d_copy(const char *name)
{
    Self<FE2D> self(on_instance);
    if (!self) return self.fail("copy : can't copy class Fe2d");
    FE2D *copy = send(self, "^copy", name);
    if (!copy) return self.done(nullptr);
    copy->dimension_of_value = self->dimension_of_value;
    copy->polynomial_order = self->polynomial_order;
    copy->f = self->f;
    if (!self->data || self->size_of_data < 1) return self.done(copy);
    free_data(copy);
    copy->data = g_mem_alloc(self->size_of_data);
    if (!copy->data) return self.done(send(copy, "delete"));
    copy->size_of_data = self->size_of_data;
    memcpy(copy->data, self->data, self->size_of_data);
    return self.done(copy);
}
ZL_METHOD(Fe2d, "copy", fe2d_copy, METHOD_UPDATES);

extern "C" void *fe2d_get_info(INSTANCE *list)
{
    return get_info<FE2D>(list, "dim of value        : %d", "polynomial order    : %d");
}
ZL_METHOD(Fe2d, "get-info", fe2d_get_info, METHOD_UPDATES);

extern "C" void *fe3d_free()
{
    return free_function<FE3D>("free : can't free Class Fe3d");
}
ZL_METHOD(Fe3d, "free", fe3d_free, changes);

/// Copies the mesh into `target`, or into a new instance for NULL, and returns that. Its function
/// has as many components, but all are 0: the client gives it another.
extern "C" void *fe3d_softcopy(FE3D *target)
{
    return softcopy(target, "softcopy (Fe3d): ...\a");
}
ZL_METHOD(Fe3d, "softcopy", fe3d_softcopy, changes);

/// Returns a new instance with a copy of the mesh, which the caller owns. Its function is 0, as
/// after "softcopy".
extern "C" void *fe3d_hardcopy()
{
    return hardcopy<FE3D>("hardcopy (Fe3d): ...\a");
}
ZL_METHOD(Fe3d, "hardcopy", fe3d_hardcopy, changes);

extern "C" void *fe3d_get_info(INSTANCE *list)
{
    return get_info<FE3D>(list, "dim of value         : %d", "polynomial order     : %d");
}
ZL_METHOD(Fe3d, "get-info", fe3d_get_info, changes);
