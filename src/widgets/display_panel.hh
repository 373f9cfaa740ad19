// The settings of a display method, as a panel that the manager shows while the method is part of
// the picture. They are variables that all objects of the class share:
//
//     static double radius = 0.02;
//     show_panel(sphere_display, [] {
//         return Panel{send(Ruler, "new-instance", &radius, "radius", dfDouble)};
//     });
#pragma once

#include <vector>

#include "zolpa/widgets/bars.h"

namespace zl
{

using Panel = std::vector<ITEM *>;

// The items are made when the panel is first shown, and kept. `display` is any address that tells
// the panels apart, by convention the display function.
void show_panel(const void *display, Panel (*make)());

template <class Function> void show_panel(Function *display, Panel (*make)())
{
    show_panel(reinterpret_cast<const void *>(display), make);
}

} // namespace zl
