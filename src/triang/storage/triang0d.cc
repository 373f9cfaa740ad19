// Triang0d, single points.
#include <rpc/xdr.h>

#include "triang/storage/storage.hh"

using namespace zl;

/// A single point.
ZL_CLASS(Triang0d, TreeObject, TRIANG0D);

extern "C" void *triang0d_xdr(XDR *xdrs)
{
    ZL_RECEIVER(TRIANG0D);
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && xdr_double(xdrs, &self->x) &&
                 xdr_double(xdrs, &self->y) && xdr_double(xdrs, &self->z);
    return self.done_if(coded);
}
ZL_METHOD(Triang0d, "xdr", triang0d_xdr, changes);

/// Copies the point into `target`, or for NULL into a new one that the caller owns. Returns the
/// copy.
extern "C" void *triang0d_softcopy(TRIANG0D *target)
{
    ZL_RECEIVER(TRIANG0D);
    TRIANG0D *copy = send(self, "^softcopy", target);
    if (!copy) return self.done(nullptr);
    copy->x = self->x;
    copy->y = self->y;
    copy->z = self->z;
    return self.done(copy);
}
ZL_METHOD(Triang0d, "softcopy", triang0d_softcopy, METHOD_UPDATES);
