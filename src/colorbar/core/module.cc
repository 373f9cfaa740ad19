// ColorbarModule, the superclass of everything that maps values to colours for a bar.
#include "colorbar/core/bar.hh"
#include "kernel/objects/free_hook.hh"

using namespace zl;

ZL_CLASS(ColorbarModule, Root, COLORBARMODULE);

extern "C" void *colorbarmodule_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    COLORBARMODULE *made = send(self, "^new-instance", name);
    return made ? self.done(made)
                : self.fail("ColorbarModule new-instance: superclass call failed.");
}
ZL_METHOD(ColorbarModule, "new-instance", colorbarmodule_new_instance, 0);

extern "C" void *colorbarmodule_free()
{
    ZL_RECEIVER(COLORBARMODULE);
    watch(self->colorbar, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(ColorbarModule, "free", colorbarmodule_free, 0);

// The bar is not stored: it tells the module about itself after reading.
extern "C" void *colorbarmodule_xdr(XDR *)
{
    Self<COLORBARMODULE> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(ColorbarModule, "xdr", colorbarmodule_xdr, 0);

/// Tells the module which bar uses it. The module holds no reference to the bar.
extern "C" void *colorbarmodule_set_colorbar(COLORBAR *bar)
{
    ZL_RECEIVER(COLORBARMODULE);
    watch(self->colorbar, bar);
    return self.done();
}
ZL_METHOD(ColorbarModule, "set-colorbar", colorbarmodule_set_colorbar, 0);

/// Returns the module itself; its bar stands in the field `colorbar`.
extern "C" void *colorbarmodule_get_colorbar()
{
    Self<COLORBARMODULE> self(on_instance);
    return self ? self.done() : self.refuse();
}
ZL_METHOD(ColorbarModule, "get-colorbar", colorbarmodule_get_colorbar, 0);
