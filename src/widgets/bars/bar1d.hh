// What the files of the value bars share.
#pragma once

#include "zolpa/widgets/bars.h"

namespace zl
{

inline bool is_bound(const BAR1D *bar)
{
    return bar->vhdl && bar->vhdl->value;
}

// What the bar shows has changed with its settings: brings the value into the range, places the
// mark and renews the text.
void place_mark(BAR1D *bar);

} // namespace zl
