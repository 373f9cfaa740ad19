// Controls that the page "surf" and the layer for a scene's material both have.
#pragma once

#include "zolpa/widgets.h"

namespace zl
{

// The buttons "read pr" and "write pr", whose lists share a directory, join the group.
void add_material_file_buttons(GROUP *group, void *target, const char *load, const char *save,
                               double width);

// A button that is its own target, and whose layers come and go with it.
BUTTON *new_layer_button(const char *name, const char *method, double width);

// A layer for the settings behind a button, with a button "dismiss" that sends the method to the
// target, or "remove" to the layer when there is none.
LAYER *new_settings_layer(const char *name, double height, void *target = nullptr,
                          const char *method = "remove");

// Adds a selector that fills the layer.
void add_color_selector(LAYER *layer, const char *name, double *color, void *target,
                        const char *method);

// Shows the layer, which comes and goes with the button from now on. It ends with "remove".
void open_layer(LAYER *layer, BUTTON *button);

BAR1D *new_shininess_slider(double *shininess);
BAR1D *new_opacity_slider(double *opacity);
BAR1D *new_point_size_ruler(double *size, double width);

} // namespace zl
