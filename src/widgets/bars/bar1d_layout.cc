// How a value bar shares its length between the text field, the arrows, the button "E" and the bar
// that is drawn, which takes what is left. Scroll bars lie or stand, as their size suggests.
#include <string>
#include <utility>

#include "manager/items/members.hh"
#include "widgets/face.hh"
#include "zolpa/widgets/bars.h"
#include "zolpa/widgets/button.h"

using namespace zl;

namespace
{

// A part of the bar's length, in units or as a share of it. 0 leaves the member as it is.
struct Length {
    double value = 0;
    bool is_share = false;
};
constexpr Length share(double value)
{
    return {value, true};
}
constexpr Length units(double value)
{
    return {value, false};
}

struct Lengths {
    Length input, arrow, edit;
};

Lengths lengths_for(const BAR1D *bar, double whole)
{
    const double arrows = bar->steps ? 2 : 0;
    if (!bar->input) return {{}, arrows + 3 <= whole ? units(1) : share(0.5), {}};

    // The text field has a fifth of a long bar. On a short one everything is narrow, and on a very
    // short one there is nothing but the field.
    const double edit = bar->edit_button ? 2.0 / 3 : 0;
    const double drawn = bar->kind == BAR_SCROLLBAR ? 2 : 3;
    if (whole < arrows + (bar->edit_button ? 3 : 2))
        return bar->edit_button ? Lengths{share(0.8), {}, share(0.2)} : Lengths{share(1), {}, {}};
    if (drawn + arrows + 0.2 * whole + edit <= whole) return {share(0.2), units(1), units(edit)};
    const double rest = 7 - arrows - (bar->edit_button ? 1 : 0);
    return {share(rest / 7), share(1.0 / 7), share(1.0 / 7)};
}

void set_length(BAR1D *bar, const char *name, Length length)
{
    ITEM *member = length.value ? send(bar, "get-entry-by-name", name, 0) : nullptr;
    if (!member) return;
    double width = length.value, height = MENU_MAX_SIZE;
    if (bar->vertical) std::swap(width, height);
    send(member, "set-rel-size-mode", length.is_share && !bar->vertical,
         length.is_share && bar->vertical);
    send(member, "set-pref-size", width, height);
}

void turn(BAR1D *bar)
{
    const char *const lying = "<>", *const standing = "^v";
    bar->vertical = !bar->vertical;
    const char *from = bar->vertical ? lying : standing, *to = bar->vertical ? standing : lying;
    for (ITEM *member : members(as_group(bar))) {
        send(member, "set-pref-size", member->pref_size[1], member->pref_size[0]);
        if (!g_has_superclass(member, Button)) continue;
        std::string label = reinterpret_cast<INTERACTIVE *>(member)->label;
        for (int i = 0; i < 2; i++)
            if (!label.empty() && label[0] == from[i]) {
                label[0] = to[i];
                send(member, "set-label", label.c_str());
                break;
            }
    }
}

} // namespace

extern "C" void *bar1d_set_constr_size(double width, double height)
{
    ZL_RECEIVER(BAR1D);
    bool is_size = width > 0 && height > 0;
    if (is_size && self->kind == BAR_SCROLLBAR && self->vertical != (width <= height)) turn(self);
    return self.done(send(self, "^set-constr-size", width, height));
}
ZL_METHOD(Bar1d, "set-constr-size", bar1d_set_constr_size, 0);

extern "C" void *bar1d_calc_inter()
{
    ZL_RECEIVER(BAR1D);
    double width = 0, height = 0;
    send(self, "get-size", &width, &height);
    const Lengths lengths = lengths_for(self, self->vertical ? height : width);
    set_length(self, "input", lengths.input);
    for (const char *arrow : {">", "v", "<", "^"}) set_length(self, arrow, lengths.arrow);
    set_length(self, "E", lengths.edit);
    return self.done(send(self, "^calc-inter"));
}
ZL_METHOD(Bar1d, "calc-inter", bar1d_calc_inter, 0);
