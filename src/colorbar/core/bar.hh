// What the files of the class Colorbar and of its modules share.
#pragma once

#include <cmath>

#include "kernel/objects/class.hh"
#include "zolpa/colorbar/module.h"

namespace zl
{

// The resource section is read when it is needed first.
const COLORBAR_SETTINGS &colorbar_settings();

// Ends every change of a bar: its texture is outdated, the editor updated, the picture drawn again.
void refresh(COLORBAR *bar);
void request_redraw();

// Colour and opacity from whatever functions a module has: black and opaque without them.
inline void module_rgba(COLORBARMODULE *mapping, const CBM_DESCR &descr, double at, double rgba[4])
{
    if (descr.get_rgba) {
        descr.get_rgba(mapping, at, rgba);
        return;
    }
    rgba[0] = rgba[1] = rgba[2] = 0;
    rgba[3] = 1;
    if (descr.get_color) descr.get_color(mapping, at, rgba);
    if (descr.get_opacity) descr.get_opacity(mapping, at, rgba + 3);
}

// With which a bar begins.
inline const double first_line_distance = std::exp(-2.0);
constexpr char first_label_format[] = "%4.3f";

// Copies the numbers, colours and formats that describe a bar, but for line_start.
void copy_settings(const COLORBAR *from, COLORBAR *to);

constexpr CB_VALUE new_value = {-1, {0.4, 0.4, 0.4}, 1, CB_VALUE_ARROW, 0.02, 0.02};

// Replaces the distinguished values by new ones with the usual properties.
void set_values(COLORBAR *bar, int count, const double *values);

// The ruler of the distinguished values keeps their names, so a file may need it before the user.
void make_values_editor(COLORBAR *bar);

// Gives the editor of the distinguished values, when there is one, a variable for each of them and
// no others.
void show_values(COLORBAR *bar);

// The name that the user gave a distinguished value, or NULL.
const char *value_name(const COLORBAR *bar, int index);

// Makes the editor, when there is one, show the settings.
void update_editor(COLORBAR *bar);

// Ends the button, the layers and all in them.
void release_editor(COLORBAR *bar);

} // namespace zl
