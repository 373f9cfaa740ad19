// The two simplest modules: Cbm1c gives every value the same colour, Cbm2ci blends two colours.
#include "colorbar/mappings/mapping.hh"
#include "math/linear/vec3.hh"

using namespace zl;
using namespace zl::controls;

/// Gives every value the same colour.
ZL_CLASS(Cbm1c, ColorbarModule, CBM1C);
/// Blends two colours.
ZL_CLASS(Cbm2ci, ColorbarModule, CBM2CI);

namespace
{

template <class Record> ITEM *opacity_slider(Record *mapping, const char *name, double *opacity)
{
    return edits_opacity(mapping) ? outdating(mapping, slider(name, opacity)) : nullptr;
}

ITEM *with_help(ITEM *page, const char *help)
{
    ITEM *help_page = group("help", nullptr, bfNoBorder, rest, {text("Help", help)});
    return selector("selector", 1, {{page, 0.8, 1}, {help_page, 0.2, 1}});
}

ITEM *constant_panel(CBM1C *mapping)
{
    ITEM *page = group("color & opacity", "color", bfBorder, rest,
                       {outdating(mapping, color_selector("color", mapping->color)),
                        opacity_slider(mapping, "opacity", &mapping->opacity)});
    return group("single_rgba", "single rgba", titled, rest,
                 {with_help(page, "This module offers rendering with a\n"
                                  "single color and opacity value. The\n"
                                  "use of this mapping to have a constant\n"
                                  "RGBA should be significatly faster for\n"
                                  "display methods frequently accessing color\n"
                                  "and opacity values than any other mapping.")});
}

ITEM *blend_panel(CBM2CI *mapping)
{
    const char *const title = "linearly interpolate RGBA values";
    ITEM *page = group("colors & opacities", title, titled, rest,
                       {outdating(mapping, color_selector("max_color", mapping->max_color)),
                        opacity_slider(mapping, "max_opacity", &mapping->max_opacity),
                        outdating(mapping, color_selector("min_color", mapping->min_color)),
                        opacity_slider(mapping, "min_opacity", &mapping->min_opacity)});
    return group(title, nullptr, bfNoBorder, rest,
                 {with_help(page, "This module offers rendering with\n"
                                  "interpolation between two  colors and\n"
                                  "two opacity values. The use of this\n"
                                  "mapping to get a interpation between two\n"
                                  "RGBAs should be significatly faster for\n"
                                  "display methods frequently accessing color\n"
                                  "and opacity values than any other mapping.")});
}

void copy_constant(const CBM1C *from, CBM1C *to)
{
    Vec3(from->color).copy_to(to->color);
    to->opacity = from->opacity;
}

void copy_blend(const CBM2CI *from, CBM2CI *to)
{
    Vec3(from->min_color).copy_to(to->min_color);
    Vec3(from->max_color).copy_to(to->max_color);
    to->min_opacity = from->min_opacity;
    to->max_opacity = from->max_opacity;
}

} // namespace

// ---- one colour

ITEM *g_cbm1c_get_interactives(COLORBARMODULE *mapping)
{
    return panel_of(as<CBM1C>(mapping), constant_panel);
}

int g_cbm1c_get_color(COLORBARMODULE *mapping, double, double rgb[3])
{
    Vec3(as<CBM1C>(mapping)->color).copy_to(rgb);
    return 1;
}

int g_cbm1c_get_opacity(COLORBARMODULE *mapping, double, double *opacity)
{
    *opacity = as<CBM1C>(mapping)->opacity;
    return 1;
}

int g_cbm1c_get_rgba(COLORBARMODULE *mapping, double value, double rgba[4])
{
    g_cbm1c_get_color(mapping, value, rgba);
    return g_cbm1c_get_opacity(mapping, value, rgba + 3);
}

/// Makes a module that is black and opaque.
extern "C" void *cbm1c_new_instance(const char *name)
{
    return new_module<CBM1C>(name, "Cbm1c new-instance: superclass call failed.",
                             [](CBM1C *mapping) { mapping->opacity = 1; });
}
ZL_METHOD(Cbm1c, "new-instance", cbm1c_new_instance, 0);

/// The colour of every value.
ZL_MODULE_COLOR(Cbm1c, cbm1c, CBM1C, color, "set-color", "get-color");
/// The opacity of every value.
ZL_MODULE_NUMBER(Cbm1c, cbm1c, CBM1C, opacity, "set-opacity", "get-opacity");

extern "C" void *cbm1c_free()
{
    return free_module<CBM1C>();
}
ZL_METHOD(Cbm1c, "free", cbm1c_free, 0);

extern "C" void *cbm1c_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "constant RGBA",
                    {nullptr, nullptr, 0, g_cbm1c_get_interactives, g_cbm1c_get_color,
                     g_cbm1c_get_opacity, g_cbm1c_get_rgba});
}
ZL_METHOD(Cbm1c, "get-descr", cbm1c_get_descr, 0);

