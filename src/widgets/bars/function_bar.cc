// Function_Bar1d, a value bar whose value can follow a curve, with its two forms Function_Ruler and
// Function_Slider. The button "E" opens the editor of the curve.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

#include <unistd.h>

#include "kernel/objects/free_hook.hh"
#include "kernel/objects/held.hh"
#include "kernel/objects/refer.hh"
#include "kernel/objects/upcast.hh"
#include "manager/items/members.hh"
#include "manager/standard.hh"
#include "widgets/bars/bar1d.hh"
#include "widgets/composite.hh"
#include "zolpa/widgets.h"

using namespace zl;

/// The base of Function_Ruler and Function_Slider: value bars whose value can follow a curve,
/// usually of the main time. The button "E" opens the editor of the curve.
ZL_CLASS(Function_Bar1d, Slider, FUNCTION_BAR1D);
/// A ruler whose value can follow a curve.
ZL_CLASS(Function_Ruler, Function_Bar1d, FUNCTION_BAR1D);
/// A slider whose value can follow a curve.
ZL_CLASS(Function_Slider, Function_Bar1d, FUNCTION_BAR1D);

double g_maintime;
BAR1D *g_main_time_ruler;

namespace
{

constexpr double no_argument = -1.3245e34;

ZL_UPCAST(as_bar, BAR1D, shown_value);

bool add_e_button(FUNCTION_BAR1D *bar)
{
    BUTTON *button = new_item(Button, I_Name, "E", I_Instance, bar, I_Method, "launch-se",
                              I_FillMode, mfWestNorth, I_Size, 2.0 / 3, MENU_MAX_SIZE, I_Redraw, 0,
                              I_AddAction, "add-layers", "remove-layers", I_End);
    if (!button) return false;
    bar->edit_button = 1;
    watch(bar->e_button, button);
    send(bar, "add-first-inter", button);
    return true;
}

// The curve of the file that is named after the bar, or one that keeps the value as it is.
SPLINE1D *new_spline(FUNCTION_BAR1D *bar, const char *path)
{
    SPLINE1D *spline = send(Spline1d, "new-instance", path);
    if (!spline) return nullptr;
    std::string base = path;
    std::ranges::replace(base, ' ', '_');
    if (access((base + ".sp").c_str(), R_OK) == 0) {
        printf("file = ::%s.sp:: found\n", base.c_str());
        if (send(spline, "read", base.c_str())) return spline;
    }
    printf("file = std_spline\n");
    const double value = g_bar1d_get_bar_value(as_bar(bar));
    send(spline, "set-linear", value, value, 0.0, 1.0, 3, 10);
    return spline;
}

SPLINE_EDITOR *open_editor(const FUNCTION_BAR1D *bar)
{
    if (!bar->editor_layer) return nullptr;
    return send(bar->editor_layer, "get-entry", nullptr, Spline_Editor);
}

// The check box in there is bound to the bar.
void close_editor(FUNCTION_BAR1D *bar)
{
    if (bar->editor_layer) unbind_members(as_group(bar->editor_layer));
    close_layer(bar->editor_layer);
}

void follow_use_flag(FUNCTION_BAR1D *bar)
{
    if (bar->use_spline == bar->last_use) return;
    bar->last_use = bar->use_spline;
    if (bar->e_button) send(bar->e_button, "set-state", int(bar->use_spline != 1));
    if (g_main_time_ruler) send(bar, "set-maintime-dep");
}

} // namespace

// ---- made and freed

/// For subclasses. See Function_Ruler; `kind` is BAR_RULER or BAR_SLIDER.
extern "C" void *function_bar1d_new_instance(const char *path, SPLINE1D *spline, double *argument,
                                             void *variable, int declaration_format, int kind)
{
    ZL_RECEIVER(CLASS, on_class);
    if (!path) path = "";
    const char *slash = strrchr(path, '/');
    FUNCTION_BAR1D *bar = send(self, "@Bar1d:new-instance", slash ? slash + 1 : path, variable,
                               declaration_format, kind);
    if (!bar) return self.fail("function_bar1d_new_instance: NULL instance");
    bar->function_arg = argument;
    bar->last_arg = no_argument;
    if (!add_e_button(bar)) {
        send(bar, "delete");
        return self.fail("function_bar1d_new_instance: need \"E\"");
    }
    if (spline)
        refer(bar->spline, spline);
    else
        bar->spline = new_spline(bar, path);
    return self.done(bar);
}
ZL_METHOD(Function_Bar1d, "new-instance", function_bar1d_new_instance, 0);

