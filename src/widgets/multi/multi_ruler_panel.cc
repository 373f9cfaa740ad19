// The panel of a MultiRuler: its members, its two modes, and which part of the axis it shows.
#include <cmath>

#include "kernel/objects/free_hook.hh"
#include "manager/items/members.hh"
#include "widgets/composite.hh"
#include "widgets/multi/multi.hh"
#include "zolpa/widgets/choices.h"
#include "zolpa/widgets/new_item.h"

using namespace zl;

/// A ruler that shows several variables as marks on one axis. An ordinary ruler below edits the
/// active one. The client is sent a method with a code (MR_ACTIVATED ...) and the address of the
/// identifier of the variable.
ZL_CLASS(MultiRuler, Group, MULTIRULER);

namespace
{

// ---- members

constexpr char mode_button[] = "swap mode";

void set_share(void *item, double width, int fill_mode)
{
    send(item, "set-rel-size-mode", 1, 1);
    send(item, "set-pref-size", width, 1.0);
    send(item, "set-fill-mode", fill_mode);
}

GROUP *new_row(const char *name, int redraw_flag)
{
    return new_item(Group, I_Name, name, I_Border, bfNoBorder, I_FillMode, mfSouthEast, I_Size, 12,
                    1, I_RSizeX, 1, I_Redraw, redraw_flag, I_End);
}

struct ButtonRow {
    CLASS *isa;
    const char *name, *label, *method;
    double share;
};

void add_button(GROUP *row, const ButtonRow &what, void *target, int fill_mode)
{
    send(row, "add-inter",
         new_item(what.isa, I_Name, what.name, I_Label, what.label, I_Method, what.method,
                  I_Instance, target, I_RSize, what.share, 1, I_FillMode, fill_mode, I_End));
}

void make_zoom_row(MULTIRULER *ruler)
{
    GROUP *row = ruler->zoom_group = new_row("zoom", 0);
    const ButtonRow buttons[] = {{Button, "Values", "Val", "rescale-to-values", 0.1},
                                 {Button, "Default", "Def", "rescale-to-default", 0.1},
                                 {Step_Button, "zoom-out", "Out", "zoom-out", 0.1},
                                 {Step_Button, "zoom-in", "In", "zoom-in", 0.1}};
    for (const ButtonRow &button : buttons) add_button(row, button, ruler, mfSouthEast);
    ruler->position_ruler =
        new_item(Ruler, I_Name, "position", I_Var, &ruler->position, dfDouble, I_Instance, ruler,
                 I_Method, "set-pmr-visarea", I_RSize, 0.6, 1, I_FillMode, mfSouthWest, I_End);
    send(row, "add-inter", ruler->position_ruler);
}

// The labels just fit when the ruler is 11 units wide.
void make_general_row(MULTIRULER *ruler)
{
    GROUP *row = ruler->general_group = new_row("general", 0);
    add_button(row, {Button, "get help", "?", "show-help-text", 0.05}, ruler->pure, mfNorthWest);
    const ButtonRow buttons[] = {
        {Button, "get-config-menu", "Configure", "open-config", 0.231},
        {Button, "activate-variable-button", "Activate", "open-value-xlist", 0.208},
        {Button, "deactivate-variable-button", "Deactivate", "deactivate-variable", 0.254}};
    for (const ButtonRow &button : buttons) add_button(row, button, ruler, mfNorthWest);
    // The label names the mode that a click leads to.
    const BUTTON_LABEL modes[] = {
        {PMR_VALUE_MODE, "Scale Mode"}, {PMR_SCALE_MODE, "Value Mode"}, {0, nullptr}};
    ITEM *mode = send(Cycle_Button, "new-instance", "set-mode", ruler, mode_button, &modes[0]);
    set_share(mode, 0.257, mfNorthWest);
    send(mode, "set-redraw-flag", 0);
    send(row, "add-inter", mode);
}

void make_values_row(MULTIRULER *ruler)
{
    ruler->values_group = new_row("values", 1);
    ruler->value_ruler = new_item(Ruler, I_Name, "value-ruler", I_Label, "", I_Var, nullptr,
                                  dfDouble, I_Instance, ruler, I_Method, "adjust-value", I_Size,
                                  MENU_MAX_SIZE, MENU_MAX_SIZE, I_FillMode, mfNorthEast, I_End);
    send(ruler->values_group, "add-inter", ruler->value_ruler);
    send(ruler->values_group, "set", INACTIVE);
}

void make_axis(MULTIRULER *ruler)
{
    ruler->pure = new_item(PureMultiRuler, I_Name, ruler->name, I_Instance, ruler, I_Method,
                           "catch-pmr-msg", I_HelpText, multi_ruler_help.text, I_End);
    ruler->pure->flags = PMR_DRAW_MARKS | PMR_CLICK_FOCUSES | PMR_CLICK_MOVES | PMR_DRAW_SCALE |
                         PMR_LABEL_TICKS | PMR_DRAW_LABEL;
    ruler->pure->default_flags = PMRV_DRAWABLE | PMRV_FOCUSABLE | PMRV_UNFOCUSABLE | PMRV_CHANGABLE;
}

// ---- the visible area

void show_area(MULTIRULER *ruler, double lower, double upper)
{
    if (upper > lower && std::isfinite(upper - lower))
        send(ruler->pure, "set-visarea", lower, upper);
    follow_axis(ruler);
}

void show_around(MULTIRULER *ruler, double centre)
{
    const double half = ruler->config->scale / (2 * ruler->zoom);
    show_area(ruler, centre - half, centre + half);
}

void *zoom_by(double factor)
{
    ZL_RECEIVER(MULTIRULER);
    self->zoom *= factor;
    show_around(self, self->config->offset + self->position);
    return self.done();
}

} // namespace

