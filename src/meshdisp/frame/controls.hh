// The panel of a display as a table: each row is a control, its variable, and when it is shown.
//
//     {checkbox("Modus", modus, 0.25),
//      ruler("graph-height", height).when(is_set(modus)),
//      ruler("p-deg", degree, {.min = 1, .max = 4}).when(in_texture_mode),
//      bar_button()}
//
// Controls fill the lines of the panel in their order. A width is a fraction of a line.
#pragma once

#include <functional>
#include <vector>

#include "zolpa/widgets/new_item.h"

namespace zl::display
{

class Frame;
using Condition = std::function<bool(const Frame &)>;

// Of a ruler or slider. What is 0 or infinite stays as the widget has it.
struct Range {
    double min = -1e42, max = 1e42;
    double scale = 1, step = 0, offset = 0;
};

struct Control {
    std::function<ITEM *(Frame &)> make; // called when the control is first needed
    double width = 1, height = 1;
    Condition shown = nullptr, active = nullptr;
    std::function<void(ITEM *, Frame &)> refresh = nullptr; // in every frame that shows it

    Control when(Condition condition) &&;
    Control active_when(Condition condition) &&;
    Control with_help(const char *text) &&;
    Control named(const char *name) &&; // when that differs from the label
    Control labelled(const int &flag, const char *off, const char *on) &&;
    Control colored(int color_index) &&;
    Control logarithmic() &&;
    Control ranged(Range range) &&;
    Control then(std::function<void(ITEM *)> set_up) &&; // anything else, once it is made
};

Control checkbox(const char *label, int &variable, double width = 1);
Control ruler(const char *label, double &variable, Range range = {}, double width = 1);
Control ruler(const char *label, int &variable, Range range = {}, double width = 1);
Control slider(const char *label, double &variable, Range range = {0, 1}, double width = 1);
// A Function_Ruler. Its curve over the main time begins as a constant.
Control timed_ruler(const char *label, double &variable, double constant = 0,
                    const char *curve_name = nullptr);
Control timed_ruler(const char *label, int &variable, double constant);
// Opens a layer that is made when it is first needed, and goes away with the button.
Control layer_button(const char *label, std::function<ITEM *()> make_layer, double width = 1);
// Such a layer's button "dismiss".
ITEM *dismiss_button(ITEM *layer, double width);
// "change vector-color", with the layer that edits the colour.
Control vector_color_button(VEC3 color);
// Sends the method to the object that was displayed last, as long as that lives.
Control button(const char *label, const char *method, double width = 1);
// Opens the editor of the frame's colour bar. `getter` says which of the bar's buttons it is.
Control bar_button(double width = 1, const char *getter = "get-button");
// A titled group of controls, all of which are always shown.
Control subpanel(const char *name, std::vector<Control> controls);
// Any other item: custom([] { return new_item(...); }, 0.5). The panel gives it its size.
template <class Make> Control custom(Make make, double width = 1, double height = 1)
{
    return {[make](Frame &) -> ITEM * { return make(); }, width, height};
}

void relabel(ITEM *item, const char *label);

Condition is_set(const int &flag);
bool in_texture_mode(const Frame &frame);
bool in_wire_mode(const Frame &frame);
inline bool with_patches(const Frame &frame)
{
    return !in_wire_mode(frame);
}

// The group that is made of a table. It lives as long as the process, so it is a static variable.
class ControlPanel
{
public:
    ControlPanel(const char *name, std::vector<Control> controls, const char *label = nullptr);

    // Brings the members and the height up to date.
    GROUP *prepare(Frame &frame);
    // For a panel that several displays share. The text must stay.
    void relabel(const char *label);
    // After its variables have been changed from elsewhere.
    void update() const;

    const char *const name;
    int lens_active = 0; // the variable of lens_box

private:
    friend Control subpanel(const char *name, std::vector<Control> controls);
    struct Parts;
    Parts &parts;
};

} // namespace zl::display
