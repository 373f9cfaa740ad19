// Color_Sel, three bars that edit a colour of the client, and ColorAlpha_Sel, which has a fourth
// for the opacity. The bars are bound to a copy of the colour, in the model that is on show.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <utility>

#include "kernel/objects/held.hh"
#include "kernel/objects/sending.hh"
#include "manager/items/members.hh"
#include "zolpa/math/vectors.h"
#include "zolpa/widgets.h"

using namespace zl;

/// Three bars that edit a colour of the client, as red, green and blue or as hue, saturation and
/// value. The selector performs its action when the colour has changed.
ZL_CLASS(Color_Sel, Group, COLOR_SEL);
/// A Color_Sel with a fourth bar, for the opacity.
ZL_CLASS(ColorAlpha_Sel, Color_Sel, COLORALPHA_SEL);

namespace
{

const char *const rgb_name[] = {"red", "green", "blue"};
const char *const hsv_name[] = {"hue", "saturation", "value"};
constexpr int rgb_color[] = {RED_COLOR, GREEN_COLOR, BLUE_COLOR};
constexpr VEC3 NoColor = {1e10, 1e10, 1e10};
constexpr double switch_width = 1.0 / 8, swatch_width = 1.0 / 9; // shares of the whole
constexpr double least_change = 1e-7;                            // squared

// While bars only follow the variable, nothing that they do to their copy goes back into it.
int bars_follow;

struct Counted {
    int &count;
    explicit Counted(int &count) : count(count) { count++; }
    ~Counted() { count--; }
};

// ---- the two models

void rgb_to_hsv(const VEC3 rgb, VEC3 hsv)
{
    const auto [min, max] = std::minmax({rgb[0], rgb[1], rgb[2]});
    const double spread = max - min, saturation = max == 0 ? 0 : spread / max;
    const double sector = saturation == 0 ? 0
                          : max == rgb[0] ? (rgb[1] - rgb[2]) / spread
                          : max == rgb[1] ? (rgb[2] - rgb[0]) / spread + 2
                                          : (rgb[0] - rgb[1]) / spread + 4;
    hsv[0] = 60 * sector + (sector < 0 ? 360 : 0);
    hsv[1] = saturation;
    hsv[2] = max;
}

void hsv_to_rgb(const VEC3 hsv, VEC3 rgb)
{
    const double turns = std::isfinite(hsv[0]) ? hsv[0] / 360 : 0, s = hsv[1], v = hsv[2];
    const double place = 6 * (turns - std::floor(turns)), fraction = place - std::floor(place);
    const double p = v * (1 - s), q = v * (1 - s * fraction), t = v * (1 - s * (1 - fraction));
    const VEC3 sectors[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
    std::copy_n(sectors[int(place) % 6], 3, rgb);
}

// ---- members

// A drag that is broken off changes the value without an action.
BAR1D *new_bar(CLASS *isa, void *selector, double *variable, const char *name, const char *method)
{
    BAR1D *bar = send(isa, "new-instance", variable, name, dfDouble);
    send(bar, "set-redraw-flag", 0);
    send(bar, "set-instance", selector);
    send(bar, "set-method", method);
    send(bar, "set-value-changed", "default-action");
    return bar;
}

BAR1D *new_color_bar(CLASS *isa, COLOR_SEL *selector, int component, const char *name)
{
    BAR1D *bar = new_bar(isa, selector, selector->value + component, name, "update-color");
    send(bar, "set-fill-mode", mfNorthWest);
    send(bar, "set-rel-size-mode", 0, 1);
    send(bar, "set-pref-size", MENU_MAX_SIZE, 1.0 / 3);
    return bar;
}

void add_members(COLOR_SEL *selector)
{
    send(selector, "add-inter",
         new_item(Button, I_Name, "HSV-RGB", I_Label, "HSV\n/\nRGB", I_Instance, selector, I_Method,
                  "switch-color-model", I_FillMode, mfNorthEast, I_Redraw, 0, I_RSize, switch_width,
                  1, I_HelpText, "Switch between RGB and HSV\nedit mode.", I_End));
    send(selector, "add-inter",
         new_item(Rectangle, I_Name, "color", I_RSize, swatch_width, 1, I_FillMode, mfNorthEast,
                  I_HelpText, "The currently selected color.", I_End));
    for (int i = 0; i < 3; i++) {
        selector->rgb_items[i] = new_color_bar(Slider, selector, i, rgb_name[i]);
        send(selector->rgb_items[i], "set-bar-color-index", rgb_color[i]);
        selector->hsv_items[i] = new_color_bar(i ? Slider : Ruler, selector, i, hsv_name[i]);
    }
    BAR1D *hue = selector->hsv_items[0];
    send(hue, "set-eval-fn", g_eval_angle_fn, g_eval_angle_fn);
    send(hue, "set-scale", 90.0);
    send(hue, "set-offset", -180.0);
    send(hue, "set-step-size", 1.0);
}

template <class Do> void for_all_bars(COLOR_SEL *selector, Do action)
{
    for (int i = 0; i < 3; i++) {
        if (selector->rgb_items[i]) action(selector->rgb_items[i], i, rgb_name[i]);
        if (selector->hsv_items[i]) action(selector->hsv_items[i], i, hsv_name[i]);
    }
}

void hide_bars(COLOR_SEL *selector)
{
    for (BAR1D *&bar : selector->shown) {
        if (!bar) continue;
        if (bar->group) send(bar->group, "remove-inter", bar);
        send(std::exchange(bar, nullptr), "delete");
    }
}

void show_model(COLOR_SEL *selector, int model)
{
    const bool is_rgb = model == COLOR_MODEL_RGB;
    hide_bars(selector);
    selector->model = model;
    std::fill_n(selector->value, 3, 0.0); // black in both models
    selector->eval_method = is_rgb ? "rgb-eval" : "hsv-eval";
    selector->inv_eval_method = is_rgb ? "inv-rgb-eval" : "inv-hsv-eval";
    for (int i = 0; i < 3; i++) {
        BAR1D *bar = selector->shown[i] = is_rgb ? selector->rgb_items[i] : selector->hsv_items[i];
        bar->refcount++;
        send(selector, "add-inter", bar);
    }
    send(selector, "calc-inter");
    send(selector, "update");
}

// Only the bars of the model on show may look at the copy: a slider would cut a hue to 1.
void bind_bars(COLOR_SEL *selector)
{
    Counted following(bars_follow);
    for_all_bars(selector, [selector](BAR1D *bar, int i, const char *) {
        double *variable =
            selector->variable && bar == selector->shown[i] ? selector->value + i : nullptr;
        if (bar->vhdl->value != variable) send(bar, "set-variable", variable);
    });
}

// A client may answer the report of a selector without a variable by updating it.
void report(COLOR_SEL *selector)
{
    static int reports;
    send(selector, "use-redraw-flag", nullptr);
    if (reports && !selector->variable) return;
    Counted running(reports);
    Held held(selector);
    send_stored(selector, selector->action, nullptr);
}

} // namespace

// ---- made and freed

/// Makes a selector for three doubles, red, green and blue, or for none yet.
extern "C" void *color_sel_new_instance(const char *name, double *variable)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("color_sel_new_instance: NULL class");
    COLOR_SEL *selector = send(self, "^new-instance", name);
    if (!selector) return self.fail("color_sel_new_instance: got NULL instance");
    selector->variable = variable;
    std::copy_n(NoColor, 3, selector->last_color);
    add_members(selector);
    send(selector, "set-label", name);
    show_model(selector, COLOR_MODEL_RGB);
    return self.done(selector);
}
ZL_METHOD(Color_Sel, "new-instance", color_sel_new_instance, 0);

