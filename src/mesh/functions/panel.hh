// What the panels that follow the displayed mesh have in common.
#pragma once

#include "zolpa/manager/item.h"
#include "zolpa/mesh/genmesh.h"

namespace zl
{

// Shows a panel under the name of its mesh. Without one it collapses, and names the class it lacks.
void show_panel_for(GROUP *group, double height, const CLASS *isa, const GENMESH *mesh);

} // namespace zl
