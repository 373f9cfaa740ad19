// Where the picture shows the object of a display. The buttons of a panel are pressed when the
// matrix of the object's scene no longer holds on the device; a method that then lets the user
// click on the object sets it again:
//
//     ShownPlace place;                   // one for the display
//     ...
//     place.note(frame);                  // whenever it draws
//     ...
//     const InShownPlace in(place, self); // while the user clicks
#pragma once

#include <optional>

#include "kernel/objects/free_hook.hh"
#include "meshdisp/frame/frame.hh"

namespace zl::display
{

class ShownPlace
{
public:
    void note(const Frame &frame)
    {
        watch(object, frame.object);
        g_matrix44_set_identity(matrix);
        frame.dev->transform(G_MODE_GET, G_MATRIX_MODEL, matrix);
    }

private:
    friend class InShownPlace;
    INSTANCE *object = nullptr;
    MATRIX44 matrix;
};

class InShownPlace
{
public:
    // Does nothing for an object that the display has not drawn last.
    InShownPlace(ShownPlace &place, const void *object)
    {
        GRAPHICDEVICE *dev = graphic_device();
        if (!dev || object != place.object) return;
        previous.emplace(dev, G_MATRIX_MODEL);
        dev->transform(G_MODE_SET, G_MATRIX_MODEL, place.matrix);
    }

private:
    std::optional<SavedMatrix> previous;
};

} // namespace zl::display
