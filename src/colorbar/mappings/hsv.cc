// CbmHsv and CbmHsvOld: values become a stretch of the colour circle. The older one keeps its place
// on the circle in the bar, where display methods change it.
#include <cmath>

#include "colorbar/mappings/mapping.hh"
#include "math/linear/vec3.hh"

using namespace zl;
using namespace zl::controls;

/// Maps the values to a stretch of the colour circle.
ZL_CLASS(CbmHsv, ColorbarModule, CBMHSV);
/// Like CbmHsv, but its place on the circle is kept by the colour bar, where display methods change
/// it.
ZL_CLASS(CbmHsvOld, ColorbarModule, CBMHSVOLD);

namespace
{

constexpr double usual_range = 0.7;

// The hue is counted in whole degrees, from magenta towards blue.
Vec3 on_circle(double turns, double saturation, double v)
{
    double degrees = std::floor(360 * turns);
    if (!(degrees >= 0 && degrees < 360)) {
        degrees = std::isfinite(degrees) ? std::fmod(degrees, 360) : 0;
        if (degrees < 0) degrees += 360;
    }
    const double sixths = (360 - degrees) / 60, f = sixths - int(sixths);
    const double p = v * (1 - saturation), q = v * (1 - saturation * f);
    const double w = v * (1 - saturation * (1 - f));
    const Vec3 sectors[] = {{v, p, q}, {v, w, p}, {q, v, p}, {p, v, w}, {p, q, v}, {w, p, v}};
    return sectors[int(sixths) % 6];
}

template <class Record> ITEM *fraction(Record *mapping, CLASS *isa, const char *name, double *field)
{
    return outdating(mapping, ranged(timed(isa, name, field, 0.7), 0, 1, 0, 1));
}

ITEM *hsv_panel(CBMHSV *hsv)
{
    ITEM *map = group("map", nullptr, bfNoBorder, rest,
                      {outdating(hsv, timed(Function_Ruler, "position of colormap", &hsv->offset, 0,
                                            "position of map")),
                       outdating(hsv, timed(Function_Ruler, "range of colormap", &hsv->range,
                                            usual_range, "range of map")),
                       fraction(hsv, Function_Slider, "map saturation", &hsv->saturation),
                       fraction(hsv, Function_Slider, "map value", &hsv->value)});
    watch(hsv->filter_editor, send(Spline_Editor, "new-instance", "Filter"));
    send(hsv->filter_editor, "set-spline", hsv->filter);
    send(hsv->filter_editor, "set-redraw-flag", 1);
    ITEM *use = new_item(Checkbox, I_Name, "spline", I_Label, "apply filter", I_Var,
                         &hsv->filter_flag, I_End);
    ITEM *filter = group(
        "filter", nullptr, bfNoBorder, rest,
        {outdating(hsv, sized(use, 1, 1)), outdating(hsv, sized(hsv->filter_editor, 1, rest))});
    ITEM *pages = group("hsv", nullptr, bfNoBorder, rest,
                        {selector("hsv-selector", 1, {{map, 0.5, 1}, {filter, 0.5, 1, true}})});
    return group("hsv mapping", nullptr, titled, rest, {pages});
}

ITEM *old_panel(CBMHSVOLD *hsv)
{
    COLORBAR *bar = hsv->colorbar;
    return group(
        "map", "clip hsv", titled, rest,
        {text("",
              "This mode is intended to interact with\n"
              "old fashioned display methods that\n"
              "access the colorbars instance variables\n"
              "offset, color and line-distance unsecurely.\n",
              4),
         bar ? fraction(hsv, Function_Ruler, "position of map", &bar->hsv_offset) : nullptr,
         bar ? fraction(hsv, Function_Ruler, "range of map", &bar->hsv_range) : nullptr,
         fraction(hsv, Function_Slider, "map saturation", &hsv->saturation),
         fraction(hsv, Function_Slider, "map value", &hsv->value)});
}

void show_filter(CBMHSV *hsv)
{
    if (!hsv->filter_editor) return;
    if (hsv->filter_editor->pure->spline) send(hsv->filter_editor, "unset-spline");
    send(hsv->filter_editor, "set-spline", hsv->filter);
}

void copy_numbers(const CBMHSV *from, CBMHSV *to)
{
    to->filter_flag = from->filter_flag;
    to->offset = from->offset;
    to->range = from->range;
    to->saturation = from->saturation;
    to->value = from->value;
}

void *set_in_bar(double COLORBAR::*field, double value)
{
    ZL_RECEIVER(CBMHSVOLD);
    if (!self->colorbar) return self.fail("Cbmhsvold: the module has no colorbar.");
    self->colorbar->*field = value;
    show_change<CBMHSVOLD>(self);
    return self.done();
}

void *get_from_bar(double COLORBAR::*field, double without_bar, double *value)
{
    ZL_RECEIVER(CBMHSVOLD);
    if (value) *value = self->colorbar ? self->colorbar->*field : without_bar;
    return self.done();
}

} // namespace

// ---- with settings of its own

