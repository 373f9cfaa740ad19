// CbmPartn: a partition of the range, whatever its values are.
#include "colorbar/mappings/partition.hh"

using namespace zl;
using namespace zl::partitions;

/// Like CbmPart, with bounds that are fractions of the range, and without a mode.
ZL_CLASS(CbmPartn, ColorbarModule, CBMPARTN);

// ---- what the colour bar and clients call

ITEM *g_cbmpartn_get_interactives(COLORBARMODULE *mapping)
{
    return panel(as<CBMPARTN>(mapping));
}

int g_cbmpartn_get_color(COLORBARMODULE *mapping, double value, double rgb[3])
{
    return map_color(as<CBMPARTN>(mapping), value, rgb);
}

int g_cbmpartn_get_opacity(COLORBARMODULE *mapping, double value, double *opacity)
{
    return map_opacity(as<CBMPARTN>(mapping), value, opacity);
}

int g_cbmpartn_get_rgba(COLORBARMODULE *mapping, double value, double rgba[4])
{
    return map_rgba(as<CBMPARTN>(mapping), value, rgba);
}

int g_cbmpartn_add_module(CBMPARTN *partition, CLASS *isa)
{
    return registry_of(partition).add(isa);
}

int g_cbmpartn_remove_module(CBMPARTN *partition, CLASS *isa)
{
    return registry_of(partition).remove(isa);
}

int g_cbmpartn_check_module_class(CLASS *isa)
{
    return registry_of<CBMPARTN>(nullptr).accepts(isa);
}

CBM_HANDLER *g_cbmpartn_modulehandler_for_value(CBMPARTN *partition, int value)
{
    return registry_of(partition).for_value(value);
}

CBM_HANDLER *g_cbmpartn_modulehandler_for_class(CBMPARTN *partition, CLASS *isa)
{
    return registry_of(partition).for_class(isa);
}

COLORBARMODULE *g_cbmpartn_moduleinst_create(CBMPARTN *partition, CLASS *isa)
{
    return registry_of(partition).create(isa, partition->name);
}

int g_cbmpartn_moduleinst_set(CBMPARTN *partition, COLORBARMODULE *mapping)
{
    return set_current_module(partition, mapping);
}

int g_cbmpartn_moduleinst_remove(CBMPARTN *partition)
{
    return set_current_module(partition, nullptr);
}

int g_cbmpartn_descr_moduleinst_set(CBMPARTN *partition, CBM_AREA *area, COLORBARMODULE *mapping)
{
    return install(partition, *area, mapping);
}

// ---- the methods

/// Makes a partition with fixed bounds at 0 and 1.
extern "C" void *cbmpartn_new_instance(const char *name)
{
    return make<CBMPARTN>(name);
}
ZL_METHOD(CbmPartn, "new-instance", cbmpartn_new_instance, 0);

extern "C" void *cbmpartn_free()
{
    return release<CBMPARTN>();
}
ZL_METHOD(CbmPartn, "free", cbmpartn_free, 0);

extern "C" void *cbmpartn_softcopy(CBMPARTN *target)
{
    return copy_module(target, CbmPartn, copy_partition<CBMPARTN>);
}
ZL_METHOD(CbmPartn, "softcopy", cbmpartn_softcopy, METHOD_UPDATES);

extern "C" void *cbmpartn_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMPARTN);
    return self.done_if(code<CBMPARTN>(self, xdrs));
}
ZL_METHOD(CbmPartn, "xdr", cbmpartn_xdr, 0);

extern "C" void *cbmpartn_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "partition (normed)",
                    {nullptr, nullptr, CBM_NORMED, g_cbmpartn_get_interactives,
                     g_cbmpartn_get_color, g_cbmpartn_get_opacity, g_cbmpartn_get_rgba});
}
ZL_METHOD(CbmPartn, "get-descr", cbmpartn_get_descr, 0);

extern "C" void *cbmpartn_set_colorbar(COLORBAR *bar)
{
    ZL_RECEIVER(CBMPARTN);
    pass_bar_on<CBMPARTN>(self, bar);
    return self.done();
}
ZL_METHOD(CbmPartn, "set-colorbar", cbmpartn_set_colorbar, 0);

/// Says on which side of its bound a module maps: CBM_RIGHT or CBM_LEFT.
extern "C" void *cbmpartn_set_orientation(int side)
{
    ZL_RECEIVER(CBMPARTN);
    self->orientation = side;
    show_settings<CBMPARTN>(self);
    return self.done();
}
ZL_METHOD(CbmPartn, "set-orientation", cbmpartn_set_orientation, 0);

/// Adds a bound, and the module of its area or NULL, which then belongs to the partition.
extern "C" void *cbmpartn_add_area(const char *name, double bound, COLORBARMODULE *mapping)
{
    ZL_RECEIVER(CBMPARTN);
    return self.done_if(add_area<CBMPARTN>(self, {bound, name, mapping}));
}
ZL_METHOD(CbmPartn, "add-area", cbmpartn_add_area, 0);

/// Gives the area that is chosen in the editor a new module of the class that has this value in the
/// chooser.
extern "C" void *cbmpartn_set_current_module(int value)
{
    ZL_RECEIVER(CBMPARTN);
    return self.done_if(choose_module<CBMPARTN>(self, value));
}
ZL_METHOD(CbmPartn, "set-current-module", cbmpartn_set_current_module, 0);

// What the editor tells the partition.
extern "C" void *cbmpartn_catch_me_msg(int code, const int *id)
{
    ZL_RECEIVER(CBMPARTN);
    return self.done_if(follow_editor<CBMPARTN>(self, code, id));
}
ZL_METHOD(CbmPartn, "catch-me-msg", cbmpartn_catch_me_msg, 0);

/// Offers the user a module class for the areas, given by the address of its variable.
extern "C" void *cbmpartn_add_module(CLASS **isa)
{
    ZL_RECEIVER(CBMPARTN);
    if (isa) g_cbmpartn_add_module(self, *isa);
    return self.done();
}
ZL_METHOD(CbmPartn, "add-module", cbmpartn_add_module, 0);

/// Offers the user module classes: an array of addresses of their variables that ends with NULL.
extern "C" void *cbmpartn_add_modules(CLASS ***classes)
{
    ZL_RECEIVER(CBMPARTN);
    for_classes<CBMPARTN>(self, classes, g_cbmpartn_add_module);
    return self.done();
}
ZL_METHOD(CbmPartn, "add-modules", cbmpartn_add_modules, 0);

/// Takes back what "add-module" did.
extern "C" void *cbmpartn_remove_module(CLASS **isa)
{
    ZL_RECEIVER(CBMPARTN);
    if (isa) g_cbmpartn_remove_module(self, *isa);
    return self.done();
}
ZL_METHOD(CbmPartn, "remove-module", cbmpartn_remove_module, 0);

/// Takes back what "add-modules" did.
extern "C" void *cbmpartn_remove_modules(CLASS ***classes)
{
    ZL_RECEIVER(CBMPARTN);
    for_classes<CBMPARTN>(self, classes, g_cbmpartn_remove_module);
    return self.done();
}
ZL_METHOD(CbmPartn, "remove-modules", cbmpartn_remove_modules, 0);

ZL_FORMER_NAME(CbmSINO, cbmsino, CbmPartn, cbmpartn, CBMPARTN);