void zl::follow_axis(MULTIRULER *ruler)
{
    const double *area = ruler->pure->visarea, width = area[1] - area[0];
    RULERCONFIG *config = ruler->config;
    if (!(config->scale > 0 && std::isfinite(config->scale))) config->scale = width;
    if (!std::isfinite(config->offset)) config->offset = 0;
    ruler->position = area[0] + width / 2 - config->offset;
    ruler->zoom = config->scale / width;
    send(ruler->position_ruler, "update");
    if (ruler->config_layer) send(ruler->config_layer, "update");
}

void zl::follow_focus(MULTIRULER *ruler)
{
    if (!ruler->active_variable) return;
    const double value = g_vhdl_get_double(ruler->active_variable->vhdl);
    const bool in_sight = value > ruler->pure->visarea[0] && value < ruler->pure->visarea[1];
    if (ruler->flags & MR_CENTER_FOCUS || (ruler->flags & MR_FOLLOW_FOCUS && !in_sight))
        show_around(ruler, value);
}

// ---- made and freed

/// Makes a ruler without variables that shows the axis from 0 to 1.
extern "C" void *multiruler_new_instance(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    MULTIRULER *ruler = send(self, "^new-instance", name);
    if (!ruler) return self.done(nullptr);
    ruler->flags = MR_FOLLOW_FOCUS;
    ruler->family = g_fam_new();
    ruler->config = g_rulerconfig_new();
    ruler->config->offset = 0;
    ruler->config->scale = ruler->zoom = 1;
    ruler->position = 0.5;
    make_axis(ruler);
    make_zoom_row(ruler);
    make_general_row(ruler);
    make_values_row(ruler);
    send(ruler, "set-pref-size", 12.0, 4.0);
    send(ruler, "set-fill-mode", mfSouthEast);
    send(ruler, "add-inter", ruler->general_group);
    send(ruler, "add-inter", ruler->values_group);
    send(ruler, "add-inter", ruler->pure);
    send(ruler, "calc-inter");
    return self.done(ruler);
}
ZL_METHOD(MultiRuler, "new-instance", multiruler_new_instance, 0);

extern "C" void *multiruler_free()
{
    ZL_RECEIVER(MULTIRULER);
    multi_ruler_help.forget(self);
    for (LAYER **place : {&self->config_layer, &self->value_list_layer}) {
        if (*place) unbind_members(as_group(*place));
        close_layer(*place);
    }
    watch(self->value_list, nullptr);
    for (GROUP *row : {self->values_group, self->zoom_group}) {
        unbind_members(row);
        if (!row->group) send(row, "delete");
    }
    self->pure = nullptr;
    for (MR_DESCR *variable : objects_of<MR_DESCR>(self->family)) g_mr_descr_free(variable);
    g_fam_free(self->family);
    g_rulerconfig_free(self->config);
    return self.done(send(self, "^free"));
}
ZL_METHOD(MultiRuler, "free", multiruler_free, 0);

// ---- layout

// In a low ruler the buttons stand beside the axis.
extern "C" void *multiruler_calc_inter()
{
    ZL_RECEIVER(MULTIRULER);
    if (!self->pure) return self.done(send(self, "^calc-inter"));
    double height = 0;
    send(self, "get-size", nullptr, &height);
    const bool is_low = height < 2.5;
    send(self->pure, "set-rel-size-mode", 1, is_low);
    send(self->pure, "set-pref-size", is_low ? 0.4 : 1.0, is_low ? 1.0 : MENU_MAX_SIZE);
    for (GROUP *row : {self->values_group, self->general_group, self->zoom_group}) {
        send(row, "set-rel-size-mode", 1, is_low);
        send(row, "set-pref-size", is_low ? 0.6 : 1.0, is_low ? 0.5 : 1.0);
    }
    send(self, "^calc-inter");
    send(self, "update");
    return self.done();
}
ZL_METHOD(MultiRuler, "calc-inter", multiruler_calc_inter, 0);