extern "C" void *function_bar1d_free()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    close_editor(self);
    watch(self->e_button, nullptr);
    refer(self->spline, nullptr);
    return self.done(send(self, "^free"));
}
ZL_METHOD(Function_Bar1d, "free", function_bar1d_free, 0);

/// Makes a ruler whose value can follow a curve of the argument. It takes a reference to the
/// spline; for NULL it reads the file <path>.sp, with underscores for blanks, or makes a constant
/// curve. The label is the last part of the path.
extern "C" void *function_ruler_new_instance(SPLINE1D *spline, double *argument, void *variable,
                                             const char *path, int declaration_format)
{
    ZL_RECEIVER(CLASS, on_class);
    BAR1D *ruler = send(self, "^new-instance", path, spline, argument, variable, declaration_format,
                        BAR_RULER);
    if (!ruler) return self.fail("Can't create function_ruler instance");
    ruler->min_value = -1e37;
    ruler->max_value = 1e37;
    return self.done(ruler);
}
ZL_METHOD(Function_Ruler, "new-instance", function_ruler_new_instance, 0);

/// Makes a slider from 0 to 1 whose value can follow a curve of the argument. It takes the
/// arguments of Function_Ruler.
extern "C" void *function_slider_new_instance(SPLINE1D *spline, double *argument, void *variable,
                                              const char *path, int declaration_format)
{
    ZL_RECEIVER(CLASS, on_class);
    BAR1D *slider = send(self, "^new-instance", path, spline, argument, variable,
                         declaration_format, BAR_SLIDER);
    if (!slider) return self.fail("Can't create function_slider instance");
    slider->offset = slider->min_value = 0;
    slider->scale = slider->max_value = 1;
    place_mark(slider);
    return self.done(slider);
}
ZL_METHOD(Function_Slider, "new-instance", function_slider_new_instance, 0);

extern "C" void *function_bar1d_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    if (self.as_class() == Function_Bar1d)
        return self.done(
            send(self, "new-instance", name, nullptr, &g_maintime, nullptr, dfDouble, BAR_RULER));
    return self.done(send(self, "new-instance", nullptr, &g_maintime, nullptr, name, dfDouble));
}
ZL_METHOD(Function_Bar1d, "new-item", function_bar1d_new_item, 0);

// ---- the curve

/// Gives a bar without a curve one, and takes a reference to it.
extern "C" void *function_bar1d_set_spline(SPLINE1D *spline)
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (self->spline)
        return self.fail(
            "function_bar1d_set_spline: spline already set,\n\t\t\tuse unset_spline first!");
    if (!spline) return self.fail("function_bar1d_set_spline: cannot set NULL spline");
    refer(self->spline, spline);
    self->last_arg = no_argument;
    if (SPLINE_EDITOR *editor = open_editor(self)) {
        if (editor->pure->spline) send(editor, "unset-spline");
        send(editor, "set-spline", spline);
    }
    return self.done();
}
ZL_METHOD(Function_Bar1d, "set-spline", function_bar1d_set_spline, 0);

/// Gives the curve up.
extern "C" void *function_bar1d_unset_spline()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (!self->spline)
        return self.fail(
            "function_bar1d_unset_spline: spline already unset,\n\t\t\tuse set_spline first!");
    SPLINE_EDITOR *editor = open_editor(self);
    if (editor && editor->pure->spline) send(editor, "unset-spline");
    refer(self->spline, nullptr);
    return self.done();
}
ZL_METHOD(Function_Bar1d, "unset-spline", function_bar1d_unset_spline, 0);

/// The variable at which the curve is evaluated.
extern "C" void *function_bar1d_set_function_arg(double *argument)
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    self->function_arg = argument;
    return self.done();
}
ZL_METHOD(Function_Bar1d, "set-function-arg", function_bar1d_set_function_arg, 0);

/// 1 makes the value follow the curve, 0 ends that.
extern "C" void *function_bar1d_set_effect(int use)
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    self->use_spline = use;
    if (self->editor_layer) send(self->editor_layer, "update");
    return self.done(send(self, "update"));
}
ZL_METHOD(Function_Bar1d, "set-effect", function_bar1d_set_effect, 0);

