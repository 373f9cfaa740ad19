// The colours and names that the particle display gives the components of a function.
#pragma once

#include <vector>

#include "meshdisp/frame/controls.hh"

namespace zl::display::particles
{

constexpr int most_components = 50;

// Makes the colours that are missing or out of date, for a function of so many components.
void use_components(int count);

const double *color_of(int component);
const char *name_of(int component);

// The controls that edit one component, and those that save and read all.
std::vector<Control> component_controls();
// Opens the rulers for the range of hue, saturation and intensity that the colours are made from.
Control color_scale_button();

} // namespace zl::display::particles