/// PMR_VALUE_MODE shows the value ruler, PMR_SCALE_MODE the buttons that zoom.
extern "C" void *multiruler_set_mode(int mode)
{
    ZL_RECEIVER(MULTIRULER);
    GROUP *coming = mode ? self->zoom_group : self->values_group;
    GROUP *going = mode ? self->values_group : self->zoom_group;
    if (going->group) {
        send(self, "remove-inter", going);
        send(self, "remove-inter", self->pure);
        send(self, "add-inter", coming);
        send(self, "add-inter", self->pure);
        send(self, "calc-inter");
    }
    send(self->pure, "set-mode", mode);
    if (ITEM *button = send(self->general_group, "get-entry-by-name", &mode_button[0], 0))
        send(button, "set-value", mode != 0);
    send(self, "update");
    return self.done();
}
ZL_METHOD(MultiRuler, "set-mode", multiruler_set_mode, 0);

/// 0: no scale; 1: ticks; 2: ticks with numbers.
extern "C" void *multiruler_configure_scaling(int kind)
{
    ZL_RECEIVER(MULTIRULER);
    if (kind < 0 || kind > 2)
        return self.fail(" multiruler configure scaling: unknown scaling option.");
    send(self->pure, "change-flags", kind ? MR_SET_BITS : MR_CLEAR_BITS,
         PMR_DRAW_SCALE | (kind == 1 ? 0 : PMR_LABEL_TICKS));
    send(self->pure, "set-refresh", 1);
    return self.done();
}
ZL_METHOD(MultiRuler, "configure-scaling", multiruler_configure_scaling, 0);

// ---- the visible area

// Settings that give no area, such as a zoom of 0, are taken back.
extern "C" void *multiruler_set_pmr_visarea()
{
    return zoom_by(1);
}
ZL_METHOD(MultiRuler, "set-pmr-visarea", multiruler_set_pmr_visarea, 0);

/// Shows less of the axis.
extern "C" void *multiruler_zoom_in()
{
    return zoom_by(1.2);
}
ZL_METHOD(MultiRuler, "zoom-in", multiruler_zoom_in, 0);

/// Shows more of the axis.
extern "C" void *multiruler_zoom_out()
{
    return zoom_by(0.8);
}
ZL_METHOD(MultiRuler, "zoom-out", multiruler_zoom_out, 0);

/// Shows all variables.
extern "C" void *multiruler_rescale_to_values()
{
    ZL_RECEIVER(MULTIRULER);
    double lower = 1e37, upper = -1e37;
    send(self->pure, "get-bnd-box", &lower, &upper);
    lower -= 0.1 * (upper - lower);
    upper += 0.1 * (upper - lower);
    show_area(self, lower, upper);
    return self.done();
}
ZL_METHOD(MultiRuler, "rescale-to-values", multiruler_rescale_to_values, 0);

/// Shows the default area, from the offset to offset + scale.
extern "C" void *multiruler_rescale_to_default()
{
    ZL_RECEIVER(MULTIRULER);
    show_area(self, self->config->offset, self->config->offset + self->config->scale);
    return self.done();
}
ZL_METHOD(MultiRuler, "rescale-to-default", multiruler_rescale_to_default, 0);

/// Sets the lower end of the default area, and of the visible one.
extern "C" void *multiruler_set_offset(double offset)
{
    ZL_RECEIVER(MULTIRULER);
    self->config->offset = offset;
    self->position = self->config->scale / 2;
    const double upper = self->pure->visarea[1];
    send(self->pure, "set-visarea", offset, upper > offset ? upper : offset + self->config->scale);
    return self.done();
}
ZL_METHOD(MultiRuler, "set-offset", multiruler_set_offset, 0);

/// Sets the width of the default area; the visible one then ends where that does.
extern "C" void *multiruler_set_scale(double scale)
{
    ZL_RECEIVER(MULTIRULER);
    if (!(scale > 0)) return self.fail("multiruler set-scale: the scale must be positive");
    self->config->scale = scale;
    self->position = scale / 2;
    const double lower = self->pure->visarea[0], upper = self->config->offset + scale;
    send(self->pure, "set-visarea", lower < upper ? lower : self->config->offset, upper);
    return self.done();
}
ZL_METHOD(MultiRuler, "set-scale", multiruler_set_scale, 0);

/// Sets the range that variables stay in while the ruler has the flag MR_CLAMP.
extern "C" void *multiruler_set_min_max(double min, double max)
{
    ZL_RECEIVER(MULTIRULER);
    self->config->min_value = min;
    self->config->max_value = max;
    return self.done();
}
ZL_METHOD(MultiRuler, "set-min-max", multiruler_set_min_max, 0);