extern "C" void *color_sel_new_item(const char *name)
{
    ZL_RECEIVER(CLASS, on_class);
    return self.done(send(self, "new-instance", name, nullptr));
}
ZL_METHOD(Color_Sel, "new-item", color_sel_new_item, 0);

extern "C" void *color_sel_free()
{
    ZL_RECEIVER(COLOR_SEL);
    self->variable = nullptr;
    bind_bars(self); // one of them may still be acting
    hide_bars(self);
    for_all_bars(self, [](BAR1D *bar, int, const char *) { send(bar, "delete"); });
    return self.done(send(self, "^free"));
}
ZL_METHOD(Color_Sel, "free", color_sel_free, 0);

// ---- settings

/// Binds the selector to another colour, or to none.
extern "C" void *color_sel_set_var(double *variable)
{
    ZL_RECEIVER(COLOR_SEL);
    self->variable = variable;
    std::copy_n(NoColor, 3, self->last_color);
    return self.done(send(self, "update"));
}
ZL_METHOD(Color_Sel, "set-var", color_sel_set_var, 0);

/// The label stands on every bar, before the name of its component.
extern "C" void *color_sel_set_label(const char *label)
{
    ZL_RECEIVER(COLOR_SEL);
    const std::string text = label ? label : "";
    send(self, "^set-label", label);
    for_all_bars(self, [&text](BAR1D *bar, int, const char *name) {
        send(bar, "set-label", (text + ": " + name).c_str());
    });
    return self.done();
}
ZL_METHOD(Color_Sel, "set-label", color_sel_set_label, 0);