/// Makes the curve pass through the bar's value at the present argument: see "set-value-for" of
/// Spline1d for the tolerance and for `insert`.
extern "C" void *function_bar1d_val_to_spline(double tolerance, int insert)
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (!self->spline || !self->function_arg) return self.done();
    const double value = g_bar1d_get_bar_value(as_bar(self));
    if (send(self->spline, "set-value-for", *self->function_arg, value, tolerance, insert) &&
        self->editor_layer)
        send(self->editor_layer, "update");
    return self.done();
}
ZL_METHOD(Function_Bar1d, "val-to-spline", function_bar1d_val_to_spline, 0);

/// "val-to-spline" that moves a node nearby, and otherwise inserts one.
extern "C" void *function_bar1d_adjust_spline()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (is_bound(as_bar(self))) send(self, "val-to-spline", 0.025, 1);
    return self.done();
}
ZL_METHOD(Function_Bar1d, "adjust-spline", function_bar1d_adjust_spline, 0);

/// Shows what the variable holds now. When the bar follows its curve and the argument has changed,
/// the variable gets the value of the curve before; until then the user can move the bar by hand.
extern "C" void *function_bar1d_update()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    FUNCTION_BAR1D *bar = self;
    Held held(bar);
    follow_use_flag(bar);
    const bool follows = bar->use_spline == 1 && bar->function_arg && bar->spline;
    if (follows && is_bound(as_bar(bar)) && *bar->function_arg != bar->last_arg) {
        bar->last_arg = *bar->function_arg;
        const double *value = send(bar->spline, "eval", bar->last_arg);
        if (value) g_bar1d_put_bar_value(as_bar(bar), *value);
    }
    send(bar, "^update");
    return self.done();
}
ZL_METHOD(Function_Bar1d, "update", function_bar1d_update, 0);

// ---- the editor

/// Opens the editor of the curve, or closes it when it is open.
extern "C" void *function_bar1d_launch_se()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    FUNCTION_BAR1D *bar = self;
    if (!standard_manager) return self.fail("");
    if (bar->editor_layer) return self.done(send(bar, "exit-se"));
    SPLINE_EDITOR *editor = send(Spline_Editor, "new-instance", "Function-Ruler's Editor");
    if (!editor) return self.done(nullptr);
    send(editor, "set-pref-size", MENU_MAX_SIZE, MENU_MAX_SIZE);
    send(editor, "add-side-effect", bar);
    ITEM *use = new_item(Checkbox, I_Name, "Use", I_Var, &bar->use_spline, I_RSizeX, 1.0 / 3,
                         I_Redraw, 0, I_FillMode, mfSouthWest, I_SideEffect, bar, I_HelpText,
                         "If checked the function ruler\nwill use the spline.", I_End);
    ITEM *dismiss = new_item(Button, I_Name, "Done", I_Label, "dismiss", I_Instance, bar, I_Method,
                             "exit-se", I_Redraw, 0, I_RSizeX, 2.0 / 3, I_FillMode, mfSouthEast,
                             I_HelpText, "Closes the spline editor.", I_End);
    LAYER *layer =
        new_item(Layer, I_Name, bar->name, I_Size, 12, 12, I_Pos, MENU_AUTO_POSITION,
                 MENU_AUTO_POSITION, I_Item, use, I_Item, dismiss, I_Item, editor, I_End);
    watch(bar->editor_layer, layer);
    send(standard_manager, "add-layer", layer);
    if (bar->spline) send(editor, "set-spline", bar->spline);
    send(layer, "update");
    if (bar->e_button) send(bar->e_button, "layer-list-add", layer);
    return self.done();
}
ZL_METHOD(Function_Bar1d, "launch-se", function_bar1d_launch_se, 0);

/// Closes the editor and applies the curve as it is now. Answers NULL when none is open.
extern "C" void *function_bar1d_exit_se()
{
    ZL_RECEIVER(FUNCTION_BAR1D);
    if (!self->editor_layer) return self.done(nullptr);
    close_editor(self);
    self->last_arg = no_argument;
    send(self, "update");
    return self.done();
}
ZL_METHOD(Function_Bar1d, "exit-se", function_bar1d_exit_se, 0);
