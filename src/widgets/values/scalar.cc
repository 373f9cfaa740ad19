// G_Scalar, the base of the typed values: whether a value is set, and how it is to be printed. The
// classes that hold one stand in typed_values.cc.
#include <rpc/xdr.h>

#include "kernel/memory/new_record.hh"
#include "kernel/objects/class.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/widgets/values.h"

using namespace zl;

/// The base of the typed values: objects that hold one number, text, method name or vector, and
/// know whether it has been set.
ZL_CLASS(G_Scalar, Root, G_SCALAR);
/// The base of G_Float, G_Double, G_Int, G_UInt, G_Long and G_ULong.
ZL_CLASS(G_Number, G_Scalar, G_SCALAR);

extern "C" void *g_scalar_free()
{
    ZL_RECEIVER(G_SCALAR);
    self->print_format = g_strfree(self->print_format);
    return self.done(send(self, "^free"));
}
ZL_METHOD(G_Scalar, "free", g_scalar_free, 0);

/// Returns NULL: only numbers, and their classes, answer themselves.
extern "C" void *g_scalar_is_num()
{
    Self<G_SCALAR> self(on_both);
    return self.done(nullptr);
}
ZL_METHOD(G_Scalar, "is-num", g_scalar_is_num, 0);

/// Returns the receiver, which may be a class.
extern "C" void *g_number_is_num()
{
    Self<G_SCALAR> self(on_both);
    return self.done();
}
ZL_METHOD(G_Number, "is-num", g_number_is_num, 0);

/// Returns NULL when there is no value.
extern "C" void *g_scalar_is_set()
{
    ZL_RECEIVER(G_SCALAR);
    return self.done_if(self->flags & SCALAR_IS_SET);
}
ZL_METHOD(G_Scalar, "is-set", g_scalar_is_set, METHOD_UPDATES);

/// From now on there is no value.
extern "C" void *g_scalar_unset()
{
    ZL_RECEIVER(G_SCALAR);
    self->flags &= ~SCALAR_IS_SET;
    return self.done();
}
ZL_METHOD(G_Scalar, "unset", g_scalar_unset, changes);

/// Keeps a copy of the format with which "inv-eval" prints; NULL brings the usual one back. It has
/// one conversion of the value's type, and three for a vector.
extern "C" void *g_scalar_set_print_format(const char *format)
{
    ZL_RECEIVER(G_SCALAR);
    char *copy = new_optional_text(format);
    g_strfree(self->print_format);
    self->print_format = copy;
    return self.done();
}
ZL_METHOD(G_Scalar, "set-print-format", g_scalar_set_print_format, changes);

extern "C" void *g_scalar_softcopy(G_SCALAR *target)
{
    ZL_RECEIVER(G_SCALAR);
    if (target && !g_has_superclass(target, self->isa))
        return self.fail("g_scalar_softcopy: the target is of another type");
    G_SCALAR *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    copy->flags = self->flags;
    send(copy, "set-print-format", self->print_format);
    return self.done(copy);
}
ZL_METHOD(G_Scalar, "softcopy", g_scalar_softcopy, METHOD_UPDATES);

extern "C" void *g_scalar_xdr(XDR *xdrs)
{
    ZL_RECEIVER(G_SCALAR);
    int version = 1;
    return self.done_if(g_xdr_version(xdrs, &version) && version == 1 &&
                        xdr_u_int(xdrs, &self->flags) && g_xdr_string(xdrs, &self->print_format));
}
ZL_METHOD(G_Scalar, "xdr", g_scalar_xdr, changes);
