// The controls that the panels of the flow projects have in common. A help text may be NULL.
#pragma once

#include <initializer_list>

#include "zolpa/widgets.h"

namespace zl::flow
{

constexpr int option_page = 1;
constexpr int titled = bfBorder | bfTitle;
constexpr int start_color = 4; // of the buttons that start a run

ITEM *with_help(ITEM *item, const char *help);

// The item gets these fractions of its group.
ITEM *sized(ITEM *item, double width, double height);

// Adds the members in their order, and answers the group.
ITEM *filled(ITEM *group, std::initializer_list<ITEM *> members);

// A group of the panel's width.
ITEM *section(const char *name, int border, double height, std::initializer_list<ITEM *> members);

// These take a third of a section. The range ends at 1000.
ITEM *ruler(const char *name, double &variable, double min, double scale = 1);
ITEM *steps_ruler(int &number_of_steps);

// Acts on the manager's current object.
ITEM *button(const char *name, const char *method);

// A ruler whose value can follow a curve of the main time.
ITEM *time_ruler(const char *name, double &variable, double constant);

struct SchemeHelp {
    const char *section, *first, *second, *adaptive, *step_size, *error_indicator;
};
ITEM *scheme_section(int &scheme, double &step_size, double &error_indicator,
                     const SchemeHelp &help = {});

// Edits of these members do not change the picture.
ITEM *without_redraw(ITEM *group);

} // namespace zl::flow
