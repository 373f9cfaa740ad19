// Fe2d and Fe3d, finite-element functions: their data and copies.
#include "zolpa/fe/functions.h"

#include <algorithm>

#include "fe/functions/copied_values.hh"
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

// Copies have it in the place of a client's function, which would look for data that they lack.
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
    if (!g_has_superclass(copy, triang::corner_count<Fe> == 3 ? Fe2d : Fe3d))
        return self.done(copy); // the mesh alone
    copy->dimension_of_value = self->dimension_of_value;
    copy->polynomial_order = self->polynomial_order;
    free_data(copy);
    copy->f = zero<Fe>;
    if (!is_known<Fe>(self) || copy_function<Fe>(self, copy)) return self.done(copy);
    if (!target) send(copy, "delete");
    return self.done(nullptr);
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

/// Copies the mesh into `target`, or into a new instance for NULL, and returns that. Values at the
/// points go along. In the place of a function of the client the copy has one with as many
/// components that is 0: "copy" takes it along.
extern "C" void *fe2d_softcopy(FE2D *target)
{
    return softcopy(target, "softcopy (Fe2d): ...\a");
}
ZL_METHOD(Fe2d, "softcopy", fe2d_softcopy, METHOD_UPDATES);

/// Returns a new instance with a copy of the mesh, which the caller owns. Its function is that of
/// "softcopy".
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
    if (copy_function<FE2D>(self, copy)) return self.done(copy);
    return self.done(send(copy, "delete"));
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

/// Copies the mesh into `target`, or into a new instance for NULL, and returns that. Values at the
/// points go along. In the place of a function of the client the copy has one with as many
/// components that is 0: the client gives it another.
extern "C" void *fe3d_softcopy(FE3D *target)
{
    return softcopy(target, "softcopy (Fe3d): ...\a");
}
ZL_METHOD(Fe3d, "softcopy", fe3d_softcopy, changes);

/// Returns a new instance with a copy of the mesh, which the caller owns. Its function is that of
/// "softcopy".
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
