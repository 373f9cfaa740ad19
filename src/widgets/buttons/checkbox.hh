// What check boxes and their fields know about each other.
#pragma once

#include "zolpa/widgets/checkbox.h"

namespace zl
{

bool is_on(const CHECKBOX *box);

inline void set_masks(CHECK_MASKS &masks, int on_1, int on_2, int off_1, int off_2)
{
    masks[0] = on_1;
    masks[1] = on_2;
    masks[2] = off_1;
    masks[3] = off_2;
}

} // namespace zl
