// The manager's stack of layers, from the lowest one, which fills the window, to the topmost.
//
//     for (LAYER *layer : layers_from(manager->menu)) ...
//
// The layer at hand may leave the stack on the way.
#pragma once

#include "manager/items/chain.hh"
#include "zolpa/manager/manager.h"

namespace zl
{

inline auto layers_from(LAYER *lowest)
{
    return Chained<LAYER, &LAYER::above>(lowest);
}

LAYER *topmost_layer(const MANAGER *manager); // NULL when there is none

// Until the end of the block the user works in the layer around an item. What opens or is raised
// meanwhile comes to lie above that layer.
class Workplace
{
public:
    explicit Workplace(ITEM *item);
    ~Workplace();
    Workplace(const Workplace &) = delete;
    Workplace &operator=(const Workplace &) = delete;

private:
    LAYER *before = nullptr;
};

// Gives a layer the place in the window that it asks for.
void place_layer(MANAGER *manager, LAYER *layer);

// Moves a layer that the user could not reach any more, since the window has become smaller. Of one
// that waits for him all is seen.
void bring_back(LAYER *layer);

// A layer is freed although the manager still has it.
void forget_layer(LAYER *layer);

// Moves a position so that the user can still get hold of the layer there.
void keep_within_reach(const LAYER *layer, double window_width, double window_height, VEC2 place);

// Asks the layers in front of this one to be drawn again where they cover it.
void mark_layers_above(LAYER *layer);

} // namespace zl
