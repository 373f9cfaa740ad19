// The building blocks of the bar's editor and of the panels of its modules. What these functions
// make is as wide as its group and goes to the top of what is free there.
#pragma once

#include <initializer_list>
#include <vector>

#include "colorbar/core/items.hh"
#include "zolpa/widgets.h"

namespace zl::controls
{

constexpr double rest = MENU_MAX_SIZE; // a height: all that is left
constexpr int titled = bfBorder | bfTitle;

// Any item, or NULL for one that is left out.
struct Member {
    ITEM *item;
    template <class Widget> Member(Widget *widget) : item(reinterpret_cast<ITEM *>(widget)) {}
    Member(Reply reply) : item(reply) {}
    Member(std::nullptr_t) : item(nullptr) {}
};
using Members = std::initializer_list<Member>;

ITEM *sized(Member member, double share, double height, int fill_mode = mfNorthWest);
// Makes an item send a method, when there is a target.
ITEM *sending(Member member, void *target, const char *method);
void add(void *group, Members members);

ITEM *group(const char *name, const char *label, int border, double height, Members members);
ITEM *text(const char *name, const char *text, double height = rest);
// A text with a control beside it.
ITEM *labelled(const char *group_name, int border, const char *text_name, const char *text,
               Member control);

struct Page {
    ITEM *group;
    double share, height; // of its button
    bool is_expert = false;
};
// Buttons that choose a page; `first` is on show.
ITEM *selector(const char *name, double height, const std::vector<Page> &pages, size_t first = 0);

ITEM *color_selector(const char *name, double *color);
ITEM *slider(const char *name, double *fraction);
// A Function_Ruler or Function_Slider whose curve over the main time begins as a constant.
ITEM *timed(CLASS *isa, const char *name, void *variable, double constant,
            const char *curve_name = nullptr, int type = dfDouble);
ITEM *ranged(Member bar, double min, double max, double offset, double scale);
// A Cycle_Button or ComboButton.
ITEM *choice(CLASS *isa, const char *name, const BUTTON_LABEL *labels, int value, void *target,
             const char *method);
// Shows a value, if there is such a choice.
void show_choice(void *choice, int value);
ITEM *file_button(const char *label, const char *pattern, int mode, void *target,
                  const char *method);

} // namespace zl::controls
