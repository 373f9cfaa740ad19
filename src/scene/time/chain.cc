// Chain, a sequence of objects that belong together: a scene for each, with a flag.
#include <rpc/xdr.h>

#include "kernel/objects/class.hh"
#include "zolpa/kernel/xdr.h"
#include "zolpa/scene/scene.h"

using namespace zl;

ZL_CLASS(Chain, Scene, CHAIN);

extern "C" void *chain_xdr(XDR *xdrs)
{
    Self<CHAIN> self(on_instance);
    if (!self) return self.refuse();
    int version = 1;
    bool coded = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                 xdr_int(xdrs, &self->flags);
    return self.done_if(coded);
}
ZL_METHOD(Chain, "xdr", chain_xdr, changes);
