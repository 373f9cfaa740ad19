// Layer: a window inside the control window.
#include "kernel/class.hh"
#include "zolpa/item.h"

ZL_CLASS(Layer, Group, LAYER);

int g_layer_is_visible(LAYER *layer)
{
    return layer->manager && !(layer->layer_flags & LAYER_OUT_OF_SIGHT) &&
           g_user_level_match(reinterpret_cast<ITEM *>(layer), layer->manager);
}

int g_layer_is_shaped(const LAYER *layer)
{
    return (layer->layer_flags & LAYER_SHAPED) != 0;
}
