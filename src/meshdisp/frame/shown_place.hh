// Where the picture shows the object of a display. The buttons of a panel are pressed when the
// matrix of the object's scene no longer holds on the device; a method that then lets the user
// click on the object puts it back into its place:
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
        MATRIX44 view, model;
        for (auto [kind, matrix] : {std::pair(G_MATRIX_VIEW, &view), {G_MATRIX_MODEL, &model}}) {
            g_matrix44_set_identity(*matrix);
            frame.dev->transform(G_MODE_GET, kind, *matrix);
        }
        g_matrix44_mult(before_viewer, view, model);
    }

private:
    friend class InShownPlace;
    INSTANCE *object = nullptr;
    MATRIX44 before_viewer; // from the object's coordinates to the viewer's
};

class InShownPlace
{
public:
    // Does nothing for an object that the display has not drawn last.
    InShownPlace(ShownPlace &place, const void *object)
    {
        GRAPHICDEVICE *dev = graphic_device();
        if (!dev || object != place.object) return;
        // Scenes may have moved the view instead of the model. Only the model is changed here, so
        // that the user can turn the view while he clicks.
        MATRIX44 view, matrix;
        g_matrix44_set_identity(view);
        dev->transform(G_MODE_GET, G_MATRIX_VIEW, view);
        if (!g_matrix44_invert_gauss(view, matrix)) return;
        g_matrix44_mult(matrix, matrix, place.before_viewer);
        previous.emplace(dev, G_MATRIX_MODEL);
        dev->transform(G_MODE_SET, G_MATRIX_MODEL, matrix);
    }

private:
    std::optional<SavedMatrix> previous;
};

} // namespace zl::display
