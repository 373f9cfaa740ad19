// The manager's stack of layers, from the lowest one, which fills the window, to the topmost.
//
//     for (LAYER *layer : layers_from(manager->menu)) ...
//
// The layer at hand may leave the stack on the way.
#pragma once

#include "zolpa/manager/manager.h"

namespace zl
{

class Layers
{
public:
    class Position
    {
    public:
        explicit Position(LAYER *layer) : layer(layer), next(layer ? layer->above : nullptr) {}
        LAYER *operator*() const { return layer; }
        Position &operator++() { return *this = Position(next); }
        bool operator!=(const Position &other) const { return layer != other.layer; }

    private:
        LAYER *layer;
        LAYER *next;
    };
    explicit Layers(LAYER *lowest) : lowest(lowest) {}
    Position begin() const { return Position(lowest); }
    Position end() const { return Position(nullptr); }

private:
    LAYER *lowest;
};

inline Layers layers_from(LAYER *lowest)
{
    return Layers(lowest);
}

LAYER *topmost_layer(const MANAGER *manager); // NULL when there is none

// Gives a layer the place in the window that it asks for.
void place_layer(MANAGER *manager, LAYER *layer);

// A layer is freed although the manager still has it.
void forget_layer(LAYER *layer);

// Moves a position so that the user can still get hold of the layer there.
void keep_within_reach(const LAYER *layer, double window_width, double window_height, VEC2 place);

// Asks the layers in front of this one to be drawn again where they cover it.
void mark_layers_above(LAYER *layer);

} // namespace zl