/// Changes between the bars for red, green and blue and those for hue, saturation and value.
extern "C" void *color_sel_switch_color_model()
{
    ZL_RECEIVER(COLOR_SEL);
    show_model(self, self->model == COLOR_MODEL_RGB ? COLOR_MODEL_HSV : COLOR_MODEL_RGB);
    return self.done();
}
ZL_METHOD(Color_Sel, "switch-color-model", color_sel_switch_color_model, 0);

/// Returns "RGB" or "HSV".
extern "C" void *color_sel_get_color_model()
{
    ZL_RECEIVER(COLOR_SEL);
    if (self->model == COLOR_MODEL_RGB) return self.done("RGB");
    return self.done(self->model == COLOR_MODEL_HSV ? "HSV" : nullptr);
}
ZL_METHOD(Color_Sel, "get-color-model", color_sel_get_color_model, 0);

/// Takes "RGB" or "HSV"; other names change nothing.
extern "C" void *color_sel_set_color_model(const char *name)
{
    ZL_RECEIVER(COLOR_SEL);
    const char *other = self->model == COLOR_MODEL_RGB ? "HSV" : "RGB";
    if (name && strcmp(name, other) == 0) send(self, "switch-color-model");
    return self.done();
}
ZL_METHOD(Color_Sel, "set-color-model", color_sel_set_color_model, 0);

// ---- the bars and the variable

extern "C" void *color_sel_rgb_eval()
{
    ZL_RECEIVER(COLOR_SEL);
    if (self->variable) std::copy_n(self->value, 3, self->variable);
    return self.done();
}
ZL_METHOD(Color_Sel, "rgb-eval", color_sel_rgb_eval, 0);

extern "C" void *color_sel_inv_rgb_eval()
{
    ZL_RECEIVER(COLOR_SEL);
    for (int i = 0; i < 3; i++) self->value[i] = self->variable ? self->variable[i] : 0;
    return self.done();
}
ZL_METHOD(Color_Sel, "inv-rgb-eval", color_sel_inv_rgb_eval, 0);

extern "C" void *color_sel_hsv_eval()
{
    ZL_RECEIVER(COLOR_SEL);
    if (self->variable) hsv_to_rgb(self->value, self->variable);
    return self.done();
}
ZL_METHOD(Color_Sel, "hsv-eval", color_sel_hsv_eval, 0);

// Bars that show the colour already stay: grey has lost the hue that the user chose.
extern "C" void *color_sel_inv_hsv_eval()
{
    ZL_RECEIVER(COLOR_SEL);
    VEC3 shown;
    hsv_to_rgb(self->value, shown);
    if (!self->variable)
        std::fill_n(self->value, 3, 0.0);
    else if (!std::equal(shown, shown + 3, self->variable))
        rgb_to_hsv(self->variable, self->value);
    return self.done();
}
ZL_METHOD(Color_Sel, "inv-hsv-eval", color_sel_inv_hsv_eval, 0);