extern "C" void *cbm1c_softcopy(CBM1C *target)
{
    return copy_module(target, Cbm1c, copy_constant);
}
ZL_METHOD(Cbm1c, "softcopy", cbm1c_softcopy, METHOD_UPDATES);

// Version 1 has no opacity.
extern "C" void *cbm1c_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBM1C);
    int version = 2;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    CBM1C coded = *self;
    if (version < 2) coded.opacity = 1;
    const bool whole = version < 2
                           ? g_xdr_vec3(xdrs, coded.color)
                           : g_xdr_superclass(xdrs, self) && g_xdr_vec3(xdrs, coded.color) &&
                                 xdr_double(xdrs, &coded.opacity);
    if (!whole || xdr::writes(xdrs)) return self.done_if(whole);
    copy_constant(&coded, self);
    show_change<CBM1C>(self);
    return self.done();
}
ZL_METHOD(Cbm1c, "xdr", cbm1c_xdr, 0);

ZL_FORMER_NAME(CbmUni, cbmuni, Cbm1c, cbm1c, CBM1C);

// ---- two colours

ITEM *g_cbm2ci_get_interactives(COLORBARMODULE *mapping)
{
    return panel_of(as<CBM2CI>(mapping), blend_panel);
}

int g_cbm2ci_get_color(COLORBARMODULE *mapping, double t, double rgb[3])
{
    const Vec3 low = as<CBM2CI>(mapping)->min_color, high = as<CBM2CI>(mapping)->max_color;
    (low + t * (high - low)).copy_to(rgb);
    return 1;
}

int g_cbm2ci_get_opacity(COLORBARMODULE *mapping, double t, double *opacity)
{
    const CBM2CI *blend = as<CBM2CI>(mapping);
    *opacity = blend->min_opacity + t * (blend->max_opacity - blend->min_opacity);
    return 1;
}

int g_cbm2ci_get_rgba(COLORBARMODULE *mapping, double t, double rgba[4])
{
    g_cbm2ci_get_color(mapping, t, rgba);
    return g_cbm2ci_get_opacity(mapping, t, rgba + 3);
}

/// Makes a module that is black and opaque at both ends.
extern "C" void *cbm2ci_new_instance(const char *name)
{
    return new_module<CBM2CI>(name, "Cbm2ci new-instance: superclass call failed.",
                              [](CBM2CI *blend) { blend->min_opacity = blend->max_opacity = 1; });
}
ZL_METHOD(Cbm2ci, "new-instance", cbm2ci_new_instance, 0);

/// The colour at the lower end of the range.
ZL_MODULE_COLOR(Cbm2ci, cbm2ci, CBM2CI, min_color, "set-min-color", "get-min-color");
/// The colour at the upper end of the range.
ZL_MODULE_COLOR(Cbm2ci, cbm2ci, CBM2CI, max_color, "set-max-color", "get-max-color");
/// The opacity at the lower end of the range.
ZL_MODULE_NUMBER(Cbm2ci, cbm2ci, CBM2CI, min_opacity, "set-min-opacity", "get-min-opacity");
/// The opacity at the upper end of the range.
ZL_MODULE_NUMBER(Cbm2ci, cbm2ci, CBM2CI, max_opacity, "set-max-opacity", "get-max-opacity");

extern "C" void *cbm2ci_free()
{
    return free_module<CBM2CI>();
}
ZL_METHOD(Cbm2ci, "free", cbm2ci_free, 0);

extern "C" void *cbm2ci_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "linear interpolate RGBAs",
                    {nullptr, nullptr, CBM_NORMED, g_cbm2ci_get_interactives, g_cbm2ci_get_color,
                     g_cbm2ci_get_opacity, g_cbm2ci_get_rgba});
}
ZL_METHOD(Cbm2ci, "get-descr", cbm2ci_get_descr, 0);

extern "C" void *cbm2ci_softcopy(CBM2CI *target)
{
    return copy_module(target, Cbm2ci, copy_blend);
}
ZL_METHOD(Cbm2ci, "softcopy", cbm2ci_softcopy, METHOD_UPDATES);

// Version 1 has no opacities.
extern "C" void *cbm2ci_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBM2CI);
    int version = 2;
    if (!g_xdr_version(xdrs, &version)) return self.done(nullptr);
    const bool is_old = version < 2;
    CBM2CI coded = *self;
    if (is_old) coded.min_opacity = 1;
    const bool whole =
        (is_old || g_xdr_superclass(xdrs, self)) && g_xdr_vec3(xdrs, coded.min_color) &&
        g_xdr_vec3(xdrs, coded.max_color) &&
        (is_old || (xdr_double(xdrs, &coded.min_opacity) && xdr_double(xdrs, &coded.max_opacity)));
    if (!whole || xdr::writes(xdrs)) return self.done_if(whole);
    copy_blend(&coded, self);
    show_change<CBM2CI>(self);
    return self.done();
}
ZL_METHOD(Cbm2ci, "xdr", cbm2ci_xdr, 0);

ZL_FORMER_NAME(CbmIbi, cbmibi, Cbm2ci, cbm2ci, CBM2CI);
