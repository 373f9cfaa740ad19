// Bar1d, the base of all value bars: its members, its variable and its settings. How the mark and
// the variable follow each other stands in bar1d_value.cc, how the bar shares its room between its
// members in bar1d_layout.cc, the panel with its settings in bar1d_config.cc.
#include "widgets/bars/bar1d.hh"

#include <algorithm>

#include "kernel/objects/class.hh"
#include "kernel/objects/free_hook.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "zolpa/widgets/button.h"
#include "zolpa/widgets/input.h"

using namespace zl;

/// The base of all value bars. Each shows a variable of the client as a mark on a bar; a right
/// click opens its settings.
ZL_CLASS(Bar1d, Group, BAR1D);

namespace
{

constexpr int longest_number = 20; // in the text field

bool set_kind(BAR1D *bar, int kind)
{
    bar->kind = kind;
    bar->input = kind == BAR_RULER || kind == BAR_SLIDER;
    bar->steps = kind == BAR_RULER || kind == BAR_SCROLLBAR;
    return bar->input || bar->steps;
}

void set_initial_values(BAR1D *bar)
{
    bar->eval_fn = bar->inv_eval_fn = g_eval_ident_fn;
    bar->offset = -1;
    bar->scale = 10;
    bar->step_size = 1;
    bar->min_value = 1e37;
    bar->max_value = -1e37;
}

// ---- members

bool make_drawn_bar(BAR1D *bar)
{
    PURERULER *pure = bar->kind == BAR_RULER    ? send(PureRuler, "new-instance", "pureruler")
                      : bar->kind == BAR_SLIDER ? send(PureSlider, "new-instance", "pureslider")
                                                : send(PureScrollbar, "new-instance", "purescroll");
    if (!pure) return false;
    watch(bar->pure, pure);
    send(pure, "set-fill-mode", mfSouthEast);
    send(pure, "set-label", bar->label);
    send(pure, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(pure, "set-method", "ruler-moved");
    send(pure, "set-instance", bar);
    send(pure, "set-add-action", "add-layers", "remove-layers");
    return true;
}

// What is changed in the text field is shown on the bar, and the other way round.
bool add_text_field(BAR1D *bar)
{
    INPUT *field = send(Input, "new-instance", bar->vhdl->value, "input",
                        bar->vhdl->declaration_format, longest_number);
    if (!field) return false;
    send(field, "set-rel-size-mode", 1, 0);
    send(field, "set-pref-size", 0.2, MENU_MAX_SIZE);
    send(field, "set-fill-mode", mfEastSouth);
    send(field, "set-redraw-flag", 0);
    send(field, "add-side-effect", bar);
    send(bar->pure, "add-side-effect", field);
    send(field, "set-instance", bar);
    send(field, "set-method", "perform-action");
    send(bar, "add-inter", field);
    return true;
}

bool add_arrow(BAR1D *bar, const char *method, const char *label, int fill_mode)
{
    BUTTON *button = send(Step_Button, "new-instance", method, bar, label);
    if (!button) return false;
    send(button, "set-pref-size", 1.0, MENU_MAX_SIZE);
    send(button, "set-fill-mode", fill_mode);
    send(button, "set-redraw-flag", 0);
    send(button, "set-draw-method", "draw-arrow");
    send(bar, "add-inter", button);
    return true;
}

bool add_members(BAR1D *bar)
{
    if (!make_drawn_bar(bar)) return false;
    if (bar->input && !add_text_field(bar)) return false;
    if (bar->steps && !(add_arrow(bar, "up-step", bar->vertical ? "v" : ">", mfEastSouth) &&
                        add_arrow(bar, "down-step", bar->vertical ? "^" : "<", mfWestNorth)))
        return false;
    send(bar, "add-inter", bar->pure);
    return true;
}

void set_arrows(BAR1D *bar, int state)
{
    for (const char *name : {">", "<", "^", "v"})
        if (ITEM *arrow = send(bar, "get-entry-by-name", name, 0)) send(arrow, "set", state);
}

template <class Value> void send_to_text_fields(BAR1D *bar, const char *method, Value value)
{
    for (ITEM *member : members(as_group(bar)))
        if (g_has_superclass(member, Input)) send(member, method, value);
}

} // namespace

// ---- made and freed

/// For subclasses. `kind` is BAR_RULER, BAR_SLIDER or BAR_SCROLLBAR.
extern "C" void *bar1d_new_instance(const char *label, void *variable, int declaration_format,
                                    int kind)
{
    ZL_RECEIVER(CLASS, on_class);
    if (self.as_class() == Bar1d)
        return self.fail("bar1d_new_instance: Bar1d is an ABSTRACT class.");
    BAR1D *bar = send(self, "^new-instance", label);
    if (!bar) return self.fail("");
    send(bar, "set-fill-mode", mfNorthWest);
    set_initial_values(bar);
    bar->vhdl = g_vhdl_new(variable, declaration_format);
    if (!bar->vhdl || !set_kind(bar, kind)) {
        send(bar, "delete");
        return self.done(nullptr);
    }
    send(bar, "set-pref-size", 12.0, 1.0);
    if (kind == BAR_SCROLLBAR) send(bar, "set-constr-size", 1.0, 12.0); // they begin upright
    if (!add_members(bar)) {
        send(bar, "delete");
        return self.fail("fail: out of memory");
    }
    place_mark(bar);
    send(bar, "set-fill-mode", mfSouthEast);
    send(bar, "calc-inter");
    return self.done(bar);
}
ZL_METHOD(Bar1d, "new-instance", bar1d_new_instance, 0);

extern "C" void *bar1d_free()
{
    ZL_RECEIVER(BAR1D);
    watch(self->pure, nullptr);
    self->value_changed = g_strfree(self->value_changed);
    g_vhdl_free(self->vhdl);
    self->vhdl = nullptr;
    return self.done(send(self, "^free"));
}
ZL_METHOD(Bar1d, "free", bar1d_free, 0);

// ---- the variable

/// Binds the bar to another variable, or to none for NULL. Its type is dfInt, dfFloat, dfDouble or
/// dfString.
extern "C" void *bar1d_set_var_and_type(void *variable, int declaration_format)
{
    ZL_RECEIVER(BAR1D);
    VHDL *handler = g_vhdl_new(variable, declaration_format);
    if (!handler) return self.done(nullptr);
    g_vhdl_free(self->vhdl);
    self->vhdl = handler;
    INPUT *field = send(self, "get-entry", nullptr, Input);
    if (field) send(field, "set-var-and-type", variable, declaration_format);
    place_mark(self);
    set_arrows(self, variable ? ACTIVE : INACTIVE);
    return self.done();
}
ZL_METHOD(Bar1d, "set-var-and-type", bar1d_set_var_and_type, 0);

/// Binds the bar to another variable of the same type, or to none.
extern "C" void *bar1d_set_variable(void *variable)
{
    ZL_RECEIVER(BAR1D);
    int type = self->vhdl ? self->vhdl->declaration_format : dfDouble;
    return self.done(send(self, "set-var-and-type", variable, type));
}
ZL_METHOD(Bar1d, "set-variable", bar1d_set_variable, 0);

/// Says that the variable is of another type.
extern "C" void *bar1d_set_type(int declaration_format)
{
    ZL_RECEIVER(BAR1D);
    void *variable = self->vhdl ? self->vhdl->value : nullptr;
    return self.done(send(self, "set-var-and-type", variable, declaration_format));
}
ZL_METHOD(Bar1d, "set-type", bar1d_set_type, 0);

/// Stores the type of the variable.
extern "C" void *bar1d_get_type(int *declaration_format)
{
    ZL_RECEIVER(BAR1D);
    if (!self->vhdl || !declaration_format) return self.fail("NULL pointer in bar1d-get-type");
    *declaration_format = self->vhdl->declaration_format;
    return self.done();
}
ZL_METHOD(Bar1d, "get-type", bar1d_get_type, 0);

/// Lets the bar show the variable on another axis: the first function makes its value from that on
/// the bar, the second one is its inverse. g_eval_exp_fn and g_eval_log_fn give a logarithmic bar.
extern "C" void *bar1d_set_eval_fn(double (*eval_fn)(double), double (*inv_eval_fn)(double))
{
    ZL_RECEIVER(BAR1D);
    self->eval_fn = eval_fn;
    self->inv_eval_fn = inv_eval_fn;
    place_mark(self);
    return self.done();
}
ZL_METHOD(Bar1d, "set-eval-fn", bar1d_set_eval_fn, 0);

/// A method that the bar sends itself whenever it has changed the variable, or NULL.
extern "C" void *bar1d_set_value_changed(const char *method)
{
    ZL_RECEIVER(BAR1D);
    store_method(self->value_changed, method);
    return self.done();
}
ZL_METHOD(Bar1d, "set-value-changed", bar1d_set_value_changed, 0);

// ---- what the bar shows

/// The value at the left or upper end of the bar, at first -1. A bar that does not show its
/// variable there moves on by its own width.
extern "C" void *bar1d_set_offset(double offset)
{
    ZL_RECEIVER(BAR1D);
    self->offset = offset;
    place_mark(self);
    return self.done();
}
ZL_METHOD(Bar1d, "set-offset", bar1d_set_offset, 0);

/// The range of values that the bar shows at a time.
extern "C" void *bar1d_set_scale(double scale)
{
    ZL_RECEIVER(BAR1D);
    self->scale = scale;
    place_mark(self);
    return self.done();
}
ZL_METHOD(Bar1d, "set-scale", bar1d_set_scale, 0);

/// The range of the variable, which is kept at once. There is none while `min` lies above `max`.
extern "C" void *bar1d_set_min_max(double min, double max)
{
    ZL_RECEIVER(BAR1D);
    if (self->min_value == min && self->max_value == max) return self.done();
    self->min_value = min;
    self->max_value = max;
    place_mark(self);
    return self.done();
}
ZL_METHOD(Bar1d, "set-min-max", bar1d_set_min_max, 0);

/// Whether the user may not change the minimum and the maximum in the settings of the bar: 1 or 0
/// for each.
extern "C" void *bar1d_fix_min_max(int fix_min, int fix_max)
{
    ZL_RECEIVER(BAR1D);
    self->fix_flags = (fix_min == 1 ? BAR_MIN_FIXED : 0) | (fix_max == 1 ? BAR_MAX_FIXED : 0);
    if (self->config_layer) send(self->config_layer, "update");
    return self.done();
}
ZL_METHOD(Bar1d, "fix-min-max", bar1d_fix_min_max, 0);

/// By how much the arrows change the variable. They lead to multiples of this step.
extern "C" void *bar1d_set_step_size(double step)
{
    ZL_RECEIVER(BAR1D);
    self->step_size = step;
    return self.done();
}
ZL_METHOD(Bar1d, "set-step-size", bar1d_set_step_size, 0);

// ---- the text field

/// How the text field prints the value: see "set-print-format" of Input.
extern "C" void *bar1d_set_print_format(const char *format)
{
    ZL_RECEIVER(BAR1D);
    send_to_text_fields(self, "set-print-format", format);
    return self.done();
}
ZL_METHOD(Bar1d, "set-print-format", bar1d_set_print_format, 0);

/// The value that a second click into the text field stores. Takes a pointer to a value of the
/// variable's type.
extern "C" void *bar1d_set_default_value(const void *value)
{
    ZL_RECEIVER(BAR1D);
    send_to_text_fields(self, "set-default-value", value);
    return self.done();
}
ZL_METHOD(Bar1d, "set-default-value", bar1d_set_default_value, 0);

// ---- label and colours

/// The text on the bar.
extern "C" void *bar1d_set_label(const char *label)
{
    ZL_RECEIVER(BAR1D);
    send(self, "^set-label", label);
    if (self->pure) send(self->pure, "set-label", label);
    return self.done();
}
ZL_METHOD(Bar1d, "set-label", bar1d_set_label, 0);

/// The colour of the bar's face: red, green and blue from 0 to 1.
extern "C" void *bar1d_set_color(VEC3 *color)
{
    ZL_RECEIVER(BAR1D);
    return self.done(self->pure ? send(self->pure, "set-color", color) : nullptr);
}
ZL_METHOD(Bar1d, "set-color", bar1d_set_color, 0);

/// The colour of the bar's face and of its members, as an index of the control window's colours.
extern "C" void *bar1d_set_color_index(int index)
{
    ZL_RECEIVER(BAR1D);
    send(self, "^set-color-index", index);
    for (ITEM *member : members(as_group(self))) send(member, "set-color-index", index);
    return self.done();
}
ZL_METHOD(Bar1d, "set-color-index", bar1d_set_color_index, 0);

/// The colour of the filled part of a slider, or of the thumb of a scroll bar.
extern "C" void *bar1d_set_bar_color(VEC3 *color)
{
    ZL_RECEIVER(BAR1D);
    if (!self->pure || !color) return self.fail("bar1d_set_bar_color: no color");
    std::copy_n(*color, 3, self->pure->bar_color);
    self->pure->bar_color_index = RGB_COLOR;
    send(self, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(Bar1d, "set-bar-color", bar1d_set_bar_color, 0);

/// The colour of the filled part of a slider, or of the thumb of a scroll bar, as an index of the
/// control window's colours.
extern "C" void *bar1d_set_bar_color_index(int index)
{
    ZL_RECEIVER(BAR1D);
    PURERULER *pure = self->pure;
    if (!pure) return self.done(nullptr);
    g_item_free_color(&pure->bar_color);
    if (pure->bar_color_index != index) send(self, "set-refresh", 1);
    pure->bar_color_index = index;
    return self.done();
}
ZL_METHOD(Bar1d, "set-bar-color-index", bar1d_set_bar_color_index, 0);
