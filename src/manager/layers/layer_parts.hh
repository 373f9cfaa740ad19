// The classes of a layer's title bar.
#pragma once

#include "zolpa/manager/item.h"

ZL_BEGIN_C
ZL_DECLARE_CLASS(Layer_Head)
ZL_DECLARE_CLASS(Iconize_Button)
ZL_DECLARE_CLASS(Layer_Finder)
ZL_DECLARE_CLASS(Foreground_Layer)
ZL_END_C

namespace zl
{

inline bool has_title(const LAYER *layer)
{
    return layer->head && layer->border & bfTitle;
}

// Minimized layers show their title bar only.
inline bool is_minimized(const LAYER *layer)
{
    return layer->constr_size[1] < 1.2;
}

} // namespace zl
