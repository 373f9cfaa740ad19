// The frame of a display of a call-back mesh, in 2d or 3d: it adds the function, the mask, the lens
// and the traversal. isolines/isolines2d.cc shows all of it at work.
#pragma once

#include "mesh/core/descent.hh"
#include "mesh/core/walk.hh"
#include "mesh/functions/evaluator.hh"
#include "meshdisp/frame/frame.hh"
#include "zolpa/mesh/lens.h"

namespace zl::display
{

// The check box "Activate Lens". It can be used when the mesh has estimates for a lens.
Control lens_box(double width = 1);
bool with_lens(const Frame &frame);

// What is the same for all meshes. Only a MeshFrame is one.
class GenMeshFrame : public Frame
{
public:
    GenMeshFrame(void *(*display)(), const Complaint &no_receiver);

    // The function of the first of the slots that has one, or NULL. It goes into the context.
    template <class... Names> GENMESH_FDATA *use_function(Names... slots)
    {
        return context.f_data = slot_function(object, slots...);
    }
    // The same for the slots "vector" and "default". A scalar is shown by "function-graph-disp"
    // instead, after a warning that begins with `title`, and the frame has failed then.
    GENMESH_FDATA *use_vector_function(const char *title);

    // Shows a panel that has a lens_box, and while that is on the lens with its controls. Until
    // then the context has a lens only if the user has chosen one for all displays.
    void show_with_lens(ControlPanel &panel);
    bool has_lens() const { return with_lens(*this); }

    GENMESH_GENERAL context = {};

private:
    void use_lens(ControlPanel &panel);
};

template <class Record> class MeshFrame : public GenMeshFrame
{
public:
    using GenMeshFrame::GenMeshFrame;
    Record *const mesh = reinterpret_cast<Record *>(object);

    // action(element, Buffer &) for each element where the descent ends: see traverse_projected.
    template <class Buffer, class Projection, class Test, class Action>
    bool walk(Projection &&projection, Test &&test, Action &&action, int fill_flags = display_fill)
    {
        context.colorbar = colorbar;
        auto if_it_fits = [&](auto *element, Buffer &shown) {
            return vertex_count(element) > MESH3D_MAX_VERTEX || goes_on(action, element, shown);
        };
        return traverse_projected<Buffer>(mesh, &context, projection, test, if_it_fits, fill_flags);
    }
};

} // namespace zl::display