ITEM *g_cbmhsv_get_interactives(COLORBARMODULE *mapping)
{
    CBMHSV *hsv = as<CBMHSV>(mapping);
    return panel_of(hsv, hsv_panel);
}

int g_cbmhsv_get_color(COLORBARMODULE *mapping, double t, double rgb[3])
{
    const CBMHSV *hsv = as<CBMHSV>(mapping);
    if (hsv->filter_flag == 1) t = g_spline1d_eval(hsv->filter, t);
    on_circle(t * hsv->range + hsv->offset, hsv->saturation, hsv->value).copy_to(rgb);
    return 1;
}

/// Makes a module that runs from magenta through blue and green to orange.
extern "C" void *cbmhsv_new_instance(const char *name)
{
    return new_module<CBMHSV>(name, "Cbmhsv new-instance: superclass call failed.",
                              [](CBMHSV *hsv) {
                                  hsv->filter = send(Spline1d, "new-instance", "filter");
                                  send(hsv->filter, "set-linear", 0.0, 0.0, 0.0, 1.0, 3, 10);
                                  hsv->range = usual_range;
                                  hsv->saturation = hsv->value = 1;
                              });
}
ZL_METHOD(CbmHsv, "new-instance", cbmhsv_new_instance, 0);

/// Where on the colour circle the range begins, in turns from magenta towards blue.
ZL_MODULE_NUMBER(CbmHsv, cbmhsv, CBMHSV, offset, "set-offset", "get-offset");
/// How much of the colour circle the range covers, in turns.
ZL_MODULE_NUMBER(CbmHsv, cbmhsv, CBMHSV, range, "set-range", "get-range");
/// The saturation of all colours, from 0 to 1.
ZL_MODULE_NUMBER(CbmHsv, cbmhsv, CBMHSV, saturation, "set-saturation", "get-saturation");
/// The brightness of all colours, from 0 to 1.
ZL_MODULE_NUMBER(CbmHsv, cbmhsv, CBMHSV, value, "set-value", "get-value");

extern "C" void *cbmhsv_free()
{
    ZL_RECEIVER(CBMHSV);
    watch(self->filter_editor, nullptr);
    discard_panel<CBMHSV>(self);
    send(self->filter, "delete");
    return self.done(send(self, "^free"));
}
ZL_METHOD(CbmHsv, "free", cbmhsv_free, 0);

extern "C" void *cbmhsv_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "hsv mapping",
                    {nullptr, nullptr, CBM_NORMED, g_cbmhsv_get_interactives, g_cbmhsv_get_color,
                     nullptr, nullptr});
}
ZL_METHOD(CbmHsv, "get-descr", cbmhsv_get_descr, 0);

/// Says whether values pass through the filter curve first.
extern "C" void *cbmhsv_apply_filter(int on)
{
    on = on != 0;
    return set_field(&CBMHSV::filter_flag, &on);
}
ZL_METHOD(CbmHsv, "apply-filter", cbmhsv_apply_filter, changes);

/// Stores whether values pass through the filter curve first.
extern "C" void *cbmhsv_check_filter(int *on)
{
    return get_field(&CBMHSV::filter_flag, on);
}
ZL_METHOD(CbmHsv, "check-filter", cbmhsv_check_filter, METHOD_UPDATES);

/// Takes over the caller's reference to a filter curve. The previous curve is then the caller's.
extern "C" void *cbmhsv_set_filter_spline(SPLINE1D *curve)
{
    ZL_RECEIVER(CBMHSV);
    if (!g_has_superclass(curve, Spline1d)) return self.fail("Cbmhsv set-filter-spline: no spline");
    self->filter = curve;
    show_filter(self);
    show_change<CBMHSV>(self);
    return self.done();
}
ZL_METHOD(CbmHsv, "set-filter-spline", cbmhsv_set_filter_spline, changes);

/// Stores the filter curve, which belongs to the module.
extern "C" void *cbmhsv_get_filter_spline(SPLINE1D **curve)
{
    return get_field(&CBMHSV::filter, curve);
}
ZL_METHOD(CbmHsv, "get-filter-spline", cbmhsv_get_filter_spline, METHOD_UPDATES);

extern "C" void *cbmhsv_softcopy(CBMHSV *target)
{
    return copy_module(target, CbmHsv, [](const CBMHSV *from, CBMHSV *to) {
        copy_numbers(from, to);
        send(from->filter, "softcopy", to->filter);
        show_filter(to);
    });
}
ZL_METHOD(CbmHsv, "softcopy", cbmhsv_softcopy, METHOD_UPDATES);

extern "C" void *cbmhsv_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMHSV);
    const bool reads = !xdr::writes(xdrs);
    int version = 1;
    CBMHSV coded = *self;
    if (reads) coded.filter = nullptr;
    const bool whole = g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
                       xdr_int(xdrs, &coded.filter_flag) &&
                       g_xdr_instance_of(xdrs, &coded.filter, Spline1d) && coded.filter &&
                       xdr_double(xdrs, &coded.offset) && xdr_double(xdrs, &coded.range) &&
                       xdr_double(xdrs, &coded.saturation) && xdr_double(xdrs, &coded.value);
    if (reads && whole) {
        copy_numbers(&coded, self);
        std::swap(self->filter, coded.filter);
        show_filter(self);
    }
    if (reads && coded.filter) send(coded.filter, "delete");
    return whole ? self.done() : self.fail("Cbmhsv xdr: reading/writing values failed.");
}
ZL_METHOD(CbmHsv, "xdr", cbmhsv_xdr, 0);

