// CbmPart: a partition whose bounds are values.
#include "colorbar/mappings/partition.hh"

using namespace zl;
using namespace zl::partitions;

/// Bounds divide the values into areas, each with a module of its own.
ZL_CLASS(CbmPart, ColorbarModule, CBMPART);

// ---- what the colour bar and clients call

ITEM *g_cbmpart_get_interactives(COLORBARMODULE *mapping)
{
    return panel(as<CBMPART>(mapping));
}

int g_cbmpart_get_color(COLORBARMODULE *mapping, double value, double rgb[3])
{
    return map_color(as<CBMPART>(mapping), value, rgb);
}

int g_cbmpart_get_opacity(COLORBARMODULE *mapping, double value, double *opacity)
{
    return map_opacity(as<CBMPART>(mapping), value, opacity);
}

int g_cbmpart_get_rgba(COLORBARMODULE *mapping, double value, double rgba[4])
{
    return map_rgba(as<CBMPART>(mapping), value, rgba);
}

int g_cbmpart_add_module(CBMPART *partition, CLASS *isa)
{
    return registry_of(partition).add(isa);
}

int g_cbmpart_remove_module(CBMPART *partition, CLASS *isa)
{
    return registry_of(partition).remove(isa);
}

int g_cbmpart_check_module_class(CLASS *isa)
{
    return registry_of<CBMPART>(nullptr).accepts(isa);
}

CBM_HANDLER *g_cbmpart_modulehandler_for_value(CBMPART *partition, int value)
{
    return registry_of(partition).for_value(value);
}

CBM_HANDLER *g_cbmpart_modulehandler_for_class(CBMPART *partition, CLASS *isa)
{
    return registry_of(partition).for_class(isa);
}

COLORBARMODULE *g_cbmpart_moduleinst_create(CBMPART *partition, CLASS *isa)
{
    return registry_of(partition).create(isa, partition->name);
}

int g_cbmpart_moduleinst_set(CBMPART *partition, COLORBARMODULE *mapping)
{
    return set_current_module(partition, mapping);
}

int g_cbmpart_moduleinst_remove(CBMPART *partition)
{
    return set_current_module(partition, nullptr);
}

int g_cbmpart_descr_moduleinst_set(CBMPART *partition, CBM_AREA *area, COLORBARMODULE *mapping)
{
    return install(partition, *area, mapping);
}

// ---- the methods

/// Makes a partition without bounds.
extern "C" void *cbmpart_new_instance(const char *name)
{
    return make<CBMPART>(name);
}
ZL_METHOD(CbmPart, "new-instance", cbmpart_new_instance, 0);

extern "C" void *cbmpart_free()
{
    return release<CBMPART>();
}
ZL_METHOD(CbmPart, "free", cbmpart_free, 0);

extern "C" void *cbmpart_softcopy(CBMPART *target)
{
    return copy_module(target, CbmPart, copy_partition<CBMPART>);
}
ZL_METHOD(CbmPart, "softcopy", cbmpart_softcopy, METHOD_UPDATES);

extern "C" void *cbmpart_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMPART);
    return self.done_if(code<CBMPART>(self, xdrs));
}
ZL_METHOD(CbmPart, "xdr", cbmpart_xdr, 0);

extern "C" void *cbmpart_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "partition",
                    {nullptr, nullptr, 0, g_cbmpart_get_interactives, g_cbmpart_get_color,
                     g_cbmpart_get_opacity, g_cbmpart_get_rgba});
}
ZL_METHOD(CbmPart, "get-descr", cbmpart_get_descr, 0);

extern "C" void *cbmpart_set_colorbar(COLORBAR *bar)
{
    ZL_RECEIVER(CBMPART);
    pass_bar_on<CBMPART>(self, bar);
    return self.done();
}
ZL_METHOD(CbmPart, "set-colorbar", cbmpart_set_colorbar, 0);

/// Says on which side of its bound a module maps: CBM_RIGHT or CBM_LEFT.
extern "C" void *cbmpart_set_orientation(int side)
{
    ZL_RECEIVER(CBMPART);
    self->orientation = side;
    show_settings<CBMPART>(self);
    return self.done();
}
ZL_METHOD(CbmPart, "set-orientation", cbmpart_set_orientation, 0);

/// Says what happens beyond the ends: CBM_ONCE, CBM_REPEAT or CBM_MIRROR.
extern "C" void *cbmpart_set_mode(int mode)
{
    ZL_RECEIVER(CBMPART);
    self->mode = mode;
    show_settings<CBMPART>(self);
    return self.done();
}
ZL_METHOD(CbmPart, "set-mode", cbmpart_set_mode, 0);

/// Adds a bound, and the module of its area or NULL, which then belongs to the partition.
extern "C" void *cbmpart_add_area(const char *name, double bound, COLORBARMODULE *mapping)
{
    ZL_RECEIVER(CBMPART);
    return self.done_if(add_area<CBMPART>(self, {bound, name, mapping}));
}
ZL_METHOD(CbmPart, "add-area", cbmpart_add_area, 0);

/// Gives the area that is chosen in the editor a new module of the class that has this value in the
/// chooser.
extern "C" void *cbmpart_set_current_module(int value)
{
    ZL_RECEIVER(CBMPART);
    return self.done_if(choose_module<CBMPART>(self, value));
}
ZL_METHOD(CbmPart, "set-current-module", cbmpart_set_current_module, 0);

// What the editor tells the partition.
extern "C" void *cbmpart_catch_me_msg(int code, const int *id)
{
    ZL_RECEIVER(CBMPART);
    return self.done_if(follow_editor<CBMPART>(self, code, id));
}
ZL_METHOD(CbmPart, "catch-me-msg", cbmpart_catch_me_msg, 0);

/// Offers the user a module class for the areas, given by the address of its variable.
extern "C" void *cbmpart_add_module(CLASS **isa)
{
    ZL_RECEIVER(CBMPART);
    if (isa) g_cbmpart_add_module(self, *isa);
    return self.done();
}
ZL_METHOD(CbmPart, "add-module", cbmpart_add_module, 0);

/// Offers the user module classes: an array of addresses of their variables that ends with NULL.
extern "C" void *cbmpart_add_modules(CLASS ***classes)
{
    ZL_RECEIVER(CBMPART);
    for_classes<CBMPART>(self, classes, g_cbmpart_add_module);
    return self.done();
}
ZL_METHOD(CbmPart, "add-modules", cbmpart_add_modules, 0);

/// Takes back what "add-module" did.
extern "C" void *cbmpart_remove_module(CLASS **isa)
{
    ZL_RECEIVER(CBMPART);
    if (isa) g_cbmpart_remove_module(self, *isa);
    return self.done();
}
ZL_METHOD(CbmPart, "remove-module", cbmpart_remove_module, 0);

/// Takes back what "add-modules" did.
extern "C" void *cbmpart_remove_modules(CLASS ***classes)
{
    ZL_RECEIVER(CBMPART);
    for_classes<CBMPART>(self, classes, g_cbmpart_remove_module);
    return self.done();
}
ZL_METHOD(CbmPart, "remove-modules", cbmpart_remove_modules, 0);

ZL_FORMER_NAME(CbmSI, cbmsi, CbmPart, cbmpart, CBMPART);