namespace
{

// Shows the variable's colour, and tells the client if he doesn't know it.
void show_color(COLOR_SEL *selector)
{
    const double *color = selector->variable;
    if (ITEM *swatch = send(selector, "get-entry", nullptr, Rectangle)) {
        if (color)
            send(swatch, "set-color", color);
        else
            send(swatch, "set-color-index", BACKGROUND_COLOR);
    }
    if (color && g_vec3_cmp(color, selector->last_color, least_change)) return;
    std::copy_n(color ? color : NoColor, 3, selector->last_color);
    report(selector);
}

} // namespace

// The method of the bars.
extern "C" void *color_sel_update_color()
{
    ZL_RECEIVER(COLOR_SEL);
    if (bars_follow || !self->eval_method) return self.done();
    send_stored(self, self->eval_method);
    show_color(self);
    return self.done();
}
ZL_METHOD(Color_Sel, "update-color", color_sel_update_color, 0);

/// Shows what the variable holds now. The selector performs its action if that is another colour.
extern "C" void *color_sel_update()
{
    ZL_RECEIVER(COLOR_SEL);
    if (!self->inv_eval_method) return self.done();
    Held held(self);
    send_stored(self, self->inv_eval_method);
    bind_bars(self);
    show_color(self);
    Counted following(bars_follow);
    send(self, "^update");
    return self.done();
}
ZL_METHOD(Color_Sel, "update", color_sel_update, 0);

// ---- with opacity

/// Makes a selector for four doubles, red, green, blue and opacity, or for none yet.
extern "C" void *coloralpha_sel_new_instance(const char *name, double *variable)
{
    Self<CLASS> self(on_class);
    if (!self) return self.fail("coloralpha_sel_new_instance: NULL class");
    COLORALPHA_SEL *selector = send(self, "^new-instance", name, variable);
    if (!selector) return self.fail("coloralpha_sel_new_instance: got NULL instance");
    BAR1D *slider = selector->alpha_slider =
        new_bar(Slider, selector, variable ? variable + 3 : nullptr, "opacity", "update-alpha");
    send(slider, "set-fill-mode", mfSouthWest);
    send(slider, "set-rel-size-mode", 1, 1);
    send(slider, "set-pref-size", 1 - switch_width - swatch_width, 0.25);
    for_all_bars(reinterpret_cast<COLOR_SEL *>(selector), [](BAR1D *bar, int, const char *) {
        send(bar, "set-pref-size", bar->pref_size[0], 0.25);
    });
    send(selector, "set-pref-size", 1.0, 4.5);
    send(selector, "add-inter", slider);
    send(selector, "set-label", name);
    return self.done(selector);
}
ZL_METHOD(ColorAlpha_Sel, "new-instance", coloralpha_sel_new_instance, 0);

extern "C" void *coloralpha_sel_set_var(double *variable)
{
    ZL_RECEIVER(COLORALPHA_SEL);
    {
        Counted following(bars_follow);
        send(self->alpha_slider, "set-variable", variable ? variable + 3 : nullptr);
    }
    return self.done(send(self, "^set-var", variable));
}
ZL_METHOD(ColorAlpha_Sel, "set-var", coloralpha_sel_set_var, 0);

extern "C" void *coloralpha_sel_set_label(const char *label)
{
    ZL_RECEIVER(COLORALPHA_SEL);
    const std::string text = std::string(label ? label : "") + ": opacity";
    send(self, "^set-label", label);
    if (self->alpha_slider) send(self->alpha_slider, "set-label", text.c_str());
    return self.done();
}
ZL_METHOD(ColorAlpha_Sel, "set-label", coloralpha_sel_set_label, 0);

extern "C" void *coloralpha_sel_update_alpha()
{
    ZL_RECEIVER(COLOR_SEL);
    if (!bars_follow) report(self);
    return self.done();
}
ZL_METHOD(ColorAlpha_Sel, "update-alpha", coloralpha_sel_update_alpha, 0);
