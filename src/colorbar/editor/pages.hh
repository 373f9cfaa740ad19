// The pages of a bar's editor.
#pragma once

#include "colorbar/core/bar.hh"
#include "colorbar/core/controls.hh"

namespace zl::bar_editor
{

// The places in a bar's `choices`.
enum { orientation_choice, box_choice, oor_choice };

// An item that only experts see, unless a resource enables it for all.
ITEM *for_experts(controls::Member item, bool is_enabled = false);

// The main layer.
ITEM *samples_page(COLORBAR *bar);
ITEM *interval_page(COLORBAR *bar);
ITEM *display_page(COLORBAR *bar);
void add_plain_rulers(LAYER *layer, COLORBAR *bar); // in place of these three

// The layer of the distinguished values.
ITEM *values_page(COLORBAR *bar);
ITEM *defaults_page(COLORBAR *bar);

struct Box {
    const char *label;
    int mask;
    double share = 1;
    const char *help = nullptr;
};
ITEM *check_field(const char *name, void *bits, double height, std::initializer_list<Box> boxes);

} // namespace zl::bar_editor