// ---- with settings in the bar

ITEM *g_cbmhsvold_get_interactives(COLORBARMODULE *mapping)
{
    return panel_of(as<CBMHSVOLD>(mapping), old_panel);
}

int g_cbmhsvold_get_color(COLORBARMODULE *mapping, double t, double rgb[3])
{
    const CBMHSVOLD *hsv = as<CBMHSVOLD>(mapping);
    const COLORBAR *bar = hsv->colorbar;
    const double turns = bar ? t * bar->hsv_range + bar->hsv_offset : t * usual_range;
    on_circle(turns, hsv->saturation, hsv->value).copy_to(rgb);
    return 1;
}

/// Makes a module with the setters and getters of a CbmHsv; offset and range are those of its bar.
extern "C" void *cbmhsvold_new_instance(const char *name)
{
    return new_module<CBMHSVOLD>(name, "Cbmhsvold new-instance: superclass call failed.",
                                 [](CBMHSVOLD *hsv) { hsv->saturation = hsv->value = 1; });
}
ZL_METHOD(CbmHsvOld, "new-instance", cbmhsvold_new_instance, 0);

/// The saturation of all colours, from 0 to 1.
ZL_MODULE_NUMBER(CbmHsvOld, cbmhsvold, CBMHSVOLD, saturation, "set-saturation", "get-saturation");
/// The brightness of all colours, from 0 to 1.
ZL_MODULE_NUMBER(CbmHsvOld, cbmhsvold, CBMHSVOLD, value, "set-value", "get-value");

extern "C" void *cbmhsvold_set_offset(double offset)
{
    return set_in_bar(&COLORBAR::hsv_offset, offset);
}
ZL_METHOD(CbmHsvOld, "set-offset", cbmhsvold_set_offset, changes);

extern "C" void *cbmhsvold_get_offset(double *offset)
{
    return get_from_bar(&COLORBAR::hsv_offset, 0, offset);
}
ZL_METHOD(CbmHsvOld, "get-offset", cbmhsvold_get_offset, METHOD_UPDATES);

extern "C" void *cbmhsvold_set_range(double range)
{
    return set_in_bar(&COLORBAR::hsv_range, range);
}
ZL_METHOD(CbmHsvOld, "set-range", cbmhsvold_set_range, changes);

extern "C" void *cbmhsvold_get_range(double *range)
{
    return get_from_bar(&COLORBAR::hsv_range, usual_range, range);
}
ZL_METHOD(CbmHsvOld, "get-range", cbmhsvold_get_range, METHOD_UPDATES);

// Its panel edits fields of the bar, and can't stay when that goes.
extern "C" void *cbmhsvold_set_colorbar(COLORBAR *bar)
{
    ZL_RECEIVER(CBMHSVOLD);
    if (bar != self->colorbar) discard_panel<CBMHSVOLD>(self);
    return self.done(send(self, "^set-colorbar", bar));
}
ZL_METHOD(CbmHsvOld, "set-colorbar", cbmhsvold_set_colorbar, 0);

extern "C" void *cbmhsvold_free()
{
    return free_module<CBMHSVOLD>();
}
ZL_METHOD(CbmHsvOld, "free", cbmhsvold_free, 0);

extern "C" void *cbmhsvold_get_descr(CBM_DESCR *descr)
{
    return describe(descr, "hsv mapping (old)",
                    {nullptr, nullptr, CBM_NORMED, g_cbmhsvold_get_interactives,
                     g_cbmhsvold_get_color, nullptr, nullptr});
}
ZL_METHOD(CbmHsvOld, "get-descr", cbmhsvold_get_descr, 0);

extern "C" void *cbmhsvold_softcopy(CBMHSVOLD *target)
{
    return copy_module(target, CbmHsvOld, [](const CBMHSVOLD *from, CBMHSVOLD *to) {
        to->saturation = from->saturation;
        to->value = from->value;
    });
}
ZL_METHOD(CbmHsvOld, "softcopy", cbmhsvold_softcopy, METHOD_UPDATES);

extern "C" void *cbmhsvold_xdr(XDR *xdrs)
{
    ZL_RECEIVER(CBMHSVOLD);
    int version = 1;
    double saturation = self->saturation, value = self->value;
    if (!(g_xdr_version(xdrs, &version) && g_xdr_superclass(xdrs, self) &&
          xdr_double(xdrs, &saturation) && xdr_double(xdrs, &value)))
        return self.fail("Cbmhsvold xdr: reading/writing values failed.");
    self->saturation = saturation;
    self->value = value;
    return self.done();
}
ZL_METHOD(CbmHsvOld, "xdr", cbmhsvold_xdr, 0);
